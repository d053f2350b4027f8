import type { TheatreBooking } from '#areas/theatre/services/operatingTheatresService';
import { lazyDialog } from '#ui/dialogs/lazyDialog';
import { LaterDialog } from '../profile/LaterDialog';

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
