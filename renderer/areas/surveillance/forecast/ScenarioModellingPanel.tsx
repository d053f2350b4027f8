/*
 * Draws the what-if chart of one scenario and, where the caller passes a handler, a small form
 * that orders reports. The untyped server answer is turned into points with a value and two
 * bounds, and the table, band, line and tooltip are all fed from that one list. The chosen
 * scenario is held by the parent: a tab click goes out through the callback and nothing is
 * remembered here. The report form keeps its own state and walks through generating, then queued
 * or failed, before its message fades.
 */
import { Button, Group, Select, Text } from '@mantine/core';
import { useEffect, useState } from 'react';
import { asNumber, asText, firstOf, inside, recordsIn } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { ChartFrame } from '#ui/charts/ChartFrame';
import { DateInput } from '#ui/inputs/DateInput';
import { ViewTabs } from '#ui/page/ViewTabs';
import { isoDateFromToday } from '../services/surveillanceDays';
import { IndexChart } from '../shared/IndexChart';
import { bandPath, type ChartBox, chartDay, hasDots, linePath } from '../shared/indexChartRules';
import { SCENARIO_MODES } from '../vocabulary';
import { buildScenarioNarrative, dateOf } from './chartData';

/**
 * The risk label is placed by hand against this box: 428 + 60 and 376 + 112 both end at 488, the
 * right edge. Whoever moves that edge has to move the label too.
 */
const BOX: ChartBox = { width: 500, height: 160, left: 40, right: 488, top: 12, bottom: 136 };
const PROJECTED = '#3B82F6';
/**
 * A known risk whose level is not listed here, or that has a score but no level, is drawn green.
 * Grey is kept for a risk of which neither was told.
 */
const RISK_COLORS: Readonly<Record<string, string>> = {
  critical: '#EF4444',
  high: '#F97316',
  moderate: '#EAB308',
};

/**
 * The bounds are plain numbers because missing ones are filled in when the rows are read, so the
 * drawing code need not check them.
 */
interface Projection {
  date?: string;
  projected: number;
  lower: number;
  upper: number;
}

/**
 * Rounding happens at display time; the chart itself is drawn from the unrounded figures.
 */
const columns = [
  { id: 'date', title: 'Day', value: ({ date }: Projection) => chartDay(date, '—') },
  { id: 'projected', title: 'Projected', value: ({ projected }: Projection) => Math.round(projected) },
  { id: 'lower', title: 'Lower', value: ({ lower }: Projection) => Math.round(lower) },
  { id: 'upper', title: 'Upper', value: ({ upper }: Projection) => Math.round(upper) },
];

/**
 * The scenario is not part of the request, which is why the form tells the reader that ordinary
 * reports are made.
 */
export interface ReportRequest {
  frequency: string;
  periodStart: string;
  periodEnd: string;
}

interface ScenarioModellingPanelProps {
  activeScenario: string;
  onScenarioChange: (scenario: string) => void;
  scenarios: unknown;
  /** What is projected. */
  subject: string;
  /** Left out where the person may not have reports made. */
  onGenerateReport?: (request: ReportRequest) => Promise<unknown>;
  /** What stands in place of the figures while there are none. */
  waiting?: string;
}

/** What would happen if: an outbreak, or a surge. */
export function ScenarioModellingPanel(props: ScenarioModellingPanelProps) {
  const { activeScenario, onScenarioChange, onGenerateReport } = props;
  const scenarios = inside(props.scenarios);
  const risk = inside(scenarios.outbreakRisk);
  const points = recordsIn(scenarios.forecasts).map((row): Projection => {
    // A row without a count stays in the list as 0, so places keep matching days. A missing bound
    // takes the projected value, which makes the band as thin as the line at that point.
    const projected = asNumber(row.projectedCount) ?? 0;
    return {
      date: dateOf(row),
      projected,
      upper: asNumber(row.upper95) ?? projected,
      lower: asNumber(row.lower95) ?? projected,
    };
  });
  const top = Math.max(1, ...points.map(({ upper }) => upper));
  // The axis starts 15 percent under the lowest bound, to show small changes, but not below zero.
  // A lowest bound of 40 and a highest of 60 give an axis from 34 to 60.
  const from = Math.max(0, 0.85 * Math.min(...points.map(({ lower }) => lower)));
  // The axis spans at least 1, or a flat series would leave no height to scale by. Where every
  // bound is 1, from is 0.85 and to becomes 1.85 instead of 1.
  const range = { from, to: Math.max(top, from + 1) };
  // Either a score or a level is enough to count as told. Without both, the label below turns
  // grey, grows wider and adds that the risk was not reported, because its figure falls back to 0.
  const isKnown = firstOf(risk.score, risk.level) !== undefined;
  // What nobody told must not look like "all is well".
  const tone = isKnown ? (RISK_COLORS[asText(risk.level)] ?? '#22C55E') : '#64748B';
  const days = (at: number) => chartDay(points[at]?.date);

  // One point makes no line, so it is handed to the frame as no rows, just like an empty forecast.
  // The day labels go to the first, middle and last point: with 7 points these are places 0, 3 and
  // 6.
  return (
    <ChartFrame
      title="Scenario modelling"
      detail={`What-if projections for resource planning · ${props.subject}`}
      rows={points.length > 1 ? points : []}
      columns={columns}
      height={180}
      empty={props.waiting ?? 'No projections returned for this scenario'}
      tools={
        <ViewTabs
          label="Scenario"
          value={activeScenario}
          onChange={onScenarioChange}
          options={Object.keys(SCENARIO_MODES).map(value => ({ value, label: value }))}
        />
      }
      foot={
        <>
          <div className="fc-narrative">
            <b>{activeScenario} projection</b>
            <span>{buildScenarioNarrative(inside(scenarios.scenario), risk)}</span>
          </div>
          {onGenerateReport && <ScenarioReport onGenerate={onGenerateReport} />}
        </>
      }
    >
      <IndexChart
        box={BOX}
        count={points.length}
        range={range}
        dayOf={days}
        labelled={[0, Math.floor(points.length / 2), points.length - 1]}
        dashedGrid
        mark={(at, { x, y }) => <circle cx={x(at)} cy={y(points[at]!.projected)} r={4} fill={PROJECTED} />}
        tip={at => {
          // Places count from zero, so the third point without a date is headed "Pt 3". The
          // interval is left out when its upper bound is 0.
          const { date, projected, lower, upper } = points[at]!;
          return (
            <>
              <b>{chartDay(date, `Pt ${at + 1}`)}</b>
              <div>Projected: {Math.round(projected)}</div>
              {upper > 0 && (
                <div>
                  95% CI: {Math.round(lower)}–{Math.round(upper)}
                </div>
              )}
            </>
          );
        }}
      >
        {scale => (
          <>
            <path
              fill={PROJECTED}
              opacity={0.15}
              d={bandPath(
                points.map(({ upper }) => upper),
                points.map(({ lower }) => lower),
                scale,
              )}
            />
            <path
              fill="none"
              stroke={PROJECTED}
              strokeWidth={2}
              d={linePath(
                points.map(({ projected }) => projected),
                scale,
              )}
            />
            {hasDots(points.length) &&
              points.map(({ projected }, at) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: a day is its place
                <circle key={at} cx={scale.x(at)} cy={scale.y(projected)} r={2} fill={PROJECTED} />
              ))}
            <rect
              x={isKnown ? 428 : 376}
              y={12}
              width={isKnown ? 60 : 112}
              height={18}
              rx={4}
              fill={tone}
              opacity={0.2}
            />
            <text x={482} y={25} textAnchor="end" style={{ fill: tone }} fontWeight={600}>
              Risk {Math.round(asNumber(risk.score) ?? 0)}%{!isKnown && ', not reported'}
            </text>
          </>
        )}
      </IndexChart>
    </ChartFrame>
  );
}

/**
 * No status at all means nothing is under way and there is nothing to say.
 */
type Status = { kind: 'generating' | 'queued' | 'failed'; text: string };

function ScenarioReport({ onGenerate }: { onGenerate: (request: ReportRequest) => Promise<unknown> }) {
  const [isOpen, setIsOpen] = useState(false);
  const [frequency, setFrequency] = useState('weekly');
  // The start dates are given as functions, so they are worked out once when the form is mounted
  // and not again at each render.
  const [start, setStart] = useState(() => isoDateFromToday(-7));
  const [end, setEnd] = useState(() => isoDateFromToday());
  const [status, setStatus] = useState<Status>();
  const isBusy = status?.kind === 'generating';
  // An ended status clears itself, after 3 seconds for success and 5 for failure. The cleanup
  // stops the old timer whenever the status changes or the form goes away; without it a timer from
  // an earlier run could wipe a newer message.
  useEffect(() => {
    // A running request has no time limit here: its text stays until the request ends.
    if (!status || status.kind === 'generating') return;
    const ending = setTimeout(() => setStatus(undefined), status.kind === 'queued' ? 3000 : 5000);
    return () => clearTimeout(ending);
  }, [status]);

  // Sends the form's values and turns the outcome into a status. Cancel merely hides the form, so
  // a request already sent goes on and still reports its end beside the button.
  const generate = async () => {
    if (isBusy) return;
    setStatus({ kind: 'generating', text: 'Generating…' });
    try {
      // The form closes after the request has succeeded. On failure it stays open with its values,
      // ready for another try.
      await onGenerate({ frequency, periodStart: start, periodEnd: end });
      setStatus({ kind: 'queued', text: 'Report queued successfully' });
      setIsOpen(false);
    } catch (error) {
      // The error may carry a list of messages in its data, one for each complaint; these are
      // joined into one line. Anything else goes through the common error text.
      const { message } = inside(inside(error).data);
      const text = Array.isArray(message)
        ? message.join('; ')
        : apiErrorMessage(error, 'Failed to generate report');
      setStatus({ kind: 'failed', text });
    }
  };
  return (
    <div className="fc-report">
      <Group gap="sm">
        <Button variant="default" size="xs" disabled={isBusy} onClick={() => setIsOpen(!isOpen)}>
          Generate Full Scenario Report
        </Button>
        {status && status.kind !== 'generating' && (
          <Text size="sm" c={status.kind === 'queued' ? 'green.8' : 'red.8'} role="status">
            {status.text}
          </Text>
        )}
      </Group>
      {isOpen && (
        <div className="fc-form">
          <p>
            This makes the ordinary {frequency} reports of these days. Others find them in the Report Center
            and may send them.
          </p>
          <Select
            label="Frequency"
            w={130}
            allowDeselect={false}
            data={[
              { value: 'weekly', label: 'Weekly' },
              { value: 'monthly', label: 'Monthly' },
            ]}
            value={frequency}
            onChange={chosen => setFrequency(chosen ?? 'weekly')}
          />
          <DateInput
            label="Period start"
            value={start}
            onChange={event => setStart(event.target.value)}
            w={160}
          />
          <DateInput label="Period end" value={end} onChange={event => setEnd(event.target.value)} w={160} />
          <Button variant="default" onClick={() => setIsOpen(false)}>
            Cancel
          </Button>
          <Button disabled={!start || !end || isBusy} onClick={generate}>
            {isBusy ? 'Generating…' : 'Generate'}
          </Button>
        </div>
      )}
    </div>
  );
}
