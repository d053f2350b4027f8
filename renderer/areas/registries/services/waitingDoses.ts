import type { WaitingChange } from '#core/http/waitingChanges';
import { asText, recordsIn } from '#core/kit/answers';
import { dateOnly } from '#core/kit/dates';
import type { DoseHistory } from './immunizationReactions';
import { immunizationRecordOf, type PlannedDose, plannedDoseOf } from './plannedDose';

export interface PlanWithWaiting {
  plan: PlannedDose[];
  /** Doses of which something waits on this device. */
  waiting: ReadonlySet<string>;
}

/** Doses that were given here and wait to be sent, by their identifier in the plan. */
function waitingGiven(changes: readonly WaitingChange[]): ReadonlyMap<string, Partial<PlannedDose>> {
  const items = changes.flatMap(({ fields }) => recordsIn(fields.items));
  return new Map(
    items.map(item => [
      asText(item.scheduleId),
      { administeredAt: asText(item.administeredDate), lotNumber: asText(item.lotNumber) },
    ]),
  );
}

/** Of what was given here an hour ago the server knows nothing yet: it counts like any other dose. */
export function withWaitingRecords(history: DoseHistory, changes: readonly WaitingChange[]): DoseHistory {
  const given = waitingGiven(changes);
  const own = history.plan.flatMap(dose => {
    const { vaccineName, doseNumber } = dose;
    const record = given.get(dose._id);
    return record && !dose.immunizationRecordId
      ? [immunizationRecordOf({ id: dose._id, vaccineName, doseNumber, ...waitingFacts(record) })]
      : [];
  });
  return own.length > 0 ? { ...history, recorded: [...history.recorded, ...own] } : history;
}

const waitingFacts = ({ administeredAt, lotNumber }: Partial<PlannedDose>) => ({
  administeredDate: administeredAt,
  lotNumber,
});

export const NOT_ACCEPTED = 'Given here, not accepted';

/** Doses that were given here and that the server would not record, with what it said. */
const refusedGiven = (changes: readonly WaitingChange[]): ReadonlyMap<string, string> =>
  new Map(
    changes
      .filter(({ refused }) => refused)
      .flatMap(change =>
        [...waitingGiven([change]).keys()].map(id => [id, asText(change.fields._syncError)] as const),
      ),
  );

/**
 * Lays what waits on this device over a plan: a dose that was given here is not due a second time. One that the server refused
 * stays open and carries the refusal: the child has had it.
 */
export function withWaitingDoses(
  plan: readonly PlannedDose[],
  all: readonly WaitingChange[],
  patientId: string,
): PlanWithWaiting {
  const refusals = refusedGiven(all);
  const changes = all.filter(({ refused }) => !refused);
  const given = waitingGiven(changes);
  const reactions = new Map(
    changes
      .filter(({ fields }) => fields.reactionSeverity)
      .map(({ id, fields: { reactionSeverity, adverseReactions } }) => [
        id,
        { reactionSeverity: asText(reactionSeverity), adverseReactions: asText(adverseReactions) },
      ]),
  );
  const reacted = plan.filter(({ immunizationRecordId }) => reactions.has(immunizationRecordId));
  const deferred = new Map(
    changes
      .filter(({ fields }) => fields.deferredUntil)
      .map(({ id, fields }) => [id, dateOnly(asText(fields.deferredUntil))]),
  );
  const added = changes
    .filter(({ kind, owners, fields }) => kind === 'new' && owners.includes(patientId) && fields.dueDate)
    .map(({ fields }) => plannedDoseOf({ ...fields, isCustom: true, status: 'scheduled' }));
  const known = plan.map((planned): PlannedDose => {
    const own = given.get(planned._id);
    if (own && !planned.immunizationRecordId) return { ...planned, ...own, status: 'complete' };
    const refusal = planned.immunizationRecordId ? undefined : refusals.get(planned._id);
    const dose = refusal === undefined ? planned : { ...planned, refusal };
    const reaction = reactions.get(dose.immunizationRecordId);
    if (reaction) return { ...dose, ...reaction };
    const until = deferred.get(dose._id);
    return until ? { ...dose, status: 'deferred', isDefaulter: false, dueDate: until } : dose;
  });
  return {
    plan: [...known, ...added],
    waiting: new Set([...given.keys(), ...deferred.keys(), ...[...added, ...reacted].map(({ _id }) => _id)]),
  };
}
