import type { SyncQueueRow, SyncSource } from './store';

export interface SyncRequestOptions {
  method: string;
  headers: Record<string, string>;
  body?: string;
}

export interface SyncClient {
  /** Sends one call and fails as the REST clients do: `status` and `data` only when the server answered. */
  request: (endpoint: string, options: SyncRequestOptions) => Promise<unknown>;
  /** Called when a replayed write is answered 401. */
  onSessionExpired?: () => void;
}

export interface SyncResult {
  synced: number;
  failed: number;
  total: number;
}

/** The health-record client's verbs, which the calls of the server's own sync endpoints go through. */
export interface SyncServerClient {
  get: (path: string, query?: Record<string, unknown>, options?: Record<string, unknown>) => Promise<unknown>;
  post: (path: string, body?: unknown, options?: Record<string, unknown>) => Promise<unknown>;
}

/** A server's client offers itself when it loads; rows of a source without one stay in the queue. */
export function registerSyncClient(_source: SyncSource, _client: SyncClient): void {
  throw new Error('being written');
}

/** The health-record client hands its verbs over when it loads, since it stands on this engine itself. */
export function setSyncServerClient(_client: SyncServerClient): void {
  throw new Error('being written');
}

export async function processSyncQueue(_options: { force?: boolean } = {}): Promise<SyncResult> {
  throw new Error('being written');
}

/**
 * Whether a new write has to go behind queued ones: sent now, it would be overwritten when the older writes
 * to its record follow, or name a record that its server does not know yet.
 */
export async function hasWritesAhead(
  _write: Pick<SyncQueueRow, 'endpoint' | 'method' | 'source' | 'operation' | 'itemId' | 'data'>,
): Promise<boolean> {
  throw new Error('being written');
}

export function getLastSyncedAt(): number | null {
  throw new Error('being written');
}
