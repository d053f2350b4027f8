import { routeCalls } from '#core/kit/routeCalls';
import { lisClient } from '#core/lab/lisClient';
import { LAB_ROUTES } from './labRoutes';

/** Lists get what waits on this device, but for those that ask with `_noMerge`. */
export const laboratory = routeCalls(LAB_ROUTES, {
  client: { ...lisClient, delete: (address, options, body) => lisClient.delete(address, body, options) },
  merges: true,
});
