import { findClinicians } from '#areas/patients/shared/care-team/findClinicians';
import { type FoundStaff, searchStaff } from '#ui/inputs/StaffSearch';

const findDoctors = findClinicians('Doctor');

type Search = (typed: string, signal?: AbortSignal) => Promise<FoundStaff[]>;

const doctorsAnd =
  (findOthers: Search): Search =>
  async (typed, signal) => {
    const [doctors, others] = await Promise.allSettled([
      findDoctors(typed, signal),
      findOthers(typed, signal),
    ]);
    const found = [doctors, others].flatMap(each => (each.status === 'fulfilled' ? each.value : []));
    // Found nobody because nobody could be asked: that is not "none".
    if (found.length === 0 && doctors.status === 'rejected') throw doctors.reason;
    return found;
  };

/** Who may approve a late entry: doctors and head nurses. */
export const findApprovers = doctorsAnd((typed, signal) => searchStaff(typed, 'Head Nurse', signal));
/** Who attends a birth: midwives, who count as nurses, and doctors. */
export const findAttendants = doctorsAnd(findClinicians('Nurse'));
