import { activityLogService } from '../services/activityLogService';

/** Notes in the audit trail what somebody has done with the code lists. */
export const logCodeSets = (action: string, resourceType: string, resourceId?: string): void =>
  void activityLogService.log({ action, module: 'code_sets', resourceType, resourceId });
