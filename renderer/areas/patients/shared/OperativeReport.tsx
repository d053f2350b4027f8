import type { TheatreBooking } from '#areas/theatre/services/operatingTheatresService';
import { Dialog } from '#ui/dialogs/Dialog';
import { PatientView } from './patientParts';

export interface OperativeReportProps {
  bookingId: string;
  booking: TheatreBooking;
  /** Whether this person may publish what they wrote. */
  canPublish: boolean;
  onPublished: () => void;
  onClose: () => void;
}

declare module '../services/patientParts' {
  interface PatientViews {
    operativeReport: OperativeReportProps;
  }
}

/** The report of an operation, once operating theatres bring theirs. */
export const OperativeReport = (props: OperativeReportProps) => (
  <PatientView
    view="operativeReport"
    otherwise={
      <Dialog title="The operative report" onClose={props.onClose}>
        The operative report is not available yet.
      </Dialog>
    }
    {...props}
  />
);
