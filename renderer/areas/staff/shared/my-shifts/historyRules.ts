import type { AttendanceRow } from '../../services/rosterRecords';
import { LEAVE_REASONS, WORKED_STATES } from '../../vocabularyOfRosters';
import { formatMinutes, rosteredHours, shiftClock } from './shiftRules';

/** Below so many minutes nobody calls it late. */
const LATE = 5;

type Row = Partial<AttendanceRow>;

/** How much of the rostered time somebody has worked, in per cent. */
export function workedShare(worked: number | undefined, rostered: number | undefined): number {
  if (worked === undefined || !rostered || rostered <= 0) return 0;
  return Math.min(100, Math.round((worked / rostered) * 100));
}

export const historyShare = (row: Row): number => workedShare(row.workedHours, rosteredHours(row));

/** "06:02 → 14:10", "06:02 → on shift"; empty where nobody clocked in. */
export const clockedTimes = (row: Row, open = 'on shift'): string =>
  row.clockInAt ? `${shiftClock(row, row.clockInAt)} → ${shiftClock(row, row.clockOutAt) || open}` : '';

export const isLate = ({ lateMinutes = 0, covering }: Row): boolean => lateMinutes >= LATE && !covering;

/** What there is to say about a shift besides its state. */
export function historyDetail(row: Row): string {
  const { state = '', covering, coveredBy, lateMinutes = 0, earlyDepartureMinutes = 0, absenceType } = row;
  let detail = '';
  if (WORKED_STATES.includes(state) && isLate(row)) detail = `${formatMinutes(lateMinutes)} late`;
  if (covering) detail = `Covering for ${covering}`;
  if (state === 'left_early') detail = `${formatMinutes(earlyDepartureMinutes)} early`;
  if (state === 'called_off' && absenceType) detail = LEAVE_REASONS.label(absenceType);
  return [detail, coveredBy && `Covered by ${coveredBy}`].filter(Boolean).join(' · ');
}
