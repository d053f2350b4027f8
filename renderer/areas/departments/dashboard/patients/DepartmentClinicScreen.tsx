import { DepartmentSpecialtyView } from '../../shared/DepartmentSpecialtyView';
import type { DepartmentScreenProps } from '../../shared/departmentScreens';

/** The register of the clinic that a department is. */
export const DepartmentClinicScreen = ({ department, user, onNavigate }: DepartmentScreenProps) => (
  <DepartmentSpecialtyView
    departmentId={department._id}
    user={user}
    onOpenPatient={patient => onNavigate('patientDetails', { ...patient })}
  />
);
