import type { SyncRefusedDetail } from '#core/events/windowEvents';
import { isDepartmentRefusal } from '#core/http/ApiError';
import type { Fields } from '#core/kit/answers';
import type { SyncQueueRow } from './store';

/** How a failed call reaches the engine; `status` and `data` only when somebody answered. */
export interface Failure {
  status?: number;
  data?: Fields;
  message?: unknown;
}

/** After so many failures the author hears of it. The write stays queued: only they may give it up. */
export const TOLD_AFTER = 5;
/** Problems that no server has told. */
export const NOT_PREPARED = 'This computer could not prepare it for sending.';
export const PARENT_UNDECIDED =
  'This waits for an entry that it belongs to: the server says that it has such a one already, and whoever made it has to decide.';
export const PARENT_REFUSED = 'This could not be sent, because the record it belongs to was not accepted.';
export const PARENT_UNKNOWN =
  'This could not be sent, because the server did not say under which number it has the record that it belongs to.';
const LONGEST_WAIT_MS = 4 * 3_600_000;
/** Somebody who asks for it, or a connection that is back, does not wait for hours. */
const LONGEST_FORCED_WAIT_MS = 300_000;
const LONGEST_SILENCE_MS = 60_000;
const OUT_OF_REACH = [408, 425, 429, 502, 503, 504];

// A status of success comes with an answer that was broken off: the write is repeated to hear it again.
export const isOutOfReach = ({ status }: Failure): boolean =>
  status === undefined || status < 400 || OUT_OF_REACH.includes(status);

const REQUEST_MS = 20_000;
const BYTES_PER_MS = 8;
const LONGEST_REQUEST_MS = 30 * 60_000;

/** How long a server may take for a body, on lines such as small hospitals have; after silence, longer each time. */
export const timeFor = (size: number, unanswered = 0): number =>
  Math.min(REQUEST_MS + (size / BYTES_PER_MS) * 2 ** Math.min(unanswered, 6), LONGEST_REQUEST_MS);

export function isBackingOff(row: SyncQueueRow, force: boolean): boolean {
  if (!row.lastRetryAt) return false;
  const passed = Date.now() - row.lastRetryAt;
  // A clock that was set back must not keep a row waiting for years.
  if (passed < 0) return false;
  const longest = force ? LONGEST_FORCED_WAIT_MS : LONGEST_WAIT_MS;
  if (row.retries > 0) return passed < Math.min(1000 * 2 ** row.retries, longest);
  return !force && passed < Math.min(1000 * 2 ** (row.unanswered ?? 0), LONGEST_SILENCE_MS);
}

/** The server's own words; a list of them becomes one text. */
export function messageOf(failure: Failure): string {
  const { message: own, detail, title } = failure.data ?? {};
  const message = own ?? detail ?? title ?? failure.message ?? '';
  if (Array.isArray(message)) return message.join(' ');
  return typeof message === 'string' ? message : JSON.stringify(message);
}

const reasonOf = ({ data }: Failure): unknown => data?.code ?? data?.message;

/** Whether the application itself refused. Machines on the way, and the published answers about keys, give no reason. */
export const hasReason = (failure: Failure): boolean => reasonOf(failure) !== undefined;

/** "DOES_NOT_EXIST", "no longer exists", "is not registered any more" say the very opposite. */
const IS_GONE =
  /(?:not?|no[ _]longer|n['’]t|never)[ _](?:\w+ )?(?:exist|registered)|(?:exist|registered)\w*[ _]any[ _]?(?:more|longer)/i;

/** Somebody like the new patient is there already: whoever entered them can tell whether that is another person. */
export const POSSIBLE_DUPLICATE = 'POSSIBLE_DUPLICATE';

// A conflict for a reason of its own ("the bed is taken") is no sign that the new record exists.
const saysItExists = (failure: Failure) => {
  if (failure.data?.code === POSSIBLE_DUPLICATE) return true;
  if (failure.status !== 409) return false;
  const reason = String(reasonOf(failure));
  return !isDepartmentRefusal(failure) && /exist|duplicate|registered/i.test(reason) && !IS_GONE.test(reason);
};

export type Verdict = 'silent' | 'under way' | 'gone already' | 'exists already' | 'refused' | 'failed';

/** What a failed attempt means for its write; "failed" may also be the session's or the whole server's fault. */
export function verdictOf(
  { operation, method }: Pick<SyncQueueRow, 'operation' | 'method'>,
  failure: Failure,
): Verdict {
  const { status = 0 } = failure;
  if (isOutOfReach(failure)) return 'silent';
  if (status >= 500 || status === 401) return 'failed';
  // So a server answers a key whose first request it is still working on.
  if (!hasReason(failure)) return status === 409 ? 'under way' : 'failed';
  if (operation === 'create' && saysItExists(failure)) return 'exists already';
  // Lists go on showing what some servers only mark as deleted: for them it is a change.
  const isRemoval = operation === 'delete' || method.toUpperCase() === 'DELETE';
  return status === 404 && isRemoval ? 'gone already' : 'refused';
}

/** What screens hear of a write that leaves the queue without having been accepted. */
export function refusalDetail(row: SyncQueueRow, failure: Failure, data: unknown): SyncRefusedDetail {
  const { collection, endpoint, method, operation, timestamp: queuedAt } = row;
  const status = failure.status ?? null;
  return { collection, endpoint, method, operation, data, queuedAt, status, message: messageOf(failure) };
}
