/*
 * Builds the list of doctors to whom a referral can be handed. `loadDoctorChoice` asks the server
 * and falls back to the locally cached staff when that fails; both ways go through the same
 * selection and end as small cards for display.
 */
import { doctorsService } from '#areas/doctor/services/doctorsService';
import { hasRole, type StaffMember, staffMemberOf, worksAt } from '#areas/staff/services/staffMember';
import { localCache } from '#core/cache/localCache';
import type { Fields } from '#core/kit/answers';
import { getFacilityId } from '#core/session/sessionStore';

export interface DoctorCard {
  _id: string;
  /** As it is shown; long identifiers are cut. */
  number: string;
  name: string;
  specialty: string;
  place: string;
  picture?: string;
}

function doctorCard(doctor: StaffMember): DoctorCard {
  // Over 12 characters, only the first 8 are kept, in capitals: "64f1a2b3c4d5e6f7" shows as
  // "64F1A2B3". A 12-character number stays as it is. `_id` itself is never cut, because the
  // choice is made by it.
  const number = doctor.employeeId || doctor._id;
  return {
    _id: doctor._id,
    number: number.length > 12 ? number.slice(0, 8).toUpperCase() : number,
    name: doctor.name,
    specialty: doctor.specialization || 'N/A',
    place: doctor.department || 'N/A',
    picture: doctor.profilePicture || undefined,
  };
}

/** Everybody who may take the referral: the facility's doctors, or all when it has none, never the one who sent it. */
function choiceOfDoctors(
  doctors: readonly StaffMember[],
  facilityId: string | null | undefined,
  referringClinicianId?: string,
): DoctorCard[] {
  // The sender may be known by staff id or by user id, so both are compared. Without a sender
  // nobody is left out.
  const others = doctors.filter(
    doctor => !referringClinicianId || ![doctor._id, doctor.userId].includes(referringClinicianId),
  );
  // The sender is removed first: if they are the facility's only doctor, the list widens to
  // everybody else instead of ending up empty.
  const here = others.filter(doctor => worksAt(doctor, facilityId));
  return (here.length > 0 ? here : others).map(doctorCard);
}

export async function loadDoctorChoice(referringClinicianId?: string, signal?: AbortSignal) {
  const choose = (doctors: readonly StaffMember[]) =>
    choiceOfDoctors(doctors, getFacilityId(), referringClinicianId);
  try {
    return choose(await doctorsService.getEverybody({}, signal));
  } catch (error) {
    // The cache holds staff of every kind, so people are kept by the doctor role or by having a
    // specialization.
    const known = localCache
      .getCollection<Fields>('staff')
      .map(staffMemberOf)
      .filter(person => hasRole(person, 'doctor') || person.specialization !== '');
    // With nobody cached, the first error is passed on, so that a failed load does not pass for a
    // facility without doctors.
    if (known.length === 0) throw error;
    return choose(known);
  }
}
