import { apiClient, type PostOptions } from '#core/http/apiClient';
import { expectRecord, type Fields } from '#core/kit/answers';
import { fillPath } from '#core/kit/paths';

/** What screens that show rosters follow: `useLoaded({ changes: [ROSTERS] })`. */
export const ROSTERS = 'rosters';

type Ids = readonly string[];

/** As the server cut it: no list here holds the other records that this device knows. */
export const ask = (route: string, ids: Ids = [], query?: object, signal?: AbortSignal): Promise<unknown> =>
  apiClient.get(fillPath(route, ...ids), query, { _noMerge: true, signal });

export const askOne = async (
  route: string,
  ids: Ids = [],
  query?: object,
  signal?: AbortSignal,
): Promise<Fields> => expectRecord(await ask(route, ids, query, signal));

/** Checks and trials: what they were answered before says nothing about now. */
export const askNow = async (
  route: string,
  ids: Ids = [],
  query?: object,
  signal?: AbortSignal,
): Promise<unknown> => apiClient.get(fillPath(route, ...ids), query, { noOffline: true, signal });

/** A shift is promised to people at once, so nothing of this waits on a device. */
export const act = (
  route: string,
  ids: Ids = [],
  body: object = {},
  options: PostOptions = {},
): Promise<unknown> =>
  apiClient.post(fillPath(route, ...ids), body, {
    collection: ROSTERS,
    noOffline: true,
    ...(ids[0] && { operation: 'update', itemId: ids[0] }),
    ...options,
  });

export const change = (route: string, ids: Ids, body: object): Promise<unknown> =>
  apiClient.patch(fillPath(route, ...ids), body, { collection: ROSTERS, itemId: ids[0], noOffline: true });

export const remove = (route: string, id: string, collection = ROSTERS): Promise<unknown> =>
  apiClient.delete(fillPath(route, id), { collection, itemId: id, noOffline: true });
