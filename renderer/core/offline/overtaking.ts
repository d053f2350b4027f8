import { isRecord } from '#core/kit/answers';
import { looksLikeId, SYNC_STRIPPED_FIELDS, segmentsOf } from './localIds';
import type { OrderedWrite } from './recordOrder';
import { db, isRefused, REFUSED, type SyncQueueRow } from './store';
import { createUuid } from './uuid';

const CHANGED_LATER =
  'Somebody else has changed this later on this computer, so what you had entered before was not used.';
const NO_CONTENT = new Set<string>([...SYNC_STRIPPED_FIELDS, '_id', 'id', 'createdAt', 'updatedAt', '__v']);

/** What a write sets, by name. An action such as "/appointments/7/cancel" is a field of its own. */
function fieldsOf({ endpoint, data }: OrderedWrite): { isAction: boolean; fields: Map<string, string> } {
  const body = isRecord(data) ? Object.entries(data).filter(([name]) => !NO_CONTENT.has(name)) : [];
  const fields = new Map(body.map(([name, value]) => [name, JSON.stringify(value)]));
  const last = segmentsOf(endpoint).at(-1) ?? '';
  const isAction = !looksLikeId(last);
  if (isAction) fields.set(`/${last}`, JSON.stringify(body));
  return { isAction, fields };
}

/** The fields that both writes set, and to other values; "all" where the older one is done whole or not at all. */
export function overtakenFields(older: OrderedWrite, newer: OrderedWrite): string[] | 'all' {
  // Of a record that is gone its server says so itself.
  if (newer.operation === 'delete') return [];
  if (older.operation === 'delete') return 'all';
  const [before, after] = [fieldsOf(older), fieldsOf(newer)];
  const common = [...before.fields].filter(([name, value]) => (after.fields.get(name) ?? value) !== value);
  if (common.length === 0) return [];
  return before.isAction || common.length === before.fields.size ? 'all' : common.map(([name]) => name);
}

const refusal = () => ({
  retries: REFUSED,
  refusal: { at: Date.now(), status: null, message: CHANGED_LATER, overtaken: true as const },
});

/** Takes the overtaken fields out of a row and keeps them, as refused, for their author. */
async function split(row: SyncQueueRow, fields: readonly string[], newer: OrderedWrite): Promise<number> {
  const body = row.data as Record<string, unknown>;
  const kept = Object.fromEntries(fields.map(name => [name, body[name]]));
  const rest = { ...body };
  for (const name of fields) {
    // A PUT may have to be complete.
    if (row.method === 'PUT') rest[name] = (newer.data as typeof body)[name];
    else delete rest[name];
  }
  await db.syncQueue.put({ ...row, data: rest, idempotencyKey: createUuid() });
  const { id: _, ...copy } = row;
  return db.syncQueue.add({ ...copy, ...refusal(), data: kept, idempotencyKey: createUuid() });
}

/**
 * Before a write goes out past what colleagues on this device have not sent yet: of the same field the later change
 * wins, also when the earlier one is sent afterwards. Gives the way back, for when the later one is refused.
 */
export async function overtake(
  newer: OrderedWrite,
  olderIds: readonly number[],
): Promise<() => Promise<void>> {
  const refused: number[] = [];
  if (olderIds.length > 0) {
    await db.transaction('rw', db.syncQueue, async () => {
      for (const row of await db.syncQueue.bulkGet([...olderIds])) {
        if (!row || isRefused(row)) continue;
        const fields = overtakenFields(row, newer);
        if (fields === 'all') {
          await db.syncQueue.update(row.id, refusal());
          refused.push(row.id);
        } else if (fields.length > 0) refused.push(await split(row, fields, newer));
      }
    });
  }
  return async () => {
    const changes = { retries: 0, refusal: undefined };
    await db.syncQueue.bulkUpdate(refused.map(key => ({ key, changes })));
  };
}
