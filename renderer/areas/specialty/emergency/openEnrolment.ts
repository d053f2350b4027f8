import { Toast } from '#ui/feedback/Toast';
import { type PatientLike, patientName } from '#ui/people/patientFacts';
import type { SpecialtyRegisterProps } from '../shared/clinicTypes';

/** Opens what the department keeps of somebody; whoever is only passing through has nothing there. */
export function openEnrolment(
  row: PatientLike & { enrolmentId: string },
  onSelect: SpecialtyRegisterProps['onSelect'],
): void {
  if (row.enrolmentId) onSelect({ id: row.enrolmentId });
  else Toast.info(`${patientName(row)} is not enrolled in this department.`);
}
