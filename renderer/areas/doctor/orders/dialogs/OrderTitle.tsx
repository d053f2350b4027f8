import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { PatientTitle } from '#ui/people/PatientBar';
import type { OrderPatient } from '../../shared/orderTypes';

/** For whom something is ordered stays in sight, with what must not be overlooked. */
export function OrderTitle({ title, patient }: { title: string; patient: OrderPatient }) {
  const { allergies } = usePatientAllergies(patient);
  return <PatientTitle title={title} patient={patient} allergies={allergies} />;
}
