/*
 * Wraps the shared email dialog for one kitchen report. The kitchen's settings supply the
 * contacts, the note and the first draft, and what the dialog hands back goes to the catering
 * service together with the same params that the draft was made from.
 */
import { EmailReportDialog } from '#ui/server-reports/EmailReportDialog';
import type { ReportParams } from '#ui/server-reports/reportParams';
import { firstEmail } from '#ui/server-reports/reportService';
import { cateringService } from '../services/cateringService';
import { useKitchen } from '../shared/kitchen';
import { CATERING_REPORT_CATALOGUE } from '../vocabulary';
import { cateringMail } from './reportMail';

interface CateringEmailReportDialogProps {
  report: string;
  params: ReportParams;
  onClose: () => void;
}

/** Sends one of the kitchen's reports from another screen. */
export function CateringEmailReportDialog({ report, params, onClose }: CateringEmailReportDialogProps) {
  const { settings } = useKitchen();
  const mail = cateringMail(settings);
  // A key that is not in the catalogue gives an empty label and no error.
  const label = CATERING_REPORT_CATALOGUE.find(({ key }) => key === report)?.label ?? '';
  return (
    <EmailReportDialog
      contacts={mail.contacts}
      first={firstEmail(report, label, params, mail)}
      note={mail.note}
      send={email => cateringService.emailReport(report, { params, ...email })}
      onClose={onClose}
    />
  );
}
