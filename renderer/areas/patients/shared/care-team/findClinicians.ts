import { staffService } from '#areas/staff/services/staffService';
import { getUserDisplayName } from '#core/display/names';
import { isOfflineError } from '#core/http/ApiError';
import { idOf } from '#core/kit/answers';
import { useLoaded } from '#ui/data/useLoaded';
import { type FoundStaff, searchStaff } from '#ui/inputs/StaffSearch';
import { type ClinicianRole, worksAs } from './clinicianRoles';

/** Servers compare the whole word, so those whose role only contains it are looked for among everybody. */
async function search(typed: string, role: ClinicianRole, signal?: AbortSignal): Promise<FoundStaff[]> {
  const [exact, everybody] = await Promise.all([
    searchStaff(typed, role, signal),
    searchStaff(typed, undefined, signal),
  ]);
  const known = new Set(exact.map(idOf));
  return [...exact, ...everybody.filter(each => worksAs(each.role, role) && !known.has(idOf(each)))];
}

/** Searches the staff of a role: without the server, those whom this device has listed. */
export const findClinicians =
  (role: ClinicianRole) =>
  async (typed: string, signal?: AbortSignal): Promise<FoundStaff[]> => {
    try {
      return await search(typed, role, signal);
    } catch (error) {
      if (!isOfflineError(error)) throw error;
      const words = typed.trim().toLowerCase().split(/\s+/);
      const staff: FoundStaff[] = await staffService.getAllPaginated({ role }, signal);
      const known = staff.filter(person => {
        const name = getUserDisplayName(person).toLowerCase();
        return words.every(word => name.includes(word));
      });
      // A copy never proves that there is nobody of that name.
      if (known.length === 0) throw error;
      return known.slice(0, 10);
    }
  };

/** Lists the nurses once, so that they are found when the connection is gone; the doctors are listed anyway. */
export function useNursesAtHand(when: boolean): void {
  useLoaded({
    when,
    load: signal => staffService.getAllPaginated({ role: 'Nurse' }, signal),
    remember: 'front desk nurses',
  });
}
