/*
 * Records one reading of vitals for a baby in the newborn unit. The baby's age in days and latest
 * known weight shape the fields and decide which values are critical. The shared measures hook
 * holds the typing, checks and saving, and the dialog only draws what it returns. A finished save
 * closes the dialog.
 */
import { Text } from '@mantine/core';
import { useLatestWeight } from '#areas/patients/services/useLatestWeight';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { registryService } from '#areas/registries/services/registryService';
import { ageDaysOf, limitsNote } from '#core/clinical/vitalLimits';
import { formatTime } from '#core/kit/dates';
import { MeasureFields } from '#ui/clinical/MeasureFields';
import { MeasuresDialog } from '#ui/clinical/MeasuresDialog';
import { useMeasures } from '#ui/clinical/useMeasures';
import { PatientTitle } from '#ui/people/PatientBar';
import { patientName } from '#ui/people/patientFacts';
import type { NicuAdmission } from '../services/nicuAdmission';
import { checkNicuVitals, criticalNicuValues, nicuVitalFields } from './nicuVitals';

interface NicuVitalsDialogProps {
  admission: NicuAdmission;
  /** After a reading was saved, or queued on this device. */
  onSaved?: () => void;
  onClose: () => void;
}

/** What is measured at a baby's cot. Mount it for each baby anew. */
export function NicuVitalsDialog({ admission, onSaved, onClose }: NicuVitalsDialogProps) {
  const { patient: baby, _id: id } = admission;
  const ageDays = ageDaysOf(baby);
  // The reading is filed under the admission's id, not the patient's; weight and allergies are
  // looked up for the patient.
  const person = { id };
  // Undefined while loading or where no weight is known, so the fields and the critical check must
  // do without it.
  const weighed = useLatestWeight(baby._id).data;
  const measures = useMeasures({
    people: [person],
    fields: nicuVitalFields(ageDays, weighed && { value: weighed.kg, at: weighed.at }),
    check: checkNicuVitals,
    // The name goes along with the critical values, so a warning can say whose they are.
    criticalOf: (_, values) => ({
      name: patientName(baby),
      critical: criticalNicuValues(values, ageDays, weighed?.kg),
    }),
    // All entered values form a single write that names their keys, so they are sent in one call
    // with one time and succeed or fail together.
    writes: ({ id }, values, recordedAt) => [
      {
        keys: Object.keys(values),
        send: () => registryService.addNicuVitals(id, { ...values, recordedAt }, baby._id),
      },
    ],
    done: ({ recordedAt }) => `Vitals saved for ${patientName(baby)} at ${formatTime(recordedAt)}.`,
    onSaved: () => onSaved?.(),
    onDone: onClose,
  });
  return (
    <MeasuresDialog
      title={
        <PatientTitle title="Log Vitals" patient={baby} allergies={usePatientAllergies(baby).allergies} />
      }
      size={760}
      onClose={onClose}
      measures={measures}
      submit="Save Reading"
    >
      <Text size="xs" c="gray.7" mb={6}>
        {limitsNote(ageDays)}
      </Text>
      <MeasureFields {...measures.of(person)} />
    </MeasuresDialog>
  );
}
