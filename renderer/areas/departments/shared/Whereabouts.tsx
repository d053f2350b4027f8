import { formatDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { bedText } from '../services/enrolment';
import type { Defaulter } from '../services/workspace/enrolments';

type Missed = Pick<Defaulter, 'admission' | 'lastSeenAt' | 'oldestDueAt'>;

/** Whoever lies here, or came another day, need not be called at home. */
export const isHereAfterAll = ({ admission, lastSeenAt, oldestDueAt }: Missed): boolean =>
  Boolean(admission) || lastSeenAt > oldestDueAt;

export function Whereabouts({ of }: { of: Missed }) {
  if (of.admission) return <Tag color="blue">In hospital: {bedText(of.admission)}</Tag>;
  return isHereAfterAll(of) ? <Tag color="blue">Seen here {formatDay(of.lastSeenAt)}</Tag> : null;
}
