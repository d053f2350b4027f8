import type { ConsultationRequest } from '#areas/doctor/services/consultationRequestsService';
import type { TheatreBooking } from '#areas/theatre/services/operatingTheatresService';
import { lazyDialog } from '#ui/dialogs/lazyDialog';
import { LaterDialog } from '../profile/LaterDialog';
import type { ChartPatient } from './chartTypes';

// What the chart opens of other subsystems. Each stands in until its subsystem brings its own: then the
// import there takes its place here, and nothing else changes.

interface ReportDialogProps {
  /** Whether this person may publish what they wrote. */
  canPublish: boolean;
  onPublished: () => void;
  onClose: () => void;
}

export const OperativeReportModal = ({
  onClose,
}: ReportDialogProps & { bookingId: string; booking: TheatreBooking }) => (
  <LaterDialog what="The operative report" onClose={onClose} />
);

export const DischargeSummaryModal = lazyDialog(() =>
  import('#areas/inpatient/shared/inpatientDialogs').then(module => module.DischargeSummaryEditor),
);

export const DepartmentConsultationRequestModal = ({
  onClose,
}: {
  patient: ChartPatient;
  onClose: () => void;
  onSuccess: (request?: ConsultationRequest) => void;
}) => <LaterDialog what="Requesting a consultation" onClose={onClose} />;
