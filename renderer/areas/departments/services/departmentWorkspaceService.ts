import { accessCalls } from './workspace/access';
import { clinicCalls } from './workspace/clinics';
import { enrolmentCalls } from './workspace/enrolments';
import { peopleCalls } from './workspace/people';
import { queueCalls } from './workspace/queue';
import { settingsCalls } from './workspace/settings';

export { getSupportFacility, setWorkspaceFacilityOverride } from './departmentCalls';

/**
 * What happens inside one department. It needs the server's answer, and nothing of it stays on a device.
 */
export const departmentWorkspaceService = {
  ...accessCalls,
  ...enrolmentCalls,
  ...queueCalls,
  ...peopleCalls,
  ...settingsCalls,
  ...clinicCalls,
};
