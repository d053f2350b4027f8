import type { Call } from '../kit/routes';
import type { Fields } from '../kit/table';

/** A write of a device that was away, which met a record that had been changed meanwhile. */
export interface SyncConflict {
  facilityId: string;
  /** Whose device it was. */
  userId: string;
  deviceUserName?: string;
  status: string;
  entityType: string;
  module?: string;
  /** The table that holds the record. */
  collection: string;
  entityId: string;
  conflictKey?: string;
  patientId?: string;
  /** How much of the two versions is the same, in percent. */
  score?: number;
  operation: 'update' | 'delete';
  serverData: Fields;
  clientData: Fields;
  conflictingFields?: readonly string[];
  serverTimestamp: string;
  clientTimestamp: string;
  resolved?: boolean;
  resolutionStrategy?: string;
  resolvedAt?: string;
  resolvedBy?: Fields;
  applyOutcome?: string;
  notes?: string;
}

export const syncConflictsOf = (call: Call) => call.table<SyncConflict>('ehr:offline-sync/conflicts');

export const isOpenConflict = ({ status, resolved }: SyncConflict): boolean =>
  resolved !== true && String(status).toLowerCase() !== 'resolved';
