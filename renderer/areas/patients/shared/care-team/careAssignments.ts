import { inOtherWords, statusOf } from '#core/http/ApiError';
import { apiErrorMessage } from '#core/kit/errors';
import { getFacilityId } from '#core/session/sessionStore';
import { type CareAssignmentRequest, careTeamService } from '../../services/careTeamService';
import type { StaffDecision } from './AssignStaffModal';

/** Gives a patient a clinician. A second try repeats only what failed: whom the first one assigned stays so. */
export async function assignClinician(patientId: string, request: CareAssignmentRequest): Promise<unknown> {
  const facilityId = getFacilityId() ?? undefined;
  try {
    return await careTeamService.assignDoctor(patientId, { facilityId, ...request });
  } catch (error) {
    if (statusOf(error) !== 409) throw error;
    return undefined;
  }
}

/** Both departments are known, so that the patient moves and does not just get a second one. */
export const isTransfer = ({ departmentId, mode, transferFromDepartmentId }: StaffDecision): boolean =>
  Boolean(departmentId && mode === 'transfer' && transferFromDepartmentId);

/** Moves a patient to another department, where the picked doctor and nurse look after them. */
export async function transferPatient(patientId: string, decision: StaffDecision): Promise<unknown[]> {
  const { doctor, nurse, departmentId, transferFromDepartmentId } = decision;
  const moved = await careTeamService.transferDepartment(patientId, {
    fromDepartmentId: transferFromDepartmentId,
    toDepartmentId: departmentId,
    facilityId: getFacilityId() ?? undefined,
    clinicianId: doctor?.userId ?? nurse?.userId ?? null,
    reason: 'Transferred via Assign Staff',
  });
  if (!nurse || !departmentId) return [moved];
  try {
    return [moved, await assignClinician(patientId, { doctorId: nurse.userId, role: 'nurse', departmentId })];
  } catch (error) {
    const reason = apiErrorMessage(error, 'Please try again.');
    throw inOtherWords(error, `The patient was transferred, but the nurse could not be assigned: ${reason}`);
  }
}
