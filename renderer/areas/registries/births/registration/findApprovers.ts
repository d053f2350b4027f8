import { findClinicians } from '#areas/patients/shared/care-team/findClinicians';
import { type FoundStaff, searchStaff } from '#ui/inputs/StaffSearch';

const findDoctors = findClinicians('Doctor');

/** Who may approve a late entry: doctors and head nurses. */
export async function findApprovers(typed: string, signal?: AbortSignal): Promise<FoundStaff[]> {
  const [doctors, nurses] = await Promise.allSettled([
    findDoctors(typed, signal),
    searchStaff(typed, 'Head Nurse', signal),
  ]);
  const found = [doctors, nurses].flatMap(each => (each.status === 'fulfilled' ? each.value : []));
  // Found nobody because nobody could be asked: that is not "none".
  if (found.length === 0 && doctors.status === 'rejected') throw doctors.reason;
  return found;
}
