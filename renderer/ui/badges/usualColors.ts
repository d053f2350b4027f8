/**
 * One word has one colour everywhere, by what somebody has to do. Red is danger to a patient, and what should have been done
 * by now; nothing else, so that it is still seen. Who or what is active is blue: green beside a patient would say that
 * somebody is well whom nobody has looked at.
 */
const MEANINGS: Readonly<Record<string, string>> = {
  critical: 'critical, emergency, stat, expired, severe, life threatening, overdue, late',
  urgent:
    'urgent, triage 2, rejected, refused, declined, denied, aborted, failed, no show, missed, escalated, lost to follow up',
  warning:
    'open, pending, requested, awaiting, awaiting check, waiting, submitted, new, unpaid, quarantined, on hold, paused, needs triage, warning, expiring soon, read only',
  info: 'active, accepted, acknowledged, under review, admitted, approved, assigned, reserved, scheduled, rescheduled, confirmed, sample collected, in progress, processing, started, sent, dispatched, in transit, partial, partially paid, checked in, stable, observation',
  good: 'available, free, ready',
  neutral:
    'complete, completed, done, skipped, deleted, paid, refunded, superseded, resulted, reported, dispensed, applied, settled, converted, discharged, resolved, closed, cancelled, withdrawn, stopped, draft, inactive, maintenance, blocked, routine, normal, deceased, not assessed, unknown, ipd, inpatient, opd, outpatient, ed',
};

const COLORS = new Map(
  Object.entries(MEANINGS).flatMap(([color, words]) => words.split(', ').map(word => [word, color] as const)),
);

/** The colour of a word or code, however it is spelt: "In progress", "in_progress", "IN-PROGRESS". */
export function usualColor(word: string): string | undefined {
  return COLORS.get(
    word
      .replace(/(?<=[a-z])(?=[A-Z])/g, ' ')
      .replace(/[\s_-]+/g, ' ')
      .trim()
      .toLowerCase(),
  );
}
