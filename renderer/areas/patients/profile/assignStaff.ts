import { encountersService } from '#areas/frontdesk/services/encountersService';
import { eachOnce } from '#core/kit/eachOnce';
import { getFacilityId } from '#core/session/sessionStore';
import { careTeamService } from '../services/careTeamService';
import type { StaffDecision } from '../shared/care-team/AssignStaffModal';
import { isTransfer, transferPatient } from '../shared/care-team/careAssignments';
import { type EncounterContext, resolveEncounterId } from './encounterId';

const NO_PATIENT = 'Patient ID is missing. Please refresh the page and try again.';

/** Makes the assignment that somebody decided on in the dialog. */
export async function confirmAssignStaff(
  decision: StaffDecision,
  context: EncounterContext,
  once = eachOnce(),
): Promise<void> {
  const { doctor, nurse, departmentId } = decision;
  const { patientId, encounter } = context;
  if (!doctor && !nurse) return;
  if (!patientId) throw new Error(NO_PATIENT);
  const facilityId = getFacilityId() ?? undefined;

  if (isTransfer(decision)) {
    await transferPatient(patientId, decision);
    return;
  }
  if (departmentId) {
    const assign = (doctorId: string, role: string) =>
      once(`${role} ${doctorId} ${departmentId}`, () =>
        careTeamService.assignDoctor(patientId, { doctorId, facilityId, role, departmentId }),
      );
    if (doctor) await assign(doctor.userId, 'primary');
    if (nurse) await assign(nurse.userId, 'nurse');
    return;
  }
  if (nurse) {
    const nurseId = nurse.userId;
    await once(`nurse ${nurseId}`, () => careTeamService.assignNurse(patientId, { nurseId, facilityId }));
  }
  if (!doctor) return;
  const { type } = encounter;
  const entityId = await resolveEncounterId(type, context).catch(() => undefined);
  if (entityId && type)
    await encountersService.assignDoctor({ entityId, entityType: type, doctorId: doctor.userId });
  else
    await careTeamService.assignDoctor(patientId, {
      doctorId: doctor.userId,
      facilityId,
      role: 'primary',
      ...(type && { encounterType: type }),
    });
}
