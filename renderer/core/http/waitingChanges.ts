import { type Fields, isRecord } from '#core/kit/answers';
import { isRefused, type SyncQueueRow } from '#core/offline/database';
import { bodyWithServerIds, createdId, segmentsOf, withServerIds } from '#core/offline/localIds';
import { withoutSecrets } from '#core/offline/secretFields';
import { type SyncSource, syncSourceOf } from '#core/offline/store';
import { camelCase } from './answerRows';
import { othersInPath } from './readPaths';

/** What one write that its server does not have yet means for a record. */
export interface WaitingChange {
  source: SyncSource;
  kind: 'new' | 'changed' | 'gone';
  /** The name under which lists know the record: its server's, where there is one. */
  id: string;
  collection: string;
  /** The facility whose lists it belongs to, where it is known. */
  facility: string | null;
  userId: string | null;
  /** What there is to see of it, marked as waiting or as refused. */
  fields: Fields;
  /** Lists among the fields, as their author knew them: others may have added to them since. */
  lists?: Record<string, unknown[]>;
  /** A new record as its server gets it, and when it was queued. */
  sent?: { body: Fields; at: number };
  /** Whose it is, as far as its address tells. */
  owners: readonly string[];
  /** The name under which it waits in the queue. */
  key: string;
  /** The server would not have it. */
  refused: boolean;
}

// What is said to an action ("cancel, because ...") is no field of the record that it is done to.
const SAID = /^(reason|notes?|comments?|remarks?|message)$/i;

/** The fields of the record itself among those that were sent. */
export function changedFields(endpoint: string, itemId: string, body: Fields): Fields {
  const last = segmentsOf(endpoint).at(-1) ?? '';
  if (decodeURIComponent(last) === itemId) return body;
  const fields = Object.entries(body).filter(([name]) => !SAID.test(name) || name === camelCase(last));
  return Object.fromEntries(fields);
}

const failure = (row: SyncQueueRow): Fields => ({ _syncFailed: true, _syncError: row.refusal?.message });

/** What a queued write means for lists and records, with the servers' identifiers where they are known. */
export function changeOf(row: SyncQueueRow, ids: ReadonlyMap<string, string>): WaitingChange | undefined {
  const { operation, collection, localOnlyFields } = row;
  const endpoint = withServerIds(row.endpoint, ids);
  const segments = segmentsOf(endpoint);
  const body = bodyWithServerIds(isRecord(row.data) ? withoutSecrets(row.data) : {}, ids);
  const itemId = row.itemId && (ids.get(row.itemId) ?? row.itemId);
  const refused = isRefused(row);
  const known = {
    source: syncSourceOf(row.source),
    collection,
    facility: row.cacheScope ?? row.facilityId ?? null,
    userId: row.userId ?? null,
    key: row.idempotencyKey,
    refused,
  };
  const entered = new Date(row.timestamp).toISOString();

  if (operation === 'create') {
    // Shown beside the record that it repeats, it would stand there twice. Where the server names a patient whom it
    // found, the new one may be somebody else, and in no list.
    if (row.refusal?.alreadyOnServer && !row.refusal.existingId) return undefined;
    const id = createdId(row) ?? `local_${row.idempotencyKey}`;
    const marks = refused ? failure(row) : { _offlineQueued: true };
    const own = { _id: id, id, _isLocal: true, ...marks };
    const fields = { _createdAt: entered, ...body, ...localOnlyFields, ...own };
    const sent = { body, at: row.timestamp };
    return { ...known, kind: 'new', id, fields, owners: othersInPath(endpoint, id), sent };
  }
  if (!itemId || row.refusal?.overtaken) return undefined;
  const owners = othersInPath(endpoint, itemId);
  if (operation === 'delete') {
    const isRecordItself = decodeURIComponent(segments.at(-1) ?? '') === itemId;
    if (refused || !isRecordItself) return undefined;
    return { ...known, kind: 'gone', id: itemId, fields: {}, owners };
  }
  // What the server refused is not so; only that it was tried is worth knowing.
  const changed = { ...changedFields(endpoint, itemId, body), ...localOnlyFields, _isLocal: true };
  return {
    ...known,
    kind: 'changed',
    id: itemId,
    fields: refused ? failure(row) : changed,
    owners,
    lists: row.lists,
  };
}
