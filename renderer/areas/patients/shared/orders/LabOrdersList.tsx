import { Alert } from '@mantine/core';
import { type ReactNode, useState } from 'react';
import type { LabReport } from '#areas/laboratory/services/labReport';
import { Loaded } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useAllThere } from '#ui/data/useAllThere';
import type { LoadedState } from '#ui/data/useLoaded';
import { LabOrderCard } from '../cards/LabOrderCard';
import { LabReportDialog } from './LabReportDialog';
import type { ChartLabOrder } from './labOrders';
import { useLabOrders } from './useLabOrders';

interface LabOrdersListProps {
  patientId: string;
  patientName: string;
  patientNumber?: string;
}

/** Their values make the cards three times as high, and are asked for only when the orders have come. */
const OnceThere = ({ from, children }: { from: LoadedState<unknown>; children: ReactNode }) =>
  useAllThere(from) ? children : <SkeletonRows />;

/** The laboratory orders of a patient, each with the way to its report. */
export function LabOrdersList({ patientId, ...patient }: LabOrdersListProps) {
  const { orders, reports } = useLabOrders(patientId);
  const [open, setOpen] = useState<{ report: LabReport; order: ChartLabOrder }>();
  return (
    <>
      <Loaded
        from={orders}
        failed="The laboratory orders could not be loaded."
        isEmpty={data => data.orders.length === 0}
        empty="No laboratory orders"
      >
        {data => (
          <>
            {data.isPartial && (
              <Alert color="warning" m="md" mb={0}>
                The laboratory could not be reached: orders that only it knows are missing here.
              </Alert>
            )}
            <OnceThere from={reports}>
              <div className="pc-list">
                {data.orders.map(order => (
                  <LabOrderCard
                    key={order._id}
                    order={order}
                    names={data.names}
                    report={reports.error && !reports.data ? null : reports.data?.get(order._id)}
                    loading={reports.loading}
                    onOpenReport={(report, of) => setOpen({ report, order: of })}
                  />
                ))}
              </div>
            </OnceThere>
          </>
        )}
      </Loaded>
      {open && <LabReportDialog {...patient} {...open} onClose={() => setOpen(undefined)} />}
    </>
  );
}
