import type { Call } from '#servers/kit/routes';
import type { SurveillanceEventRow } from '#servers/sample/surveillance/events';
import type { PairRow } from '#servers/sample/surveillance/pairs';

/** The two events of a pair, or those of which they are duplicates by now. */
export function countedEvents(call: Call, { sourceEventId, candidateEventId }: PairRow) {
  const events = call.table<SurveillanceEventRow>('events');
  const counted = (id: string | undefined): string | undefined => {
    const event = id ? events.get(id) : undefined;
    return event?.duplicateOf ? counted(event.duplicateOf) : event?._id;
  };
  return [counted(sourceEventId), counted(candidateEventId)] as const;
}

/** Whoever defers a pair leaves it to somebody else. */
const UNDECIDED = ['pending', 'deferred'];

/** Events that may tell of one patient twice: they stay out of all figures until somebody has decided. */
export function undecidedEvents(call: Call): ReadonlySet<string> {
  const found = new Set<string>();
  const pairs = call.table<PairRow>('pmi-reviews');
  for (const pair of UNDECIDED.flatMap(status => pairs.by('status', status))) {
    const [one, other] = countedEvents(call, pair);
    if (one && other && one !== other) found.add(one).add(other);
  }
  return found;
}
