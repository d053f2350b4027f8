import { staffService } from '#areas/staff/services/staffService';
import { getUserDisplayName } from '#core/display/names';
import { isOfflineError } from '#core/http/ApiError';
import { useLoaded } from '#ui/data/useLoaded';
import { type FoundStaff, searchStaff } from '#ui/inputs/StaffSearch';

export type ClinicianRole = 'Doctor' | 'Nurse';

/** Searches the staff of a role: without the server, those whom this device has listed. */
export const findClinicians =
  (role: ClinicianRole) =>
  async (search: string, signal?: AbortSignal): Promise<FoundStaff[]> => {
    try {
      return await searchStaff(search, role, signal);
    } catch (error) {
      if (!isOfflineError(error)) throw error;
      const words = search.trim().toLowerCase().split(/\s+/);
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
