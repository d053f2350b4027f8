/*
 * Tells in cases what the rule in the form would do, before it is saved. The daily counts are
 * loaded for the chosen indicator and place, ruleEffect turns them and the typed threshold into an
 * average, a limit and a number of alerts, and Days draws them as bars with the limit across. A
 * planned silence is told below, whether or not there are counts.
 */
import { IconBellOff } from '@tabler/icons-react';
import { counted } from '#core/display/counts';
import { LoadFailed } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useLoaded } from '#ui/data/useLoaded';
import { anomalyPoints } from '../../forecast/forecastRules';
import { surveillanceApiClient } from '../../services/surveillanceApiClient';
import { chartDay } from '../../shared/indexChartRules';
import { type AlertRuleForm, type CaseDay, ruleEffect, silenceText } from './ruleRules';

interface RuleEffectProps {
  form: AlertRuleForm;
  /**
   * Empty until the indicator is known; nothing is loaded before that.
   */
  indicatorCode: string;
  countryCode: string | null;
  place: string;
}

/**
 * In units of the viewBox: bars stand on y = 96, and the 18 units below it hold the first and last
 * date.
 */
const [WIDTH, FOOT] = [340, 96];

/**
 * A day without a report gets a question mark and not an empty bar, so that it isn't read as a day
 * with zero cases.
 */
function Days({ days, from }: { days: readonly CaseDay[]; from: number | undefined }) {
  // The limit counts as well, so its line stays inside the chart when no day reaches it. The 1
  // keeps days of zeros from dividing by zero. With a highest count of 12 and a limit of 11 the
  // scale ends at 13.44.
  const most = Math.max(1, from ?? 0, ...days.map(({ count }) => count ?? 0)) * 1.12;
  // SVG counts y downwards: 0 cases give 96, and 12 on a scale of 13.44 give about 17.4.
  const high = (count: number) => FOOT - (count / most) * (FOOT - 8);
  const width = WIDTH / Math.max(1, days.length);
  return (
    <svg className="sal-chart" viewBox={`0 0 ${WIDTH} 114`} aria-hidden="true">
      {days.map(({ date, count }, at) =>
        count === null ? (
          <text key={date ?? at} x={(at + 0.5) * width} y={FOOT - 3} textAnchor="middle">
            ?
          </text>
        ) : (
          <rect
            key={date ?? at}
            x={at * width + 1}
            y={high(count)}
            width={Math.max(1, width - 3)}
            height={FOOT - high(count)}
            rx={1.5}
            fill={from !== undefined && count >= from ? '#EF4444' : '#93C5FD'}
          />
        ),
      )}
      {from !== undefined && (
        <>
          <path d={`M0 ${high(from)}H${WIDTH}`} stroke="#DC2626" strokeWidth={1.4} strokeDasharray="6 4" />
          <text x={2} y={Math.max(10, high(from) - 5)} data-limit>
            {from} a day
          </text>
        </>
      )}
      <text x={0} y={110}>
        {chartDay(days[0]?.date)}
      </text>
      <text x={WIDTH} y={110} textAnchor="end">
        {chartDay(days.at(-1)?.date)}
      </text>
    </svg>
  );
}

/** What a rule would do, by the cases of the last weeks: a percentage alone tells nobody how soon it fires. */
export function RuleEffect({ form, indicatorCode, countryCode, place }: RuleEffectProps) {
  const { programCode, geographyLevel } = form;
  const geographyCode = geographyLevel === 'country' ? countryCode : form.geographyCode;
  // The threshold is not part of the choice, because the limit is worked out anew from the same
  // days while somebody types.
  const days = useLoaded({
    choice: [programCode, indicatorCode, geographyLevel, geographyCode],
    when: indicatorCode !== '' && Boolean(geographyCode),
    load: async signal => {
      const query = { programCode, indicatorCode, geographyLevel, geographyCode };
      return anomalyPoints(await surveillanceApiClient.getTrendsAnomalies(query, { signal }), undefined);
    },
  });
  const { usual, told, from, fired } = ruleEffect(form, days.data ?? []);
  // The order matters: without data ruleEffect gets an empty list and also says 0 days told, so
  // waiting, failure and loading must be ruled out before that 0 may mean that nobody reported.
  const known = () => {
    if (days.waiting) return <p>Choose what the rule watches, and where.</p>;
    if (!days.data)
      return days.error ? (
        <LoadFailed
          error={days.error}
          what="The cases of the last weeks could not be loaded."
          onRetry={days.reload}
          busy={days.refreshing}
        />
      ) : (
        <SkeletonRows />
      );
    if (told === 0) return <p>Nobody has reported this there in the last weeks.</p>;
    return (
      <>
        <p>
          <strong>
            {from === undefined ? 'No threshold yet' : `Alerts from ${counted(from, 'case')} a day`}
          </strong>
          {place} has had {usual.toFixed(1)} a day, on average of {told} days.
        </p>
        <Days days={days.data} from={from} />
        {fired !== undefined && (
          <p>
            It would have raised <b>{counted(fired, 'alert')}</b> in these {told} days.
          </p>
        )}
      </>
    );
  };
  const silence = { startDate: form.suppressionStartDate, endDate: form.suppressionEndDate };
  // An undefined data-endless leaves the attribute out, so it is there only for a silence without
  // an end.
  return (
    <aside className="sal-effect" aria-label="What this rule does">
      <h3>What this rule does</h3>
      {known()}
      {form.suppressionEnabled && (
        <p className="sal-silence" role="status" data-endless={!silence.endDate || undefined}>
          <IconBellOff size={18} aria-hidden />
          <span>
            <b>{silenceText(silence)}.</b>{' '}
            {silence.endDate
              ? 'After that the rule works again by itself.'
              : 'The rule stays silent until somebody changes it.'}
          </span>
        </p>
      )}
    </aside>
  );
}
