import type { TestNames } from '#areas/laboratory/services/labCatalogService';
import type { LabReport } from '#areas/laboratory/services/labReport';
import { formatDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { type ChartLabOrder, labOrderName } from '../orders/labOrders';
import { inWords, labColor } from './cardVocabulary';
import { PriorityTag, VisitCard } from './VisitCard';

interface LabOrderCardProps {
  order: ChartLabOrder;
  names: TestNames;
  /** Null when it could not be loaded, undefined when there is none. */
  report?: LabReport | null;
  /** The reports are still on their way. */
  loading?: boolean;
  onOpenReport: (report: LabReport, order: ChartLabOrder) => void;
}

const AWAITED = 'Report not yet available — awaiting lab dispatch';

export function LabOrderCard({ order, names, report, loading, onOpenReport }: LabOrderCardProps) {
  const missing = loading
    ? 'Looking for the report…'
    : report === null
      ? 'The report could not be loaded.'
      : AWAITED;
  const isCritical = report?.hasCritical === true;
  const available = isCritical ? (
    <span className="pc-warning">⚠ Report available (critical)</span>
  ) : (
    'Report available'
  );
  return (
    <VisitCard
      date={formatDay(order.requestedAt, 'numeric', '--')}
      chip={<Tag color={labColor(order.status)}>{inWords(order.status) || 'Pending'}</Tag>}
      edge={isCritical ? 'critical' : undefined}
      title={labOrderName(order, names)}
      foot={report ? available : missing}
      open={report ? { label: 'View & Print →', onClick: () => onOpenReport(report, order) } : undefined}
    >
      <PriorityTag of={order.priority} critical={['stat']} />
    </VisitCard>
  );
}
