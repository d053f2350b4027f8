import { type Fields, firstOf } from '#core/kit/answers';
import { getServerIdForLocalId } from '#core/offline/database';
import { isLocalId, isTemporaryId, looksLikeId, segmentsOf, withServerIds } from '#core/offline/localIds';
import type { SyncSource } from '#core/offline/store';
import { namesOfRows } from './answerRows';
import { namesItsRecords, ownersInPath, patientOfRead } from './readPaths';

export type Query = object | null;

/** What tells the copies of one server's answers from another's. */
export interface CopyRules {
  source: SyncSource;
  collectionOf: (path: string) => string;
  /** Stands before the addresses of a server whose paths another one has too. */
  keyPrefix: string;
  /** Lists made up on this device say how long they are, as the server's do. */
  countsLists?: boolean;
}

export interface ReadOptions {
  /** Records that wait on this device are not added to the list. */
  _noMerge?: boolean;
  /** What the writes call these records: the list then gets those that wait here and fit its every filter. */
  collection?: string;
  /** Whether a waiting record belongs into the list, where the filters are no fields of the records. */
  fits?: (record: Fields) => boolean;
  /** Records that were removed here stay in the list, with a `deletedAt`: others may still name them. */
  marksRemoved?: boolean;
  /** Too small a part to serve other lists: it is not kept in place of all records. */
  isPart?: boolean;
  /** Nothing of it stays on this device; "marked": of the records that the server marks so, as some in a list may be. */
  confidential?: boolean | 'marked';
}

/** One read, with what its address says about the records it asks for. */
export interface Read {
  path: string;
  /** Path and query, as sent. */
  address: string;
  /** The name under which its answer is kept. */
  cacheKey: string;
  filters: Fields;
  /** What its records are called; undefined where neither the address nor the caller tells. */
  collection: string | undefined;
  patientId: string | undefined;
  /** The records of others under which the list stands in the address. */
  owners: readonly string[];
  /** Records that wait on this device are added to the list. */
  merges: boolean;
  /** The list was asked for as the server cuts it. */
  noMerge: boolean;
  fits: ReadOptions['fits'];
  marksRemoved: boolean;
  isPart: boolean;
  /** Some of its records may be confidential. */
  isMixed: boolean;
  /** Names under which the answer may hold its list. */
  rowNames: readonly string[];
  rules: CopyRules;
}

/** Later pages get nothing added, or a waiting record would stand on each of them. */
const isFirstPage = ({ page, offset, skip }: Fields) =>
  Number(firstOf(page, 1)) <= 1 && !Number(firstOf(offset, skip, 0));

export function readOf(path: string, query: Query | undefined, options: ReadOptions, rules: CopyRules): Read {
  const { _noMerge, ...given } = (query ?? {}) as Fields;
  const filters = Object.fromEntries(
    Object.entries(given).filter(([, value]) => value !== undefined && value !== null && value !== ''),
  );
  const entries = Object.entries(filters).map(([name, value]) => [name, String(value)]);
  const address = entries.length > 0 ? `${path}?${new URLSearchParams(entries)}` : path;
  const collection = options.collection ?? (namesItsRecords(path) ? rules.collectionOf(path) : undefined);
  const noMerge = Boolean(options._noMerge || _noMerge);
  const lastWord = segmentsOf(path).findLast(segment => !looksLikeId(segment));
  return {
    path,
    address,
    cacheKey: rules.keyPrefix + address,
    filters,
    collection,
    patientId: patientOfRead(path, filters),
    owners: ownersInPath(path),
    merges: collection !== undefined && !noMerge && isFirstPage(filters),
    noMerge,
    fits: options.fits,
    marksRemoved: options.marksRemoved ?? false,
    isPart: options.isPart ?? Boolean(filters.search),
    isMixed: options.confidential === 'marked',
    rowNames: namesOfRows(collection, rules.collectionOf(path), lastWord),
    rules,
  };
}

const LOCAL_NAMES = /(?:local_|TEMP-)[\w-]+/g;

/** The names in it that this device has given to records made here. */
function ownNamesIn(path: string, query: Query | undefined): string[] {
  const texts = [path, ...Object.values(query ?? {}).filter(value => typeof value === 'string')];
  const names = texts.join(' ').match(LOCAL_NAMES) ?? [];
  return names.filter(name => isLocalId(name) || isTemporaryId(name));
}

interface Known {
  path: string;
  query: Query | undefined;
  unknown: string[];
}

/**
 * The same path and query by the names that the server knows, and the records that it cannot know yet. Most have none, and
 * wait for nothing.
 */
export function withKnownNames(path: string, query: Query | undefined): Known | Promise<Known> {
  const names = ownNamesIn(path, query);
  return names.length === 0 ? { path, query, unknown: [] } : named(path, query, names);
}

async function named(path: string, query: Query | undefined, names: readonly string[]): Promise<Known> {
  const ids = new Map<string, string>();
  for (const name of names) {
    const serverId = await getServerIdForLocalId(name);
    if (serverId) ids.set(name, serverId);
  }
  const known = Object.entries(query ?? {}).map(([name, value]) => [name, ids.get(value) ?? value]);
  return {
    path: withServerIds(path, ids),
    query: query && Object.fromEntries(known),
    unknown: names.filter(name => !ids.has(name)),
  };
}
