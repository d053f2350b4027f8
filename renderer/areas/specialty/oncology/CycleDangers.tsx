import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { CriticalResultList, CriticalResultTags } from '#areas/patients/shared/results/CriticalResults';
import { useCriticalResults } from '#areas/patients/shared/results/useCriticalResults';
import { CheckedMedicines } from '#areas/pharmacy/shared/CheckedMedicines';
import { useCheckedMedicines } from '#areas/pharmacy/shared/useCheckedMedicines';
import { medicinesIn } from '#core/clinical/regimenText';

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

interface CycleDangersProps {
  patientId: string;
  /** As somebody wrote it: "Doxorubicin with cyclophosphamide". */
  regimen: string;
}

/** What speaks against the medicines of a cycle now. It was given already, or will be: nobody is asked for a reason here. */
export function CycleDangers({ patientId, regimen }: CycleDangersProps) {
  const { allergies } = usePatientAllergies({ _id: patientId });
  const { known, unknown } = medicinesIn(regimen);
  const medicines = [...known, ...unknown].map(medicationName => ({ medicationName }));
  // The course itself counts among what somebody takes.
  const options = { withoutDose: true, isRepeat: true };
  const checked = useCheckedMedicines(patientId, medicines, allergies, options);
  return <CheckedMedicines of={checked} isGiven />;
}
