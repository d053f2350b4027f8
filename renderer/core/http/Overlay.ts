import { type CachedItem, getCollection, idsOf, patientOf } from '#core/cache/collections';
import { formerNames, type SavedHere, savedSince } from '#core/cache/savedHere';
import { currentFacility } from '#core/cache/scopedStorage';
import { getDeletedIds } from '#core/cache/tombstones';
import { asText, type Fields, idOf, isRecord } from '#core/kit/answers';
import { isLocalId } from '#core/offline/localIds';
import { withOwnChanges } from '#core/offline/mergedLists';
import { isUnique } from '#core/offline/recordOrder';
import { withRecord, withRows } from './answerRows';
import type { DeviceChanges } from './deviceChanges';
import { fitsAll, fitsFilter, mentions } from './listFilters';
import type { Read } from './readAddress';
import { serverAhead } from './serverTime';
import type { WaitingChange } from './waitingChanges';
import { isTaken } from './waitingWrites';

/** A reference that stands for the very record that the row holds is no news. */
function laidOver(record: Fields, fields: Fields): Fields {
  const news = Object.entries(fields).filter(([name, value]) => {
    const held = record[name];
    return !isRecord(held) || isRecord(value) || idOf(held) !== asText(value);
  });
  return { ...record, ...Object.fromEntries(news) };
}

type Sent = Pick<WaitingChange, 'sent'>;

/** The same of a record in the cached list whose write cannot be read at the moment. */
function strayWrite(record: CachedItem): Sent & { record: CachedItem } {
  const own = Object.entries(record).filter(([name]) => !/^(_.*|id|facilityId)$/.test(name));
  return { record, sent: { body: Object.fromEntries(own), at: Date.parse(asText(record._createdAt)) } };
}

const isMadeHere = (item: CachedItem) => isLocalId(idOf(item));

const LOST_ANSWER_MS = 120_000;

/** The rows that were made lately enough to be what a waiting write has made. */
function madeSince(rows: readonly unknown[], changes: readonly Sent[]): readonly Fields[] {
  const first = Math.min(...changes.map(({ sent }) => sent?.at ?? Number.POSITIVE_INFINITY));
  const start = first + serverAhead() - LOST_ANSWER_MS;
  return rows.filter(isRecord).filter(row => Date.parse(asText(row.createdAt)) > start);
}

/**
 * Whether a row is what a waiting write would make: the server took it, and its answer was lost. Until the write is
 * repeated and tells the row's name, showing both would put somebody into the list twice.
 */
function isAnswerLost({ sent }: Sent, row: Fields): boolean {
  const made = Date.parse(asText(row.createdAt));
  if (!sent || !(made > sent.at + serverAhead() - LOST_ANSWER_MS)) return false;
  const same = Object.entries(sent.body).filter(([name]) => row[name] !== undefined);
  return (
    same.length > 0 && same.every(([name, value]) => JSON.stringify(row[name]) === JSON.stringify(value))
  );
}

/**
 * Without those that stand in the list already. A row is what one write has made: the same noted twice are two notes,
 * and one that this device has saved itself is no other one's.
 */
function withoutLostAnswers<Entry extends Sent>(
  changes: readonly Entry[],
  rows: readonly unknown[],
): readonly Entry[] {
  const lately = changes.length > 0 ? madeSince(rows, changes) : [];
  if (lately.length === 0) return changes;
  const own = new Set(savedSince(0).flatMap(({ kind, id }) => (kind === 'new' ? id : [])));
  const free = lately.filter(row => !idsOf(row).some(id => own.has(id)));
  return changes.filter(change => {
    const place = free.findIndex(row => isAnswerLost(change, row));
    if (place >= 0) free.splice(place, 1);
    return place < 0;
  });
}

type Change = Pick<SavedHere, 'kind' | 'collection' | 'fields' | 'owners'> &
  Pick<Partial<WaitingChange>, 'refused' | 'lists'>;

/** An allergy that a colleague has added is not hidden by a list that waits here. */
function withLists(record: Fields, { fields = {}, lists = {} }: Change): Fields {
  const merged = Object.entries(lists).flatMap(([name, before]) => {
    const [now, after] = [record[name], fields[name]];
    return Array.isArray(now) && Array.isArray(after) ? [[name, withOwnChanges(now, { before, after })]] : [];
  });
  return merged.length > 0 ? { ...fields, ...Object.fromEntries(merged) } : fields;
}

/** Brings an answer up to date: rows and records as this device knows them since their server was asked. */
export class Overlay {
  readonly #saved: readonly SavedHere[];
  readonly #savedIds: ReadonlySet<string>;
  /** New records that their server has by now: the queue and the cached lists may hold them a little longer. */
  readonly #delivered: ReadonlySet<string>;

  constructor(
    private readonly read: Read,
    private readonly device: DeviceChanges,
    askedAt: number,
  ) {
    this.#saved = savedSince(askedAt);
    this.#savedIds = new Set(this.#saved.map(({ id }) => id));
    const waits = device.strays.length > 0 || device.changes.some(({ kind }) => kind === 'new');
    this.#delivered = waits ? formerNames() : new Set();
  }

  get isEmpty(): boolean {
    const { changes, strays } = this.device;
    return this.#saved.length === 0 && changes.length === 0 && strays.length === 0;
  }

  /**
   * Long identifiers are unique; "7" may be a patient here and an appointment there. What somebody is in one place,
   * as a department's staff, only concerns lists and records of that place.
   */
  #concerns(record: Fields, { kind, collection, owners = [] }: Change): boolean {
    if (!isUnique(idsOf(record)[0] ?? '') && collection !== this.read.collection) return false;
    const asked = [...this.read.owners, ...Object.values(this.read.filters)];
    return kind === 'new' || owners.every(id => asked.includes(id) || mentions(record, id));
  }

  changesOf(record: Fields): readonly Change[] {
    const ids = idsOf(record);
    const waiting = ids.flatMap(id =>
      (this.device.byRecord.get(id) ?? []).filter(each => this.#isOpen(each)),
    );
    const saved = ids.some(id => this.#savedIds.has(id))
      ? this.#saved.filter(({ id }) => ids.includes(id))
      : [];
    return [...saved, ...new Set(waiting)].filter(change => this.#concerns(record, change));
  }

  #isOpen(change: WaitingChange): boolean {
    const { source, facility, id, refused, userId } = change;
    if (source !== this.read.rules.source || isTaken(change)) return false;
    if (change.kind === 'new' && this.#delivered.has(id)) return false;
    // What a server would not have of it is between it and the author.
    if (refused && userId !== this.device.user) return false;
    return isUnique(id) || !facility || facility === currentFacility();
  }

  /** The record as it will be; undefined when it was removed. */
  changed(record: Fields): Fields | undefined {
    const changes = this.changesOf(record);
    if (changes.some(({ kind }) => kind === 'gone')) return undefined;
    return changes.reduce((known, change) => laidOver(known, withLists(known, change)), record);
  }

  #left(records: readonly Fields[]): Fields[] {
    return records.map(record => this.changed(record)).filter(record => record !== undefined);
  }

  /** A row that was changed here may have left the list that the server still has it in. */
  #stays(before: Fields, row: Fields): boolean {
    if (row === before || !this.read.merges) return true;
    const { filters, fits } = this.read;
    if (fits) return !fits(before) || fits(row);
    const touched = Object.entries(filters).filter(([name]) => row[name] !== before[name]);
    return touched.every(([name, value]) => fitsFilter(row, name, value));
  }

  /** Whether a record of this device belongs into the list that was read. */
  belongs(record: Fields, owners: readonly string[] = []): boolean {
    const { patientId, filters, fits, owners: wanted } = this.read;
    const isNamed = (id: string) => owners.includes(id) || mentions(record, id);
    const patient = patientOf(record);
    if (patientId && (patient ? patient !== patientId : !owners.includes(patientId))) return false;
    if (!wanted.every(isNamed)) return false;
    const { patientId: _, ...others } = filters;
    return fits ? fits(record) : fitsAll(record, others);
  }

  /** The records that the server's list cannot hold yet. */
  additions(rows: readonly unknown[], isShown: (change: WaitingChange) => boolean = () => true): Fields[] {
    const { collection, merges } = this.read;
    if (!merges || !collection) return [];
    const known = new Set([...rows.filter(isRecord).flatMap(idsOf), ...getDeletedIds(collection)]);
    const isMissing = (record: Fields) => !idsOf(record).some(id => known.has(id));
    const facility = currentFacility();

    // What is searched for is chosen for new work, and nothing can be linked to a record that was refused.
    const isSearch = Boolean(this.read.filters.search);
    const isOfHere = (change: WaitingChange) =>
      change.kind === 'new' &&
      !(isSearch && change.refused) &&
      change.collection === collection &&
      (!change.facility || change.facility === facility) &&
      this.#isOpen(change) &&
      isShown(change);
    const own = this.device.changes.filter(isOfHere);
    const waiting = withoutLostAnswers(own, rows).flatMap(({ fields, owners }) =>
      this.#grown(fields).filter(record => this.belongs(record, owners)),
    );
    const saved = this.#saved.filter(({ kind, collection: own }) => kind === 'new' && own === collection);
    const strays = this.device.strays.filter(record => !this.#delivered.has(idOf(record)));
    const found = [
      ...this.#left(saved.map(({ fields = {} }) => fields)).filter(record => this.belongs(record)),
      ...this.#movedHere(collection),
      ...withoutLostAnswers(strays.map(strayWrite), rows)
        .map(({ record }) => record)
        .filter(record => this.belongs(record)),
      ...waiting,
    ].filter(isMissing);
    return [...new Map(found.map(record => [idOf(record), record])).values()];
  }

  /** A new record may have been changed, or removed again, before it was sent. */
  #grown(record: Fields): Fields[] {
    const later = this.changesOf(record).filter(({ kind }) => kind !== 'new');
    if (later.some(({ kind }) => kind === 'gone')) return [];
    return [later.reduce((known, { fields = {} }) => laidOver(known, fields), record)];
  }

  /** Records of the server that a waiting change brings into this list, as an appointment moved to this day. */
  #movedHere(collection: string): Fields[] {
    const { filters, fits } = this.read;
    const moves = this.device.changes.filter(
      change =>
        change.kind === 'changed' &&
        !change.refused &&
        this.#isOpen(change) &&
        (fits || Object.keys(change.fields).some(name => filters[name] !== undefined)),
    );
    if (moves.length === 0) return [];
    const ids = new Set(moves.map(({ id }) => id));
    const items = getCollection(collection).filter(item => idsOf(item).some(id => ids.has(id)));
    return this.#left(items).filter(record => this.belongs(record));
  }

  /** What an own save or a waiting write holds of a record that no list has. */
  entered(id: string): Fields | undefined {
    const waiting = this.device.byRecord.get(id) ?? [];
    const own = [...this.#saved, ...waiting].find(change => change.id === id && change.kind === 'new');
    return own?.fields && this.#grown(own.fields)[0];
  }

  isGone(id: string): boolean {
    return this.changed({ _id: id }) === undefined;
  }

  /** The rows that a collection of this device has for a list that was never read. */
  ofCollection(items: readonly CachedItem[]): Fields[] {
    const { strays, byRecord, user } = this.device;
    // Its server has it by now under a name of its own, which stands in the list too.
    const isSettled = (item: CachedItem) =>
      this.#delivered.has(idOf(item)) || (!byRecord.has(idOf(item)) && !strays.includes(item));
    const waiting = items
      .filter(item => isMadeHere(item) && !isSettled(item))
      .map(record => ({
        sent: byRecord.get(idOf(record))?.find(({ sent }) => sent)?.sent ?? strayWrite(record).sent,
        record,
      }));
    const known = items.filter(item => !isMadeHere(item));
    const own = new Set(withoutLostAnswers(waiting, known).map(({ record }) => record));
    const rows = this.#left(items.filter(item => !isMadeHere(item) || own.has(item))).filter(row =>
      this.belongs(row, byRecord.get(idOf(row))?.[0]?.owners),
    );
    // Nobody has said that this user may see what colleagues entered here.
    const added = this.additions(rows, ({ userId }) => !userId || userId === user);
    return [...rows, ...added];
  }

  list(rows: readonly unknown[]): unknown[] {
    const removed = { deletedAt: new Date().toISOString(), _isLocal: true };
    const current = rows.flatMap(row => {
      if (!isRecord(row)) return [row];
      const changed = this.changed(row);
      if (!changed) return this.read.marksRemoved ? [{ ...row, ...removed }] : [];
      return this.#stays(row, changed) ? [changed] : [];
    });
    const added = this.additions(rows);
    if (added.length === 0) return current;
    return isNewestFirst(rows, this.read.filters) ? [...added.reverse(), ...current] : [...current, ...added];
  }

  record(record: Fields): Fields {
    if (idOf(record)) return this.changed(record) ?? record;
    // An answer of several parts, such as a patient with their summary.
    const parts = Object.entries(record).map(([name, part]) =>
      isRecord(part) && idOf(part) ? [name, this.changed(part) ?? part] : [name, part],
    );
    return Object.fromEntries(parts);
  }
}

function isNewestFirst(rows: readonly unknown[], { sort, order, sortOrder }: Fields): boolean {
  const times = [rows[0], rows.at(-1)].map(row => asText(isRecord(row) ? row.createdAt : ''));
  if (times[0] !== times[1]) return times[0]! > times[1]!;
  return asText(sort).startsWith('-') || /^desc/i.test(asText(order ?? sortOrder));
}

/** An answer with what this device knows better since its server was asked. */
export function withDeviceChanges(
  answer: unknown,
  read: Read,
  device: DeviceChanges,
  askedAt: number,
): unknown {
  const overlay = new Overlay(read, device, askedAt);
  if (overlay.isEmpty) return answer;
  const listed = withRows(answer, read.rowNames, rows => overlay.list(rows));
  return listed ?? withRecord(answer, record => overlay.record(record));
}
