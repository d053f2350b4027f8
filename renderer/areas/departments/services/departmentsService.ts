/*
 * Gathers the calls about a facility's departments: their upkeep, their staff, their figures, and
 * which departments of the catalogue are in use. Reads go through `readOfFacility`, `readAsSent`
 * or the client itself, and lists are unpacked into rows before they are returned. Creating,
 * updating and deleting name the "departments" collection, the same that `getAllV2` reads with.
 * Calls that switch departments, assign staff or handle requests go out with `noOffline` instead,
 * mostly through `ask` and `send`.
 */
import { apiClient } from '#core/http/apiClient';
import { expectList, expectRecord, type Fields, listOf } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { type ReadQuery, readAsSent, readOfFacility } from '#core/session/facilityReads';
import { type Department, departmentOf } from './department';

/** A department as pickers and lists read it. */
export interface DepartmentRecord extends Fields {
  /**
   * Both spellings of the id are optional, so a reader must be ready for either one, or for none.
   */
  _id?: string;
  id?: string;
  name?: string;
  code?: string;
  status?: string;
}

export const departmentsOf = (answer: unknown): DepartmentRecord[] =>
  listOf<DepartmentRecord>(answer, 'departments');

/** How much a department has to do. */
export interface DepartmentLoad extends Fields {
  departmentId?: string;
  name?: string;
  count?: number;
}

/**
 * Shared by the three plain changes and by `getAllV2`, which also lists departments waiting on
 * this device; the name has to stay the same on both sides.
 */
const collection = 'departments';
const onlineOnly = { noOffline: true };
const ask = (address: string, query?: ReadQuery): Promise<unknown> =>
  apiClient.get(address, query, onlineOnly);
const send = (address: string, body: object): Promise<unknown> => apiClient.post(address, body, onlineOnly);

/**
 * Makes a read that returns rows. `fixed` is spread after the caller's query and therefore wins:
 * `getForNewWork` sends `forNewWork: true` even when the caller passes false.
 */
const list =
  <Row = DepartmentRecord>(address: string, fixed: ReadQuery = {}) =>
  async (query?: ReadQuery, signal?: AbortSignal): Promise<Row[]> =>
    expectList<Row>(await readOfFacility(address, { ...query, ...fixed }, { signal }), 'departments');

/**
 * Hands the answer on as it came, for figures that are not a list of rows; callers have to check
 * its shape themselves.
 */
const facilityRead = (address: string) => (query?: ReadQuery, signal?: AbortSignal) =>
  readOfFacility(address, query, { signal });

/** The facility's departments, who works in them, and which of its level's departments it uses. */
export const departmentsService = {
  create: (body: object): Promise<unknown> => apiClient.post('/departments', body, { collection }),
  // `itemId` names the record that the change belongs to; `create` has none to give, since the
  // department has no id yet.
  update: (id: string, body: object): Promise<unknown> =>
    apiClient.put(path`/departments/${id}`, body, { collection, itemId: id }),
  delete: (id: string): Promise<unknown> =>
    apiClient.delete(path`/departments/${id}`, { collection, itemId: id }),

  getAll: list('/departments'),
  /** The departments that may take new work. */
  getForNewWork: list('/departments', { forNewWork: true }),
  /** With how much each has to do, and with those that wait on this device. */
  getAllV2: async (query?: ReadQuery, signal?: AbortSignal): Promise<Department[]> =>
    departmentOf.list(await readOfFacility('/departments/v2', query, { collection, signal })),
  /** Those that are switched off. */
  getInactive: async (query?: ReadQuery, signal?: AbortSignal): Promise<Department[]> =>
    departmentOf.list(await readAsSent('/departments/all-inactive', query, signal)),
  getPerformanceOverview: facilityRead('/departments/performance-overview'),
  getPatientCounts: list<DepartmentLoad>('/departments/patient-counts'),
  getTopStats: facilityRead('/departments/top-stats'),
  getBookedAppointments: async (query?: ReadQuery, signal?: AbortSignal): Promise<DepartmentLoad[]> =>
    expectList<DepartmentLoad>(await readAsSent('/departments/booked-appointments', query, signal)),
  // Expects one record under "department", and is the one read here that calls the client directly
  // without `noOffline`.
  getById: async (id: string, signal?: AbortSignal): Promise<DepartmentRecord> =>
    expectRecord(await apiClient.get(path`/departments/${id}`, undefined, { signal }), 'department'),

  getStaff: (id: string, query?: ReadQuery, signal?: AbortSignal): Promise<unknown> =>
    readAsSent(path`/departments/${id}/staff`, query, signal),
  assignStaff: (id: string, userId: string) => send(path`/departments/${id}/staff`, { userId }),
  // Does not go through `send`, which only posts; the options are passed along by hand so that
  // this call, too, stays online only.
  unassignStaff: (id: string, userId: string): Promise<unknown> =>
    apiClient.delete(path`/departments/${id}/staff/${userId}`, onlineOnly),

  deletionAssessment: (id: string) => ask(path`/departments/${id}/deletion-assessment`),
  deactivate: (id: string, body: object = {}) => send(path`/departments/${id}/deactivate`, body),
  reactivate: (id: string, body: object = {}) => send(path`/departments/${id}/reactivate`, body),
  // The body comes after the options here, the other way round from `post`.
  hardDelete: (id: string, body?: object): Promise<unknown> =>
    apiClient.delete(path`/departments/${id}/permanent`, onlineOnly, body),

  getSpecialties: () => ask('/departments/specialties'),
  getCatalogue: () => ask('/departments/me/catalogue'),
  // Takes the code of a template, whereas `disable` takes a department's id. An empty reason is
  // left out of the body altogether.
  enable: (templateCode: string, reason?: string) =>
    send(path`/departments/me/${templateCode}/enable`, reason ? { reason } : {}),
  previewDisable: (id: string) => ask(path`/departments/me/${id}/disable-preview`),
  disable: (id: string, reason: string) => send(path`/departments/me/${id}/disable`, { reason }),
  /** Switches a department on again that was not made from a template. */
  enableCustom: (id: string): Promise<unknown> =>
    apiClient.put(path`/departments/${id}`, { status: 'active' }, onlineOnly),
  getRequests: () => ask('/departments/me/requests'),
  // The template code decides what is asked for. With one, the request is for that department and
  // `requestedLimit` is ignored; without one, or with an empty one, it asks for a different limit.
  createRequest: (
    templateCode: string | undefined,
    requestedLimit: number | undefined,
    justification: string,
  ) =>
    send(
      '/departments/me/requests',
      templateCode
        ? { kind: 'department', templateCode, justification }
        : { kind: 'limit', requestedLimit, justification },
    ),
  withdrawRequest: (id: string) => send(path`/departments/me/requests/${id}/withdraw`, {}),
  // Without a department no filter is sent, and an empty id counts as none.
  getHistory: (departmentId?: string) =>
    ask('/departments/me/history', departmentId ? { departmentId } : undefined),
};
