import { type ComponentProps, useState } from 'react';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { useWholePatient } from '#areas/patients/shared/useWholePatient';
import { type Fields, idOf } from '#core/kit/answers';
import { PatientLine } from '#ui/people/PatientBar';
import { HandoverNoteDialog } from '../patient/HandoverNoteDialog';

type HandoverNoteOfProps = Omit<ComponentProps<typeof HandoverNoteDialog>, 'patientId' | 'whom'> & {
  /** As a list knows them. */
  patient: Fields;
};

/** Hands one patient over from a list, with what has to be known of them. */
export function HandoverNoteOf({ patient: listed, ...props }: HandoverNoteOfProps) {
  const [row] = useState(listed);
  const patient = useWholePatient(row);
  const { allergies } = usePatientAllergies(patient);
  return (
    <HandoverNoteDialog
      patientId={idOf(row)}
      whom={<PatientLine patient={patient} allergies={allergies} />}
      {...props}
    />
  );
}
