import { isOfflineError } from '#core/http/ApiError';
import { facilityIdOf } from '#core/session/facilityRecord';
import { writeKey } from '#core/session/sessionKeys';
import {
  type FacilityRecord,
  getFacilityId,
  getFacilityType,
  selectFacility,
  setFacilityName,
} from '#core/session/sessionStore';
import type { PendingSetupFacility } from '../setupSteps';
import {
  organizationTypeOf,
  routeFacilityTypeDashboard,
  routeUserToRoleDashboard,
} from '../shared/roleRouting';
import type { Admission, Arrival } from '../shared/usePageSignIn';
import { openLaboratoryAccount } from './laboratorySignIn';

/** For who sets up what is there already: nothing was made, and no account exists from what they typed. */
export const REGISTERED_ALREADY =
  'This facility is registered already. Sign in with its administrator’s account, or reset the password.';

const LABORATORY_ACCOUNT = 'This account belongs to a laboratory. Please use the Laboratory login screen.';

const isLaboratory = (type: string | undefined) => ['laboratory', 'lab'].includes(type?.toLowerCase() ?? '');

/**
 * Whether the session works in a laboratory. Administrators of a hospital may belong to one besides; only who has no
 * facility yet is judged by all of theirs.
 */
export function worksInLaboratory(facilities: FacilityRecord[] = []): boolean {
  const id = getFacilityId();
  if (!id) return facilities.some(each => isLaboratory(organizationTypeOf(each)));
  const current = facilities.find(each => facilityIdOf(each) === id);
  return isLaboratory((current && organizationTypeOf(current)) || getFacilityType());
}

/** Whether this is the administrator whom the set-up has just created, and not whoever signs in next. */
export function isAwaited(facility: PendingSetupFacility | undefined, arrival: Arrival): boolean {
  const { user, emailOrUsername } = arrival;
  const names = [user.email, user.username, emailOrUsername].map(name => name?.toLowerCase());
  return (
    facility?.id !== undefined && facility.administrators.some(name => names.includes(name.toLowerCase()))
  );
}

/** Puts a new administrator into the facility that their set-up has registered; false where it isn't theirs. */
export async function adoptPendingSetupFacility(facility: PendingSetupFacility): Promise<boolean> {
  const { id, orgType, name, existed } = facility;
  try {
    if (getFacilityId() !== id) await selectFacility(id);
  } catch (error) {
    // One that the server refuses is not theirs; a new one that could not be asked for is.
    if (existed || !isOfflineError(error)) return false;
    writeKey('velto_facility_id', id);
  }
  if (orgType) writeKey('velto_facility_type', orgType);
  setFacilityName(name);
  return true;
}

/**
 * Where somebody works who has come in on the sign-in page: on a page of their role or their facility, or with
 * the administrators' views here.
 */
export async function admitAdministrator(arrival: Arrival, adopts: boolean): Promise<Admission> {
  const { user, credentials, facilities, how } = arrival;
  const resumes = how === 'restored';
  if (credentials && (await openLaboratoryAccount(user, credentials).catch(() => false)))
    return { leaving: true };
  if (routeUserToRoleDashboard(user, { resumes })) return { leaving: true };
  if (!adopts && routeFacilityTypeDashboard(facilities, { resumes })) return { leaving: true };
  if (worksInLaboratory(facilities)) return { refused: LABORATORY_ACCOUNT };
  return { stay: user };
}
