/** Monday first, as the servers' schedules count them. */
export const SCHEDULE_WEEKDAY_NAMES = 'Monday Tuesday Wednesday Thursday Friday Saturday Sunday'.split(' ');

export const SCHEDULE_CADENCE_LABELS: Readonly<Record<string, string>> = {
  daily: 'Daily',
  weekly: 'Weekly',
  monthly: 'Monthly',
};

/** An e-mail with a report that the server sends by itself. */
export interface ReportSchedule {
  _id: string;
  /** The key of the report. */
  report: string;
  cadence: string;
  /** "HH:MM" */
  at: string;
  recipients: readonly string[];
  /** Of a weekly one; 0 is Monday. */
  dayOfWeek?: number;
  /** Of a monthly one; 1 to 28, which every month has. */
  dayOfMonth?: number;
}

/** One that is written or changed; only one that exists has its identifier. */
export type EditedSchedule = Partial<ReportSchedule> & Omit<ReportSchedule, '_id'>;

/** An address that the facility's settings know, offered as it is. */
export interface ReportContact {
  label: string;
  email: string;
}

const ENDINGS: Readonly<Record<number, string>> = { 1: 'st', 2: 'nd', 3: 'rd', 21: 'st', 22: 'nd', 23: 'rd' };
const ordinal = (day: number) => `${day}${ENDINGS[day] ?? 'th'}`;

/** "Monthly on the 22nd at 07:00. To accounts@hospital.org" */
export function scheduleInWords(schedule: Omit<ReportSchedule, '_id'>): string {
  const { cadence, at, recipients, dayOfWeek = 0, dayOfMonth = 1 } = schedule;
  const day =
    cadence === 'monthly'
      ? ` on the ${ordinal(dayOfMonth)}`
      : cadence === 'weekly'
        ? ` on ${SCHEDULE_WEEKDAY_NAMES[dayOfWeek] ?? SCHEDULE_WEEKDAY_NAMES[0]}`
        : '';
  return `${SCHEDULE_CADENCE_LABELS[cadence] ?? cadence}${day} at ${at}. To ${recipients.join(', ')}`;
}

/** What is sent of a schedule: only the day that its rhythm has. */
export const scheduleBody = ({
  report,
  cadence,
  at,
  recipients,
  dayOfWeek,
  dayOfMonth,
}: Omit<ReportSchedule, '_id'>) => ({
  report,
  cadence,
  at,
  recipients,
  dayOfWeek: cadence === 'weekly' ? (dayOfWeek ?? 0) : null,
  dayOfMonth: cadence === 'monthly' ? (dayOfMonth ?? 1) : null,
});
export type ScheduleBody = ReturnType<typeof scheduleBody>;
