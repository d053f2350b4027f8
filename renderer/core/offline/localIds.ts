import { type Fields, idOf, isRecord } from '#core/kit/answers';
import type { IdMappingRow, SyncOperation, SyncQueueRow } from './store';

/** Identifiers of records made on this device, and those that their servers gave them. */
export type ServerIds = ReadonlyMap<string, string>;

/** Fields that only mean something on this device; the facility travels in a header. */
export const SYNC_STRIPPED_FIELDS = [
  'facilityId',
  '_isLocal',
  '_offlineQueued',
  '_offlinePending',
  '_updatedAt',
  '_syncFailed',
  '_syncError',
  '_syncedAt',
  '_postPending',
] as const;

const NO_CONTENT = new Set<string>([...SYNC_STRIPPED_FIELDS, '_id', 'id', 'createdAt', 'updatedAt', '__v']);

/** Whether a field of a record holds something that people enter. */
export const isEntered = (field: string): boolean => !NO_CONTENT.has(field);

type QueuedWrite = Pick<SyncQueueRow, 'endpoint' | 'operation' | 'itemId' | 'data'>;

export const isLocalId = (value: unknown): value is string =>
  typeof value === 'string' && /^local_[\w-]+$/.test(value);

/** Entered on this device, and its server would not have it: nobody else knows of it. */
export const isRefusedEntry = (record: { readonly _id?: unknown; readonly _syncFailed?: unknown }): boolean =>
  record._syncFailed === true && isLocalId(record._id);

export const isTemporaryId = (value: unknown): value is string =>
  typeof value === 'string' && value.startsWith('TEMP-');

const WORDS_WITH_DIGITS = /^(v\d|2fa|dhis2|icd-?1[01]|covid-?19)(-[a-z]+)*$/i;

/** Path words are plain words; identifiers carry a digit or the mark of a record made here. */
export function looksLikeId(segment: string): boolean {
  return /^(local_|TEMP-)/.test(segment) || (/\d/.test(segment) && !WORDS_WITH_DIGITS.test(segment));
}

const NAME_IN_ADDRESS = /[^/?&=,]+/g;

export function segmentsOf(endpoint: string): string[] {
  return (endpoint.split('?')[0] ?? '').split('/').filter(Boolean);
}

/** The address with every identifier that its server knows by another name replaced. */
export function withServerIds(endpoint: string, ids: ServerIds): string {
  if (ids.size === 0) return endpoint;
  return endpoint.replace(NAME_IN_ADDRESS, name => {
    const serverId = ids.get(name);
    return serverId === undefined ? name : encodeURIComponent(serverId);
  });
}

/** The same for a body: only whole text values count, at any depth; the queued body itself stays as it is. */
export function bodyWithServerIds<T>(body: T, ids: ServerIds): T {
  if (ids.size === 0) return body;
  const rewrite = (value: unknown): unknown => {
    if (typeof value === 'string') return ids.get(value) ?? value;
    if (Array.isArray(value)) return value.map(rewrite);
    if (!isRecord(value) || value instanceof Date) return value;
    return Object.fromEntries(Object.entries(value).map(([name, field]) => [name, rewrite(field)]));
  };
  return rewrite(body) as T;
}

/**
 * The record that a create makes, by the name that it has here, or null. The item of a nested create may be its
 * parent, whose identifier stands in the path before further words.
 */
export function ownIdOf({ endpoint, operation, itemId }: QueuedWrite): string | null {
  if (operation !== 'create' || !itemId) return null;
  const segments = segmentsOf(endpoint);
  const place = segments.indexOf(itemId);
  return place >= 0 && place < segments.length - 1 ? null : itemId;
}

/**
 * The same where it is a name of this device, which its server replaces by another. A copy of a template or of an
 * earlier order may carry the original's name: that one stays the original's.
 */
export function createdId(row: QueuedWrite): string | null {
  const id = ownIdOf(row);
  return isLocalId(id) || isTemporaryId(id) ? id : null;
}

/** The child that a birth registered offline brings along, until the server gives it an identifier. */
export function temporaryChildOf(body: unknown): string | null {
  const child = isRecord(body) ? body._tempChildPatientId : undefined;
  return isTemporaryId(child) ? child : null;
}

/** Every record of this device that a write refers to, in its address or anywhere in its body. */
export function namedLocalIds(row: QueuedWrite): Set<string> {
  const found = new Set<string>();
  for (const name of row.endpoint.match(NAME_IN_ADDRESS) ?? []) {
    if (isLocalId(name) || isTemporaryId(name)) found.add(name);
  }
  const search = (value: unknown): void => {
    if (isLocalId(value) || isTemporaryId(value)) found.add(value);
    else if (Array.isArray(value)) value.forEach(search);
    else if (isRecord(value)) Object.values(value).forEach(search);
  };
  search(row.data);
  const own = createdId(row);
  if (own) found.delete(own);
  const child = temporaryChildOf(row.data);
  if (child) found.delete(child);
  return found;
}

/** Those that it needs its server to know: the ones in its address and in fields such as "patientId". */
export function referencedIds({ endpoint, data }: Pick<QueuedWrite, 'endpoint' | 'data'>): Set<string> {
  const found = new Set((endpoint.match(NAME_IN_ADDRESS) ?? []).filter(isLocalId));
  const search = (value: unknown): void => {
    if (Array.isArray(value)) value.forEach(search);
    if (!isRecord(value)) return;
    for (const [name, field] of Object.entries(value)) {
      if (!isLocalId(field)) search(field);
      else if (/[a-z]Id$/.test(name) && !/^(local|client|temp)/i.test(name)) found.add(field);
    }
  };
  search(data);
  return found;
}

/** What only means something on this device, or was made up by it until the server gives its own. */
function withoutLocalFields(body: Fields, isNew: boolean, fields: readonly string[]): Fields {
  const copy = { ...body };
  for (const field of fields) delete copy[field];
  if (!isNew) return copy;
  const own = copy._id || copy.id;
  if (isLocalId(own) || isTemporaryId(own)) {
    delete copy._id;
    delete copy.id;
  }
  // The newborn gets its identifier from the server: linked to a name of this device, it would be nobody's child.
  const child = temporaryChildOf(copy);
  if (child && copy.childPatientId === child) delete copy.childPatientId;
  if (child) delete copy._tempChildPatientId;
  const number = copy.invoiceNumber;
  if (typeof number === 'string' && /^(INV-TEMP-|local_)/.test(number)) delete copy.invoiceNumber;
  return copy;
}

const LOCAL_MARKS = SYNC_STRIPPED_FIELDS.filter(field => field !== 'facilityId');

/** The text of a body as its server gets it at the first attempt and at every other. */
export function textToSend(body: unknown, operation: SyncOperation): string | undefined {
  if (body === undefined || body === null) return undefined;
  if (!isRecord(body)) return JSON.stringify(body);
  return JSON.stringify(withoutLocalFields(body, operation === 'create', LOCAL_MARKS));
}

/** The same for a queued write. One that was never sent as it stands names its facility in a header alone. */
export function bodyToSend(row: SyncQueueRow, body: unknown): string | undefined {
  if (row.isVerbatim) return textToSend(body, row.operation);
  if (body === undefined || body === null || !['POST', 'PUT', 'PATCH'].includes(row.method)) return undefined;
  if (!isRecord(body)) return JSON.stringify(body);
  return JSON.stringify(withoutLocalFields(body, row.operation === 'create', SYNC_STRIPPED_FIELDS));
}

const firstId = (...values: unknown[]): string | null => values.map(idOf).find(Boolean) ?? null;

/** The identifier that a server's answer gives to the record. */
export function answeredId(answer: unknown): string | null {
  if (!isRecord(answer)) return null;
  return firstId(answer, isRecord(answer.data) ? answer.data : undefined);
}

/** The records that a conflict answer says are there already, where it says so; the likeliest first. */
export function existingIds(data: unknown): string[] {
  if (!isRecord(data)) return [];
  const candidates = Array.isArray(data.candidates) ? data.candidates.map(idOf) : [];
  const found = firstId(data.existingId, data.existing) ?? answeredId(data);
  return [...new Set([found ?? '', ...candidates])].filter(Boolean);
}

/** The identifier that a birth's answer gives to the newborn patient. */
export function answeredChildId(answer: unknown): string | null {
  if (!isRecord(answer)) return null;
  const root = isRecord(answer.data) ? answer.data : answer;
  const record = [root.birthRegistry, root.birth, root.record].find(isRecord) ?? root;
  const field = (holder: Fields, name: string) => (isRecord(holder[name]) ? (holder[name] as Fields) : {});
  const patient = field(root, 'childPatient');
  const child = field(root, 'child');
  const recordPatient = field(record, 'childPatient');
  return firstId(
    root.childPatientId,
    patient.id,
    patient._id,
    child.patientId,
    child.id,
    record.childPatientId,
    recordPatient.id,
    recordPatient._id,
    record.patientId,
  );
}

/** What the mapping table tells: known identifiers, and records that no identifier can be expected for. */
export function readMappings(rows: readonly IdMappingRow[]): {
  ids: Map<string, string>;
  lost: Map<string, 'refused' | 'exists'>;
} {
  const ids = new Map<string, string>();
  const lost = new Map<string, 'refused' | 'exists'>();
  for (const { localId, serverId, lost: why } of rows) {
    if (localId && serverId) ids.set(localId, serverId);
    else if (localId && why) lost.set(localId, why);
  }
  return { ids, lost };
}

/** Of these addresses the second segment names the collection. */
export const MODULES: readonly string[] = [
  'bed-management',
  'invoicing',
  'dashboard',
  'pharmacy',
  'inpatient',
  'patient-vitals',
  'outpatient',
  'charting',
  'patient-medical-history',
  'laboratory',
  'medications',
  'offline-sync',
  'registry',
];
