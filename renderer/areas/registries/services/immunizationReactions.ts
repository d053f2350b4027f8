import { immunizationCalls } from './immunizationCalls';
import type { ImmunizationRecord, PlannedDose } from './plannedDose';

/** A severe reaction that a child had to a vaccine, whether the dose was planned or not. */
export interface SevereReaction {
  vaccineName: string;
  doseNumber: string;
  /** What was seen. */
  text: string;
  givenAt: string;
  lotNumber: string;
  /** Every name by which plans and records call this vaccine. */
  names: readonly string[];
}

/** "Hep-B" and "hepb" are one vaccine. */
const plainName = (name: string) => name.toLowerCase().replace(/[^\p{L}\p{N}]/gu, '');
const namesOf = (...names: string[]) => names.map(plainName).filter(Boolean);

type Planned = Pick<
  PlannedDose,
  | 'vaccineName'
  | 'seriesName'
  | 'doseNumber'
  | 'reactionSeverity'
  | 'adverseReactions'
  | 'immunizationRecordId'
  | 'administeredAt'
  | 'lotNumber'
>;

/** Over the plan and everything recorded beside it: a dose given elsewhere warns as much as one of the plan. */
export function severeReactionsOf(
  plan: readonly Planned[],
  recorded: readonly ImmunizationRecord[],
): SevereReaction[] {
  const seriesOf = (vaccineName: string) =>
    plan
      .filter(dose => plainName(dose.vaccineName) === plainName(vaccineName))
      .flatMap(dose => namesOf(dose.vaccineName, dose.seriesName));
  const found = new Map<string, SevereReaction>();
  for (const dose of plan) {
    if (dose.reactionSeverity !== 'severe') continue;
    const { vaccineName, doseNumber, adverseReactions: text, administeredAt: givenAt, lotNumber } = dose;
    const names = namesOf(vaccineName, dose.seriesName);
    found.set(dose.immunizationRecordId || `${vaccineName} ${doseNumber}`, {
      ...{ vaccineName, doseNumber, text, givenAt, lotNumber, names },
    });
  }
  for (const record of recorded) {
    if (record.isVoided || record.reactionSeverity !== 'severe' || found.has(record._id)) continue;
    const { vaccineName, doseNumber, adverseReactions: text, administeredDate: givenAt, lotNumber } = record;
    const names = [...new Set([...namesOf(vaccineName), ...seriesOf(vaccineName)])];
    found.set(record._id, { vaccineName, doseNumber, text, givenAt, lotNumber, names });
  }
  return [...found.values()];
}

/** The reaction that speaks against giving a dose, if there was one. */
export const reactionAgainst = (
  dose: Pick<PlannedDose, 'vaccineName' | 'seriesName'>,
  reactions: readonly SevereReaction[],
): SevereReaction | undefined =>
  reactions.find(({ names }) =>
    namesOf(dose.vaccineName, dose.seriesName).some(name => names.includes(name)),
  );

/** Asks for both; where one can't be read the reactions are not known, which is not "none". */
export async function loadSevereReactions(
  patientId: string,
  signal?: AbortSignal,
): Promise<SevereReaction[]> {
  const [plan, recorded] = await Promise.all([
    immunizationCalls.getPatientVaccineSchedule(patientId, signal),
    immunizationCalls.getRecordedDoses(patientId, signal),
  ]);
  return severeReactionsOf(plan, recorded);
}
