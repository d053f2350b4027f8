import type { WaitingChange } from '#core/http/waitingChanges';
import { isTaken, waitingWrites } from '#core/http/waitingWrites';
import { asText, type Fields } from '#core/kit/answers';
import type { ReadRecord } from '#core/kit/records';
import { getFacilityId } from '#core/session/sessionStore';

interface Steps extends ReadRecord {
  savedHere: string;
}

/** What this device has and the server does not, of one of the collections of this facility's workshop. */
export async function waitingIn(collection: string): Promise<WaitingChange[]> {
  const facility = getFacilityId();
  return (await waitingWrites()).changes.filter(
    change =>
      change.collection === collection &&
      (!change.facility || change.facility === facility) &&
      !isTaken(change),
  );
}

/**
 * Lays over a record what was done to it here and waits: a job that was started without a connection must not offer
 * "Start" again, and a report that was recorded reads as it was typed. It comes from the queue, so that it ends with the
 * write itself.
 */
export function withSteps<Row extends Steps>(
  row: Row,
  changes: readonly WaitingChange[],
  read: (record: Fields) => Row,
): Row {
  const own = changes.filter(({ id, refused, kind }) => id === row._id && !refused && kind === 'changed');
  const last = own.findLast(({ fields }) => asText(fields.savedHere));
  if (!last) return row;
  const begun = own.find(({ fields }) => fields.savedHere === 'started');
  const entered: Fields = Object.assign({}, ...own.map(({ fields }) => fields));
  if (begun) entered.startedAt = begun.fields.at;
  const told = read(entered) as unknown as Fields;
  // What somebody entered here counts; the state is still the server's.
  const names = Object.keys(told).filter(
    name => name in entered && !name.startsWith('_') && name !== 'status',
  );
  return Object.assign({}, row, ...names.map(name => ({ [name]: told[name] })));
}
