/*
 * Turns the department service's answers about members, admins, requests and logs into typed
 * records, and sends back the changes made to them. A reader is declared once for each shape and
 * the exported type is derived from it, so a field added to a reader shows up in the type as well.
 * The reads in peopleCalls await readDepartment and hand the answer to a reader's list or page.
 * Writes go straight to writeDepartment and return its answer unshaped. Reads accept an abort
 * signal; writes do not.
 */
import { expectRecord, type Fields, isRecord, type Page } from '#core/kit/answers';
import { code, flag, person, type RecordBy, recordReader, text } from '#core/kit/records';
import type { ReadQuery } from '#core/session/facilityReads';
import { readDepartment, writeDepartment } from '../departmentCalls';

/**
 * Spread into the member, candidate and access request readers, so a change here reaches all three
 * shapes. Staff requests and membership changes have flat names of their own, such as targetName,
 * and are not affected.
 */
const names = {
  firstName: text('firstName'),
  lastName: text('lastName'),
  displayName: text('displayName', 'name'),
  username: text('username'),
  email: text('email'),
};

/**
 * Shared by roster, listMembers and listAdmins, so admins and ordinary members come out in one
 * shape.
 */
const member = recordReader(
  'member',
  {
    ...names,
    userId: text('userId'),
    /** "department_admin", or a member. */
    memberRole: code('memberRole'),
    role: text('role'),
    roles: text('roles'),
    isPrimaryAdmin: flag('isPrimaryAdmin'),
    /** Empty where single rights were set by hand. */
    preset: code('preset'),
    // Whatever is not a record becomes an empty one, so callers can look up a tab without checking
    // first. With tabAccess null the result is {}, and a lookup in it gives undefined.
    tabAccess: ({ tabAccess }): Fields => (isRecord(tabAccess) ? tabAccess : {}),
    status: code('status'),
    expiresAt: text('expiresAt'),
  },
  'staff',
);
export type DepartmentMember = RecordBy<typeof member>;

/**
 * Serves both the choice of a department admin and the choice of somebody for a staff request, so
 * a change here affects both lists.
 */
const candidate = recordReader(
  'candidate',
  {
    ...names,
    userId: text('userId'),
    role: text('role'),
    employeeId: text('employeeId'),
    alreadyHere: flag('alreadyHere'),
    /** Where they work, as names with commas between. */
    departments: text('departments'),
    // Keeps just the names of the departments. Given [{ name: 'Surgery' }, 'Maternity'] it returns
    // ['Surgery'], because the bare string is not a record; a missing list gives []. A name may
    // still come out empty, so whoever shows these has to filter.
    adminDepartments: ({ adminDepartments }) =>
      Array.isArray(adminDepartments)
        ? adminDepartments.filter(isRecord).map(each => text('name')(each))
        : [],
  },
  'staff',
);
export type AdminCandidate = RecordBy<typeof candidate>;

/**
 * The same shape for one department's requests and for those of the whole facility; departmentName
 * is what tells them apart in the second case.
 */
const accessRequest = recordReader('request', {
  ...names,
  departmentId: text('departmentId'),
  departmentName: text('departmentName'),
  requesterName: text('requesterName'),
  roles: text('roles'),
  reason: text('reason'),
  confidential: flag('confidential'),
  status: code('status'),
  createdAt: text('createdAt'),
  decidedByName: text('decidedByName'),
  decisionNote: text('decisionNote'),
  lapsesAt: text('lapsesAt'),
});
export type DepartmentAccessRequest = RecordBy<typeof accessRequest>;

/**
 * Names both the person concerned and the one who asked. The target can be absent, since
 * createStaffRequest takes targetUserId as optional and approveStaffRequest can supply the person
 * later.
 */
const staffRequest = recordReader('request', {
  /** "add" or "removal". */
  type: code('type'),
  status: code('status'),
  departmentName: text('departmentName'),
  role: text('role'),
  targetUserId: text('targetUserId'),
  targetName: text('targetName'),
  /** Where the person works already, as names with commas between. */
  targetDepartments: text('targetDepartments'),
  requestedByName: text('requestedByName'),
  reason: text('reason'),
  decisionNote: text('decisionNote'),
  createdAt: text('createdAt'),
});
export type StaffRequest = RecordBy<typeof staffRequest>;

const change = recordReader('change', {
  createdAt: text('createdAt'),
  userId: text('userId'),
  userName: text('userName'),
  userEmail: text('userEmail'),
  action: code('action'),
  changedByName: text('changedByName'),
  changedByEmail: text('changedByEmail'),
  reason: text('reason'),
});

export type MembershipChange = RecordBy<typeof change>;

/**
 * Reads the entries of both the access log and the staff activity log. Several fields list more
 * than one source name, flat or nested, so check both logs before dropping one of them.
 */
const event = recordReader(
  'event',
  {
    createdAt: text('at', 'createdAt'),
    /** "create", "view", "breakglass_view" … */
    action: code('action'),
    module: text('module'),
    resource: text('resource', 'resourceType'),
    /** The part of the record that was open. */
    tab: code('tab'),
    userId: text('userId', 'user.id', 'user._id'),
    who: person('user', 'username', 'email'),
    role: text('user.role'),
    patientId: text('patientId', 'patient.id', 'patient._id'),
    patientName: person('patient', 'patientName'),
    patientNumber: text('patient.mrn', 'patient.veltoId'),
    flagged: flag('flagged'),
    flagReason: text('flagReason'),
    ipAddress: text('ipAddress'),
    /** Why something was taken back. */
    reason: text('metadata.reason'),
    clinician: text('metadata.assignedDoctorName'),
    clinicianId: text('metadata.assignedDoctorId'),
  },
  'entries',
);
/** Something that somebody did with the department's records. */
export type DepartmentEvent = RecordBy<typeof event>;

/** One change at a time: a colleague may be changing another part. */
export type MemberChange =
  | { tabAccess: Readonly<Record<string, string | boolean>> }
  | { preset: string }
  | { status: 'active' | 'suspended' };

/**
 * None of these methods uses "this", so they can be passed on singly or spread into a larger
 * object.
 */
export const peopleCalls = {
  /** Who works there, with their roles. */
  roster: async (
    departmentId: string,
    query?: ReadQuery,
    signal?: AbortSignal,
  ): Promise<Page<DepartmentMember>> =>
    member.page(await readDepartment('roster', [departmentId], query, signal)),
  // Takes no query and returns a plain list, where roster passes a query on and returns a page.
  listMembers: async (departmentId: string, signal?: AbortSignal): Promise<DepartmentMember[]> =>
    member.list(await readDepartment('members', [departmentId], undefined, signal)),
  // Sends the change just as given. Nothing is merged with the member's other rights here, so the
  // caller decides what tabAccess contains.
  updateMember: (departmentId: string, userId: string, changed: MemberChange) =>
    writeDepartment('updateMember', [departmentId, userId], changed),
  // The reason is required here, while the one for appointing an admin is optional.
  removeMember: (departmentId: string, userId: string, reason: string) =>
    writeDepartment('removeMember', [departmentId, userId], { reason }),
  // Covers the whole department rather than one member; each change carries the userId it
  // concerns.
  memberHistory: async (departmentId: string, signal?: AbortSignal) =>
    change.list(await readDepartment('memberHistory', [departmentId], undefined, signal)),

  listAdmins: async (departmentId: string, signal?: AbortSignal): Promise<DepartmentMember[]> =>
    member.list(await readDepartment('admins', [departmentId], undefined, signal)),
  adminCandidates: async (departmentId: string, signal?: AbortSignal): Promise<AdminCandidate[]> =>
    candidate.list(await readDepartment('adminCandidates', [departmentId], undefined, signal)),
  appointAdmin: (departmentId: string, body: { userId: string; isPrimary?: boolean; reason?: string }) =>
    writeDepartment('appointAdmin', [departmentId], body),
  // Without keepAsMember the request leaves open whether the person stays on as a member, and the
  // server settles it.
  removeAdmin: (departmentId: string, userId: string, body: { reason: string; keepAsMember?: boolean }) =>
    writeDepartment('removeAdmin', [departmentId, userId], body),

  listRequests: async (departmentId: string, signal?: AbortSignal): Promise<DepartmentAccessRequest[]> =>
    accessRequest.list(await readDepartment('listRequests', [departmentId], undefined, signal)),
  // An undefined preset means that nobody chose one; AccessRequestRow passes undefined rather than
  // an empty string for that case.
  approveRequest: (departmentId: string, requestId: string, preset?: string) =>
    writeDepartment('approveRequest', [departmentId, requestId], { preset }),
  rejectRequest: (departmentId: string, requestId: string, note?: string) =>
    writeDepartment('rejectRequest', [departmentId, requestId], { note }),
  /** Of all departments, with how many there are in each state. */
  facilityAccessRequests: async (signal?: AbortSignal) => {
    // The list and the counts come from this one answer, so they describe the same moment. Two
    // separate reads could disagree.
    const answer = await readDepartment('facilityAccessRequests', [], undefined, signal);
    const { counts } = expectRecord(answer);
    // Missing counts become {}. The values are cast and not checked, so a state that the server
    // leaves out reads as undefined although the type says number.
    return {
      requests: accessRequest.list(answer),
      counts: (isRecord(counts) ? counts : {}) as Readonly<Record<string, number>>,
    };
  },

  listStaffRequests: async (departmentId: string, signal?: AbortSignal): Promise<StaffRequest[]> =>
    staffRequest.list(await readDepartment('staffRequests', [departmentId], undefined, signal)),
  createStaffRequest: (
    departmentId: string,
    body: { targetUserId?: string; role?: string; reason?: string },
  ) => writeDepartment('createStaffRequest', [departmentId], body),
  // Spans all departments and so passes no ids; the records have the same shape as those of
  // listStaffRequests.
  listFacilityStaffRequests: async (signal?: AbortSignal): Promise<StaffRequest[]> =>
    staffRequest.list(await readDepartment('facilityStaffRequests', [], undefined, signal)),
  // The limit stands before the signal: to pass a signal and keep the default of 50, give
  // undefined as the third argument.
  getStaffRequestCandidates: async (requestId: string, search: string, limit = 50, signal?: AbortSignal) =>
    candidate.list(await readDepartment('staffRequestCandidates', [requestId], { search, limit }, signal)),
  /** The person is chosen here where the request named nobody. */
  approveStaffRequest: (requestId: string, note?: string, userId?: string) =>
    writeDepartment('approveStaffRequest', [requestId], { note, userId }),
  rejectStaffRequest: (requestId: string, reason: string) =>
    writeDepartment('rejectStaffRequest', [requestId], { reason }),

  /** Who opened which patient's record. */
  accessLog: async (
    departmentId: string,
    from: string,
    to: string,
    signal?: AbortSignal,
  ): Promise<DepartmentEvent[]> =>
    event.list(await readDepartment('accessLog', [departmentId], { from, to }, signal)),
  // Shares the reader with accessLog but returns a page, and its query is required.
  staffActivityLog: async (
    departmentId: string,
    query: ReadQuery,
    signal?: AbortSignal,
  ): Promise<Page<DepartmentEvent>> =>
    event.page(await readDepartment('staffActivity', [departmentId], query, signal)),
};
