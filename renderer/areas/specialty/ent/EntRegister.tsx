import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import type { SpecialtyRegisterProps } from '../shared/clinicTypes';
import { WithMonthlyReturn } from '../shared/WithMonthlyReturn';
import { WaitlistRegister } from '../surgery/WaitlistRegister';
import { EntMonthlyReturn } from './EntMonthlyReturn';
import { ENT_URGENCY_TARGET_DAYS } from './entWords';

/** Who waits for an operation of ear, nose or throat, and the clinic's return of the month. */
export const EntRegister = (props: SpecialtyRegisterProps) => (
  <WithMonthlyReturn
    {...props}
    label="Waiting list"
    report={<EntMonthlyReturn departmentId={props.departmentId} user={props.user} />}
  >
    <WaitlistRegister
      {...props}
      load={departmentWorkspaceService.entBoard}
      targets={ENT_URGENCY_TARGET_DAYS}
    />
  </WithMonthlyReturn>
);
