import { getCurrentShift } from '#areas/nursing/services/shifts';
import { asText, firstOf } from '#core/kit/answers';
import { parseMoment } from '#core/kit/dates';
import { shiftLabel } from '../vocabulary';
import { type ClinicalTask, dueTimeOf } from './clinicalTask';

/**
 * The shift into which a task falls by the clock of whoever looks, and where that is another than the one for which it
 * was made, " (your time)": the hospital may lie in another time zone.
 */
export function taskShiftLabel(task: ClinicalTask, missing = '—'): string {
  const own = { shiftType: asText(task.shiftType).toLowerCase(), shiftDate: asText(task.shiftDate) };
  const told = asText(task.viewerShiftType).toLowerCase();
  const time = parseMoment(asText(firstOf(task.scheduledAt, dueTimeOf(task))));
  const seen = told
    ? { shiftType: told, shiftDate: asText(task.viewerShiftDate) }
    : time && getCurrentShift(time);
  const label = shiftLabel((seen ?? own).shiftType);
  if (!label) return missing;
  const isOther =
    seen &&
    own.shiftType !== '' &&
    (seen.shiftType !== own.shiftType || (own.shiftDate !== '' && seen.shiftDate !== own.shiftDate));
  return isOther ? `${label} (your time)` : label;
}
