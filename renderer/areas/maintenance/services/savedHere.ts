import type { WaitingChange } from '#core/http/waitingChanges';
import { waitingWrites } from '#core/http/waitingWrites';
import { asText } from '#core/kit/answers';
import type { ReadRecord } from '#core/kit/records';

interface Steps extends ReadRecord {
  savedHere: string;
  startedAt?: string;
}

/** What this device has and the server does not, of one of the workshop's collections. */
export const waitingIn = async (collection: string): Promise<WaitingChange[]> =>
  (await waitingWrites()).changes.filter(change => change.collection === collection);

/**
 * Lays over a record what was done to it here and waits: a job that was started without a connection must not offer
 * "Start" again. It is read from the queue, so that it ends with the write itself.
 */
export function withSteps<Row extends Steps>(row: Row, changes: readonly WaitingChange[]): Row {
  const own = changes.filter(({ id, refused, kind }) => id === row._id && !refused && kind === 'changed');
  const last = own.findLast(({ fields }) => asText(fields.savedHere));
  if (!last) return row;
  const begun = own.find(({ fields }) => fields.savedHere === 'started');
  return {
    ...row,
    savedHere: asText(last.fields.savedHere),
    ...(row.startedAt === '' && begun && { startedAt: asText(begun.fields.at) }),
  };
}
