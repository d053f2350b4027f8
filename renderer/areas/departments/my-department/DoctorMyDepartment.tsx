/*
 * Sets up the shared MyDepartment screen for a doctor. The user's own id goes in as officerId
 * twice: to the cards, which then count only the patients assigned to this doctor, and to the
 * specialty view that opens behind a card.
 */
import type { ScreenProps } from '#ui/shell/screen';
import { DepartmentSpecialtyView } from '../shared/DepartmentSpecialtyView';
import type { AskedDepartment } from '../views';
import { MyDepartment, openPatientWith } from './MyDepartment';

/** A doctor's departments, each with the patients assigned to them. */
export function DoctorMyDepartment({ user, onNavigate, asked }: ScreenProps & { asked?: AskedDepartment }) {
  // One function serves both ways to a patient, from the workspace that MyDepartment opens itself
  // and from the specialty view given as its child.
  const openPatient = openPatientWith({ onNavigate });
  return (
    <MyDepartment
      user={user}
      dashboard="doctor"
      asked={asked}
      officerId={user.id}
      onOpenPatient={openPatient}
      about={departments => `${departments} you work in, and the patients assigned to you.`}
      none={[
        "You're not assigned to a department yet",
        "When you're added to a department it will appear here with your patients.",
      ]}
    >
      {department => (
        <DepartmentSpecialtyView
          departmentId={department._id}
          user={user}
          officerId={user.id}
          onOpenPatient={openPatient}
        />
      )}
    </MyDepartment>
  );
}
