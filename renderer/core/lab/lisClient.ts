import { LIS_API_BASE_URL } from '#core/config/settings';
import { isAnswering } from '#core/http/exchange';
import { ask, createRequest } from '#core/http/pipeline';
import { createReader } from '#core/http/reads';
import { getApiFacilityId } from '#core/http/request';
import { delivering } from '#core/http/savedWrites';
import { noteServerTime } from '#core/http/serverTime';
import { createServerWrites } from '#core/http/serverWrites';
import { registerHeartbeatProbe } from '#core/offline/availability';
import { segmentsOf } from '#core/offline/localIds';
import { getPendingCount } from '#core/offline/pendingCounts';
import { processSyncQueue, registerSyncClient } from '#core/offline/syncEngine';
import { getSyncUser } from '#core/offline/syncUser';
import { getLisAuthToken, onLabTokenRefused, tokenForCall } from './labSession';

export {
  clearLisAuth,
  getLisAuthToken,
  persistLisAuth,
  restoreLisAuth,
  setLisTokenProvider,
} from './labSession';

type Getter = () => string | null | undefined;

let facilityIdGetter: Getter | null = null;
let countryCodeGetter: Getter | null = null;

export function setLisFacilityIdGetter(getter?: Getter | null): void {
  facilityIdGetter = typeof getter === 'function' ? getter : null;
}

export function setLisCountryCodeGetter(getter?: Getter | null): void {
  countryCodeGetter = typeof getter === 'function' ? getter : null;
}

/** On other pages than the laboratory's own, writes are made for the hospital that is chosen there. */
const facilityId = (): string | null => (facilityIdGetter ? ask(facilityIdGetter) : getApiFacilityId());

/** The local collection of a laboratory path; its name keeps it apart from the hospital's own. */
export function lisCollectionForPath(path: string): string {
  const [first = 'unknown', second] = segmentsOf(path);
  return `lab-${first === 'laboratory' && second ? second : first}`;
}

const request = createRequest({
  source: 'lis',
  baseUrl: () => LIS_API_BASE_URL,
  token: tokenForCall,
  user: () => getSyncUser('lis'),
  facilityId: () => facilityIdGetter?.(),
  countryCode: () => countryCodeGetter?.(),
  // The laboratory's own pages ask no other server, and tell when a critical value was phoned through.
  onAnswer: ({ headers }) => {
    if (facilityIdGetter) noteServerTime(headers);
  },
  onRefusal: async ({ status }, { token, renewed }) =>
    status === 401 ? onLabTokenRefused(token, renewed) : undefined,
});

const get = createReader(request, {
  source: 'lis',
  collectionOf: lisCollectionForPath,
  keyPrefix: 'lis:',
  countsLists: true,
  forgetsMissing: false,
});
const writes = createServerWrites({
  source: 'lis',
  request,
  isSignedIn: () => getLisAuthToken() !== null,
  collectionOf: lisCollectionForPath,
  facilityId,
});

/** The laboratory's data, with the same care for work without a connection as the health records get. */
export const lisClient = {
  get,
  ...writes,
  syncPending: () => processSyncQueue(),
  getPendingSyncCount: (): number => getPendingCount('lis'),
  request,
};

registerSyncClient('lis', { request: delivering(request) });
registerHeartbeatProbe('lis', () => {
  const token = getLisAuthToken();
  return !token || isAnswering(`${LIS_API_BASE_URL}/auth/me`, token);
});
