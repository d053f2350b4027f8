/*
 * Records the chosen staff on a birth in a fixed order: nurse, then doctor, then a visit for the
 * child. Each step waits for the one before, so a failed record update or care team call is thrown
 * and stops the rest. Only a visit that cannot be created comes back as text, because the doctor
 * is saved by then.
 */
import { outpatientVisitsService } from '#areas/doctor/services/outpatientVisitsService';
import { careTeamService } from '#areas/patients/services/careTeamService';
import { getUserDisplayName } from '#core/display/names';
import { isUuid } from '#core/http/readPaths';
import { apiErrorMessage } from '#core/kit/errors';
import { getFacilityId } from '#core/session/sessionStore';
import type { FoundStaff } from '#ui/inputs/StaffSearch';
import type { Birth } from '../services/birth';
import { registryService } from '../services/registryService';
import { accountOf } from './registration/birthForm';

/** Gives a birth a nurse and a doctor; the newborn's first visit waits for that doctor. Answers what could not be done. */
export async function assignBirthStaff(
  birth: Birth,
  chosen: { doctor: FoundStaff | null; nurse: FoundStaff | null },
): Promise<string | undefined> {
  // Someone not chosen stays null through the && and skips their steps below.
  const [doctor, nurse] = [chosen.doctor, chosen.nurse].map(
    person => person && { userId: accountOf(person), name: getUserDisplayName(person) },
  );
  const child = birth.childPatientId;
  const facilityId = getFacilityId();
  if (nurse) {
    await registryService.updateBirth(
      birth._id,
      { assignedNurseId: nurse.userId },
      { assignedNurseName: nurse.name },
    );
    // The child's care team is touched only where the birth carries a real patient identifier; the
    // nurse stands on the birth record either way.
    if (isUuid(child)) await careTeamService.assignNurse(child, { nurseId: nurse.userId, facilityId });
  }
  if (!doctor) return undefined;
  await registryService.updateBirth(
    birth._id,
    { attendingClinicianId: doctor.userId },
    { attendingClinicianName: doctor.name },
  );
  // The visit needs both identifiers as UUIDs. Without them the answer is undefined, the same as
  // after a visit was made.
  if (!isUuid(child) || !isUuid(doctor.userId)) return undefined;
  try {
    await outpatientVisitsService.create({
      patientId: child,
      clinicianId: doctor.userId,
      department: 'Pediatrics',
      clinic: 'Main Clinic',
      visitType: 'new_consultation',
      facilityId,
    });
    return undefined;
  } catch (error) {
    return `Doctor assigned, but could not create a follow-up visit for the newborn: ${apiErrorMessage(error, 'unknown error')}`;
  }
}
