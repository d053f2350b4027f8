import { patientService } from '#areas/patients/services/patientService';
import { localCache } from '#core/cache/localCache';
import { patientNumber } from '#core/display/names';
import { apiClient } from '#core/http/apiClient';
import { waitingWrites } from '#core/http/waitingWrites';
import { type AllPages, readAllPages } from '#core/kit/allPages';
import {
  asText,
  expectList,
  expectPage,
  expectRecord,
  type Fields,
  idOf,
  inside,
  isRecord,
  type Page,
} from '#core/kit/answers';
import { path, queryOf } from '#core/kit/paths';
import { getServerIdForLocalId } from '#core/offline/database';
import { getFacilityId } from '#core/session/facilityContext';
import { type ReadQuery, readAsSent, readOfFacility } from '#core/session/facilityReads';
import { getFacilityScope } from '#core/session/requestScope';
import { type DeceasedListRow, type PendingDeath, pendingDeathOf, toDeceasedListRow } from './death';
import { afterDeath } from './deathCleanup';

const collection = 'deaths';
const at = (id: string) => path`/registry/deaths/${id}`;

const list =
  (address: string, ...names: string[]) =>
  async (query?: ReadQuery, signal?: AbortSignal): Promise<Fields[]> =>
    expectList(await readAsSent(address, query, signal), ...names);

/** Deaths with what this device has saved of them, and those that it has registered and not sent yet on top. */
async function withWaiting(records: readonly Fields[]): Promise<Fields[]> {
  const facility = getFacilityId();
  const { changes } = await waitingWrites();
  const here = changes.filter(change => !change.facility || change.facility === facility);
  const own = here.filter(change => change.collection === collection);
  // Who was put into a bay without a line lies there, whatever the server says so far.
  const placed = here
    .filter(change => change.collection === 'morgue-bays' && !change.refused)
    .map(({ id: morgueBayId, fields }) => ({ morgueBayId, ...inside(fields.occupant) }) as Fields)
    .filter(({ deathRecordId }) => deathRecordId);
  if (own.length + placed.length === 0) return [...records];
  const fresh = own.filter(({ kind, id }) => kind === 'new' && !records.some(record => idOf(record) === id));
  const shown = records.map(record =>
    Object.assign(
      {},
      record,
      ...own.filter(({ id, kind }) => kind === 'changed' && id === idOf(record)).map(({ fields }) => fields),
      ...placed
        .filter(({ deathRecordId }) => deathRecordId === idOf(record))
        .map(({ morgueBayId, bayNumber }) => ({ morgueBayId, morgueBay: bayNumber, _isLocal: true })),
    ),
  );
  return [...fresh.map(({ fields, key }) => ({ ...fields, _write: key })).reverse(), ...shown];
}

/** Some records of deaths name their patient by an identifier alone; the patient's own record has the number. */
async function withNumbers(
  deaths: readonly DeceasedListRow[],
  signal?: AbortSignal,
): Promise<DeceasedListRow[]> {
  const unnumbered = deaths.filter(({ number, patientId }) => !number && patientId);
  const ids = [...new Set(unnumbered.map(({ patientId }) => patientId))].slice(0, MOST_NUMBERS);
  const found = await Promise.allSettled(ids.map(id => patientService.getById(id, signal)));
  const numbers = new Map(
    found.flatMap((each, at) => (each.status === 'fulfilled' ? [[ids[at], patientNumber(each.value)]] : [])),
  );
  return deaths.map(death => ({ ...death, number: death.number || numbers.get(death.patientId) || '' }));
}

const MOST_NUMBERS = 50;
const MOST_PAGES = 20;

/** The whole register, also without a connection. */
async function fetchAllDeathRecords(signal?: AbortSignal): Promise<AllPages<DeceasedListRow>> {
  let isLive = true;
  const all = await readAllPages<Fields>(
    async (page, limit) => {
      const answer = await readOfFacility('/registry/deaths', { page, limit }, { _noMerge: true, signal });
      if (isRecord(answer) && answer._offlineCache === true) isLive = false;
      return answer;
    },
    { keys: ['deaths', 'records'], maxPages: MOST_PAGES },
  );
  // Searches and forms without a connection look there.
  if (isLive && all.complete) localCache.saveCollection(collection, all.rows as never[]);
  const rows = await withWaiting(all.rows);
  return { ...all, rows: await withNumbers(rows.map(toDeceasedListRow), signal) };
}

/** The register of deaths. */
export const deathCalls = {
  /** One page, as the server cut it. */
  listDeaths: async (query?: ReadQuery, signal?: AbortSignal): Promise<Page<DeceasedListRow>> => {
    const answer = await readOfFacility('/registry/deaths', query, { _noMerge: true, signal });
    const page = expectPage<Fields>(answer, 'deaths', 'records');
    return { ...page, rows: page.rows.map(toDeceasedListRow) };
  },
  fetchAllDeathRecords,
  /** One that was registered here keeps its name on this device, also once its server has given it another one. */
  getDeath: async (id: string, signal?: AbortSignal): Promise<DeceasedListRow> => {
    const serverId = id.startsWith('local_') ? await getServerIdForLocalId(id) : id;
    const known = serverId
      ? expectRecord(await apiClient.get(at(serverId), { _noMerge: true }, { signal }), 'death')
      : undefined;
    const records = await withWaiting(known ? [known] : []);
    const record = records.find(each => idOf(each) === (serverId ?? id)) ?? known;
    if (!record) throw new Error('This registration is not on this computer any more.');
    return toDeceasedListRow(record);
  },
  createDeath: async (body: Fields, localOnlyFields?: Fields): Promise<unknown> => {
    const answer = await apiClient.post('/registry/deaths', body, { collection, localOnlyFields });
    afterDeath(idOf(body.deceasedId) || idOf(body.patientId), answer);
    return answer;
  },
  updateDeath: (id: string, changes: Fields, localOnlyFields?: Fields): Promise<unknown> =>
    apiClient.patch(at(id), changes, { collection, itemId: id, localOnlyFields }),
  /** What was open as the death was registered; somebody else may have entered it since. */
  completeDeath: ({ _id, manner }: DeceasedListRow, changes: Fields): Promise<unknown> =>
    apiClient.patch(at(_id), changes, {
      collection,
      itemId: _id,
      ...(changes.nextOfKin !== undefined && { lists: { nextOfKin: [] } }),
      decidedOn: { read: at(_id), facts: { 'manner of death': [manner, 'mannerOfDeath'] } },
    }),
  /** Nobody takes a body back: whoever saw it in another state is asked anew. */
  releaseBody: (death: DeceasedListRow, changes: Fields): Promise<unknown> =>
    apiClient.patch(at(death._id), changes, {
      collection,
      itemId: death._id,
      decidedOn: {
        read: at(death._id),
        facts: {
          body: [asText(death.raw.bodyStatus), 'bodyStatus'],
          autopsy: [death.autopsy?.id, 'latestAutopsy.id', 'latestAutopsy._id'],
          'state of the autopsy': [death.autopsy?.status, 'latestAutopsy.status'],
        },
        done: { body: ['Released', 'bodyStatus'], to: [asText(changes.releasedTo), 'releasedTo'] },
      },
    }),
  /** For a death that never was: somebody acts on it at once, so it does not wait on a device. */
  deleteDeath: (id: string): Promise<unknown> =>
    apiClient.delete(at(id), { collection, itemId: id, noOffline: true }),
  /** Counts somebody as living again. */
  takeBackDeath: (patientId: string): Promise<unknown> =>
    apiClient.patch(
      path`/patients/${patientId}`,
      { isDeceased: false },
      { collection: 'patients', itemId: patientId, noOffline: true },
    ),
  /** Only of a body that has left: where its release was refused, somebody still lies in the bay. */
  releaseMorgueBay: (deathId: string): Promise<unknown> =>
    apiClient.delete(`${at(deathId)}/morgue-bay`, {
      collection: 'morgue-bays',
      itemId: deathId,
      decidedOn: { read: at(deathId), facts: { body: ['Released', 'bodyStatus'] } },
    }),
  getDeathsDailySeries: list('/registry/deaths/daily-series', 'series'),
  getDeathDailySeries: list('/registry/deaths/daily-series', 'series'),
  getDeathDashboardStats: async (query?: ReadQuery, signal?: AbortSignal): Promise<Fields> =>
    expectRecord(await readAsSent('/registry/deaths/dashboard-stats', query, signal)),
  getDeathCauseBreakdown: list('/registry/deaths/cause-breakdown', 'causes'),
  /** Of every facility that the person may see. */
  getDeathsCauseBreakdown: async (signal?: AbortSignal): Promise<Fields[]> =>
    expectList(
      await apiClient.get('/registry/deaths/cause-breakdown', { _noMerge: true }, { signal }),
      'causes',
    ),
  /** Who has died here and stands in no register yet, nor waits on this device to be entered there. */
  getPendingDeathRegistrations: async (query?: ReadQuery, signal?: AbortSignal): Promise<PendingDeath[]> => {
    const found = pendingDeathOf.list(
      await readAsSent('/registry/deaths/pending-registration', query, signal),
    );
    const { changes } = await waitingWrites();
    const entered = changes
      .filter(each => each.collection === collection && each.kind === 'new' && !each.refused)
      .map(({ fields }) => asText(fields.deceasedId));
    return found.filter(({ patientId }) => !entered.includes(patientId));
  },
  /** For `apiClient.getBlob`: the file of all that fit. */
  buildDeathsExportUrl: ({ facilityId, from, to, search }: ReadQuery = {}): string =>
    `/registry/deaths/export${queryOf({ facilityId: facilityId ?? getFacilityScope()?.facilityId, from, to, search })}`,
  markNicuDeceased: async (stayId: string, body: Fields = {}, patientId = ''): Promise<unknown> => {
    const options = {
      collection: 'nicu-admissions',
      itemId: stayId,
      localOnlyFields: { status: 'deceased' },
    };
    const answer = await apiClient.patch(path`/nicu/admissions/${stayId}/deceased`, body, options);
    afterDeath(patientId || idOf(body.patientId), answer);
    return answer;
  },
};
