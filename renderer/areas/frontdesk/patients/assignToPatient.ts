/*
 * Carries out the decision of the staff dialog and returns the sentence to show for it. A transfer
 * is handled alone and ends the work. Otherwise the steps run in order: old department enrolments
 * are cleared if no department was chosen, then the nurse is assigned, then the doctor, either on
 * the open stay or through a general assignment.
 */
import { careTeamService } from '#areas/patients/services/careTeamService';
import type { DirectoryRow } from '#areas/patients/services/directoryRow';
import type { StaffDecision } from '#areas/patients/shared/care-team/AssignStaffModal';
import {
  assignClinician,
  isTransfer,
  transferPatient,
} from '#areas/patients/shared/care-team/careAssignments';
import { getFacilityId } from '#core/session/sessionStore';
import { isOpenEncounter } from '../services/encounter';
import { encountersService } from '../services/encountersService';

const NO_PATIENT = 'Could not determine patient ID. Please refresh and try again.';

/** The stay in a ward or the emergency visit that the patient is in; nothing for all others. */
async function openStayOf(row: DirectoryRow, patientId: string) {
  const { type, encounterId } = row;
  if (type !== 'IPD' && type !== 'ED') return undefined;
  // The row's own encounter is enough and saves a request. Only a row without one has the
  // patient's encounters fetched and searched for an open one of the same type.
  if (encounterId) return { entityId: encounterId, entityType: type } as const;
  const facilityId = getFacilityId() ?? undefined;
  const stays = await encountersService.getPatientEncounters(patientId, { facilityId });
  const open = stays.find(stay => stay.type === type && isOpenEncounter(stay));
  return open && ({ entityId: open._id, entityType: type } as const);
}

/** Puts into effect what was decided in the dialog, and says what that was; a failure goes back to it. */
export async function assignToPatient(row: DirectoryRow, decision: StaffDecision): Promise<string> {
  const { doctor, nurse } = decision;
  const departmentId = decision.departmentId ?? undefined;
  const patientId = row._id;
  if (!patientId) throw new Error(NO_PATIENT);
  const facilityId = getFacilityId() ?? undefined;
  // Returns at once, so none of the steps below run for a transfer.
  if (isTransfer(decision)) {
    await transferPatient(patientId, decision);
    return 'Patient transferred to the new department.';
  }

  if (!departmentId) {
    const reason = 'Assigned without a department';
    // A failure here is swallowed on purpose: the clearing is a side step, and the assignment goes
    // on without it.
    await careTeamService.clearDepartmentEnrolments(patientId, { facilityId, reason }).catch(() => {});
  }
  // A nurse goes through the same call as a doctor, with the id in doctorId and the role telling
  // them apart. The step is awaited, so if it fails the doctor's step is not begun.
  if (nurse) await assignClinician(patientId, { doctorId: nurse.userId, role: 'nurse', departmentId });
  if (!doctor) return 'Nurse assigned.';

  const doctorId = doctor.userId;
  const isInside = ['IPD', 'ED'].includes(row.type);
  // The stay is looked up only when no department was chosen. With a department, the doctor is
  // assigned through assignClinician even for a patient in a ward.
  const stay = departmentId ? undefined : await openStayOf(row, patientId);
  if (stay) {
    await encountersService.assignDoctor({ ...stay, doctorId });
  } else {
    // The desk assigns whoever stands before it.
    await assignClinician(patientId, { doctorId, role: 'primary', departmentId, startOpdVisit: !isInside });
  }
  const who = nurse ? 'Doctor and nurse assigned' : 'Doctor assigned';
  // Somebody outside IPD and ED had startOpdVisit set above, hence the added words about OPD.
  return isInside ? `${who}.` : `${who} — patient is now OPD.`;
}
