import { asText, type Fields, isRecord } from '#core/kit/answers';

/** What says how something was entered, where, or under which name, and nothing about the person. */
const ABOUT_THE_ENTRY = /^_|ids?$|key$|^(force|confirm|bornInFacility|createdAt|updatedAt)/i;
/** Numbers on somebody's cards: nothing tells two people apart as well. */
const ON_A_CARD = /^(nhid|nationalId|voterId)$/;

const isNothing = (value: unknown) =>
  value === undefined ||
  value === null ||
  value === false ||
  (typeof value === 'string' && ['', 'unknown'].includes(value.trim().toLowerCase())) ||
  (Array.isArray(value) && value.length === 0);

/** Days are sent with a time or without one, numbers as text or as numbers. */
const plain = (value: unknown) =>
  (isRecord(value) ? JSON.stringify(value) : asText(value).trim().toLowerCase()).replace(
    /^(\d{4}-\d\d-\d\d)t.*$/,
    '$1',
  );

export interface Joined {
  /** What the stored record lacks; lists are whole, with what was added. */
  added: Fields;
  /** The lists among them as they were. */
  lists: Record<string, unknown[]>;
  /** Names of fields that say something else there. */
  differing: string[];
}

/** Two entries are one record: what the second one knows and the first one lacks. */
export function joinRecords(entered: unknown, stored: Fields): Joined {
  const joined: Joined = { added: {}, lists: {}, differing: [] };
  for (const [name, value] of Object.entries(isRecord(entered) ? entered : {})) {
    if ((ABOUT_THE_ENTRY.test(name) && !ON_A_CARD.test(name)) || isNothing(value)) continue;
    const there = stored[name];
    if (Array.isArray(value)) {
      const known = Array.isArray(there) ? there : isNothing(there) ? [] : [there];
      const further = value.filter(each => !known.some(other => plain(other) === plain(each)));
      if (further.length === 0) continue;
      joined.added[name] = [...known, ...further];
      joined.lists[name] = known;
    } else if (isNothing(there)) joined.added[name] = value;
    else if (plain(there) !== plain(value)) joined.differing.push(name);
  }
  return joined;
}
