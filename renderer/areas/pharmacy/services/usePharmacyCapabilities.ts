import { getFacilityId } from '#core/session/sessionStore';
import { getSessionOwner } from '#core/session/sessionUser';
import { useLoaded } from '#ui/data/useLoaded';
import { pharmacyService } from './pharmacyService';

/** What somebody may do in the pharmacy beyond what everybody there does. */
const FLAGS = ['canVerify', 'canApproveWriteOff', 'canApprovePurchaseOrder'] as const;

export type PharmacyCapabilities = Readonly<Record<(typeof FLAGS)[number], boolean>>;

const capabilitiesOf = (holds: (flag: string) => boolean) =>
  Object.fromEntries(FLAGS.map(flag => [flag, holds(flag)])) as PharmacyCapabilities;

/** Until the server has said it, nobody may do anything of it. */
const NONE = capabilitiesOf(() => false);

/** Asked once for the whole page, and shared by every screen on it. */
export function usePharmacyCapabilities() {
  const { data, loading, error, reload } = useLoaded({
    remember: 'pharmacy capabilities',
    choice: [getSessionOwner(), getFacilityId()],
    load: async signal => {
      const answer = await pharmacyService.getMyCapabilities(undefined, signal);
      return capabilitiesOf(flag => answer[flag] === true);
    },
  });
  return { permissions: data ?? NONE, loading, error: data ? null : error, reload };
}

export const NOT_PERMITTED = 'Insufficient permissions';
