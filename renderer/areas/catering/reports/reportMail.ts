/*
 * Turns the kitchen's email settings into what report mails need: the contacts to pick from, the
 * recipients suggested for a report, and the sender and note.
 */
import type { ReportMail } from '#ui/server-reports/reportService';
import type { ReportContact } from '#ui/server-reports/schedules';
import type { CateringSettings } from '../services/cateringRecords';

/** The addresses that the kitchen's settings know. */
export const reportRecipientOptions = ({ emails }: CateringSettings): ReportContact[] => [
  ...(emails.accounts ? [{ label: 'Accounts', email: emails.accounts }] : []),
  ...emails.nurseManagers.map(email => ({ label: 'Nurse unit managers', email })),
];

export function cateringMail(settings: CateringSettings): ReportMail {
  // The order counts, as most reports suggest the first two: Accounts and one nurse manager, or
  // two managers where no accounts address is set. A requisition without that address suggests
  // nobody.
  const contacts = reportRecipientOptions(settings);
  const addresses = (list: readonly ReportContact[]) => list.map(({ email }) => email);
  return {
    contacts,
    // An order goes to whoever pays for it.
    recipients: report =>
      addresses(
        report === 'requisition'
          ? contacts.filter(({ label }) => label === 'Accounts')
          : contacts.slice(0, 2),
      ),
    from: 'Catering Services',
    note: 'Sent from Velto with your name as sender. Each send is logged with the document.',
  };
}
