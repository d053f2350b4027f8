import type { EnrolmentFollowUp } from '#areas/departments/services/workspace/enrolments';
import { serverNow } from '#core/http/serverTime';

export const RECALL_INTERVALS = [
  { months: 3, label: '3 months' },
  { months: 6, label: '6 months' },
  { months: 12, label: '12 months' },
] as const;

const OPENS_AT = 9;

/** So many months from now, when the clinic opens. A day that the month lacks runs on into the next one. */
export function recallAfter(months: number, now = serverNow()): string {
  return new Date(now.getFullYear(), now.getMonth() + months, now.getDate(), OPENS_AT).toISOString();
}

export const recallOn = (day: string): string => new Date(`${day}T0${OPENS_AT}:00:00`).toISOString();

export const recallNotes = (note: string): string =>
  note.trim() ? `Recall: ${note.trim()}` : 'Dental recall';

/** " · check lesion on the tongue": what somebody has noted for it. */
export const recallNote = (notes: string): string => {
  const note = notes.replace(/^(Recall: |Dental recall$)/, '');
  return note && ` · ${note}`;
};

/** The open follow-up that falls due first. */
export const nextReview = (followUps: readonly EnrolmentFollowUp[]): EnrolmentFollowUp | undefined =>
  followUps
    .filter(({ status, dueAt }) => status === 'due' && dueAt)
    .reduce<EnrolmentFollowUp | undefined>(
      (first, each) => (first && Date.parse(first.dueAt) <= Date.parse(each.dueAt) ? first : each),
      undefined,
    );

/** A second one of the same day would stay open, and somebody who has come would be called again. */
export const isBooked = (
  followUps: readonly Pick<EnrolmentFollowUp, 'status' | 'dueAt'>[],
  dueAt: string,
): boolean => followUps.some(each => each.status === 'due' && Date.parse(each.dueAt) === Date.parse(dueAt));

export type RecallState = 'Overdue' | 'Due this week' | 'Scheduled';

/** Who is expected today is not late. */
export function recallState(dueAt: string, now = serverNow()): RecallState {
  const midnight = (days: number) =>
    new Date(now.getFullYear(), now.getMonth(), now.getDate() + days).getTime();
  const due = Date.parse(dueAt);
  if (due < midnight(0)) return 'Overdue';
  return due < midnight(7) ? 'Due this week' : 'Scheduled';
}
