/*
 * Lets people decide whether two records are one patient, and carries the decision over to the
 * events. Every route on pairs starts from queueOf, so a pair with a record out of reach is
 * neither shown, counted nor open to a decision. An acceptance goes through merge, which marks one
 * event as the duplicate of the other; only then is the pair itself updated. The value of the
 * duplicate stays as it is until reprocessLateSync sets it to zero for the days asked about.
 */
import { SURVEILLANCE_RIGHTS } from '#areas/surveillance/services/ministryRoles';
import { answer, refuse } from '#servers/kit/answers';
import { paged } from '#servers/kit/query';
import type { Call } from '#servers/kit/routes';
import type { SurveillanceEventRow } from '#servers/sample/surveillance/events';
import { type PairRow, pairs } from '#servers/sample/surveillance/pairs';
import { countedEvents } from '#servers/shared/surveillance/pairs';
import { addDays, daysBetween, greenwichToday } from '#servers/shared/surveillance/period';
import { logAct, surveillance } from '#servers/shared/surveillance/routes';
import { countryOf, maySee } from '#servers/shared/surveillance/scope';

const roles = SURVEILLANCE_RIGHTS.decide;
/** What each way of asking decides: the pair's next status. */
const DECISIONS: Record<string, string> = {
  accept: 'accepted',
  accepted: 'accepted',
  reject: 'rejected',
  rejected: 'rejected',
  defer: 'deferred',
};
/**
 * A pair with one of these cannot be decided again. Rejected and deferred are not among them, so
 * such a pair may still be accepted later.
 */
const FINAL = ['accepted', 'resolved', 'auto_matched'];

/** The pairs of which somebody may see both records: whoever sees only one of the districts leaves them to others. */
const queueOf = (call: Call) => {
  const country = countryOf(call);
  // The scope is checked where the event happened, with the facility standing in for _id. If the
  // event is not in the table, the place of the pair itself is used, without a facility.
  const placeOf = (pair: PairRow, eventId = '') => {
    const event = call.table<SurveillanceEventRow>('events').get(eventId);
    return event ? { ...event, _id: event.facilityId } : { ...pair, _id: '' };
  };
  return call
    .table<PairRow>('pmi-reviews')
    .all()
    .filter(
      pair =>
        pair.countryCode === country &&
        [pair.sourceEventId, pair.candidateEventId].every(id => maySee(call, placeOf(pair, id))),
    );
};

function shownPair(call: Call, pair: PairRow) {
  const events = call.table<SurveillanceEventRow>('events');
  // Picks out five fields, so the rest of an event does not travel with the pair. An event that is
  // not found gives undefined.
  const summary = (id: string | undefined) => {
    const event = id ? events.get(id) : undefined;
    if (!event) return undefined;
    const { programCode, indicatorCode, eventDate, regionCode, facilityId } = event;
    return { programCode, indicatorCode, eventDate, regionCode, facilityId };
  };
  return {
    ...pair,
    sourceEvent: summary(pair.sourceEventId),
    candidateEvent: summary(pair.candidateEventId),
  };
}

/**
 * Two records become one: what the second has reported is the same case once more. Three records of a patient make three
 * pairs; one of their events has to go on counting, and nobody becomes one with whom they were told apart from.
 */
function merge(call: Call, pair: PairRow): void {
  // Works on the events that count now, not on the two the pair was made with, since earlier
  // merges may have replaced them. If both lead to the same event, the work is done already.
  const [kept, other] = countedEvents(call, pair);
  if (!kept || !other || kept === other) return;
  // Looks for a rejected pair that now stands for these same two events. With a and b told apart
  // and c merged into b, accepting c with a comes down to b and a, and is refused. The pair itself
  // is left out, or one that was rejected earlier could never be accepted.
  const apart = call
    .table<PairRow>('pmi-reviews')
    .by('status', 'rejected')
    .find(
      each => each._id !== pair._id && countedEvents(call, each).every(id => id === kept || id === other),
    );
  if (apart)
    refuse(
      409,
      `${apart.resolvedByName} has told two of these patients apart: ${apart.patientA.name} and ${apart.patientB.name}`,
      { code: 'TOLD_APART' },
    );
  call
    .table<SurveillanceEventRow>('events')
    .update(other, { duplicateOf: kept, dedupKey: pair._id, pmiStatus: 'merged' });
}

/** Pairs of records that may be one patient, and the figures that follow from what is decided about them. */
export default surveillance((serve, server) => {
  server.sample('pmi-reviews', pairs);

  serve('getPmiReviewQueue', call => {
    const { location = '', status } = call.query;
    const place = location.trim().toLowerCase();
    // Asking for resolved also brings the accepted pairs, while asking for accepted brings those
    // alone. An empty place matches every pair, because each text includes ''.
    const rows = queueOf(call).filter(
      pair =>
        (!status || pair.status === status || (status === 'resolved' && pair.status === 'accepted')) &&
        [pair.regionCode, pair.districtCode, pair.patientA.facilityName, pair.patientB.facilityName].some(
          text => text.toLowerCase().includes(place),
        ),
    );
    rows.sort((a, b) => b.flaggedAt.localeCompare(a.flaggedAt));
    return paged(rows, call.query, { show: pair => shownPair(call, pair), limit: 20 });
  });

  serve('getMpiStats', call => {
    const queue = queueOf(call);
    const count = (...statuses: string[]) => queue.filter(pair => statuses.includes(pair.status)).length;
    // Both this day and resolvedAt are written in Greenwich time, so the beginning of the moment
    // can be compared with the day.
    const today = greenwichToday();
    return {
      pending: count('pending'),
      autoMatched: count('auto_matched'),
      resolvedToday: queue.filter(
        pair =>
          ['accepted', 'resolved', 'rejected'].includes(pair.status) && pair.resolvedAt?.startsWith(today),
      ).length,
      deferred: count('deferred'),
    };
  });

  serve(
    'resolvePmiReview',
    call => {
      const { action, decision, chosenVersion, notes, note, resolutionNote } = call.body;
      // A chosen version outweighs the words, and action outweighs decision. A word that is not in
      // DECISIONS gives no status and is refused.
      const status = chosenVersion !== undefined ? 'resolved' : DECISIONS[String(action ?? decision)];
      if (!status) refuse(400, 'Choose whether the two are one patient');
      const pair = queueOf(call).find(each => each._id === call.params.id);
      if (!pair) return refuse(404, 'This pair is not in your queue');
      if (FINAL.includes(pair.status))
        refuse(
          409,
          `${pair.resolvedByName ?? 'The index'} has decided about this pair already: ${pair.status}`,
          {
            code: 'ALREADY_DECIDED',
          },
        );
      const [kept, other] = countedEvents(call, pair);
      // If a was joined with b and b with c, rejecting c with a would contradict both decisions.
      // Without the test for kept, two events that are both missing would count as equal.
      if (status === 'rejected' && kept && kept === other)
        refuse(409, 'Other decisions have made these two one patient already', { code: 'ALREADY_ONE' });
      // Whoever chooses between versions of a record takes them for one patient, too.
      if (status === 'accepted' || status === 'resolved') merge(call, pair);
      logAct(call, 'CONFLICT_RESOLVED', {
        module: 'Data Quality',
        resourceType: 'SurveillancePmiReview',
        resourceId: pair._id,
      });
      // Comes after merge, so a refusal there leaves the status of the pair as it was. A deferral
      // gets a name and a moment too, but getMpiStats does not count it as resolved today.
      return call.table<PairRow>('pmi-reviews').update(pair._id, {
        status,
        notes: notes ?? note ?? resolutionNote,
        resolvedByName: [call.user.firstName, call.user.lastName].join(' '),
        resolvedAt: new Date().toISOString(),
      });
    },
    { roles },
  );

  serve(
    'reprocessLateSync',
    call => {
      const [startDate, endDate] = [String(call.body.startDate ?? ''), String(call.body.endDate ?? '')];
      const days = daysBetween(startDate, endDate) + 1;
      // Written this way round, the test also catches NaN, for which days <= 0 would be false. The
      // same day twice makes 1 and passes.
      if (!(days > 0)) refuse(400, 'The first day lies after the last one');
      const events = call.table<SurveillanceEventRow>('events');
      // In plain text order '~' comes after digits and letters. For the 1st to the 3rd, the bounds
      // lie behind everything that begins with the day before the 1st and behind everything that
      // begins with the 3rd.
      const found = [...events.between('eventDate', `${addDays(startDate, -1)}~`, `${endDate}~`)];
      if (found.length === 0) refuse(404, 'Nothing was reported in these days');
      // Duplicates that are zero already are skipped, so a second run over the same days changes
      // no event.
      for (const event of found)
        if (event.duplicateOf && event.countValue !== 0) events.update(event._id, { countValue: 0 });
      logAct(call, 'AGGREGATE_GENERATED', { module: 'Aggregate Data', payloadJson: { startDate, endDate } });
      // Counts the different days on which something was found, not the length of the period:
      // three events on two days give 2.
      const datesProcessed = new Set(found.map(event => event.eventDate)).size;
      return answer({ success: true, data: { datesProcessed, alertsCreated: 0 } });
    },
    { roles },
  );
});
