import { formatDay } from '#core/kit/dates';
import { bedText } from '../enrolment';
import type { Defaulter } from './enrolments';

export type Missed = Pick<Defaulter, 'admission' | 'lastSeenAt' | 'oldestDueAt'>;

/** Whoever lies here, or came another day, need not be called at home. */
export const isHereAfterAll = ({ admission, lastSeenAt, oldestDueAt }: Missed): boolean =>
  Boolean(admission) || lastSeenAt > oldestDueAt;

/** "In hospital: Women's Ward · WW-07"; empty for whoever is looked for at home. */
export function whereaboutsText(of: Missed): string {
  if (of.admission) return `In hospital: ${bedText(of.admission)}`;
  return isHereAfterAll(of) ? `Seen here ${formatDay(of.lastSeenAt)}` : '';
}
