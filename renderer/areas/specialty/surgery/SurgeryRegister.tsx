import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import type { SpecialtyRegisterProps } from '../shared/clinicTypes';
import { WithMonthlyReturn } from '../shared/WithMonthlyReturn';
import { SurgeryMonthlyReturn } from './SurgeryMonthlyReturn';
import { WaitlistRegister } from './WaitlistRegister';

/** The surgical waiting list of a department, and its return of the month. */
export const SurgeryRegister = (props: SpecialtyRegisterProps) => (
  <WithMonthlyReturn
    {...props}
    label="Waiting list"
    report={<SurgeryMonthlyReturn departmentId={props.departmentId} user={props.user} />}
  >
    <WaitlistRegister {...props} load={departmentWorkspaceService.surgeryBoard} followsUp />
  </WithMonthlyReturn>
);
