import { useState } from 'react';
import { DepartmentSpecialtyView } from '../../shared/DepartmentSpecialtyView';
import type { DepartmentScreenProps } from '../../shared/departmentScreens';

/** The register of the clinic that a department is. */
export function DepartmentClinicScreen({ department, user, asked, onNavigate }: DepartmentScreenProps) {
  // Whoever presses the clinic's entry once more, with a client open, is led back to the register.
  const [shown, setShown] = useState({ asked, round: 0 });
  if (shown.asked !== asked) setShown({ asked, round: shown.round + 1 });
  return (
    <DepartmentSpecialtyView
      key={shown.round}
      departmentId={department._id}
      user={user}
      onOpenPatient={patient => onNavigate('patientDetails', { ...patient })}
    />
  );
}
