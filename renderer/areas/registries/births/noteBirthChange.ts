import { activityLogService } from '#areas/facility/services/activityLogService';
import type { BirthDesk } from './birthDesks';
import { BIRTH_FORM_RULES } from './registration/birthForm';

/** For the history of a registration, which the office reads. */
export const noteBirthChange = (desk: BirthDesk, birthId: string): void =>
  void activityLogService.log({
    action: 'UPDATE',
    module: BIRTH_FORM_RULES[desk].logsChanged,
    page: 'birth-management',
    resourceType: 'BirthRecord',
    resourceId: birthId,
  });
