/*
 * Shows the supervisor the shared report screen, filled with the workshop's reports, mail contacts
 * and schedule, and everybody else their own jobs. The catalogue is grouped once when the module
 * loads; contacts, months and the fixed schedule lines are worked out from the settings and the
 * facility's day on render. The addresses in the settings feed both the contacts and the lines
 * about what is sent by itself.
 */
import { addDaysIso } from '#core/display/facilityTime';
import { useFacilityClock } from '#ui/data/useFacilityClock';
import { usualParams } from '#ui/server-reports/reportParams';
import { ServerReports } from '#ui/server-reports/ServerReports';
import type { ScreenProps } from '#ui/shell/screen';
import { TechnicianJobsPage } from '../home/TechnicianJobsPage';
import type { MaintenanceSettings } from '../services/maintenanceRecords';
import { maintenanceService } from '../services/maintenanceService';
import { useWorkshop } from '../shared/workshop';
import { MAINTENANCE_REPORT_CATALOGUE, MAINTENANCE_REPORT_GROUPS } from '../vocabulary';

/**
 * Groups keep the order of MAINTENANCE_REPORT_GROUPS and reports that of the catalogue. A report
 * whose group is not listed there would not appear.
 */
const GROUPS = MAINTENANCE_REPORT_GROUPS.map(([id, caption]) => ({
  caption,
  reports: MAINTENANCE_REPORT_CATALOGUE.filter(({ group }) => group === id).map(report => ({
    ...report,
    note: id === 'Registers' ? 'Register' : undefined,
  })),
}));

/** The addresses of the settings, each once. */
export function savedReportContacts({ emails }: Pick<MaintenanceSettings, 'emails'>) {
  // The order counts twice: the first label wins for a repeated address, and the first contact is
  // the recipient filled in for an email.
  const known = [
    ...emails.monthly.map(email => ({ label: 'Management', email })),
    ...emails.reminder.map(email => ({ label: 'Procurement reminder', email })),
    ...(emails.copyTo ? [{ label: 'Copy', email: emails.copyTo }] : []),
  ];
  // Keeps an entry only where it is the first with its address. One that is both in monthly and in
  // copyTo stays once, as "Management". The comparison is exact, so different capitals make two
  // contacts.
  return known.filter(({ email }, at) => known.findIndex(each => each.email === email) === at);
}

interface MaintenanceReportsPageProps extends ScreenProps {
  /** What opens first. */
  report?: string;
}

/** Reports are the supervisor's; a technician who comes here is shown their own jobs. */
export function MaintenanceReportsPage(props: MaintenanceReportsPageProps) {
  // The choice is made here and not inside Reports, so that the hooks of Reports run only for a
  // supervisor and never after an early return.
  const { isSupervisor } = useWorkshop();
  return isSupervisor ? <Reports {...props} /> : <TechnicianJobsPage {...props} />;
}

/** Every report of the workshop, and those that are sent by themselves. */
function Reports({ report = 'monthly' }: MaintenanceReportsPageProps) {
  const { tz, settings } = useWorkshop();
  const { day: today } = useFacilityClock(tz);
  const { month } = usualParams(today);
  // Goes to the first of this month, one day back, and cuts off the day. Any day in January thus
  // gives December of the year before, and the length of a month does not matter.
  const lastMonth = addDaysIso(`${today.slice(0, 7)}-01`, -1).slice(0, 7);
  const contacts = savedReportContacts(settings);
  const { monthly, reminder } = settings.emails;
  return (
    <ServerReports
      detail="Every report comes from the registers, so nothing is compiled by hand. Print, save, export or email."
      groups={GROUPS}
      first={report}
      today={today}
      // The monthly report is about a month that is over.
      params={{ month: { ...month!, first: key => (key === 'monthly' ? lastMonth : today.slice(0, 7)) } }}
      service={maintenanceService}
      mail={{
        contacts,
        // Only the first contact is filled in, a Management address where there is one. Without
        // contacts the list is empty.
        recipients: () => contacts.slice(0, 1).map(({ email }) => email),
        from: 'Facilities Management',
        note: 'Sent from Velto with your name as sender. Each send is logged.',
        inText: label => label.toLowerCase(),
      }}
      schedule={{
        first: { cadence: 'daily', at: '16:00' },
        report: 'open-jobs',
        note: 'Monthly reports cover the month before; weekly ones the last seven days; daily ones the day so far.',
        fixed: [
          ...(monthly.length > 0
            ? [
                {
                  title: 'Monthly report to Management',
                  text: `1st of the month, 07:00. To ${monthly.join(', ')}`,
                },
              ]
            : []),
          ...(reminder.length > 0
            ? [{ title: 'Procurement reminder', text: `Mondays 07:00. To ${reminder.join(', ')}` }]
            : []),
        ],
        foot: 'The monthly report and Monday reminder go to the addresses in Settings, Maintenance setup.',
      }}
    />
  );
}
