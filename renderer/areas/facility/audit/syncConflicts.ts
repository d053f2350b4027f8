/*
 * Reads sync conflicts as the server sends them and works out what a person needs to decide
 * between two versions. syncConflict turns a raw row into a SyncConflict with settled field names,
 * and the other functions take that record, never the raw row. versionRows lays both versions side
 * by side, and its rows feed lostValues. Nothing here keeps state or calls the server.
 */
import { getUserDisplayName } from '#core/display/names';
import { asText, type Fields, idOf, inside, isRecord } from '#core/kit/answers';
import { parseMoment } from '#core/kit/dates';
import { flag, number, type RecordBy, recordReader, text } from '#core/kit/records';
import { capital } from '#core/kit/words';
import { formatAuditValue, isSecret } from './auditRules';

/**
 * The value may be a whole person or just a name as text. A person without a display name falls
 * back on its own `name`.
 */
const nameIn = (value: unknown) =>
  isRecord(value) ? getUserDisplayName(value) || asText(value.name) : asText(value);

/**
 * Anchored at both ends, so "Patient" and "patients" match but "outpatient" does not.
 */
const PATIENT = /^patients?$/i;
/**
 * The conflict's own field comes first, then the server's version, then the device's.
 */
const patientIn = text('patientId', 'serverData.patientId', 'clientData.patientId');

/** Whose record it is; the record of a patient is the patient. */
const patientIdOf = (row: Fields): string =>
  patientIn(row) ||
  idOf(row.patient) ||
  ([row.entityType, row.collection, row.module].some(kind => PATIENT.test(asText(kind)))
    ? asText(row.entityId)
    : '');

/** An edit of a device that was away, beside what the server held by then. */
export const syncConflict = recordReader('conflict', {
  entityType: text('entityType'),
  /** What kind of record it is, in the server's words. */
  recordKind: text('module', 'collection', 'entityType'),
  key: text('conflictKey', 'key', 'entityId'),
  score: number('score'),
  kind: text('kind', 'matchType', 'conflictKind'),
  status: text('status'),
  // One sign is enough: the flag, the status in whatever case, or a time of settling. A row with
  // nothing but `resolvedAt` therefore counts as resolved.
  isResolved: (row: Fields) =>
    flag('resolved')(row) || asText(row.status).toLowerCase() === 'resolved' || Boolean(row.resolvedAt),
  isDelete: (row: Fields) =>
    flag('isDelete')(row) || asText(row.operation ?? row.clientOperation).toLowerCase() === 'delete',
  strategy: text('resolutionStrategy'),
  resolvedAt: text('resolvedAt'),
  // `resolvedBy` can be a person or plain text, so nameIn handles both.
  resolvedByName: (row: Fields) => asText(row.resolvedByName) || nameIn(row.resolvedBy),
  applyOutcome: text('applyOutcome'),
  notes: text('notes'),
  // Read through `inside` because versionRows asks both versions for their keys, even where the
  // server sent none.
  serverData: ({ serverData }: Fields) => inside(serverData),
  clientData: ({ clientData }: Fields) => inside(clientData),
  // Undefined and an empty list differ. Without a list versionRows compares the values itself,
  // while an empty list means that no field is marked as changed.
  conflictingFields: ({ conflictingFields }: Fields) =>
    Array.isArray(conflictingFields) ? conflictingFields.map(asText) : undefined,
  serverTimestamp: text('serverTimestamp'),
  clientTimestamp: text('clientTimestamp'),
  savedBy: text('deviceUserName', 'userName', 'user.name'),
  patientId: patientIdOf,
  patient: ({ patient }: Fields) => (isRecord(patient) ? patient : undefined),
  /** Where the server sends no more of the patient than this. */
  patientName: text('patientName', 'serverData.patientName', 'clientData.patientName'),
});
export type SyncConflict = RecordBy<typeof syncConflict>;

/** Whose record somebody decides about. */
export const whoseRecord = ({ patient, patientName }: SyncConflict): string =>
  getUserDisplayName(patient) || patientName;

/** How much the two versions have in common. */
export function conflictKind({ kind, score }: SyncConflict): { kind: string; label: string } | undefined {
  const word = kind.toLowerCase();
  // The beginning of the word decides, so "exact_id" counts as exact. A word that starts in none
  // of these ways leaves the decision to the score.
  const known = ['exact', 'none', 'partial'].find(each => word.startsWith(each));
  // With no known word, a score of 100 or more is exact, 0 or less is none, and 64 is partial. A
  // missing score must not be taken for 0, or it would claim that nothing matches.
  const found =
    known ?? (score === undefined ? undefined : score >= 100 ? 'exact' : score <= 0 ? 'none' : 'partial');
  if (!found) return undefined;
  return {
    kind: found,
    label: { exact: 'Exact match', none: 'No match', partial: 'Partial match' }[found] ?? kind,
  };
}

export function conflictState({ isResolved, status }: SyncConflict): string {
  // Comes before the status, since a conflict can be resolved by its flag or time while its status
  // says something else or nothing.
  if (isResolved) return 'Resolved';
  return status ? capital(status.toLowerCase()) : 'Pending';
}

const STRATEGIES: Readonly<Record<string, string>> = {
  SERVER_WINS: 'the server’s version',
  CLIENT_WINS: 'the device’s version',
};
/**
 * Used in place of STRATEGIES when the device deleted the record: there is then no device version
 * to keep, so the choice is between keeping and deleting.
 */
const DELETIONS: Readonly<Record<string, string>> = {
  SERVER_WINS: 'keeping the record',
  CLIENT_WINS: 'deleting it',
};
export const APPLY_OUTCOMES: Readonly<Record<string, string>> = {
  applied: 'The record was changed.',
  kept: 'The record stayed as it was.',
  recorded_only: 'Only the decision was recorded: the record itself could not be changed.',
};

/** "with the server’s version", "by deleting it" */
export function strategyWords({ isDelete, strategy }: SyncConflict): { by: 'by' | 'with'; label: string } {
  // A deletion with a missing or unknown strategy finds no words here and ends as "with the chosen
  // version", like an edit would.
  const deletion = isDelete ? DELETIONS[strategy] : undefined;
  return deletion
    ? { by: 'by', label: deletion }
    : { by: 'with', label: STRATEGIES[strategy] ?? 'the chosen version' };
}

/** "phoneNumber" as "Phone Number" */
export const fieldName = (field: string): string =>
  field
    .replace(/([A-Z])/g, ' $1')
    .split(/[\s_]+/)
    .filter(Boolean)
    .map(capital)
    .join(' ');

/**
 * Secrecy is decided by the field's name before the value is formatted, so a secret never reaches
 * the rows as text.
 */
const textOf = (field: string, value: unknown) => (isSecret(field) ? '(hidden)' : formatAuditValue(value));
/**
 * The form in which values are compared, not shown. Null, a missing field and empty text are all
 * the same, and 5 equals "5". Objects are compared as JSON, so the same keys in another order
 * count as a change.
 */
const plain = (value: unknown) =>
  value === null || value === undefined
    ? ''
    : typeof value === 'object'
      ? JSON.stringify(value)
      : String(value);

export interface VersionRow {
  field: string;
  name: string;
  /**
   * Text ready to show, as is `device`: formatted, or "(hidden)" for a secret.
   */
  server: string;
  device: string;
  /**
   * Comes from the server's list or the raw values, not from the two texts. A changed password is
   * marked although both sides read "(hidden)".
   */
  isChanged: boolean;
}

/** Both versions, field by field: the server's in their order, then what only the device has. */
export function versionRows(conflict: SyncConflict): VersionRow[] {
  const { serverData, clientData, conflictingFields } = conflict;
  // A Set keeps the order of first insertion, which puts the server's fields first and lists a
  // field that both have once.
  const fields = [...new Set([...Object.keys(serverData), ...Object.keys(clientData)])];
  return fields.map(field => ({
    field,
    name: fieldName(field),
    server: textOf(field, serverData[field]),
    device: textOf(field, clientData[field]),
    isChanged: conflictingFields?.includes(field) ?? plain(serverData[field]) !== plain(clientData[field]),
  }));
}

/** What is gone once the other version holds: "anaphylaxis, severe". */
export const lostValues = (rows: readonly VersionRow[], side: 'server' | 'device'): string =>
  rows
    .filter(row => row.isChanged && row[side] !== '-')
    .map(row => row[side])
    .join(', ');

/** Which version was made later, where both say when. */
export function newerVersion({
  serverTimestamp,
  clientTimestamp,
}: SyncConflict): 'server' | 'device' | undefined {
  // Both times become milliseconds, so differing notations of the same moment compare as equal. A
  // time that is missing leaves the question open.
  const [server, device] = [serverTimestamp, clientTimestamp].map(each => parseMoment(each)?.getTime());
  if (server === undefined || device === undefined || server === device) return undefined;
  return server > device ? 'server' : 'device';
}
