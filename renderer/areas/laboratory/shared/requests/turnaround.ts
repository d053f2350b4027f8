import { lengthText, shortLength } from '#core/display/lengths';
import { asText } from '#core/kit/answers';
import { parseMoment, timeNow } from '#core/kit/dates';
import { vocabulary } from '#ui/badges/vocabulary';
import type { LabOrder } from '../../services/labOrder';

export const LAB_PRIORITIES = vocabulary({
  stat: ['STAT'],
  urgent: ['Urgent'],
  routine: ['Routine'],
});
type Priority = (typeof LAB_PRIORITIES.codes)[number];

/** Minutes from the request to the result. */
const TARGETS: Record<Priority, number> = { stat: 60, urgent: 300, routine: 1440 };

/** Requests for blood call it their urgency. */
type Prioritized = { readonly priority?: unknown; readonly urgency?: unknown };

/** Other servers write "high" or "ASAP"; whatever nobody knows is routine. */
export function priorityOf({ priority, urgency }: Prioritized): Priority {
  const word = asText(priority || urgency).toLowerCase();
  if (LAB_PRIORITIES.has(word)) return word;
  return ['high', 'asap', 'emergency'].includes(word) ? 'urgent' : 'routine';
}

export const isUrgent = (request: Prioritized): boolean => priorityOf(request) !== 'routine';

const URGENCY: Record<Priority, number> = { stat: 0, urgent: 1, routine: 2 };

/** What cannot wait first, and of those the ones that have waited longest. */
export const byNeed = (
  a: Prioritized & Pick<LabOrder, 'requestedAt'>,
  b: Prioritized & Pick<LabOrder, 'requestedAt'>,
): number => URGENCY[priorityOf(a)] - URGENCY[priorityOf(b)] || a.requestedAt.localeCompare(b.requestedAt);

/** Beside a target of an hour, "1 h" for 100 minutes would hide how late it is. */
const briefly = (minutes: number): string => (minutes < 120 ? lengthText(minutes) : shortLength(minutes));

/** The same in a narrow column: "18 min of 60 min", "3 h late". */
export const turnaroundBrief = ({ status, elapsedMin = 0, targetMin, label }: Turnaround): string =>
  status === 'breached'
    ? `${briefly(elapsedMin - targetMin)} late`
    : status === 'on_track'
      ? `${briefly(Math.max(0, elapsedMin))} of ${briefly(targetMin)}`
      : label;

const LOOKS = {
  unknown: ['#475569', '#F1F5F9'],
  on_time: ['#15803D', '#DCFCE7'],
  late: ['#B91C1C', '#FEE2E2'],
  on_track: ['#B45309', '#FEF3C7'],
  breached: ['#B91C1C', '#FEE2E2'],
} as const;

export interface Turnaround {
  priority: Priority;
  targetMin: number;
  elapsedMin?: number;
  label: string;
  status: keyof typeof LOOKS;
  color: string;
  background: string;
}

/** How long a request has taken or takes, against the target of its priority. */
export function turnaroundStatus(
  request: Pick<LabOrder, 'priority' | 'requestedAt' | 'completedAt' | 'dispatchedAt'>,
  now = timeNow().getTime(),
): Turnaround {
  const priority = priorityOf(request);
  const targetMin = TARGETS[priority];
  const told = (status: Turnaround['status'], label: string, elapsedMin?: number): Turnaround => {
    const [color, background] = LOOKS[status];
    return { priority, targetMin, elapsedMin, label, status, color, background };
  };
  const start = parseMoment(request.requestedAt);
  if (!start) return told('unknown', '—');
  const end = parseMoment(request.completedAt || request.dispatchedAt);
  const elapsed = ((end?.getTime() ?? now) - start.getTime()) / 60_000;
  if (end) {
    return elapsed <= targetMin
      ? told('on_time', `${lengthText(elapsed)} ✓`, elapsed)
      : told('late', `${lengthText(elapsed)} ⚠`, elapsed);
  }
  const label = `${lengthText(Math.max(0, elapsed))} / ${lengthText(targetMin)}`;
  return told(elapsed > targetMin ? 'breached' : 'on_track', label, elapsed);
}
