import Dexie, { type EntityTable, type Table } from 'dexie';
import type { DecidedOn } from './decidedOn';

/** The server a queued write is for: health records, laboratory or surveillance. */
export type SyncSource = 'ehr' | 'lis' | 'surveillance';

export const SYNC_SOURCES: readonly SyncSource[] = ['ehr', 'lis', 'surveillance'];

/** Rows of the first schema name no server; they were all for the health-record server. */
export function syncSourceOf(source: unknown): SyncSource {
  return SYNC_SOURCES.find(known => known === source) ?? 'ehr';
}

export type SyncOperation = 'create' | 'update' | 'delete';

/** Why a write is not tried again by itself. */
export interface Refusal {
  at: number;
  /** HTTP status; null when the write was never sent. */
  status: number | null;
  message: string;
  /** The server has such a record already. */
  alreadyOnServer?: true;
  /** Under which name, where it says so of a patient. It may be somebody else all the same. */
  existingId?: string;
  /** Further patients who may be the one that was entered. */
  otherIds?: string[];
  /** The server's word for its reason, where it has one. */
  code?: string;
  /** A colleague has changed the same on this device later. */
  overtaken?: true;
  /** The row whose fields these were; the rest of it was or will be sent. */
  partOf?: number;
}

/** Whom and what a write is about, in words for its author; as far as this device knew when it was made. */
export interface WriteSubject {
  person?: string;
  /** The person's hospital number. */
  number?: string;
  action?: string;
}

/** One write that waits to be sent to its server, or for its author's word on what the server refused. */
export interface SyncQueueRow {
  id: number;
  /** When it was queued, in milliseconds; rows go out in this order. */
  timestamp: number;
  /** Path and query as the caller gave them; may name records that only exist on this device. */
  endpoint: string;
  method: string;
  data: unknown;
  /** The same on every attempt, also on the one that failed before the write was queued. */
  idempotencyKey: string;
  collection: string;
  operation: SyncOperation;
  itemId: string | null;
  facilityId: string | null;
  source: SyncSource;
  /** The author. The row waits until this user is signed in to its server again. */
  userId?: string | null;
  /** Their name, for colleagues who find that it waits here. */
  userName?: string;
  /** The facility whose cached copies the write belongs to, where that is not the page's current one. */
  cacheScope?: string | null;
  /** Failures that the server itself answered with; an unreachable server never counts. `REFUSED` ends the attempts. */
  retries: number;
  refusal?: Refusal;
  /**
   * Its author has it tried again after a refusal. First under its key, since an earlier attempt may have taken effect
   * unheard; then under a new one, because to the old one servers repeat the refusal.
   */
  isRepeated?: true;
  /** What the server last failed with. */
  problem?: string;
  about?: WriteSubject;
  /** What lists show of the record besides; its server never gets it. */
  localOnlyFields?: Record<string, unknown>;
  /** Its first attempt carried this very body, so all others must: servers compare what comes under one key. */
  isVerbatim?: true;
  /** Length of the body as text. */
  size?: number;
  /** Fields that only came along with a whole form: its author left them as this device knew them. */
  unchanged?: string[];
  /**
   * Lists that the body replaces as a whole, as their author knew them: what others have added since stays in them.
   */
  lists?: Record<string, unknown[]>;
  /** What its author knew of the record: looked at once more right before it is sent. */
  decidedOn?: DecidedOn;
  /** What the fields that it changes held before, as far as this device knew. */
  known?: Record<string, unknown>;
  /** What later changes of colleagues have left of it, under a key of its own. */
  isRest?: true;
  /** Takes the place of these fields where its server would still hold it back: it was done while it waited. */
  doneAlready?: Record<string, unknown>;
  /** An attempt has left this device, and may have taken effect without an answer. */
  mayHaveArrived?: true;
  /** Rows of colleagues that this one has overtaken: they count again if it comes to nothing. */
  overtook?: number[];
  /** A whole form as it was entered, before later changes of colleagues were put into it. */
  before?: Pick<SyncQueueRow, 'data' | 'unchanged'>;
  /** Attempts in a row that brought no answer. They only space out the next ones. */
  unanswered?: number;
  lastRetryAt?: number;
}

/** In place of a number of attempts, so that an index tells what was refused from what waits. */
export const REFUSED = Number.POSITIVE_INFINITY;

export const isRefused = ({ retries }: Pick<SyncQueueRow, 'retries'>): boolean => retries === REFUSED;

export type NewSyncQueueRow = Omit<SyncQueueRow, 'id'>;

/** A record made on this device, and the identifier that its server gave it. */
export interface IdMappingRow {
  localId: string;
  /** Empty when the record never got one that is known here; `lost` then says why. */
  serverId: string;
  lost?: 'refused' | 'exists';
  collection: string;
  source: SyncSource;
  mappedAt: number;
}

/** A cached record: the indexed fields and whatever else its writer keeps. */
export interface CachedRow {
  id: string;
  facilityId?: string | null;
  [field: string]: unknown;
}

/** The tables that hold copies of what servers know; everything in them can be fetched again. */
export const OFFLINE_DATA_TABLES = [
  'patients',
  'invoices',
  'prescriptions',
  'labRequests',
  'vitals',
  'inventory',
  'controlledLogs',
  'radiologyReports',
  'surveillanceEvents',
  'genericCache',
] as const;

export type OfflineDataTable = (typeof OFFLINE_DATA_TABLES)[number];
export type OfflineTable = OfflineDataTable | 'syncQueue' | 'idMappings';

type OfflineDatabase = Dexie &
  Record<OfflineDataTable, Table<CachedRow, string>> & {
    syncQueue: EntityTable<SyncQueueRow, 'id'>;
    idMappings: EntityTable<IdMappingRow, 'localId'>;
  };

const dataTables: Record<OfflineDataTable, string> = {
  patients: 'id, name, facilityId, patientId, veltoId, updatedAt, _isLocal',
  invoices: 'id, patientId, status, invoiceNumber, facilityId, createdAt, _isLocal',
  prescriptions: 'id, patientId, status, doctorId, facilityId, createdAt, _isLocal',
  labRequests: 'id, patientId, department, status, facilityId, createdAt, _isLocal',
  vitals: 'id, patientId, recordedAt, facilityId, createdAt, _isLocal',
  inventory: 'id, itemId, stock, batchNumber, facilityId, _isLocal',
  controlledLogs: 'id, drugId, timestamp, witnessId, facilityId, _isLocal',
  radiologyReports: 'id, requestId, patientId, status, facilityId, createdAt, _isLocal',
  surveillanceEvents: 'id, type, location, facilityId, reportedAt, _isLocal',
  genericCache: 'id, collection, facilityId, timestamp, _isLocal',
};
const queueIndexes =
  '++id, timestamp, endpoint, method, idempotencyKey, collection, operation, retries, facilityId';

/** The store that every page of the application shares. */
export const db = new Dexie('VeltoEHR_OfflineDB') as OfflineDatabase;

db.version(1).stores({ ...dataTables, syncQueue: queueIndexes });
db.version(2).stores({ ...dataTables, syncQueue: `${queueIndexes}, source` });
db.version(3).stores({
  ...dataTables,
  syncQueue: `${queueIndexes}, source`,
  idMappings: 'localId, serverId, collection, source, mappedAt',
});

// Opening early moves an upgrade out of the first write; what fails here fails again, visibly, on first use.
if (typeof indexedDB !== 'undefined') db.open().catch(() => {});

// A disk that runs short may otherwise cost the whole store, and with it what was never sent.
if (typeof window !== 'undefined') window.navigator?.storage?.persist?.().catch(() => {});
