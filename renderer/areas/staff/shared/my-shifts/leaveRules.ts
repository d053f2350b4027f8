import { counted } from '#core/display/counts';
import { addDays, parseDay } from '#core/kit/dates';
import type { LeaveType } from '../../services/rosterService';
import { shortRange } from './absenceRules';

/** Offered where the server has no list of its own. */
export const USUAL_LEAVE: readonly Pick<LeaveType, 'code' | 'name'>[] = [
  { code: 'annual', name: 'Annual leave' },
  { code: 'sick', name: 'Sick leave' },
  { code: 'study', name: 'Study leave' },
  { code: 'maternity', name: 'Maternity leave' },
  { code: 'bereavement', name: 'Bereavement leave' },
];

export interface LeaveForm {
  code: string;
  startDate: string;
  endDate: string;
  reason: string;
}

/** Sick leave can be told the day after. */
export const earliestStart = (code: string, today: string): string =>
  code === 'sick' ? addDays(today, -1) : today;

const TOO_EARLY = {
  sick: 'Sick leave can be reported from yesterday onwards. For an earlier absence, ask an administrator to record it.',
  other:
    'Leave can only be requested from today onwards. For an absence that has already happened, ask an administrator to record it.',
} as const;

/** Said as soon as the day is chosen, before anybody has pressed anything. */
export const startsAt = (code: string): string =>
  code === 'sick'
    ? TOO_EARLY.sick
    : 'Leave starts today at the earliest. For an absence that has already happened, ask an administrator to record it.';

/** What keeps leave from being asked for, by field. */
export function checkLeaveForm(
  { code, startDate, endDate }: LeaveForm,
  today: string,
): Partial<Record<keyof LeaveForm, string>> {
  if (!parseDay(startDate) || startDate < earliestStart(code, today))
    return { startDate: TOO_EARLY[code === 'sick' ? 'sick' : 'other'] };
  if (!parseDay(endDate) || endDate < startDate)
    return { endDate: 'Choose the last day, on or after the first one.' };
  return {};
}

/** Another kind of leave may begin later; the days then follow. */
export function withType(form: LeaveForm, code: string, today: string): LeaveForm {
  const earliest = earliestStart(code, today);
  if (!form.startDate || form.startDate >= earliest) return { ...form, code };
  return {
    ...form,
    code,
    startDate: earliest,
    endDate: form.endDate < earliest ? earliest : form.endDate,
  };
}

export const withStart = (form: LeaveForm, startDate: string): LeaveForm => ({
  ...form,
  startDate,
  endDate: form.endDate < startDate ? startDate : form.endDate,
});

/** The kind of leave travels in its reason: requests have no field for it. */
export function leaveReason({ code, reason }: LeaveForm, types: readonly Pick<LeaveType, 'code' | 'name'>[]) {
  const words = reason.trim();
  if (code === 'annual') return words;
  const name = types.find(type => type.code === code)?.name ?? code;
  return words ? `${name}: ${words}` : name;
}

/** Somebody who is ill tonight must not rely on what only this device knows. */
export const savedOffline = (code: string): string =>
  code === 'sick'
    ? 'Sick leave saved offline. It will be sent when you are back online. Nobody has been told yet: call the charge nurse.'
    : 'Leave request saved offline. It will be sent when you are back online.';

/** What a report of sick leave has come to. */
export function sickOutcome(form: LeaveForm, freed = 0): string {
  const recorded = `Sick leave recorded (${shortRange(form)}).`;
  if (freed === 0) return recorded;
  return `${recorded} ${counted(freed, 'shift was', 'shifts were')} freed and the charge nurse has been told.`;
}
