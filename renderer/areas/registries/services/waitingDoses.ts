import type { WaitingChange } from '#core/http/waitingChanges';
import { asText, isRecord } from '#core/kit/answers';
import { dateOnly } from '#core/kit/dates';
import type { DoseHistory } from './immunizationReactions';
import { immunizationRecordOf, type PlannedDose, plannedDoseOf } from './plannedDose';

export interface PlanWithWaiting {
  plan: PlannedDose[];
  /** Doses of which something waits on this device. */
  waiting: ReadonlySet<string>;
}

/** Doses that were given here and wait to be sent, by their identifier in the plan. */
export function waitingGiven(changes: readonly WaitingChange[]): ReadonlyMap<string, Partial<PlannedDose>> {
  const items = changes.flatMap(({ fields }) =>
    Array.isArray(fields.items) ? fields.items.filter(isRecord) : [],
  );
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
      ? [immunizationRecordOf({ ...{ id: dose._id, vaccineName, doseNumber }, ...waitingFacts(record) })]
      : [];
  });
  return own.length > 0 ? { ...history, recorded: [...history.recorded, ...own] } : history;
}

const waitingFacts = ({ administeredAt, lotNumber }: Partial<PlannedDose>) => ({
  administeredDate: administeredAt,
  lotNumber,
});

/** Lays what waits on this device over a plan: a dose that was given here is not due a second time. */
export function withWaitingDoses(
  plan: readonly PlannedDose[],
  changes: readonly WaitingChange[],
  patientId: string,
): PlanWithWaiting {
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
  const known = plan.map((dose): PlannedDose => {
    const own = given.get(dose._id);
    if (own && !dose.immunizationRecordId) return { ...dose, ...own, status: 'complete' };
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
