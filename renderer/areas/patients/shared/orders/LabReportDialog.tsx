import type { LabReport } from '#areas/laboratory/services/labReport';
import { PatientView } from '../patientParts';
import type { ChartLabOrder } from './labOrders';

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
  const { patient: whose, requestNumber, requestedAt } = report.order;
  const { patientNumber: mrn = '' } = patient;
  const known = {
    ...report.order,
    patient: whose.name ? whose : { ...whose, name: patient.patientName, mrn, numbers: mrn ? [mrn] : [] },
    requestNumber: requestNumber || order.requestNumber,
    requestedAt: requestedAt || order.requestedAt,
  };
  return <PatientView view="labReport" report={{ ...report, order: known }} onClose={onClose} />;
}
