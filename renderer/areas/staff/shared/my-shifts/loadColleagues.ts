import { ApiError, statusOf } from '#core/http/ApiError';
import { getCurrentUser } from '#core/session/sessionStore';
import { staffService } from '../../services/staffService';
import { isNurseRole } from '../../vocabulary';
import { colleaguesOf, nursesAmong, type OwnIdentity } from './colleagues';

const REFUSED = 'Your account cannot list colleagues. Ask a manager to swap this shift on the Roster Board.';

/** Nurses and head nurses take each other's shifts; everybody else asks those of the same role. */
const rolesFor = (role: string) => (isNurseRole(role) ? ['Nurse', 'Head Nurse'] : [role]);

/** Whom somebody can ask to take a shift that needs a role. */
export async function loadColleagues(role: string, own: OwnIdentity, signal?: AbortSignal) {
  const found = await Promise.allSettled(
    rolesFor(role).map(each =>
      staffService.getAllPaginatedForNurseDashboard({ ...(each && { role: each }), limit: 100 }, signal),
    ),
  );
  const people = found.flatMap(each => (each.status === 'fulfilled' ? each.value : []));
  const failure = found.find(each => each.status === 'rejected');
  if (people.length === 0 && failure) {
    if (statusOf(failure.reason) !== 403) throw failure.reason;
    throw new ApiError(REFUSED, { status: 403, data: { message: REFUSED } });
  }
  const colleagues = colleaguesOf(people, own);
  return isNurseRole(role) ? nursesAmong(colleagues) : colleagues;
}

export const ownIdentity = (ids: readonly string[]): OwnIdentity => ({
  ids,
  email: String(getCurrentUser()?.email ?? ''),
});
