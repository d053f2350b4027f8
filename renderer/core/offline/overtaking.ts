import { savedSince } from '#core/cache/savedHere';
import { inFacility } from '#core/cache/scopedStorage';
import { isRecord } from '#core/kit/answers';
import { whileNothingIsSent } from './authorsAtWork';
import { onDiscarded } from './database';
import { isEntered, looksLikeId, segmentsOf } from './localIds';
import { reseed } from './pendingCounts';
import type { OrderedWrite } from './recordOrder';
import { db, isRefused, REFUSED, type SyncQueueRow } from './store';
import { createUuid } from './uuid';

const CHANGED_LATER =
  'Somebody else has changed this later on this computer, so what you had entered before was not used.';

type Change = OrderedWrite & Pick<SyncQueueRow, 'unchanged' | 'lists'>;

/** A change of one side of a record, such as "/emergency/7/status", is made whole or not at all. */
function actionOf({ endpoint }: Change): string | undefined {
  const last = segmentsOf(endpoint).at(-1) ?? '';
  return looksLikeId(last) ? undefined : `/${last}`;
}

function fieldsOf(write: Change): Map<string, string> {
  const body = isRecord(write.data) ? Object.entries(write.data) : [];
  const fields = new Map(
    body.filter(([name]) => isEntered(name)).map(([name, value]) => [name, JSON.stringify(value)]),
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
  // Both have changed the list: what each added and took out is put together when the older is sent.
  for (const name of Object.keys(older.lists ?? {})) after.delete(name);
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
async function split(row: SyncQueueRow, { fields, lost }: Overtaken, newer: Change): Promise<number[]> {
  const body = row.data as Record<string, unknown>;
  const rest = { ...body };
  const isForm = row.method === 'PUT';
  for (const name of fields) {
    // A PUT may have to be complete.
    if (isForm) rest[name] = (newer.data as typeof body)[name];
    else delete rest[name];
  }
  const { id, unchanged = [], before = { data: body, unchanged } } = row;
  const left = isForm ? { before, unchanged: [...unchanged, ...lost] } : {};
  await db.syncQueue.put({ ...row, ...left, data: rest, isRest: true, idempotencyKey: createUuid() });
  const touched = isForm ? [id] : [];
  if (lost.length === 0) return touched;
  const { id: _, before: __, overtook: ___, ...copy } = row;
  const data = Object.fromEntries(lost.map(name => [name, body[name]]));
  const { retries, refusal: why } = refusal();
  const kept = { ...copy, data, retries, refusal: { ...why, partOf: id }, idempotencyKey: createUuid() };
  return [...touched, await db.syncQueue.add(kept)];
}

/**
 * Before a write goes out past what colleagues on this device have not sent yet: of the same field the later change
 * wins, also when the earlier one is sent afterwards. Gives the rows that `restoreOvertaken` needs when the later one
 * comes to nothing; nothing while one of the earlier ones may be on its way to the server.
 */
export async function overtake(
  newer: Change & { id?: number },
  olderIds: readonly number[],
): Promise<number[] | undefined> {
  if (olderIds.length === 0) return [];
  const older = await db.syncQueue.bulkGet([...olderIds]);
  return whileNothingIsSent(authorsOf(older), () =>
    db.transaction('rw', db.syncQueue, async () => {
      const overtook: number[] = [];
      for (const row of await db.syncQueue.bulkGet([...olderIds])) {
        if (!row || isRefused(row)) continue;
        const overtaken = compare(row, newer);
        if (!overtaken.isWhole && overtaken.fields.length === 0) continue;
        if (overtaken.isWhole) {
          await db.syncQueue.update(row.id, refusal());
          overtook.push(row.id);
        } else overtook.push(...(await split(row, overtaken, newer)));
      }
      if (newer.id !== undefined && overtook.length > 0) {
        const known = (await db.syncQueue.get(newer.id))?.overtook ?? [];
        await db.syncQueue.update(newer.id, { overtook: [...known, ...overtook] });
      }
      return overtook;
    }),
  );
}

const authorsOf = (rows: readonly (SyncQueueRow | undefined)[]) => [
  ...new Set(rows.flatMap(row => row?.userId ?? [])),
];

/** What has been changed in the same record since, and is on its server: that is later still. */
async function changedSince(
  { itemId, cacheScope, facilityId }: SyncQueueRow,
  at: number,
): Promise<Set<string>> {
  const serverId = (await db.idMappings.get(itemId ?? ''))?.serverId || itemId;
  const saved = inFacility(cacheScope ?? facilityId, () => savedSince(at));
  const same = saved.filter(({ id, kind }) => id === serverId && kind === 'changed');
  return new Set(same.flatMap(({ entered }) => entered ?? []));
}

const NOT_SENT =
  'A colleague had changed this later, which the server did not accept. Please look at the record and enter it again.';

/** A form gets its fields back; what is left of one that was sent, or is on its way, is for its author to enter. */
async function restore(ids: readonly number[], mayChangeForms: boolean): Promise<true> {
  const rows = (await db.syncQueue.bulkGet([...ids])).filter(row => row !== undefined);
  const forms = new Set<number>();
  for (const { before, ...row } of rows) {
    if (!before || isRefused(row) || !mayChangeForms) continue;
    forms.add(row.id);
    await db.syncQueue.put({ ...row, ...before, idempotencyKey: createUuid() });
  }
  for (const { refusal: why, ...row } of rows) {
    if (!why?.overtaken) continue;
    const later = await changedSince(row, why.at);
    const isForm = why.partOf !== undefined && row.method === 'PUT';
    if (isForm && forms.has(why.partOf!)) await db.syncQueue.delete(row.id);
    else if (Object.keys(row.data ?? {}).some(name => later.has(name))) continue;
    else if (isForm) {
      const { overtaken: _, ...others } = why;
      await db.syncQueue.update(row.id, { refusal: { ...others, message: NOT_SENT } });
    } else await db.syncQueue.put({ ...row, retries: 0 });
  }
  return true;
}

/** The later change was refused or given up: what it had overtaken counts again. */
export async function restoreOvertaken(ids: readonly number[]): Promise<void> {
  if (ids.length === 0) return;
  const forms = (await db.syncQueue.bulkGet([...ids])).filter(row => row?.before);
  const run = (mayChangeForms: boolean) =>
    db.transaction('rw', db.syncQueue, db.idMappings, () => restore(ids, mayChangeForms));
  if (!(await whileNothingIsSent(authorsOf(forms), () => run(true)))) await run(false);
  await reseed();
}

onDiscarded(rows => restoreOvertaken(rows.flatMap(({ overtook = [] }) => overtook)));
