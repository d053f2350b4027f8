import { waitingWrites } from '#core/http/waitingWrites';
import { idOf } from '#core/kit/answers';
import { type IcuAdmission, icuAdmissionsService } from '../services/icuAdmissionsService';

export type IcuScope = 'mine' | 'unit';

/** The active stays of a scope, without those whose end waits on this device. */
export async function loadStays(scope: IcuScope, signal?: AbortSignal): Promise<IcuAdmission[]> {
  const stays = await icuAdmissionsService.getActiveAdmissions({ scope }, signal);
  const { changes } = await waitingWrites();
  const ending = new Set(
    changes
      .filter(({ collection, fields, refused }) =>
        Boolean(collection === 'icuAdmissions' && !refused && fields.dischargeDisposition),
      )
      .map(({ id }) => id),
  );
  return stays.filter(stay => !ending.has(idOf(stay)));
}
