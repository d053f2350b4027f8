import { isRecord } from '#core/kit/answers';
import { whileNothingIsSent } from './authorsAtWork';
import { looksLikeId, SYNC_STRIPPED_FIELDS, segmentsOf } from './localIds';
import type { OrderedWrite } from './recordOrder';
import { db, isRefused, REFUSED, type SyncQueueRow } from './store';
import { createUuid } from './uuid';

const CHANGED_LATER =
  'Somebody else has changed this later on this computer, so what you had entered before was not used.';
const NO_CONTENT = new Set<string>([...SYNC_STRIPPED_FIELDS, '_id', 'id', 'createdAt', 'updatedAt', '__v']);

type Change = OrderedWrite & Pick<SyncQueueRow, 'unchanged'>;

/** A change of one side of a record, such as "/emergency/7/status", is made whole or not at all. */
function actionOf({ endpoint }: Change): string | undefined {
  const last = segmentsOf(endpoint).at(-1) ?? '';
  return looksLikeId(last) ? undefined : `/${last}`;
}

function fieldsOf(write: Change): Map<string, string> {
  const body = isRecord(write.data) ? Object.entries(write.data) : [];
  const fields = new Map(
    body.filter(([name]) => !NO_CONTENT.has(name)).map(([name, value]) => [name, JSON.stringify(value)]),
  );
  const action = actionOf(write);
  if (action) fields.set(action, JSON.stringify(body));
  return fields;
}

interface Overtaken {
  /** Fields that the later write changes, so that the earlier must not set them back. */
  fields: string[];
  /** Those among them that the earlier author had changed too: the rest only came along with a whole form. */
  lost: string[];
  /** Nothing is left that the earlier write could do. */
  isWhole: boolean;
}

const NOTHING: Overtaken = { fields: [], lost: [], isWhole: false };

export function compare(older: Change, newer: Change): Overtaken {
  // What is posted happened: a dose, a reading, a payment. The next one does not undo it.
  if (older.method === 'POST' || newer.method === 'POST') return NOTHING;
  // Of a record that is gone its server says so itself.
  if (newer.operation === 'delete') return NOTHING;
  if (older.operation === 'delete') return { ...NOTHING, isWhole: true };
  const [before, after] = [fieldsOf(older), fieldsOf(newer)];
  for (const name of newer.unchanged ?? []) after.delete(name);
  const fields = [...before]
    .filter(([name, value]) => (after.get(name) ?? value) !== value)
    .map(([name]) => name);
  const lost = fields.filter(name => !older.unchanged?.includes(name));
  const entered = [...before.keys()].filter(name => !older.unchanged?.includes(name));
  return { fields, lost, isWhole: lost.length > 0 && (!!actionOf(older) || lost.length === entered.length) };
}

const refusal = () => ({
  retries: REFUSED,
  refusal: { at: Date.now(), status: null, message: CHANGED_LATER, overtaken: true as const },
});

/** Takes the overtaken fields out of a row and keeps what its author loses by that, as refused. */
async function split(
  row: SyncQueueRow,
  { fields, lost }: Overtaken,
  newer: Change,
): Promise<number | undefined> {
  const body = row.data as Record<string, unknown>;
  const rest = { ...body };
  for (const name of fields) {
    // A PUT may have to be complete.
    if (row.method === 'PUT') rest[name] = (newer.data as typeof body)[name];
    else delete rest[name];
  }
  await db.syncQueue.put({ ...row, data: rest, idempotencyKey: createUuid() });
  if (lost.length === 0) return undefined;
  const { id: _, ...copy } = row;
  const data = Object.fromEntries(lost.map(name => [name, body[name]]));
  return db.syncQueue.add({ ...copy, ...refusal(), data, idempotencyKey: createUuid() });
}

/**
 * Before a write goes out past what colleagues on this device have not sent yet: of the same field the later change
 * wins, also when the earlier one is sent afterwards. Gives the way back, for when the later one is refused; nothing
 * while one of the earlier ones may be on its way to the server.
 */
export async function overtake(
  newer: Change,
  olderIds: readonly number[],
): Promise<(() => Promise<unknown>) | undefined> {
  if (olderIds.length === 0) return async () => {};
  const older = await db.syncQueue.bulkGet([...olderIds]);
  const authors = [...new Set(older.flatMap(row => row?.userId ?? []))];
  const before: { row: SyncQueueRow; kept?: number }[] = [];
  const passed = await whileNothingIsSent(authors, () =>
    db.transaction('rw', db.syncQueue, async () => {
      for (const row of await db.syncQueue.bulkGet([...olderIds])) {
        if (!row || isRefused(row)) continue;
        const overtaken = compare(row, newer);
        if (!overtaken.isWhole && overtaken.fields.length === 0) continue;
        if (overtaken.isWhole) await db.syncQueue.update(row.id, refusal());
        before.push({ row, kept: overtaken.isWhole ? undefined : await split(row, overtaken, newer) });
      }
      return true;
    }),
  );
  if (!passed) return undefined;
  const giveWay = async () => {
    for (const { row, kept } of before) {
      // What was left of it may have been sent meanwhile: then only the copy holds what it lost.
      if (!(await db.syncQueue.get(row.id))) continue;
      if (kept !== undefined) await db.syncQueue.delete(kept);
      await db.syncQueue.put(row);
    }
  };
  return () => whileNothingIsSent(authors, () => db.transaction('rw', db.syncQueue, giveWay));
}
