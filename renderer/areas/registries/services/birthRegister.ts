import { localCache } from '#core/cache/localCache';
import { currentFacility } from '#core/cache/scopedStorage';
import { isOfflineError, statusOf } from '#core/http/ApiError';
import { waitingWrites } from '#core/http/waitingWrites';
import {
  asNumber,
  asText,
  expectPage,
  type Fields,
  idOf,
  inside,
  isRecord,
  type Page,
} from '#core/kit/answers';
import { getRefusedWrites, isOwnRefusal } from '#core/offline/refusedWrites';
import { type ReadQuery, readOfFacility } from '#core/session/facilityReads';
import { type Birth, birthOf, distinctBirths, matchesBirthSearch, newestRegistered } from './birth';
import { isWithin, periodWindow } from './birthPeriods';
import { isStillbirthRecord } from './birthRules';

/** Stillbirths come first: of a birth that stands in both registers, theirs is the word that counts. */
const REGISTERS = ['stillbirths', 'births'] as const;
type RegisterName = (typeof REGISTERS)[number];

/** Conditions by which the server filters its register of births and stillbirths together. */
export const BIRTH_CONDITION_FILTERS: readonly string[] = ['stable', 'nicu', 'stillbirth'];

export interface BirthPage extends Page<Birth> {
  /** How many of each condition there are in the whole period, where the server says so. */
  conditionCounts?: Readonly<Record<string, number>>;
}

interface Found {
  records: Fields[];
  total?: number;
  conditionCounts?: BirthPage['conditionCounts'];
  /** The server gave it just now. */
  isLive: boolean;
}

const registerOf = (record: Fields): RegisterName => (isStillbirthRecord(record) ? 'stillbirths' : 'births');

/** Nobody looks for older ones without a connection, and all are written anew with every page. */
const MOST_KEPT = 1_000;

/** Adds what the server has just told to the registers of this device, where searches go on without a connection. */
function keepRecords(records: readonly Fields[]): void {
  for (const register of REGISTERS) {
    const fresh = records.filter(record => idOf(record) && registerOf(record) === register);
    if (fresh.length === 0) continue;
    const known = new Map(localCache.getCollection<Fields>(register).map(record => [idOf(record), record]));
    for (const record of fresh)
      known.set(idOf(record), { ...known.get(idOf(record)), ...record, _isLocal: false });
    localCache.saveCollection(register, newestRegistered([...known.values()]).slice(0, MOST_KEPT));
  }
}

async function ask(address: string, query: ReadQuery, signal?: AbortSignal): Promise<Found> {
  const answer = await readOfFacility(address, query, { _noMerge: true, signal });
  const { rows: records, total } = expectPage<Fields>(answer, 'births', 'stillbirths', 'records');
  const isLive = !(isRecord(answer) && answer._offlineCache === true);
  if (isLive) keepRecords(records);
  const told = [inside(inside(answer).meta).conditionCounts, inside(answer).conditionCounts].find(isRecord);
  const counts = Object.entries(told ?? {}).map(([name, count]) => [name, asNumber(count) ?? 0]);
  return { records, total, isLive, conditionCounts: isLive && told ? Object.fromEntries(counts) : undefined };
}

const conditionOf = (record: Fields): string => {
  if (isStillbirthRecord(record)) return 'stillbirth';
  return record.nicuAdmissionId || record.nicuAdmission ? 'nicu' : 'stable';
};

function fits(record: Fields, { search, period, condition }: ReadQuery): boolean {
  const window = periodWindow(period);
  return (
    matchesBirthSearch(record, asText(search)) &&
    (!window || isWithin(record, window)) &&
    (!condition || conditionOf(record) === condition)
  );
}

/** What this device holds of the registers, cut as the server would have done it. */
function pageOfDevice(registers: readonly RegisterName[], query: ReadQuery): Found {
  const records = registers.flatMap(register => {
    const removed = new Set(localCache.getDeletedIds(register));
    return localCache.getCollection<Fields>(register).filter(record => !removed.has(idOf(record)));
  });
  // What waits is laid over every page afterwards.
  const known = records.filter(record => !record._isLocal && fits(record, query));
  const [page, limit] = [asNumber(query.page) || 1, asNumber(query.limit) || 10];
  const sorted = newestRegistered(distinctBirths(known));
  return { records: sorted.slice((page - 1) * limit, page * limit), total: sorted.length, isLive: false };
}

/** Births entered here that no server has: those on their way, and those that it took for others. */
async function waitingBirths(registers: readonly RegisterName[]) {
  const { changes } = await waitingWrites();
  const facility = currentFacility();
  const own = changes.filter(
    change =>
      registers.some(register => register === change.collection) &&
      (!change.facility || change.facility === facility),
  );
  const takenForOthers = getRefusedWrites()
    .filter(
      write =>
        write.alreadyOnServer &&
        write.operation === 'create' &&
        registers.some(register => register === write.collection) &&
        isOwnRefusal(write),
    )
    .map(({ id, data, shown, message, collection, queuedAt }) => ({
      ...inside(data),
      ...shown,
      _id: `local_${id}`,
      _isLocal: true,
      _syncFailed: true,
      _syncError: message,
      _write: id,
      // A number that two desks were given at once says nothing of the baby.
      _isDouble: !/registrationnumber/i.test(message),
      _createdAt: new Date(queuedAt).toISOString(),
      recordType: collection === 'stillbirths' ? 'stillbirth' : 'birth',
    }));
  const fresh = own
    .filter(({ kind }) => kind === 'new')
    .map(({ fields, collection, key }) => ({
      ...fields,
      // By this name a refused one is sent again.
      _write: key,
      recordType: collection === 'stillbirths' ? 'stillbirth' : 'birth',
    }));
  return {
    fresh: [...fresh, ...takenForOthers] as Fields[],
    changed: own.filter(({ kind }) => kind === 'changed'),
  };
}

async function toPage(
  { records, total, conditionCounts }: Found,
  registers: readonly RegisterName[],
  query: ReadQuery,
): Promise<BirthPage> {
  const { fresh, changed } = await waitingBirths(registers);
  const window = periodWindow(query.period);
  const shown = records
    .filter(record => !window || isWithin(record, window))
    .map(record =>
      changed
        .filter(({ id }) => id === idOf(record))
        .reduce<Fields>((known, { fields, key }) => ({ ...known, ...fields, _write: key }), record),
    );
  const isFirst = (asNumber(query.page) ?? 1) <= 1;
  const added = fresh.filter(record => fits(record, query));
  const rows = newestRegistered(distinctBirths(isFirst ? [...added, ...shown] : shown));
  // What waits stands on the first page: it must not make the pager offer one that the server does not have.
  const limit = asNumber(query.limit) || 10;
  const places = (count: number) => Math.max(1, Math.ceil(count / limit)) * limit;
  return {
    rows: rows.map(birthOf),
    total: total === undefined ? undefined : Math.min(total + added.length, places(total)),
    conditionCounts,
  };
}

/** One of the two registers. */
export const listRegister =
  (register: RegisterName) =>
  async (query: ReadQuery = {}, signal?: AbortSignal): Promise<BirthPage> => {
    const address = `/registry/${register}`;
    // Whose patients "mine" are, only the server knows.
    const mayBeFoundHere = asText(query.search).trim() !== '' && query.scope !== 'mine';
    const found = await ask(address, query, signal).catch(error => {
      if (mayBeFoundHere && isOfflineError(error)) return pageOfDevice([register], query);
      throw error;
    });
    const page = found.isLive || !mayBeFoundHere ? found : pageOfDevice([register], query);
    return toPage(page, [register], query);
  };

/** Some servers keep two registers and know neither a common list nor its conditions. */
async function askBoth({ condition, ...query }: ReadQuery, signal?: AbortSignal): Promise<Found> {
  const [births, stillbirths] = await Promise.all([
    ask('/registry/births', query, signal),
    ask('/registry/stillbirths', query, signal),
  ]);
  const records = [...stillbirths.records, ...births.records];
  return {
    records: condition ? records.filter(record => conditionOf(record) === condition) : records,
    total: (births.total ?? births.records.length) + (stillbirths.total ?? stillbirths.records.length),
    isLive: births.isLive && stillbirths.isLive,
  };
}

/** Births and stillbirths together, the latest entry first. */
export async function listAllBirths(query: ReadQuery = {}, signal?: AbortSignal): Promise<BirthPage> {
  const { condition, ...rest } = query;
  const both = { includeStillbirths: 'true' };
  const isUnknown = (error: unknown) => statusOf(error) === 400;
  const found = await ask('/registry/births', { ...query, ...both }, signal)
    .catch(error => {
      if (!condition || !isUnknown(error)) throw error;
      return ask('/registry/births', { ...rest, ...both }, signal);
    })
    .catch(error => {
      if (isUnknown(error)) return askBoth(query, signal);
      if (isOfflineError(error) && query.scope !== 'mine') return pageOfDevice(REGISTERS, query);
      throw error;
    });
  const page = found.isLive || query.scope === 'mine' ? found : pageOfDevice(REGISTERS, query);
  return toPage(page, REGISTERS, query);
}
