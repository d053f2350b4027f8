/*
 * Reads and writes the registrations of births and stillbirths over HTTP. Single reads, delivery
 * groups and a mother's outcomes pass through birthOf, so callers get a Birth whatever field names
 * the server used. Creates, updates and deletes come from one factory for both registers and
 * return the raw answer, which writtenBirth can turn into a Birth. Lists come from the register
 * module, which also lays waiting changes over them. createBirthWithRetry wraps createBirth and
 * repeats it when the registration number clashes.
 */
import { emitDataChanged } from '#core/events/dataChanged';
import { apiClient, type PostOptions } from '#core/http/apiClient';
import {
  expectList,
  expectRecord,
  type Fields,
  idOf,
  inside,
  isRecord,
  writtenRecord,
} from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { type ReadQuery, readAsSent } from '#core/session/facilityReads';
import { getFacilityScope } from '#core/session/requestScope';
import { type Birth, birthOf } from './birth';
import { listAllBirths, listRegister } from './birthRegister';

/**
 * Keys under which an answer may wrap the registration; reads and writtenBirth share them, so both
 * accept the same shapes.
 */
const NAMES = ['birthRegistry', 'birth', 'stillbirth', 'record'];
const alone = { _noMerge: true };

/** The registration in what a write has answered; never fails, since it has been written. */
export const writtenBirth = (answer: unknown): Birth =>
  birthOf({ ...inside(answer), ...writtenRecord(answer, ...NAMES) });

/**
 * The register is fixed first: readOne('births') gives a function that takes the id and the
 * signal.
 */
const readOne =
  (register: string) =>
  async (id: string, signal?: AbortSignal): Promise<Birth> =>
    birthOf(
      expectRecord(await apiClient.get(`/registry/${register}${path`/${id}`}`, alone, { signal }), ...NAMES),
    );

interface BirthOptions extends Pick<PostOptions, 'localOnlyFields' | 'noOffline'> {}

/**
 * The collection is both the address segment and the name given to the write. The register's lists
 * pick waiting writes by these same two names, so the spelling must stay equal in both places.
 */
const register = (collection: 'births' | 'stillbirths') => {
  const at = (id: string) => `/registry/${collection}${path`/${id}`}`;
  return {
    // The body is spread after the facility scope, so a facility field stated in the body wins.
    create: (body: Fields, options: BirthOptions = {}): Promise<unknown> =>
      apiClient.post(
        `/registry/${collection}`,
        { ...getFacilityScope(), ...body },
        { collection, ...options },
      ),
    update: async (id: string, changes: Fields, localOnlyFields?: Fields): Promise<unknown> => {
      // Awaited before the event goes out: a failed change throws here and announces nothing.
      const answer = await apiClient.patch(at(id), changes, { collection, itemId: id, localOnlyFields });
      // The child's own record gets the same name, sex and date of birth.
      emitDataChanged('patients', 'update');
      return answer;
    },
    /** It may take a child's whole record along: nobody should find that out days later. */
    remove: (id: string): Promise<unknown> =>
      apiClient.delete(at(id), { collection, itemId: id, noOffline: true }),
  };
};
const births = register('births');
const stillbirths = register('stillbirths');

/** A child that the search of the registry found, with the registration of its birth. */
export interface FoundChild extends Fields {
  /**
   * Without it getBirthOfChild answers undefined, even when the child itself was found.
   */
  birthRegistryId?: string;
  patientId?: string;
}

/** The registers of births and stillbirths. */
export const birthCalls = {
  listBirths: listRegister('births'),
  listStillbirths: listRegister('stillbirths'),
  listAllBirths,
  getBirth: readOne('births'),
  getStillbirth: readOne('stillbirths'),
  createBirth: births.create,
  updateBirth: births.update,
  deleteBirth: births.remove,
  createStillbirth: stillbirths.create,
  updateStillbirth: stillbirths.update,
  deleteStillbirth: stillbirths.remove,
  // The fixed flag is spread last, so a query cannot override it.
  duplicateCheck: async (query: ReadQuery, signal?: AbortSignal): Promise<Fields> =>
    inside(await apiClient.get('/registry/birth/duplicate-check', { ...query, ...alone }, { signal })),
  /** Whom a nurse looks after. */
  getBirthCoverage: async (query?: ReadQuery, signal?: AbortSignal): Promise<Fields> =>
    expectRecord(await readAsSent('/registry/births/my-coverage', query, signal), 'coverage'),
  /** By a name, a number or the identifier of the child's record. */
  searchChildren: async (query: ReadQuery, signal?: AbortSignal): Promise<FoundChild[]> =>
    expectList<FoundChild>(
      await apiClient.get('/registry/child/search', { ...query, ...alone }, { signal }),
      'children',
    ),
  /** The registration of one child; nothing where it was born elsewhere. */
  getBirthOfChild: async (patientId: string, signal?: AbortSignal): Promise<Birth | undefined> => {
    const found = await birthCalls.searchChildren({ search: patientId, page: 1, limit: 5 }, signal);
    // The search also matches names and numbers, so a hit may be another child; only an exact
    // patient id counts.
    const own = found.find(each => idOf(each.patientId) === patientId);
    return own?.birthRegistryId ? birthCalls.getBirth(own.birthRegistryId, signal) : undefined;
  },
  /** All babies of one delivery. */
  getDeliveryGroup: async (groupId: string, signal?: AbortSignal): Promise<Birth[]> =>
    birthOf.list(await apiClient.get(path`/registry/delivery-group/${groupId}`, alone, { signal })),
  getMotherOutcomes: async (motherId: string, signal?: AbortSignal): Promise<Birth[]> =>
    birthOf.list(await apiClient.get(path`/registry/mother/${motherId}/outcomes`, alone, { signal })),
  getBirthsDailySeries: async (query?: ReadQuery, signal?: AbortSignal): Promise<Fields[]> =>
    expectList(await readAsSent('/registry/births/daily-series', query, signal), 'series'),
  getBirthDashboardStats: async (query?: ReadQuery, signal?: AbortSignal): Promise<Fields> =>
    expectRecord(await readAsSent('/registry/births/dashboard-stats', query, signal)),
  // Same address as getBirthDashboardStats, but the facility scope is added here, and fields of
  // the query override it.
  getRegistryDashboardStats: async (query?: Fields, signal?: AbortSignal): Promise<Fields> =>
    expectRecord(
      await apiClient.get(
        '/registry/births/dashboard-stats',
        { ...getFacilityScope(), ...query },
        { signal },
      ),
    ),
  listWards: async (query?: Fields, signal?: AbortSignal): Promise<Fields[]> =>
    expectList(await apiClient.get('/wards', { ...getFacilityScope(), ...query }, { signal }), 'wards'),
  getBirthStats: async (query?: ReadQuery, signal?: AbortSignal): Promise<Fields> =>
    expectRecord(await readAsSent('/reporting/dashboard/births', query, signal)),
  getNicuStats: async (query?: ReadQuery, signal?: AbortSignal): Promise<Fields> =>
    expectRecord(await readAsSent('/reporting/dashboard/nicu', query, signal)),
};

const isNumberClash = (error: unknown): boolean => {
  const { status, data, message } = inside(error);
  // Both messages are joined into one lower-case text, so "registrationNumber" is found in either
  // of them, in any spelling of capitals.
  const text = JSON.stringify([message, isRecord(data) ? data.message : '']).toLowerCase();
  // Both conditions must hold: a 409 for another reason is no number clash and is not repeated.
  return (status ?? inside(data).statusCode) === 409 && text.includes('registrationnumber');
};

const PAUSE_MS = 500;

/** Two desks may be given one number at the same moment: a little later there is another. */
export async function createBirthWithRetry(
  body: Fields,
  options?: BirthOptions,
  retries = 2,
): Promise<unknown> {
  // With 2 retries there are at most three attempts and two pauses, 1000 ms of waiting in all. The
  // same body goes out each time, so a number fixed in it would not change.
  try {
    // The await is needed: a bare return would let the rejection pass by this catch.
    return await birthCalls.createBirth(body, options);
  } catch (error) {
    // Other errors reach the caller at once, and so does the clash itself when no retries are
    // left.
    if (retries === 0 || !isNumberClash(error)) throw error;
    await new Promise(resolve => setTimeout(resolve, PAUSE_MS));
    return createBirthWithRetry(body, options, retries - 1);
  }
}
