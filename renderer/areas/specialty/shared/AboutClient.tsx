import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { useWholePatient } from '#areas/patients/shared/useWholePatient';
import { PatientTitle } from '#ui/people/PatientBar';

interface AboutClientProps {
  title: string;
  patientId: string;
  name: string;
}

/** The head of a dialog about a client: a clinic's record may hold no more of them than a name that others have, too. */
export function AboutClient({ title, patientId, name }: AboutClientProps) {
  const patient = useWholePatient({ _id: patientId, name });
  return <PatientTitle title={title} patient={patient} allergies={usePatientAllergies(patient).allergies} />;
}
