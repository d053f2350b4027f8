import { withoutEnding } from '../services/endingStays';
import { type IcuAdmission, icuAdmissionsService } from '../services/icuAdmissionsService';
import { withUnsentStays } from './unsentStays';
import { withWaitingVitals } from './waitingVitals';

export type IcuScope = 'mine' | 'unit';

/** The active stays of a scope as they will be once this device has sent what waits. */
export async function loadStays(scope: IcuScope, signal?: AbortSignal): Promise<IcuAdmission[]> {
  const stays = await icuAdmissionsService.getActiveAdmissions({ scope }, signal);
  const known = await withWaitingVitals(await withoutEnding('icuAdmissions', stays));
  return withUnsentStays(known, signal);
}
