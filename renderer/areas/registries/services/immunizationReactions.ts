import { sharesVaccine, vaccineKey } from '#core/clinical/vaccineFacts';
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

const namesOf = (...names: string[]) => names.map(vaccineKey).filter(Boolean);
const vaccineNames = ({ vaccineName, seriesName = '' }: { vaccineName: string; seriesName?: string }) =>
  namesOf(vaccineName, seriesName);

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
      .filter(dose => vaccineKey(dose.vaccineName) === vaccineKey(vaccineName))
      .flatMap(dose => namesOf(dose.vaccineName, dose.seriesName));
  const found = new Map<string, SevereReaction>();
  for (const dose of plan) {
    if (dose.reactionSeverity !== 'severe') continue;
    const { vaccineName, doseNumber, adverseReactions: text, administeredAt: givenAt, lotNumber } = dose;
    const names = namesOf(vaccineName, dose.seriesName);
    found.set(dose.immunizationRecordId || `${vaccineName} ${doseNumber}`, {
      vaccineName,
      doseNumber,
      text,
      givenAt,
      lotNumber,
      names,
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
  reactions.find(
    reaction =>
      namesOf(dose.vaccineName, dose.seriesName).some(name => reaction.names.includes(name)) ||
      sharesVaccine(reaction, dose),
  );

export interface DoseHistory {
  plan: PlannedDose[];
  recorded: ImmunizationRecord[];
  reactions: SevereReaction[];
}

/** Asks for both; where one can't be read the reactions are not known, which is not "none". */
export async function loadDoseHistory(patientId: string, signal?: AbortSignal): Promise<DoseHistory> {
  const [plan, recorded] = await Promise.all([
    immunizationCalls.getPatientVaccineSchedule(patientId, signal),
    immunizationCalls.getRecordedDoses(patientId, signal),
  ]);
  return { plan, recorded, reactions: severeReactionsOf(plan, recorded) };
}

export const loadSevereReactions = async (
  patientId: string,
  signal?: AbortSignal,
): Promise<SevereReaction[]> => (await loadDoseHistory(patientId, signal)).reactions;

/** Whether two doses are of one vaccine, under whichever name plans and records know it, alone or in a combined one. */
export const isSameVaccine = (
  a: { vaccineName: string; seriesName?: string },
  b: { vaccineName: string; seriesName?: string },
): boolean => {
  const names = vaccineNames(b);
  return vaccineNames(a).some(name => names.includes(name)) || sharesVaccine(a, b);
};
