import { asText, idOf } from '#core/kit/answers';
import { useLoaded } from '#ui/data/useLoaded';
import { loadDepartments, loadDoctors } from './arrivalChoices';
import type { ArrivalNames } from './registerEmergency';
import type { EmergencyRegistrationForm } from './registrationRules';

/** Who may see the patient, and where; the registration goes on without either. */
export function useArrivalChoices() {
  const doctors = useLoaded({ load: loadDoctors });
  const departments = useLoaded({ load: loadDepartments });
  const departmentOf = (id: string) => departments.data?.find(each => id !== '' && idOf(each) === id);
  const namesOf = ({ departmentId, doctorId }: EmergencyRegistrationForm): ArrivalNames => ({
    departmentName: asText(departmentOf(departmentId)?.name) || undefined,
    doctorName: doctors.data?.find(each => each.value === doctorId)?.label.split(' · ')[0],
  });
  return { doctors, departments, departmentOf, namesOf };
}

export type ArrivalChoices = ReturnType<typeof useArrivalChoices>;
