import { OwedElsewhere } from '#areas/billing/shared/OwedElsewhere';
import { customFormsService } from '#areas/forms/services/customFormsService';
import { type CriticalResults, criticalResultsOf } from '#areas/laboratory/services/criticalResults';
import { CriticalResultTags } from '#areas/patients/shared/results/CriticalResults';
import { useCriticalResults } from '#areas/patients/shared/results/useCriticalResults';
import { askPerson } from '#ui/dialogs/usePrompt';

/** Somebody who has died or gone can't be kept in hospital by a form; these outcomes are recorded in any case. */
const HAPPENED = ['died', 'death', 'absconded', 'lhaor', 'lahord'];
export const hasHappened = (outcome: string): boolean => HAPPENED.includes(outcome);

interface Encounter {
  patientId: string;
  encounterId?: string;
  encounterType: string;
}

/** Names the forms that are required and missing, also where a hospital lets nobody leave without them. */
export async function isGoneWithoutForms(encounter: Encounter): Promise<boolean> {
  const found =
    encounter.encounterId && (await customFormsService.required(encounter).catch(() => undefined));
  if (!found || found.missing.length === 0) return true;
  return askPerson({
    title: 'Required forms not filled',
    message: listed.format(found.missing.map(({ name }) => name)),
    confirmLabel: 'Continue anyway',
    cancelLabel: 'Go back and fill them',
  });
}

/** One slip in a list of outcomes must not declare somebody dead. */
export const isDeathMeant = (name: string): Promise<boolean> =>
  askPerson({
    title: `Record that ${name} has died?`,
    message: 'Whoever opens the record reads it from then on.',
    confirmLabel: 'Record death',
    cancelLabel: 'Choose another outcome',
    danger: true,
  });

const listed = new Intl.ListFormat('en');

/**
 * Once somebody has gone, nobody acts on a dangerous value that only the laboratory knows of; who could not be asked may
 * have one.
 */
function warningsOf(results: CriticalResults | undefined): string[] {
  if (!results) return ['Nobody could be asked for critical results.'];
  const { open, missing } = results;
  return [
    open.length > 0 &&
      `Nobody has taken note of ${listed.format(open.map(({ name, value }) => `${name} ${value}`.trim()))}.`,
    missing.length > 0 && `For critical results ${listed.format(missing)} could not be asked.`,
  ].filter(text => typeof text === 'string');
}

const isLeavingMeant = (name: string, results: CriticalResults | undefined): Promise<boolean> =>
  askPerson({
    title: results?.open.length
      ? `Discharge ${name} with a critical result?`
      : `Discharge ${name} without knowing of critical results?`,
    message: warningsOf(results).join(' '),
    confirmLabel: 'Discharge all the same',
    cancelLabel: 'Look at it first',
    danger: true,
  });

/** What has to be known, and asked, wherever somebody leaves the hospital. */
export function useLeavingHospital(patientId: string, name: string) {
  const criticals = useCriticalResults(patientId);
  return {
    isMeant: async (hasDied: boolean): Promise<boolean> => {
      if (hasDied) return isDeathMeant(name);
      const results = criticals.data ?? (await criticalResultsOf(patientId).catch(() => undefined));
      return warningsOf(results).length === 0 || isLeavingMeant(name, results);
    },
    notes: (
      <>
        <CriticalResultTags from={criticals} />
        <OwedElsewhere patientId={patientId} />
      </>
    ),
  };
}
