import { parseMoment, toIsoDay } from '#core/kit/dates';
import { isReferred, stageOf, type WorklistRow } from '../worklistRules';

const BOOKED = ['scheduled', 'in_progress', 'no_show', 'cancelled'];

/** What has or had a time of its own, in the order of the day; of the others' the server has chosen them. */
export const appointmentsIn = (rows: readonly WorklistRow[]): WorklistRow[] =>
  rows
    .filter(row => isReferred(row) || (row.scheduledAt && BOOKED.includes(row.status)))
    .toSorted((a, b) => (a.scheduledAt ?? '').localeCompare(b.scheduledAt ?? ''));

export const APPOINTMENT_TABS = [
  { value: 'today', label: 'Today' },
  { value: 'later', label: 'Later' },
  { value: 'missed', label: 'Past, still open' },
  { value: 'all', label: 'All' },
] as const;
export type AppointmentTab = (typeof APPOINTMENT_TABS)[number]['value'];

/** What has ended is found under "All": the other lists hold what somebody still has to do. */
export function fitsAppointmentTab(row: WorklistRow, tab: AppointmentTab, today: string): boolean {
  if (tab === 'all') return true;
  const moment = parseMoment(row.scheduledAt);
  const day = moment ? toIsoDay(moment) : '';
  if (tab === 'today') return day === today;
  if (!['waiting', 'scheduled'].includes(stageOf(row))) return false;
  return tab === 'later' ? day > today : day !== '' && day < today;
}
