/*
 * Boils the record of a patient with chronic conditions down to two figures: a cardiovascular risk
 * card and a body drawing with the screening checks. riskFactors and riskOf are plain functions
 * whose results are the two props of CardiovascularRiskCard, so the card itself only counts and
 * draws. ScreeningBundleFigure takes the patient directly and settles, check by check, whether a
 * review or a separately recorded check has the newer finding. Nothing here loads or saves: trends
 * may still be missing when riskOf runs, and recording a check is left to the caller through
 * onRecord.
 */
import { Button } from '@mantine/core';
import type { Enrolment } from '#areas/departments/services/enrolment';
import { type CardiovascularRiskAssessment, cardiovascularRisk } from '#core/clinical/chronicCare';
import { ageOf, formatDay, timeNow } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { PageCard } from '#ui/page/PageCard';
import { bmiBand } from '../shared/bmiBand';
import type { NcdPatient, NcdTrends } from './ncdRecords';
import { ACTIVITY, ALCOHOL, CHECK_LABELS, CHECK_RESULTS, SMOKING } from './ncdWords';
import { latestWith } from './reviewRules';

/**
 * The card looks up risk.band here with a non-null assertion, and the key type is a plain string.
 * A new band without an entry would therefore compile and then throw while the card renders.
 */
const BANDS: Readonly<Record<string, readonly [label: string, color: string]>> = {
  high: ['High', 'urgent'],
  none: ['No criterion', 'neutral'],
  unknown: ['Not enough data', 'warning'],
};

/**
 * The day belongs to the review that supplied this value, so factors in one list may carry
 * different days. The card uses text as the React key, so two factors must not read the same.
 */
export interface RiskFactor {
  text: string;
  at: string;
  isBad: boolean;
}

/** What somebody could change, with the day on which it was asked or measured. */
export function riskFactors(
  { reviews }: Pick<NcdPatient, 'reviews'>,
  { gender, dateOfBirth }: Pick<Enrolment, 'gender' | 'dateOfBirth'>,
): RiskFactor[] {
  // A gender that begins with f, in either case, gets 80 cm; everything else, an empty string
  // included, gets 94. The limit itself still passes: 94 is not bad against 94, but 95 is.
  const waistLimit = /^f/i.test(gender) ? 80 : 94;
  // Gives a list of one or none, so that the spreads below simply skip a factor without a value.
  const factor = <
    Name extends
      | 'smoking'
      | 'alcohol'
      | 'physicalActivity'
      | 'bmi'
      | 'waistCircumference'
      | 'totalCholesterol',
  >(
    name: Name,
    say: (value: NonNullable<(typeof reviews)[number][Name]>) => [text: string, isBad: boolean] | undefined,
  ): RiskFactor[] => {
    // Looked up for each factor separately: a review that left out the waist doesn't hide a waist
    // measured at another one.
    const review = latestWith(reviews, name);
    const said = review && say(review[name] as NonNullable<(typeof reviews)[number][Name]>);
    return said ? [{ text: said[0], isBad: said[1], at: review.reviewedAt }] : [];
  };
  // This order is the order on the card. The limits differ in kind: cholesterol is bad from 5
  // upwards, so 4.9 passes and 5 doesn't, while the waist must exceed its limit.
  return [
    ...factor('smoking', value => [SMOKING.label(value), value === 'current']),
    ...factor('alcohol', value => [`Alcohol: ${ALCOHOL.label(value).toLowerCase()}`, value === 'heavy']),
    ...factor('physicalActivity', value => [ACTIVITY.label(value), value !== 'active']),
    ...factor('bmi', value => {
      // Without a band there is nothing to judge the number by, so the BMI is then left out
      // altogether.
      const band = bmiBand(value, dateOfBirth);
      return band && [`BMI ${value} — ${band.label}`, band.tone !== 'ok'];
    }),
    ...factor('waistCircumference', value => [`Waist ${value} cm`, value > waistLimit]),
    ...factor('totalCholesterol', value => [`Cholesterol ${value} mmol/L`, value >= 5]),
  ];
}

/**
 * Gathers the input for cardiovascularRisk. Without trends, an unknown band gets a single reason
 * that speaks of loading; a band that was reached without the pressure keeps its own reasons. With
 * trends loaded but no reading in them, the result also stays as it came.
 */
export function riskOf(
  patient: NcdPatient,
  trends: NcdTrends | undefined,
  dateOfBirth: string,
): CardiovascularRiskAssessment {
  // Cholesterol comes from the reviews, not from the trends, so it is there even before the trends
  // have loaded.
  const measured = latestWith(patient.reviews, 'totalCholesterol');
  // Conditions that are no longer active don't count. The last pressure in the list is taken as
  // the current one, which needs trends.bp to run from oldest to newest.
  const risk = cardiovascularRisk({
    age: ageOf(dateOfBirth),
    conditions: patient.conditions
      .filter(({ status }) => status === 'active')
      .map(({ condition }) => condition),
    pressure: trends?.bp.at(-1),
    cholesterol: measured && { value: measured.totalCholesterol!, at: measured.reviewedAt },
  });
  // What was not loaded is not what nobody has measured.
  return risk.band === 'unknown' && !trends ? { ...risk, reasons: ['Blood pressure not loaded'] } : risk;
}

interface RiskProps {
  risk: CardiovascularRiskAssessment;
  factors: readonly RiskFactor[];
}

/** The risk by the criteria of the protocol, and below it what the patient could change. */
export function CardiovascularRiskCard({ risk, factors }: RiskProps) {
  const [label, color] = BANDS[risk.band]!;
  // Good factors are listed too but not counted: five factors, two of them bad, read "2 to work
  // on".
  const toWorkOn = factors.filter(({ isBad }) => isBad).length;
  return (
    <PageCard title="Cardiovascular risk" tools={<Tag color={color}>{label}</Tag>}>
      <p className="nc-hint">WHO PEN criteria</p>
      <ul className="nc-facts" aria-label={`Cardiovascular risk: ${label}. ${risk.reasons.join('. ')}.`}>
        {risk.reasons.map(reason => (
          <li key={reason} data-bad={risk.band === 'high' || undefined}>
            {reason}
          </li>
        ))}
      </ul>
      {risk.chartWouldRefine && (
        <p className="nc-hint">
          A 10-year WHO risk chart is not loaded, so low and moderate risk cannot be told apart — this is not
          a low-risk result.
        </p>
      )}
      {factors.length > 0 && (
        <>
          <h4 className="nc-head">
            Risk factors <small>{toWorkOn} to work on</small>
          </h4>
          <ul
            className="nc-facts"
            aria-label={`Risk factors: ${factors.map(({ text }) => text).join(', ')}.`}
          >
            {factors.map(({ text, at, isBad }) => (
              <li key={text} data-bad={isBad || undefined} title={`Of ${formatDay(at)}`}>
                {text} <small>{formatDay(at)}</small>
              </li>
            ))}
          </ul>
        </>
      )}
    </PageCard>
  );
}

/** Where each check looks. */
const PLACES: Readonly<Record<string, readonly [x: number, y: number]>> = {
  eyes: [54, 13],
  ecg: [54, 42],
  egfr: [56, 62],
  urine_acr: [44, 72],
  feet: [43, 147],
};
/**
 * Milliseconds in a mean month of 30.44 days; good enough for an age in whole months, not for due
 * dates.
 */
const MONTH = 2_630_016_000;

interface BundleProps {
  patient: NcdPatient;
  checks: readonly string[];
  /**
   * Milliseconds since the epoch; it only serves to tell how many months ago a result was.
   */
  today?: number;
  /** Records one that is due. */
  onRecord?: (check: string) => void;
}

/** The yearly checks for complications, each at its place on the body. */
export function ScreeningBundleFigure({
  patient,
  checks,
  today = timeNow().getTime(),
  onRecord,
}: BundleProps) {
  // The patient's own checks are renamed because the checks prop is something else: the names to
  // show, not the results.
  const { bundle, reviews, checks: recorded } = patient;
  // A check without a place on the body drops out of the drawing, the list and the counts alike.
  const shown = checks.filter(check => PLACES[check]);
  if (shown.length === 0) return null;
  const rows = shown.map(check => {
    const item = bundle.items.find(each => each.check === check);
    // "Not done" is no finding: it doesn't take the place of an earlier one.
    const isFinding = (result = '') => result !== '' && result !== 'not_done';
    // find stops at the first match, so this is the newest finding only if reviews run from newest
    // to oldest. The same holds for the recorded checks below.
    const review = reviews.find(({ complications }) => isFinding(complications[check]));
    const entry = recorded.find(each => each.check === check && each.assessedAt && isFinding(each.result));
    // The days are compared as text, so the time is cut off the review first. A check of
    // 2024-03-05 then equals a review of 2024-03-05T09:30 and wins the tie; uncut, the longer text
    // would count as later and the review would win.
    const latest =
      entry && (!review || entry.assessedAt >= review.reviewedAt.slice(0, 10))
        ? { result: entry.result, at: entry.assessedAt }
        : review && { result: review.complications[check]!, at: review.reviewedAt };
    return { check, item, latest, isAbnormal: latest?.result === 'abnormal' };
  });
  const current = rows.filter(({ item }) => item?.state === 'current').length;
  const abnormal = rows.filter(({ isAbnormal }) => isAbnormal);
  // An abnormal result is added to the states that aren't current, so it stays visible once the
  // check falls due again. A current check names its result anyway.
  const detailOf = ({ item, latest, isAbnormal }: (typeof rows)[number]) => {
    const before = isAbnormal ? ` · abnormal ${formatDay(latest?.at)}` : '';
    if (!item || item.state === 'never') return `Never done${before}`;
    if (item.state === 'ordered') return `Ordered, no result yet${before}`;
    if (item.state !== 'current')
      return `${item.state}${item.nextDueAt ? ` since ${formatDay(item.nextDueAt)}` : ''}${before}`;
    // Rounded to the nearest month: 45 days give 1, 46 days give 2. A result dated after today
    // counts as 0 months instead of a negative number.
    const months = latest && Math.max(0, Math.round((today - Date.parse(latest.at)) / MONTH));
    // Months are tested against undefined because 0 is a real age and must still show as "0mo
    // ago".
    return [
      item.grade,
      latest && CHECK_RESULTS.label(latest.result),
      months !== undefined && `${months}mo ago`,
    ]
      .filter(Boolean)
      .join(' · ');
  };
  // Abnormal results go first, even when the bundle is complete. If the bundle brings no
  // outstanding count, it is worked out from the rows: five rows with three current leave 2 to do.
  const caption =
    abnormal.length > 0
      ? `${abnormal.length} abnormal`
      : bundle.complete
        ? 'bundle complete'
        : `${bundle.outstanding ?? rows.length - current} still to do`;
  // The drawing is hidden from screen readers, so this label has to carry the count and the
  // abnormal checks in words.
  const words = [
    `Screening bundle: ${current} of ${rows.length} checks up to date`,
    abnormal.length > 0 && `, abnormal: ${abnormal.map(({ check }) => CHECK_LABELS.label(check)).join(', ')}`,
  ];
  return (
    <section aria-label={`${words.filter(Boolean).join('')}.`}>
      <h4 className="nc-head">
        Screening bundle{' '}
        <small>
          {current}/{rows.length} up to date · {caption}
        </small>
      </h4>
      <div className="nc-bundle">
        <svg className="nc-body" viewBox="0 0 100 156" aria-hidden="true">
          <path d="M50 4a10 11 0 1 1-.1 0M45 25h10v5h12q8 1 9 10l4 38h-8l-5-30-2 34 1 66h-11l-4-52-4 52H38l1-66-2-34-5 30h-8l4-38q1-9 9-10h8z" />
          {rows.map(({ check, item, isAbnormal }) => (
            <g key={check}>
              {isAbnormal && item?.state === 'current' && (
                <circle className="nc-halo" cx={PLACES[check]![0]} cy={PLACES[check]![1]} r={7} />
              )}
              <circle
                data-state={item?.state ?? 'never'}
                cx={PLACES[check]![0]}
                cy={PLACES[check]![1]}
                r={4}
              />
            </g>
          ))}
        </svg>
        <ul>
          {rows.map(row => {
            // A check that the bundle doesn't list counts as never done, as in detailOf, and so
            // can be recorded. An ordered check gets no button, since its result is still awaited.
            const state = row.item?.state ?? 'never';
            return (
              <li key={row.check} data-state={state}>
                <div>
                  <b>{CHECK_LABELS.label(row.check)}</b>
                  <small data-bad={row.isAbnormal || undefined}>{detailOf(row)}</small>
                </div>
                {onRecord && (state === 'never' || state === 'due') && (
                  <Button size="compact-sm" variant="light" onClick={() => onRecord(row.check)}>
                    Record
                  </Button>
                )}
              </li>
            );
          })}
        </ul>
      </div>
    </section>
  );
}
