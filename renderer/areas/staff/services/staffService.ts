import { emitDataChanged } from '#core/events/dataChanged';
import { apiClient, type GetOptions } from '#core/http/apiClient';
import { readAllPages } from '#core/kit/allPages';
import { asText, expectList, type Fields, idOf, type Page } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { type ReadQuery, readAsSent, readOfFacility } from '#core/session/facilityReads';
import { ROSTERS } from './rosterCalls';
import { type StaffMember, staffMemberOf } from './staffMember';

export type { StaffMember } from './staffMember';

const collection = 'staff';
const onlineOnly: GetOptions = { noOffline: true };

const list = (address: string) => (query?: ReadQuery, signal?: AbortSignal) =>
  readAsSent(address, query, signal);

/** Leave changes who can work, and frees their shifts, though it is no staff record and must not be kept among them. */
async function changeLeave(write: Promise<unknown>): Promise<unknown> {
  const answer = await write;
  emitDataChanged([collection, ROSTERS], 'update');
  return answer;
}

const one = (address: string, query?: ReadQuery, options?: GetOptions): Promise<unknown> =>
  apiClient.get(address, query, options);

async function getAllPaginated(query: ReadQuery = {}, signal?: AbortSignal): Promise<StaffMember[]> {
  const limit = Number(query.limit) || 100;
  const { rows } = await readAllPages<Fields>(
    page => readAsSent('/staff/all-staff', { ...query, limit, page }, signal),
    { keys: ['staff'], limit },
  );
  return rows.map(person => staffMemberOf(person));
}

/** Twenty people or one role must not take the place of all whom this device knows. */
const isSmallPart = ({ page = 1, limit = 100, ...filters }: ReadQuery): boolean =>
  Number(page) > 1 || Number(limit) < 100 || Object.values(filters).some(Boolean);

/** The facility's staff: directory, records, hours, leave and tasks. */
export const staffService = {
  create: (body: object): Promise<unknown> => apiClient.post('/staff', body, { collection }),
  linkExisting: (emailOrUsername: string): Promise<unknown> =>
    apiClient.post('/staff/link-existing', { emailOrUsername }, { noOffline: true }),
  update: (id: string, body: object): Promise<unknown> =>
    apiClient.put(path`/staff/${id}`, body, { collection, itemId: id }),
  delete: (id: string): Promise<unknown> => apiClient.delete(path`/staff/${id}`, { collection, itemId: id }),

  getAll: async (query?: ReadQuery, signal?: AbortSignal): Promise<StaffMember[]> =>
    staffMemberOf.list(await readAsSent('/staff/all-staff', query, signal)),
  /** One page with how many there are, and with those who were added here and wait to be sent. */
  getPage: async (query: ReadQuery, signal?: AbortSignal): Promise<Page<StaffMember>> =>
    staffMemberOf.page(
      await readOfFacility('/staff/all-staff', query, { collection, signal, isPart: isSmallPart(query) }),
    ),
  getAllPaginated,
  getAllPaginatedForNurseDashboard: getAllPaginated,
  getStats: list('/staff/stats'),
  getLeaveSummary: ({ facilityId, from, to }: { facilityId?: string; from?: string; to?: string } = {}) =>
    readAsSent('/staff/leave/summary', { ...(facilityId && { facilityId }), from, to }),
  getDepartmentCounts: list('/staff/departments/counts'),
  getRoleCounts: list('/staff/roles/counts'),
  getStaffOnShift: list('/staff/on-shift'),
  getWeeklyRoster: list('/staff/roster/weekly'),
  getInactive: list('/staff/all-inactive-staff'),
  getOverview: list('/staff/overview'),
  getDoctorsOnDuty: list('/staff/doctors-on-duty'),
  getStaffAvailability: (query?: ReadQuery, signal?: AbortSignal): Promise<unknown> =>
    readOfFacility('/staff/availability', query, { ...onlineOnly, signal }),
  /** The departments in which somebody works, with `isHome` on their own. */
  getServedDepartments: async (userId: string, query?: ReadQuery, signal?: AbortSignal): Promise<Fields[]> =>
    expectList(
      await readOfFacility(path`/staff/${userId}/departments`, query, { ...onlineOnly, signal }),
      'departments',
    ),
  async getByIds(ids: readonly string[] = [], signal?: AbortSignal): Promise<StaffMember[]> {
    const wanted = [...new Set(ids.filter(Boolean))];
    // A few people only: merged or kept as a list, they would pass for the whole staff.
    if (wanted.length === 0) return [];
    return staffMemberOf.list(await readAsSent('/staff/batch', { ids: wanted.join(',') }, signal));
  },

  getById: async (id: string, signal?: AbortSignal): Promise<StaffMember> =>
    staffMemberOf.one(await one(path`/staff/${id}`, undefined, { signal })),
  getAvailability: (id: string, signal?: AbortSignal) =>
    one(path`/staff/${id}/availability`, undefined, { signal }),
  updateAvailability: (id: string, body: object): Promise<unknown> =>
    apiClient.put(path`/staff/${id}/availability`, body, { collection, itemId: id }),
  getShiftsForStaff: (id: string, signal?: AbortSignal) =>
    one(path`/staff/${id}/shifts`, undefined, { _noMerge: true, signal }),
  getDayAvailability: (id: string, date: string) =>
    one(path`/staff/${id}/day-availability`, { date }, onlineOnly),
  getProfileSummary: (id: string) => one(path`/staff/${id}/profile-summary`, undefined, onlineOnly),
  assignTask: (id: string, body: object): Promise<unknown> =>
    apiClient.post(path`/staff/${id}/tasks`, body, { collection: 'staff-tasks', operation: 'create' }),

  requestLeave: (body: object): Promise<unknown> =>
    apiClient.post('/staff/leave-requests', body, { collection: 'leave-requests', operation: 'create' }),
  reviewLeave: (requestId: string, decision: object): Promise<unknown> =>
    changeLeave(
      apiClient.patch(path`/staff/leave-requests/${requestId}/review`, decision, {
        collection: 'leave-requests',
        itemId: requestId,
        noOffline: true,
      }),
    ),
  getLeaveRequests: (query: ReadQuery | string = {}, signal?: AbortSignal) =>
    one('/staff/leave-requests', typeof query === 'string' ? { staffId: query } : query, {
      _noMerge: true,
      signal,
    }),
  createLeaveForStaff: (id: string, body: object): Promise<unknown> =>
    changeLeave(
      apiClient.post(path`/staff/${id}/leave`, body, {
        collection: 'leave-requests',
        operation: 'create',
        // It takes somebody off their shifts: others have to hear of it at once.
        noOffline: true,
      }),
    ),
  getLeaveForStaff: (id: string, signal?: AbortSignal) =>
    one(path`/staff/${id}/leave`, undefined, { _noMerge: true, signal }),
};

/** What a row, a record or a member of staff may say about who it is. */
export interface Identified {
  _id?: unknown;
  id?: unknown;
  staffId?: unknown;
  userId?: unknown;
  user?: unknown;
}

/** The account that a staff record belongs to, which assignments and appointments name. */
export const userIdOfStaff = (person: Identified): string => idOf(person.userId) || idOf(person.user);

/** The account; where none is known, the record itself, so that nobody is left without a name to write to. */
export const resolveStaffUserId = (person: Identified | null | undefined): string =>
  person ? userIdOfStaff(person) || asText(person.id) || asText(person._id) : '';

const identifiersOf = (person: Identified | string): string[] =>
  (typeof person === 'string'
    ? [person]
    : [person._id, person.id, person.staffId, person.userId, person.user].map(idOf)
  ).filter(Boolean);

/** A person has two identifiers, the staff record's and the account's, and rows hold either or both. */
export function isSamePerson(
  one: Identified | string | null | undefined,
  other: Identified | string | null | undefined,
): boolean {
  if (!one || !other) return false;
  const known = identifiersOf(other);
  return identifiersOf(one).some(id => known.includes(id));
}
