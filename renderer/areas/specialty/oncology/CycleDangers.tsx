import { Alert } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { useLatestWeight } from '#areas/patients/services/useLatestWeight';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { CriticalResultList, CriticalResultTags } from '#areas/patients/shared/results/CriticalResults';
import { useCriticalResults } from '#areas/patients/shared/results/useCriticalResults';
import { CheckedMedicines } from '#areas/pharmacy/shared/CheckedMedicines';
import { MedicineConcerns } from '#areas/pharmacy/shared/MedicineConcerns';
import { useCheckedMedicines } from '#areas/pharmacy/shared/useCheckedMedicines';
import { medicinesIn } from '#core/clinical/regimenText';
import { LoadFailed } from '#ui/data/Loaded';
import { weightQuestion } from './cycleRules';
import type { ChemotherapyCycle } from './oncologyRecords';

/** Above the cycles that are still to come: a dangerous result of which nobody has taken note. */
export function OpenCriticals({ patientId }: { patientId: string }) {
  const criticals = useCriticalResults(patientId);
  return criticals.data && criticals.data.open.length > 0 ? (
    <CriticalResultList results={criticals.data.open} />
  ) : (
    // Says where somebody could not be asked.
    <CriticalResultTags from={criticals} />
  );
}

interface WeightChangeProps {
  patientId: string;
  cycles: readonly ChemotherapyCycle[];
}

/** Above the cycles that are still to come: the dose of the first one may fit no more. */
export function WeightChange({ patientId, cycles }: WeightChangeProps) {
  const { data: weight, error } = useLatestWeight(patientId);
  const question =
    error && weight === undefined
      ? 'The newest weight could not be loaded: compare it before a cycle is prepared.'
      : weightQuestion(cycles, weight?.kg);
  return question ? (
    <Alert color="yellow" icon={<IconAlertTriangle size={18} />} m="md">
      {question}
    </Alert>
  ) : null;
}

interface CycleDangersProps {
  patientId: string;
  /** As somebody wrote it: "Doxorubicin with cyclophosphamide". */
  regimen: string;
}

function useCheckedRegimen({ patientId, regimen }: CycleDangersProps) {
  const { allergies } = usePatientAllergies({ _id: patientId });
  const { known, unknown } = medicinesIn(regimen);
  const medicines = [...known, ...unknown].map(medicationName => ({ medicationName }));
  // The course itself counts among what somebody takes.
  const options = { withoutDose: true, isRepeat: true };
  return useCheckedMedicines(patientId, medicines, allergies, options);
}

/** What speaks against the medicines of a cycle now. It was given already, or will be: nobody is asked for a reason here. */
export const CycleDangers = (props: CycleDangersProps) => (
  <CheckedMedicines of={useCheckedRegimen(props)} isGiven />
);

const FORBIDS = ['pregnancy', 'allergy'];

/** Before the next cycle is hung: the counts, a pregnancy or an allergy that forbid it, beside what `OpenCriticals` names. */
export function NextCycleDangers(props: CycleDangersProps) {
  const { medicines, isChecked, isChecking, checkAgain } = useCheckedRegimen(props);
  const open = useCriticalResults(props.patientId).data?.open ?? [];
  const isListed = (message = '') => open.some(({ name }) => name !== '' && message.startsWith(name));
  const told = medicines
    .flatMap(({ concerns }) => concerns)
    .filter(({ kind, severity, message }) =>
      kind === 'result' ? !isListed(message) : severity === 'critical' && FORBIDS.includes(kind ?? ''),
    );
  if (medicines.length > 0 && !isChecked && !isChecking)
    return (
      <LoadFailed
        error={undefined}
        what="Blood counts, pregnancy and allergies could not be checked."
        onRetry={checkAgain}
      />
    );
  // Each medicine of the regimen says the same of one count.
  const each = new Map(
    told.map(concern => [
      concern.kind === 'result' ? concern.message?.split(':')[0] : concern.message,
      concern,
    ]),
  );
  return each.size > 0 ? (
    <div className="ch-counts">
      <MedicineConcerns of={[...each.values()]} />
    </div>
  ) : null;
}
