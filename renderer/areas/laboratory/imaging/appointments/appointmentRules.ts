import { counted } from '#core/display/counts';
import { formatTime, parseMoment, timeNow, toIsoDay } from '#core/kit/dates';
import { isSameText } from '#core/kit/words';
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
  { value: 'missed', label: 'Past, still open', color: 'urgent' },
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

const HOUR = 3_600_000;

/** What speaks against a time that somebody has typed; nothing where it can be meant. */
export function doubtAboutTime(
  { id, scheduledAt, place }: { id: string; scheduledAt: string; place: string },
  others: readonly WorklistRow[],
  now = timeNow().getTime(),
): string | undefined {
  const moment = parseMoment(scheduledAt)?.getTime() ?? now;
  // Somebody who is examined at once is booked a moment later.
  const hours = Math.round((now - moment) / HOUR);
  if (hours > 0)
    return `This was ${hours < 48 ? counted(hours, 'hour') : counted(Math.round(hours / 24), 'day')} ago.`;
  const taken = others.find(
    row =>
      row.id !== id &&
      place.trim() !== '' &&
      isSameText(row.room, place) &&
      Math.abs((parseMoment(row.scheduledAt)?.getTime() ?? 0) - moment) < 60_000,
  );
  return taken && `${taken.room} is taken by ${taken.patientName} at ${formatTime(taken.scheduledAt)}.`;
}
