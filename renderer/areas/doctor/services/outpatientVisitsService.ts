import { type Encounter, encounterOf } from '#areas/frontdesk/services/encounter';
import { emitDataChanged } from '#core/events/dataChanged';
import { ApiError } from '#core/http/ApiError';
import { apiClient } from '#core/http/apiClient';
import { type Fields, recordOrNone, writtenRecord } from '#core/kit/answers';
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
  create: async (visit: Fields): Promise<unknown> => {
    const answer = await apiClient.post('/outpatient/visits/create-visit/new', visit, {
      collection: 'visits',
    });
    // One that ends takes its appointment along.
    emitDataChanged('appointments', 'update');
    return answer;
  },
  getAllV2: (query?: ReadQuery, signal?: AbortSignal): Promise<unknown> =>
    readOfFacility('/outpatient/visits/v2', withinLimit(query), { signal }),
  getAll: (query?: ReadQuery, signal?: AbortSignal): Promise<unknown> =>
    readOfFacility('/outpatient/visits', query, { signal }),
  getById: (id: string, signal?: AbortSignal): Promise<unknown> =>
    apiClient.get(path`/outpatient/visits/${id}`, undefined, { signal }),
};

/** A visit that stays open across several saves. */
export interface OpenVisit extends Encounter {
  /** What was typed last, as the form keeps it. */
  draft: unknown;
}
const openVisitOf = (visit: Fields): OpenVisit => ({ ...encounterOf(visit), draft: visit.draft });

const live = { noOffline: true };

/** Visits that are still going on. Only the server knows whether one is, so nothing of them waits here. */
export const openVisitService = {
  async open(visit: Fields & { patientId: string }): Promise<OpenVisit> {
    const answer = await apiClient.post('/outpatient/visits/open', visit, live);
    const opened = openVisitOf(writtenRecord(answer, 'visit'));
    if (opened._id) return opened;
    // A server that only says yes has opened it: asked again, it would open a second one.
    const found = await openVisitService.getOpen(visit.patientId);
    if (!found) throw new ApiError('The server did not open the visit. Please try again.');
    return found;
  },
  /** The patient's, if there is one. */
  getOpen: async (patientId: string, signal?: AbortSignal): Promise<OpenVisit | undefined> => {
    const address = path`/outpatient/visits/open/${patientId}`;
    const found = recordOrNone(await apiClient.get(address, undefined, { ...live, signal }), 'visit');
    return found && openVisitOf(found);
  },
  end: (visitId: string): Promise<unknown> =>
    apiClient.post(path`/outpatient/visits/${visitId}/end`, {}, live),
  saveDraft: (visitId: string, draft: unknown): Promise<unknown> =>
    apiClient.patch(path`/outpatient/visits/${visitId}/draft`, { draft }, live),
};
