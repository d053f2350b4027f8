import { OwedElsewhere } from '#areas/billing/shared/OwedElsewhere';
import type { CriticalResult } from '#areas/laboratory/services/criticalResults';
import { CriticalResultTags } from '#areas/patients/shared/results/CriticalResults';
import { useCriticalResults } from '#areas/patients/shared/results/useCriticalResults';
import { askPerson } from '#ui/dialogs/usePrompt';

/** One slip in a list of outcomes must not declare somebody dead. */
const isDeathMeant = (name: string): Promise<boolean> =>
  askPerson({
    title: `Record that ${name} has died?`,
    message: 'Whoever opens the record reads it from then on.',
    confirmLabel: 'Record death',
    cancelLabel: 'Choose another outcome',
    danger: true,
  });

/** Once somebody has gone, nobody acts on a dangerous value that only the laboratory knows of. */
const isLeavingMeant = (name: string, open: readonly CriticalResult[]): Promise<boolean> =>
  askPerson({
    title: `Discharge ${name} with a critical result?`,
    message: `Nobody has taken note of ${new Intl.ListFormat('en').format(
      open.map(result => `${result.name} ${result.value}`.trim()),
    )}.`,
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
      const open = criticals.data?.open ?? [];
      return open.length === 0 || isLeavingMeant(name, open);
    },
    notes: (
      <>
        <CriticalResultTags from={criticals} />
        <OwedElsewhere patientId={patientId} />
      </>
    ),
  };
}
