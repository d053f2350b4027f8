import { getUserDisplayName } from '#core/display/names';
import { asNumber, asText, idOf, isRecord, listOf, recordOf } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { looksLikeId } from './localIds';
import { isUnique } from './recordOrder';

/**
 * One value of a record, and the names under which servers send it. "bed.number" stands in the record `bed`,
 * "lines.<id>.issued" in the entry of the list `lines` that carries this identifier, "lines.length" counts them,
 * "lines.content" is all that they say, as `listText` gives it.
 */
export type Fact = readonly [value: string | number | boolean | null | undefined, ...names: string[]];
export type Facts = Readonly<Record<string, Fact>>;

/** What somebody knew of a record as they decided on it; compared with what its server holds before the act is sent. */
export interface DecidedOn {
  /** The address of the record; of all of them where several writes are one decision. */
  read: string | readonly string[];
  /** As it stood before them, by the words that people have for it. */
  facts: Facts;
  /** What only this very act leaves there: who did it and when, or the words that they typed. */
  done?: Facts;
  /** By the words of `facts`: all that the author's own act leaves there, for the next one of the same decision. */
  own?: Readonly<Record<string, readonly Fact[]>>;
  /** Whoever sends it has looked already, at all of them at once: only what had to wait is looked at again. */
  isLookedAt?: true;
  /** The names under which the record tells who changed it last, besides the usual ones. */
  by?: readonly string[];
}

const CHANGED_BY = ['updatedByName', 'lastModifiedByName', 'modifiedByName', 'updatedBy', 'lastModifiedBy'];
const MOMENT = /^\d{4}-\d\d-\d\dT\d\d:\d\d/;

/** An entry without what servers add to it, leave out or send as nothing, its fields in one order. */
export const contentOf = (value: unknown): unknown => {
  if (Array.isArray(value)) return value.map(contentOf);
  if (!isRecord(value)) return value;
  const filled = Object.entries(value).filter(
    ([name, inner]) => name !== '_id' && inner !== undefined && inner !== null && inner !== '',
  );
  return Object.fromEntries(
    filled.sort(([one], [other]) => (one < other ? -1 : 1)).map(([name, inner]) => [name, contentOf(inner)]),
  );
};

/** A list as one value to compare; empty where there is none. */
export const listText = (list: unknown): string =>
  Array.isArray(list) && list.length > 0 ? JSON.stringify(contentOf(list)) : '';

function under(record: unknown, name: string): unknown {
  let value = record;
  for (const part of name.split('.')) {
    if (part === 'content' && (Array.isArray(value) || !value)) return listText(value);
    if (Array.isArray(value)) {
      const entries = value.filter(isRecord);
      // A branch names its parent, and a repeated order the former one.
      const own = entries.find(entry => idOf(entry) === part);
      value = part === 'length' ? value.length : (own ?? entries.find(entry => hasName(entry, part)));
    } else value = isRecord(value) ? (value[part] ?? entryOf(value, part)) : undefined;
  }
  return value;
}

/** Servers send a list by itself or in a record, under whichever name. */
const entryOf = (record: Record<string, unknown>, id: string) =>
  Object.values(record)
    .flat()
    .find(entry => isRecord(entry) && idOf(entry) === id);

const hasName = (entry: Record<string, unknown>, id: string) =>
  Object.values(entry).some(value => value === id || (isRecord(value) && idOf(value) === id));

/** What servers leave out, send as nothing or as 0 is one and the same: nothing was there. */
const textOf = (value: unknown): string => {
  const text = (isRecord(value) ? idOf(value) : asText(value)).trim();
  return asNumber(text) === 0 || text === 'false' ? '' : text;
};

const firstUnder = (record: unknown, names: readonly string[]): string =>
  names.map(name => textOf(under(record, name))).find(Boolean) ?? '';

const WORDS = /^[a-z]+([\s_-]+[a-z]+)*$/i;
/** Servers spell a code in their own ways, and screens in one: "Checked In", "checked-in" and "checkedin" are "checked_in". */
const spelt = (text: string) => (WORDS.test(text) ? text.replace(/[\s_-]+/g, '') : text).toLowerCase();

function isSame(one: string, other: string): boolean {
  if (spelt(one) === spelt(other)) return true;
  if (MOMENT.test(one) && MOMENT.test(other)) return Date.parse(one) === Date.parse(other);
  return asNumber(one) !== undefined && asNumber(one) === asNumber(other);
}

/** An identifier says nothing to people. */
const isIdentifier = (text: string) => isUnique(text) && looksLikeId(text) && !text.includes(' ');
const CODE = /^[a-z]+(_[a-z]+)+$/;
function shown(text: string): string {
  // A moment to the millisecond has the digits of an identifier.
  if (MOMENT.test(text)) return formatDateTime(text);
  if (isIdentifier(text)) return 'another one';
  return (CODE.test(text) ? text.replaceAll('_', ' ') : text) || 'none';
}

/** What the entries of a list say to people. */
const wordsOf = (value: unknown): string => {
  if (Array.isArray(value)) return value.map(wordsOf).filter(Boolean).join('; ');
  if (!isRecord(value)) return isIdentifier(asText(value)) || MOMENT.test(asText(value)) ? '' : asText(value);
  return Object.entries(value)
    .map(([name, inner]) => (name === 'id' || name === 'key' ? '' : wordsOf(inner)))
    .filter(Boolean)
    .join(', ');
};
const isList = (names: readonly string[]) => names.some(name => name.endsWith('.content'));
const listShown = (text: string) => (text ? wordsOf(JSON.parse(text)) || 'another one' : 'none');

export interface Comparison {
  /** What has changed since and who was there last, in words; empty where all is as it was. */
  changed: string;
  /** The record shows this very act. */
  isDone: boolean;
  /** The same decision on what the record holds now. */
  now: DecidedOn;
}

function nameOfChanger(record: unknown, names: readonly string[]): string {
  const people = names.map(name => under(record, name));
  const found = people.map(person => (isRecord(person) ? getUserDisplayName(person) : asText(person)));
  return found.find(name => name && !looksLikeId(name)) ?? '';
}

/**
 * What an act was decided on, as its server holds it now. Of several records each carries its identifier; one that may not
 * be read, or is gone, is left out.
 */
export async function readDecided(
  { read }: DecidedOn,
  ask: (address: string) => Promise<unknown>,
): Promise<unknown> {
  if (typeof read === 'string') return ask(read);
  const records = await Promise.all(read.map(async address => recordOf(await ask(address))));
  return records.filter(record => record !== undefined);
}

/** Compares what an act was decided on with the answer to `read`. */
export function compareDecision(decision: DecidedOn, answer: unknown): Comparison {
  const { facts, done, own = {}, by = [] } = decision;
  const record = recordOf(answer) ?? listOf(answer);
  // An answer that tells nothing of the record speaks against nothing.
  if (Object.keys(record).length === 0) return { changed: '', isDone: false, now: decision };
  const read = Object.entries(facts).map(([word, [value, ...names]]) => {
    return { word, names, before: textOf(value), now: firstUnder(record, names) };
  });
  const holds = ([value, ...names]: Fact) => isSame(textOf(value), firstUnder(record, names));
  const isOwn = (word: string) => own[word]?.every(fact => textOf(fact[0]) !== '' && holds(fact));
  const isThere = (names: readonly string[]) =>
    typeof decision.read === 'string' || names.some(name => under(record, name.split('.')[0]!) !== undefined);
  const others = read.filter(
    ({ word, names, before, now }) => !isSame(before, now) && isThere(names) && !isOwn(word),
  );
  const isDone = done !== undefined && Object.values(done).every(holds);
  const now = Object.fromEntries(
    read.map(({ word, names, now: value }) => [word, [value, ...names] as const]),
  );
  if (others.length === 0) return { changed: '', isDone, now: decision };

  const what = others.map(({ word, names, before, now: value }) => {
    const say = isList(names) ? listShown : shown;
    return `${word} ${say(value)} (before: ${say(before)})`;
  });
  // Of several records, only those that have changed tell who it was.
  const changedIds = others.flatMap(({ names }) => names.map(name => name.split('.')[0]));
  const isOfChanged = (name: string) =>
    typeof decision.read === 'string' || changedIds.includes(name.split('.')[0]);
  const who = nameOfChanger(record, [...by.filter(isOfChanged), ...CHANGED_BY]);
  const at = asText(under(record, 'updatedAt'));
  const last = who && ` Last changed by ${who}${at && `, ${formatDateTime(at)}`}.`;
  return {
    changed: `This has changed meanwhile: ${what.join(', ')}.${last}`,
    isDone,
    now: { ...decision, facts: now },
  };
}
