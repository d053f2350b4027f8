/*
 * Lists past reviews as a table, one row per review with its readings, control, checks and next
 * date. The column definitions are built from the catalogue, which supplies the names of
 * conditions, while the other codes get their words from the shared word lists. Small helpers turn
 * optional values into text and drop what was not recorded, so that a cell holds just what the
 * review contains, or a dash.
 */
import { formatDay } from '#core/kit/dates';
import { PageCard } from '#ui/page/PageCard';
import { CellLines } from '#ui/table/CellLines';
import { dayColumn, twoLines } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import type { NcdCatalogue, PastReview } from './ncdRecords';
import {
  ADHERENCE,
  ASSESSED,
  CHECK_LABELS,
  CHECK_RESULTS,
  COUNSELLING,
  GINA_LEVELS,
  SMOKING,
} from './ncdWords';

/**
 * Parts that are false, undefined or empty vanish together with their separator, so callers can
 * pass conditions directly. If nothing is left the result is an empty string, which callers test
 * for.
 */
const joined = (...parts: (string | false | undefined)[]) => parts.filter(Boolean).join(' · ');
/** No line ends between a value and what it is. */
const said = (value: number | undefined, before: string, after = '') =>
  value !== undefined && `${before}${value}${after}`.replaceAll(' ', '\u00a0');

/**
 * A systolic value without a diastolic one shows a question mark: 152 alone with a heart rate of
 * 70 reads "BP 152/? · HR 70". The BMI needs a weight in the same review, so it is not shown
 * without the measurement behind it.
 */
const readingsText = (review: PastReview): string =>
  joined(
    review.systolicBP !== undefined && `BP ${review.systolicBP}/${review.diastolicBP ?? '?'}`,
    said(review.heartRate, 'HR '),
    said(review.hba1c, 'HbA1c ', ' %'),
    said(review.fastingGlucose, 'FBG ', ' mg/dL'),
    said(review.randomGlucose, 'RBG ', ' mg/dL'),
    said(review.weightKg, '', ' kg'),
    said(review.weightKg && review.bmi, 'BMI '),
    said(review.peakFlow, 'PEF ', ' L/min'),
    review.asthmaControl && GINA_LEVELS.label(review.asthmaControl),
  ) || '—';

const columnsOf = (catalogue: NcdCatalogue): Column<PastReview>[] => {
  // A condition that the catalogue does not know, or knows without a label, appears under its
  // code, so its judgement is not lost from the row.
  const conditionLabel = (condition: string) =>
    catalogue.conditions.find(({ code }) => code === condition)?.label || condition;
  return [
    {
      id: 'day',
      title: 'Review',
      value: row => row.reviewedAt,
      width: 170,
      cell: twoLines(
        row => <b>{formatDay(row.reviewedAt)}</b>,
        row => row.reviewedBy,
      ),
    },
    {
      id: 'readings',
      title: 'Readings',
      whole: true,
      cell: row => {
        // An empty list joins to an empty string, which leaves out the whole advice line below.
        const advice = row.counselling.map(item => COUNSELLING.label(item)).join(', ');
        const lifestyle = joined(
          row.smoking && SMOKING.label(row.smoking),
          said(row.waistCircumference, 'waist ', ' cm'),
          said(row.totalCholesterol, 'chol ', ' mmol/L'),
        );
        return (
          <CellLines>
            {readingsText(row)}
            {lifestyle && <small>{lifestyle}</small>}
            {advice && <small>Advice: {advice}</small>}
            {row.notes && <small>{row.notes}</small>}
          </CellLines>
        );
      },
    },
    {
      id: 'control',
      title: 'Control, adherence',
      width: 190,
      cell: row => {
        const judged = Object.entries(row.conditionControl);
        const adherence = ADHERENCE.label(row.adherence);
        // The dash appears when all three sources are empty. An adherence without a label counts
        // as empty here, just as it does for its line further down.
        if (!row.asthmaControl && judged.length === 0 && !adherence) return '—';
        return (
          <CellLines>
            {row.asthmaControl && <small>{GINA_LEVELS.label(row.asthmaControl)}</small>}
            {judged.map(([condition, status]) => (
              <small key={condition}>
                {conditionLabel(condition)}: {ASSESSED.label(status).toLowerCase()}
              </small>
            ))}
            {adherence && <small>Medicines: {adherence.toLowerCase()}</small>}
          </CellLines>
        );
      },
    },
    {
      id: 'checks',
      title: 'Checks',
      width: 170,
      // Shows the checks that this review itself holds. The data-bad attribute is set for
      // "abnormal" and left off entirely otherwise, since undefined removes it from the markup.
      cell: row => {
        const checks = Object.entries(row.complications);
        if (checks.length === 0) return '—';
        return (
          <CellLines>
            {checks.map(([check, result]) => (
              <small key={check} className="nc-check" data-bad={result === 'abnormal' || undefined}>
                {CHECK_LABELS.label(check)}: {CHECK_RESULTS.label(result)}
              </small>
            ))}
          </CellLines>
        );
      },
    },
    dayColumn('next', 'Next review', row => row.nextReviewDate, { width: 115 }),
  ];
};

export const ReviewsView = ({
  catalogue,
  reviews,
}: {
  catalogue: NcdCatalogue;
  reviews: readonly PastReview[];
}) => (
  <PageCard title="Reviews" count={reviews.length} flush>
    <DataTable
      label="Reviews"
      people
      rows={reviews}
      columns={columnsOf(catalogue)}
      pageSize={10}
      empty="No review is recorded yet."
    />
  </PageCard>
);
