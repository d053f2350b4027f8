/*
 * Turns an audit event into the rows and headings of a table of changes. It takes the first list
 * of changes that the event or its metadata offers and brings lists, maps and pairs into one form
 * of field, before and after. Only where there is no readable list does a creation or deletion
 * fall back on the record itself, thinned out and put in order. Values stay raw until the last
 * step, which makes them text and hides secrets.
 */
import { asText, type Fields, isRecord } from '#core/kit/answers';
import { capital, inWords } from '#core/kit/words';
import type { AuditEvent } from '../services/activityLogService';
import { auditMetadata, formatAuditValue, isSecret } from './auditRules';

export interface AuditChangeRow {
  /** "Confirmed by" */
  field: string;
  before: string;
  after: string;
  mark?: 'success' | 'created' | 'deleted';
}

/** The parts of a record that name somebody or something, and what their fields are called beside its own. */
const AUDIT_SNAPSHOT_PREFIXES: Readonly<Record<string, string>> = {
  patient: '',
  doctor: 'doctor',
  clinician: 'doctor',
  staff: 'staff',
  nurse: 'nurse',
  bed: 'bed',
  ward: 'ward',
};
/** What only servers read. */
const TECHNICAL = /^_|^(id|createdAt|updatedAt|deletedAt|createdBy|updatedBy|version|metadata)$|Id$/;
const FIRST = ['name', 'fullName', 'firstName', 'lastName', 'mrn', 'status', 'type', 'role', 'date'];
/**
 * Cuts the snapshot of a created or deleted record only; a list of changes is shown in full.
 */
const ROWS = 15;

/**
 * Still holds raw values, secrets included, so a Change must pass through auditChangeRows before
 * it is shown.
 */
type Change = readonly [field: string, before: unknown, after: unknown];

/**
 * The first name with a value wins, and false, 0 and empty text count as values: a change from 0
 * to 5 keeps its 0.
 */
const given = (record: Fields, ...names: string[]) =>
  names.map(name => record[name]).find(value => value !== null && value !== undefined);

/** One change as lists and maps of changes word it. */
const sidesOf = (change: Fields) =>
  [
    given(change, 'oldValue', 'old', 'before', 'from'),
    given(change, 'newValue', 'new', 'after', 'to'),
  ] as const;

/**
 * Undefined means that there was no list or map at all, which lets the caller use a snapshot. An
 * empty list gives an empty array instead and so suppresses the snapshot.
 */
function changesIn(list: unknown): Change[] | undefined {
  if (Array.isArray(list))
    return list.filter(isRecord).flatMap(change => {
      const field = asText(given(change, 'field', 'key', 'name'));
      return field ? [[field, ...sidesOf(change)] as const] : [];
    });
  if (!isRecord(list)) return undefined;
  return Object.entries(list).map(([field, change]) => {
    // A pair is read as before and after; a bare value is only the after, so { status: 'active' }
    // has no before.
    if (Array.isArray(change)) return [field, change[0], change[1]] as const;
    return isRecord(change) ? ([field, ...sidesOf(change)] as const) : ([field, undefined, change] as const);
  });
}

function recordIn(value: unknown): Fields | undefined {
  if (isRecord(value)) return value;
  try {
    const read: unknown = typeof value === 'string' ? JSON.parse(value) : undefined;
    return isRecord(read) ? read : undefined;
  } catch {
    return undefined;
  }
}

const isPlain = (value: unknown) => value !== null && value !== undefined && typeof value !== 'object';

/** What a record held when it was made or deleted, with the names of those whom it speaks of. */
function snapshotOf(value: unknown): [field: string, value: unknown][] {
  const record = recordIn(value);
  if (!record) return [];
  // A copy, because names from nested parts are added below and the event's own record must stay
  // as it was.
  const fields: Fields = { ...record };
  for (const [name, prefix] of Object.entries(AUDIT_SNAPSHOT_PREFIXES)) {
    const part = record[name];
    if (!isRecord(part)) continue;
    for (const [field, held] of Object.entries(part)) {
      const joined = prefix ? prefix + capital(field) : field;
      // The record's own plain value wins over the nested one, and doctor over clinician, since
      // both write to the same names. A ward { name: 'ICU' } becomes wardName, while a patient's
      // name lands in name itself.
      if (isPlain(held) && !isPlain(fields[joined])) fields[joined] = held;
    }
  }
  const place = (field: string) => (FIRST.includes(field) ? FIRST.indexOf(field) : FIRST.length);
  // Filtering comes before the cut, so technical, empty and secret fields use up none of the 15
  // rows. Fields outside FIRST share one place and keep the record's order, as the sort is stable.
  return Object.entries(fields)
    .filter(([field, held]) => isPlain(held) && held !== '' && !TECHNICAL.test(field) && !isSecret(field))
    .sort(([one], [other]) => place(one) - place(other))
    .slice(0, ROWS);
}

/**
 * The word boundaries matter: "inactive" must not count as "active".
 */
const GOOD = /\b(success|successful|complete|completed|resolved|active)\b/i;

/** What an event changed; of secrets only that they changed. */
export function auditChangeRows(event: AuditEvent): AuditChangeRow[] {
  const action = asText(event.action).toLowerCase();
  const metadata = auditMetadata(event);
  const lists = [event.changes, metadata.changes, event.diff, metadata.diff];
  const list = changesIn(lists.find(each => each !== undefined && each !== null));
  const changes: readonly Change[] =
    list ??
    (action === 'create'
      ? snapshotOf(event.newValue).map(([field, value]) => [field, undefined, value] as const)
      : action === 'delete'
        ? snapshotOf(event.oldValue).map(([field, value]) => [field, value, undefined] as const)
        : []);
  return changes.map(([field, before, after]) => {
    const shown = isSecret(field) ? () => '(hidden)' : formatAuditValue;
    const text = shown(after);
    // The order decides: a deletion is marked as such whatever its values say, and a creation
    // whose status is "active" gets success rather than created.
    const mark =
      action === 'delete'
        ? 'deleted'
        : GOOD.test(text)
          ? 'success'
          : action === 'create'
            ? 'created'
            : undefined;
    // What reads like words already is left as it is.
    const name = field.includes(' ') ? field : inWords(field);
    return { field: name, before: shown(before), after: text, mark };
  });
}

/** The card's title, and which of its columns there are. */
export function auditChangesCard(event: AuditEvent) {
  const action = asText(event.action).toLowerCase();
  if (action === 'create') return { title: 'Created Record', before: false, after: true };
  if (action === 'delete') return { title: 'Deleted Record', before: true, after: false };
  return { title: 'What Changed', before: true, after: true };
}
