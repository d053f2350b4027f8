import { lazy, Suspense } from 'react';
import type { LabReport } from '#areas/laboratory/services/labRequestsService';
import { type ChartLabOrder, labOrderDate } from './labOrders';

const LabReportView = lazy(async () => ({
  default: (await import('#areas/laboratory/shared/report/LabReportView')).LabReportView,
}));

interface LabReportDialogProps {
  order: ChartLabOrder;
  report: LabReport;
  /** Printed above the results, so that no sheet is without a name. */
  patientName: string;
  patientNumber?: string;
  onClose: () => void;
}

/** The results of one laboratory order, as the laboratory itself reads, prints and keeps them. */
export function LabReportDialog({ order, report, onClose, ...patient }: LabReportDialogProps) {
  const known = {
    patientName: patient.patientName,
    patientMrn: patient.patientNumber,
    requestNumber: order.requestNumber,
    requestDate: labOrderDate(order),
  };
  return (
    <Suspense>
      <LabReportView report={{ ...known, ...report }} onClose={onClose} />
    </Suspense>
  );
}
