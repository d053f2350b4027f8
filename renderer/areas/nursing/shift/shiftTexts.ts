import { lengthText } from '#core/display/lengths';
import { serverNow } from '#core/http/serverTime';
import { byHospitalClock, formatTime, parseMoment } from '#core/kit/dates';
import type { ActiveShift } from '../services/activeShift';

/** "Morning Shift" */
export function shiftName(shiftType: string | null | undefined): string {
  return shiftType ? `${shiftType[0]!.toUpperCase()}${shiftType.slice(1)} Shift` : '--';
}

/** "~5 h 4 min left", "Shift ended", or "--" where nobody says when it ends. */
export function remainingText(endsAt: string | undefined, now = serverNow().getTime()): string {
  const end = parseMoment(endsAt)?.getTime();
  if (end === undefined) return '--';
  return end <= now ? 'Shift ended' : `~${lengthText((end - now) / 60_000)} left`;
}

/** "Handover in 2 h 10 min", or that it is due. */
export function handoverReminder(endsAt: string | undefined, now = serverNow().getTime()): string {
  const end = parseMoment(endsAt)?.getTime();
  if (end === undefined) return '--';
  return end <= now ? 'Handover due now' : `Handover in ${lengthText((end - now) / 60_000)}`;
}

/** By the hospital's clock, as rosters have them. */
export const shiftHoursText = ({ startsAt, endsAt }: Pick<ActiveShift, 'startsAt' | 'endsAt'>): string =>
  startsAt && endsAt ? [startsAt, endsAt].map(at => formatTime(byHospitalClock(at))).join(' – ') : '';

/** "Morning Shift · 06:00 – 14:00 · ~5 h 4 min left" */
export const shiftLine = (shift: ActiveShift, now?: number): string =>
  [shiftName(shift.shiftType), shiftHoursText(shift), shift.endsAt && remainingText(shift.endsAt, now)]
    .filter(Boolean)
    .join(' · ');
