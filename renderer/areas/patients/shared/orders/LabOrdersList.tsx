import { Alert } from '@mantine/core';
import { useState } from 'react';
import type { LabReport } from '#areas/laboratory/services/labReport';
import { Loaded } from '#ui/data/Loaded';
import { LabOrderCard } from '../cards/LabOrderCard';
import { LabReportDialog } from './LabReportDialog';
import type { ChartLabOrder } from './labOrders';
import { useLabOrders } from './useLabOrders';

interface LabOrdersListProps {
  patientId: string;
  patientName: string;
  patientNumber?: string;
}

/** The laboratory orders of a patient, each with the way to its report. */
export function LabOrdersList({ patientId, ...patient }: LabOrdersListProps) {
  const { orders, reports } = useLabOrders(patientId);
  const [open, setOpen] = useState<{ report: LabReport; order: ChartLabOrder }>();
  return (
    <>
      <Loaded
        from={orders}
        // Its values make a card three times as high.
        also={[reports]}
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
          </>
        )}
      </Loaded>
      {open && <LabReportDialog {...patient} {...open} onClose={() => setOpen(undefined)} />}
    </>
  );
}
