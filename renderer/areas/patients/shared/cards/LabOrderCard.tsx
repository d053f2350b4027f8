/*
 * Shows one lab order together with what is known of its report. The caller loads the report and
 * passes it in, and the card tells four states apart: still loading, failed to load, absent, and
 * present. The foot names that state, and only a present report brings the values and the button
 * that opens it. Colours and the wording for a missing report come from the card vocabulary, the
 * ranking of values from the result texts.
 */
import type { TestNames } from '#areas/laboratory/services/labCatalogService';
import type { LabReport } from '#areas/laboratory/services/labReport';
import type { LabResult } from '#areas/laboratory/services/labResult';
import { formatDay } from '#core/kit/dates';
import { inCapitals, inWords } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { type ChartLabOrder, labOrderName } from '../orders/labOrders';
import { isOver } from '../orders/orderTab';
import { resultFlag, resultRank, resultValue } from '../results/resultTexts';
import { labColor, withoutReport } from './cardVocabulary';
import { PriorityTag, VisitCard } from './VisitCard';

interface LabOrderCardProps {
  order: ChartLabOrder;
  names: TestNames;
  /** Null when it could not be loaded, undefined when there is none. */
  report?: LabReport | null;
  /** The reports are still on their way. */
  loading?: boolean;
  /**
   * Called only with a report that is present, since the button is not drawn otherwise.
   */
  onOpenReport: (report: LabReport, order: ChartLabOrder) => void;
}

const AWAITED = 'Report not yet available — awaiting lab dispatch';

/** Whoever compares two values should not have to open two reports. */
const Values = ({ of: results }: { of: readonly LabResult[] }) => (
  <p className="pc-values">
    {results
      .toSorted((a, b) => resultRank(b) - resultRank(a))
      .map((result, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: one test may have been made twice
        <span key={place} data-rank={resultRank(result)}>
          {result.testName} {resultValue(result) || 'no value'}
          {resultRank(result) > 0 && ` (${resultFlag.label(result.flag).toLowerCase()})`}
        </span>
      ))}
  </p>
);

export function LabOrderCard({ order, names, report, loading, onOpenReport }: LabOrderCardProps) {
  // The order of the tests matters: while loading, neither null nor undefined says anything yet.
  // After that null means the load failed, and undefined falls through to the order's status,
  // where a cancelled order is told that no report will come. The text is used only when there is
  // no report.
  const missing = loading
    ? 'Looking for the report…'
    : report === null
      ? 'The report could not be loaded.'
      : withoutReport(order.status, AWAITED);
  // A rejected sample asks for a new one only while that can still help: not once the order is
  // over, and not when a report has arrived all the same.
  const spoiled = order.isSampleRejected && !isOver(order.status) && !report;
  // Comparing with true makes a missing report and an unset mark both count as not critical. The
  // same value sets the card's edge and the warning in its foot, so the two agree.
  const isCritical = report?.hasCritical === true;
  const available = isCritical ? (
    <span className="pc-warning">⚠ Report available (critical)</span>
  ) : (
    'Report available'
  );
  return (
    <VisitCard
      date={formatDay(order.requestedAt, 'numeric', '--')}
      item={order}
      chip={<Tag color={labColor(order.status)}>{inCapitals(order.status) || 'Pending'}</Tag>}
      edge={isCritical ? 'critical' : undefined}
      title={labOrderName(order, names)}
      foot={report ? available : missing}
      open={report ? { label: 'View & Print →', onClick: () => onOpenReport(report, order) } : undefined}
    >
      <PriorityTag of={order.priority} status={order.status} critical={['stat']} />
      {spoiled && (
        <p className="pc-line pc-warning">
          {['The sample has to be taken again', inWords(order.sampleCondition), order.rejectionReason]
            .filter(Boolean)
            .join('. ')}
        </p>
      )}
      {report && <Values of={report.results} />}
    </VisitCard>
  );
}
