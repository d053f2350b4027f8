import { ApiError } from '#core/http/ApiError';
import { apiClient } from '#core/http/apiClient';
import { isRecord } from '#core/kit/answers';
import { getServerIdForLocalId } from '#core/offline/database';

export type Query = Record<string, unknown>;

export interface PatientReadOptions {
  query?: Query;
  signal?: AbortSignal;
  /** The collection that the writes name: what still waits on this device is added to the list. */
  collection?: string;
  /** Records whose removal waits stay in the list, marked by `deletedAt`: others may still name them. */
  marksRemoved?: boolean;
}

const noCopy = () =>
  new ApiError('There is no connection to the server, and this device has no copy of it.', {
    isOffline: true,
  });

/** The answer, unless this device has no copy: its empty list would look like "there is none". */
function ifKnown(answer: unknown): unknown {
  if (isRecord(answer) && answer._notCached) throw noCopy();
  return answer;
}

export const readKnown = async (path: string, query?: Query, signal?: AbortSignal): Promise<unknown> =>
  ifKnown(await apiClient.get(path, query, { signal }));

/** The identifier under which the server knows a patient; none for one registered here and not sent yet. */
export async function serverIdOf(patientId: string): Promise<string | undefined> {
  if (!patientId.startsWith('local_')) return patientId;
  return (await getServerIdForLocalId(patientId)) ?? undefined;
}

/** Under which identifiers records may name a patient: one registered on this device has two. */
export const idsOf = async (patientId: string): Promise<string[]> => [
  patientId,
  (await serverIdOf(patientId)) ?? patientId,
];

const notSent = () =>
  new ApiError('This patient has not been sent to the server yet. Please try again once it has.', {
    isOffline: true,
  });

/** The same for what cannot wait in the queue: it fails while the server does not know the patient. */
export async function knownIdOf(patientId: string): Promise<string> {
  const serverId = await serverIdOf(patientId);
  if (!serverId) throw notSent();
  return serverId;
}

/**
 * Reads a list that belongs to one patient. It never holds another patient's records, whatever this device
 * keeps; a patient who was registered here and not sent yet has only what was recorded here.
 */
export async function readOfPatient(
  patientId: string,
  address: (id: string) => string,
  { query, ...options }: PatientReadOptions = {},
): Promise<unknown> {
  const asSent = options.collection ? {} : { _noMerge: true };
  return ifKnown(await apiClient.get(address(patientId), query, { ...options, ...asSent }));
}
