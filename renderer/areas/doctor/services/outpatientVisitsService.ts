import { apiClient } from '#core/http/apiClient';
import type { Fields } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { type ReadQuery, readOfFacility } from '#core/session/facilityReads';

const MOST = 100;

function withinLimit(query: ReadQuery = {}): ReadQuery {
  const { limit } = query;
  if (typeof limit !== 'number' || !Number.isFinite(limit)) return query;
  return { ...query, limit: Math.min(MOST, Math.max(1, limit)) };
}

/** Visits of outpatients. */
export const outpatientVisitsService = {
  create: (visit: Fields): Promise<unknown> =>
    apiClient.post('/outpatient/visits/create-visit/new', visit, { collection: 'visits' }),
  getAllV2: (query?: ReadQuery, signal?: AbortSignal): Promise<unknown> =>
    readOfFacility('/outpatient/visits/v2', withinLimit(query), { signal }),
  getAll: (query?: ReadQuery, signal?: AbortSignal): Promise<unknown> =>
    readOfFacility('/outpatient/visits', query, { signal }),
  getById: (id: string, signal?: AbortSignal): Promise<unknown> =>
    apiClient.get(path`/outpatient/visits/${id}`, undefined, { signal }),
};
