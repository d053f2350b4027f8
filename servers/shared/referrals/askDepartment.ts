/*
 * Turns one department's wish to have a patient seen by another into a referral whose sending and
 * receiving facility are both the caller's hospital. The wanted department is looked up first, and
 * only then is a row added. The event and the news come last, since both need the stored row. The
 * caller gets that row back, or undefined with nothing written.
 */
import { accountName } from '#servers/kit/accounts';
import type { Call } from '#servers/kit/routes';
import type { Department } from '#servers/sample/places';
import type { StaffMember } from '#servers/sample/staff';
import { type Case, casesOf, nextNumber, now, tell } from './cases';
import { departmentsOf, placeOf } from './directory';
import { tellOfNew } from './news';

interface DepartmentRequest {
  patientId: string;
  departmentId: string;
  reason: string;
  priority?: string;
  /** The filled form that asks. */
  formEntry?: { id: string; formCode: string; formName: string };
}

/** Sends a patient to another department of the same hospital; nothing where it has no such department. */
export function askDepartment(call: Call, request: DepartmentRequest): Case | undefined {
  // What is not named here, patientId and formEntry, goes into the row unchanged; a request
  // without a priority becomes 'routine'.
  const { departmentId, reason, priority = 'routine', ...about } = request;
  const department = departmentsOf(call, call.facilityId).find(each => each._id === departmentId);
  // Whoever takes nobody new would leave the patient waiting.
  const state = call.table<Department>('departments').get(departmentId)?.state;
  // A department known only by a name in the directory has no row in the table: its state is
  // undefined, matches none of these words, and the request goes through.
  if (!department || ['read_only', 'disabled', 'locked_off'].includes(String(state))) return undefined;
  const here = placeOf(call, call.facilityId);
  const moment = now();
  const row = casesOf(call).add({
    ...about,
    priority,
    reasonForReferral: reason,
    reasonShort: reason,
    referralNumber: nextNumber(call),
    status: 'sent',
    pathway: 'internal',
    facilityId: here._id,
    referredFromFacility: here._id,
    referredFromFacilityName: here.name,
    fromDepartmentName: call.table<StaffMember>('staff').first('userId', call.user._id)?.department,
    referredToFacility: here._id,
    referredToFacilityName: here.name,
    referredToDepartmentId: departmentId,
    toDepartmentName: String(department.name),
    referringClinician: { id: call.user._id, name: accountName(call.user) },
    referrerRole: call.user.roles[0],
    referralDate: moment,
    sentAt: moment,
  });
  tell(call, row._id, 'created', { toStatus: 'sent' });
  tellOfNew(call, row);
  return row;
}
