/*
 * Reads and changes who looks after a patient, and finds the patients of one staff member. The
 * team is read through readOfPatient and each entry goes through careAssignmentOf, so callers see
 * one shape whatever names the server used. Changes go straight to apiClient under one collection
 * name and return the server's answer unread; a caller who needs the new team has to load it
 * again.
 */
import { apiClient } from '#core/http/apiClient';
import { expectList, idOf, isRecord, listOf, recordOf } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { getFacilityId } from '#core/session/sessionStore';
import { type CareAssignment, careAssignmentOf } from './careAssignment';
import { readOfPatient } from './patientReads';

/** The members of now and of before. */
export interface CareTeam {
  /**
   * The server may send these under other names, or as a bare list; see getCareTeam.
   */
  active: CareAssignment[];
  history: CareAssignment[];
}

export interface CareAssignmentRequest {
  /**
   * Also carries a nurse's account, as assignNurse shows.
   */
  doctorId: string;
  facilityId?: string;
  role?: string;
  departmentId?: string;
  encounterType?: string;
  encounterId?: string;
  /** Opens an outpatient visit with the assignment. */
  startOpdVisit?: boolean;
}

export interface DepartmentTransfer {
  fromDepartmentId?: string | null;
  toDepartmentId?: string | null;
  facilityId?: string;
  clinicianId?: string | null;
  reason?: string;
}

export interface MyCareAssignedPatients {
  patientIds: string[];
  /**
   * As the server sent them, apart from empty entries, which are dropped.
   */
  patients: Record<string, unknown>[];
}

const collection = 'care-assignments';

async function getMyCareAssignedPatients(
  staffId: string,
  {
    facilityId = getFacilityId() ?? undefined,
    roles,
  }: { facilityId?: string; roles?: readonly string[] } = {},
  signal?: AbortSignal,
): Promise<MyCareAssignedPatients> {
  // Without a staff member or a facility no request is made and the result is empty.
  if (!staffId || !facilityId) return { patientIds: [], patients: [] };
  const query = { staffId, facilityId, roles: roles?.join(',') };
  const answer = await apiClient.get('/patients/care-team/my-patients', query, { _noMerge: true, signal });
  // Unwraps an answer that is packed in "data"; any other is taken as it is.
  const inner = isRecord(answer) && answer.data ? answer.data : answer;
  const record = recordOf(inner) ?? {};
  const patients = Array.isArray(record.patients) ? record.patients.filter(Boolean) : [];
  // Accepts three forms in this order: a bare list of ids, a patientIds list, or ids taken from
  // the patients themselves. An empty patientIds list still wins over the patients.
  const ids = [inner, record.patientIds].find(Array.isArray) ?? patients.map(idOf);
  return { patientIds: ids.filter(Boolean), patients };
}

/** Who looks after a patient. */
export const careTeamService = {
  getCareTeam: async (
    patientId: string,
    { facilityId = getFacilityId() ?? undefined, ...query }: Record<string, unknown> = {},
    signal?: AbortSignal,
  ): Promise<CareTeam> => {
    // The facility of the session applies only when the caller names none.
    const options = { query: { facilityId, ...query }, signal };
    const answer = await readOfPatient(patientId, id => path`/patients/${id}/care-team`, options);
    return {
      active: expectList(answer, 'active', 'careTeam', 'assignments').map(careAssignmentOf),
      history: listOf(recordOf(answer)?.history).map(careAssignmentOf),
    };
  },
  assignDoctor: (patientId: string, request: CareAssignmentRequest): Promise<unknown> =>
    apiClient.post(path`/patients/${patientId}/care-team`, request, { collection }),
  // Uses the same request as for a doctor, with the nurse's id as doctorId and the role set to
  // "nurse".
  assignNurse: (
    patientId: string,
    { nurseId, ...request }: Omit<CareAssignmentRequest, 'doctorId' | 'role'> & { nurseId: string },
  ): Promise<unknown> =>
    careTeamService.assignDoctor(patientId, { doctorId: nurseId, role: 'nurse', ...request }),
  transferDepartment: (patientId: string, transfer: DepartmentTransfer): Promise<unknown> =>
    apiClient.post(path`/patients/${patientId}/transfer-department`, transfer, { collection }),
  clearDepartmentEnrolments: (
    patientId: string,
    body: { facilityId?: string; reason?: string } = {},
  ): Promise<unknown> =>
    apiClient.post(path`/patients/${patientId}/clear-department-enrolments`, body, { collection }),
  getMyCareAssignedPatients,
  // Takes the id of the assignment, not that of the clinician.
  unassignDoctor: (patientId: string, assignmentId: string): Promise<unknown> =>
    apiClient.delete(path`/patients/${patientId}/care-team/${assignmentId}`, {
      collection,
      itemId: assignmentId,
    }),
};
