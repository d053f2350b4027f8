import { apiClient } from '#core/http/apiClient';
import { expectList, expectPage, expectRecord, type Fields, idOf, type Page } from '#core/kit/answers';
import { path, queryOf } from '#core/kit/paths';
import { type ReadQuery, readAsSent, readOfFacility } from '#core/session/facilityReads';
import { getFacilityScope } from '#core/session/requestScope';
import { afterDeath } from './deathCleanup';

const collection = 'deaths';
const at = (id: string) => path`/registry/deaths/${id}`;

const list =
  (address: string, ...names: string[]) =>
  async (query?: ReadQuery, signal?: AbortSignal): Promise<Fields[]> =>
    expectList(await readAsSent(address, query, signal), ...names);

/** The register of deaths. */
export const deathCalls = {
  /** One page, as the server cut it. */
  listDeaths: async (query?: ReadQuery, signal?: AbortSignal): Promise<Page<Fields>> =>
    expectPage(
      await readOfFacility('/registry/deaths', query, { _noMerge: true, signal }),
      'deaths',
      'records',
    ),
  getDeath: async (id: string, signal?: AbortSignal): Promise<Fields> =>
    expectRecord(await apiClient.get(at(id), { _noMerge: true }, { signal }), 'death'),
  createDeath: async (body: Fields, localOnlyFields?: Fields): Promise<unknown> => {
    const answer = await apiClient.post('/registry/deaths', body, { collection, localOnlyFields });
    afterDeath(idOf(body.deceasedId) || idOf(body.patientId), answer);
    return answer;
  },
  updateDeath: (id: string, changes: Fields, localOnlyFields?: Fields): Promise<unknown> =>
    apiClient.patch(at(id), changes, { collection, itemId: id, localOnlyFields }),
  deleteDeath: (id: string): Promise<unknown> => apiClient.delete(at(id), { collection, itemId: id }),
  releaseMorgueBay: (deathId: string): Promise<unknown> =>
    apiClient.delete(`${at(deathId)}/morgue-bay`, { collection: 'morgue-bays', itemId: deathId }),
  getDeathsDailySeries: list('/registry/deaths/daily-series', 'series'),
  getDeathDashboardStats: async (query?: ReadQuery, signal?: AbortSignal): Promise<Fields> =>
    expectRecord(await readAsSent('/registry/deaths/dashboard-stats', query, signal)),
  getDeathCauseBreakdown: list('/registry/deaths/cause-breakdown', 'causes'),
  /** Who has died here and stands in no register yet. */
  getPendingDeathRegistrations: list('/registry/deaths/pending-registration', 'pending', 'patients'),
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
