import { withoutEnding } from '../services/endingStays';
import { type IcuAdmission, icuAdmissionsService } from '../services/icuAdmissionsService';

export type IcuScope = 'mine' | 'unit';

/** The active stays of a scope, without those whose end waits on this device. */
export const loadStays = async (scope: IcuScope, signal?: AbortSignal): Promise<IcuAdmission[]> =>
  withoutEnding('icuAdmissions', await icuAdmissionsService.getActiveAdmissions({ scope }, signal));
