import { getUserDisplayName } from '#core/display/names';
import { isOfflineError } from '#core/http/ApiError';
import { idOf } from '#core/kit/answers';
import { normalizeRoleName } from '#core/kit/roles';
import { holdsTyped } from '#core/kit/searchText';
import { type FoundStaff, searchStaff } from '#ui/inputs/StaffSearch';

const isDoctor = ({ role }: FoundStaff) => normalizeRoleName(role) === 'doctor';

/** Whoever has no account here has a name. */
export const certifierKey = (doctor: FoundStaff): string =>
  idOf(doctor) || idOf(doctor.userId) || getUserDisplayName(doctor);

/**
 * Doctors who can certify a death. People also die while the line is down, and under the hands of doctors from outside: then
 * those whom the page knows are offered, and the name as it is written.
 */
export async function findCertifiers(
  staff: readonly FoundStaff[],
  typed: string,
  signal?: AbortSignal,
): Promise<FoundStaff[]> {
  const found = await searchStaff(typed, 'Doctor', signal).catch(error => {
    if (!isOfflineError(error)) throw error;
    return staff.filter(each => isDoctor(each) && holdsTyped(getUserDisplayName(each), typed)).slice(0, 10);
  });
  const name = typed.trim();
  return name ? [...found, { name, role: 'As written' }] : found;
}
