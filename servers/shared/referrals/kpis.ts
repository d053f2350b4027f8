/*
 * Works out figures from lists of referrals that the caller has already chosen. referralKpis looks
 * up events, replies and transfers by a referral's `_id`, narrows the received ones to decided and
 * then to accepted, and sets counts against those groups. Waiting times are gathered per priority
 * as plain numbers before a median is taken. overseasFigures does the like for the cases abroad
 * that belong to the given referrals.
 */
import type { Call } from '#servers/kit/routes';
import type { Fields, Row } from '#servers/kit/table';
import { countsOf, groupsOf, percentile, share } from '../reports/days';
import { deadlinesOf, eventsOf, type StoredReferral } from './cases';
import { directionOf, placesOf } from './directory';
import { repliesOf } from './reply';

const HOUR = 3_600_000;
const PRIORITIES = ['emergency', 'urgent', 'routine'] as const;
/** Within how many hours somebody has to answer. */
const TARGETS = { emergency: 1, urgent: 24, routine: 7 * 24 };
/**
 * A question back counts as an answer here, so request_info stops the clock for the time to
 * triage.
 */
const DECIDING = ['accept', 'decline', 'give_advice', 'redirect', 'request_info'];
/**
 * Status holds only the present state, so later states are listed too: somebody already discharged
 * has arrived as well.
 */
const ARRIVED = ['arrived', 'in_care', 'completed', 'closed', 'discharged'];
const ENDED = ['completed', 'closed', 'discharged'];

/**
 * Gives NaN for a missing or unreadable date and a negative number when `to` is earlier; the
 * callers skip missing dates first and raise negatives to 0.
 */
const hoursBetween = (from: unknown, to: unknown) =>
  (Date.parse(String(to)) - Date.parse(String(from))) / HOUR;
const tenth = (value: number | undefined) => (value === undefined ? null : Math.round(10 * value) / 10);
/**
 * Takes the value at floor(n × part) of the sorted list, without averaging: for 1, 2, 3, 4 and 0.5
 * that is index 2, so 3. An empty list gives index -1, hence undefined, which tenth turns into
 * null.
 */
const quantile = (values: readonly number[], part: number) => {
  const sorted = values.toSorted((a, b) => a - b);
  return tenth(sorted[Math.min(sorted.length - 1, Math.floor(sorted.length * part))]);
};

/** When the receiving side first said something: nothing where it has said nothing yet. */
function decidedAt(call: Call, { _id }: StoredReferral): string | undefined {
  return eventsOf(call)
    .by('referralId', _id)
    .filter(each => DECIDING.includes(each.action))
    .map(({ createdAt }) => createdAt)
    .sort()[0];
}

const perPriority = <Result>(make: (priority: (typeof PRIORITIES)[number]) => Result) =>
  Object.fromEntries(PRIORITIES.map(priority => [priority, make(priority)]));

const countMap = (rows: readonly StoredReferral[], of: (row: StoredReferral) => string): Fields =>
  Object.fromEntries(countsOf(rows, of));

/** How referrals went: `sent` are those that a side wrote, `received` those that it had to answer. */
export function referralKpis(
  call: Call,
  { sent, received, internal }: Record<'sent' | 'received' | 'internal', readonly StoredReferral[]>,
) {
  // Keyed by `_id`, so a referral that is in both `sent` and `internal` adds 1 to each of those
  // counts but only 1 to `total`.
  const all = [...new Map([...sent, ...received, ...internal].map(row => [row._id, row])).values()];
  const tier = (id: unknown) => placesOf(call).get(id)?.tier;
  const isInside = ({ referredFromFacility, referredToFacility }: StoredReferral) =>
    referredFromFacility === referredToFacility;
  const having = (rows: readonly StoredReferral[], ...states: string[]) =>
    rows.filter(({ status }) => states.includes(status));
  // Goes by events, since the status may have moved on after a redirect; several such events still
  // count the referral once. 'redirect' is in DECIDING, so these rows lie within `decided`, the
  // divisor of redirectRate.
  const acted = (action: string) =>
    received.filter(({ _id }) =>
      eventsOf(call)
        .by('referralId', _id)
        .some(each => each.action === action),
    );
  const decided = received.filter(row => decidedAt(call, row) || !['sent', 'pending'].includes(row.status));
  // Found by exclusion: a new status that means a refusal has to be added here, or it counts as
  // accepted.
  const accepted = decided.filter(
    ({ status }) =>
      !['declined', 'rejected', 'advice_given', 'redirected', 'info_requested'].includes(status),
  );
  const replied = (rows: readonly StoredReferral[]) => rows.filter(({ _id }) => repliesOf(call).get(_id));
  const outside = sent.filter(({ channel }) => channel === 'external');
  const transfers = call.table<Row & { callAheadAt?: string }>('referral-transfers');
  const emergencies = all.filter(({ priority }) => priority === 'emergency');
  const seenLater = sent.filter(({ pathway }) => pathway === 'back_referral');
  // The divisor changes from rate to rate: with 10 received, 8 decided, 6 accepted and 3 arrived,
  // arrivalRate is 3 of 6, not of 10.
  return {
    volume: {
      sent: sent.length,
      received: received.length,
      internal: internal.length,
      total: all.length,
      byDirection: countMap(all, row =>
        isInside(row)
          ? 'internal'
          : directionOf(tier(row.referredFromFacility), tier(row.referredToFacility)),
      ),
      byPathway: countMap(all, row =>
        row.pathway
          ? String(row.pathway)
          : row.channel === 'external'
            ? 'external'
            : isInside(row)
              ? 'internal'
              : 'inter_facility',
      ),
      byPriority: countMap(all, ({ priority }) => priority),
      byTierPair: countMap(
        all.filter(row => !isInside(row)),
        row => `${tier(row.referredFromFacility) ?? '?'} → ${tier(row.referredToFacility) ?? '?'}`,
      ),
    },
    closedLoop: { rate: share(having(sent, ...ENDED).length, sent.length) },
    counterReferral: {
      writtenRate: share(replied(having(received, ...ENDED)).length, having(received, ...ENDED).length),
      receivedBackRate: share(replied(having(sent, ...ENDED)).length, having(sent, ...ENDED).length),
    },
    triage: {
      acceptanceRate: share(accepted.length, decided.length),
      declineRate: share(having(decided, 'declined', 'rejected').length, decided.length),
      redirectRate: share(acted('redirect').length, decided.length),
      adviceRate: share(having(decided, 'advice_given').length, decided.length),
      declineReasons: countMap(having(received, 'declined', 'rejected'), row =>
        String(row.declineReason ?? 'unspecified'),
      ),
      hoursToTriage: perPriority(priority => {
        // Referrals without a sending time or an answer are left out, so `n` can be below the
        // number received. For urgent ones answered after 2, 20 and 30 hours the median is 20, p90
        // is 30, and 2 of 3 are in time.
        const hours = received.flatMap(row => {
          const at = row.priority === priority && row.sentAt ? decidedAt(call, row) : undefined;
          return at ? [Math.max(0, hoursBetween(row.sentAt, at))] : [];
        });
        const inTime = hours.filter(each => each <= TARGETS[priority]).length;
        return {
          n: hours.length,
          median: quantile(hours, 0.5),
          p90: quantile(hours, 0.9),
          withinSlaRate: share(inTime, hours.length),
        };
      }),
    },
    times: {
      daysToAppointment: perPriority(priority => ({ median: daysUntil(received, priority, 'scheduledAt') })),
      daysToSeen: perPriority(priority => ({ median: daysUntil(received, priority, 'arrivedAt') })),
    },
    arrival: {
      arrivalRate: share(having(accepted, ...ARRIVED).length, accepted.length),
      lostRate: share(having(accepted, 'no_show', 'lost', 'expired').length, accepted.length),
    },
    bypass: { rate: share(sent.filter(row => row.bypassReasonCode).length, sent.length) },
    completeness: {
      fieldsRate: share(sent.filter(row => row.diagnosis && row.reasonForReferral).length, sent.length),
      emergencyDocumentedRate: share(
        emergencies.filter(({ _id }) => transfers.get(_id)?.callAheadAt).length,
        emergencies.length,
      ),
    },
    backReferral: { rate: share(seenLater.length, having(received, ...ENDED).length) },
    external: {
      issued: outside.length,
      outcomeReceived: having(outside, ...ENDED).length,
      overdue: outside.filter(row => deadlinesOf(row).overdue).length,
      lost: having(outside, 'lost').length,
    },
  };
}

/**
 * Median of the days since sending, in fractions: 36 hours are 1.5. Rows lacking one of the two
 * dates are skipped, and a date before the sending counts as 0. percentile takes 50 where quantile
 * above takes 0.5.
 */
function daysUntil(rows: readonly StoredReferral[], priority: string, field: 'scheduledAt' | 'arrivedAt') {
  const days = rows.flatMap(row =>
    row.priority === priority && row.sentAt && row[field]
      ? [Math.max(0, hoursBetween(row.sentAt, row[field]) / 24)]
      : [],
  );
  return percentile(days, 50);
}

/** Cases that were sent abroad: where they are, where they go, what was approved. */
export function overseasFigures(call: Call, rows: readonly StoredReferral[]) {
  // The case abroad is stored under the referral's `_id`; a referral without one drops out through
  // the empty array.
  const cases = rows
    .filter(({ pathway }) => pathway === 'overseas')
    .flatMap(({ _id }) => call.table('overseas-cases').get(_id) ?? []) as (Row & {
    stage?: string;
    destinationCountry?: string;
    committeeDecision?: string;
    approvedCost?: number;
    currency?: string;
  })[];
  // A deferral is a decision, too: one approved and one deferred give 1 of 2.
  const decided = cases.filter(({ committeeDecision }) => committeeDecision);
  const approved = decided.filter(({ committeeDecision }) => committeeDecision === 'approve');
  // Grouped first, as a sum across currencies would mean nothing: 100 and 50 in one and 80 in
  // another stay 150 and 80.
  const costs = groupsOf(
    approved.filter(({ approvedCost }) => approvedCost),
    ({ currency }) => currency ?? '',
  );
  return {
    cases: cases.length,
    approvalRate: share(approved.length, decided.length),
    approvedCostByCurrency: Object.fromEntries(
      [...costs].map(([currency, own]) => [
        currency,
        own.reduce((sum, { approvedCost = 0 }) => sum + approvedCost, 0),
      ]),
    ),
    byStage: Object.fromEntries(countsOf(cases, ({ stage }) => String(stage ?? 'committee'))),
    byDestination: Object.fromEntries(
      countsOf(cases, ({ destinationCountry }) => String(destinationCountry ?? 'Not decided')),
    ),
  };
}
