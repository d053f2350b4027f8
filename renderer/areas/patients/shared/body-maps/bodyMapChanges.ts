/*
 * Tells how two body maps differ, which earlier map one is to be compared with, and what a failed
 * request said. compareBodyMaps pairs the items of both maps through `match`, burns by region and
 * marks by identifier, and then keeps only those pairs in which something differs. previousBodyMap
 * finds the older map for such a comparison. Nothing here changes the maps or lists it is given.
 */
import { asText, isRecord } from '#core/kit/answers';
import type { BodyMap, BodyMark, BurnRegion } from '../../services/bodyMap';

export interface MarkChange {
  mark: BodyMark;
  before: BodyMark;
  /** The names of what differs: "type", "site", "length" … */
  fields: string[];
}

export interface BodyMapChanges {
  /**
   * Newer less older, to one decimal: from 12.5 to 15.3 gives 2.8, and less burned gives a
   * negative number. Null when either map has no percentage, which is not the same as no change.
   */
  tbsaChange: number | null;
  burn: {
    added: BurnRegion[];
    removed: BurnRegion[];
    changed: { regionId: string; from: BurnRegion; to: BurnRegion }[];
  };
  marks: { added: BodyMark[]; removed: BodyMark[]; changed: MarkChange[] };
}

const FIELDS: [field: keyof BodyMark, name: string][] = [
  ['type', 'type'],
  ['regionId', 'site'],
  ['lengthCm', 'length'],
  ['widthCm', 'width'],
  ['notes', 'notes'],
];

/**
 * Number('') is 0, so without the first test an empty length would equal a recorded 0.
 */
const isNumber = (value: unknown) => value !== '' && !Number.isNaN(Number(value));

/** Empty and missing are the same, and so are 5 and "5". */
function isSame(one: unknown, other: unknown): boolean {
  const [a, b] = [one ?? '', other ?? ''];
  return a === b || (isNumber(a) && isNumber(b) && Number(a) === Number(b));
}

function changedFields(before: BodyMark, after: BodyMark): string[] {
  const names = FIELDS.filter(([field]) => !isSame(before[field], after[field])).map(([, name]) => name);
  // Photos are compared by their count alone.
  if ((before.photoIds?.length ?? 0) !== (after.photoIds?.length ?? 0)) names.push('photos');
  if (before.x !== after.x || before.y !== after.y) names.push('position');
  return names;
}

/** What is only here, only there, and in both. */
function match<T>(before: readonly T[], after: readonly T[], keyOf: (item: T) => string) {
  // `added` and `kept` follow the order of the newer list, `removed` that of the older.
  const old = new Map(before.map(item => [keyOf(item), item]));
  const keys = new Set(after.map(keyOf));
  return {
    added: after.filter(item => !old.has(keyOf(item))),
    removed: before.filter(item => !keys.has(keyOf(item))),
    kept: after.flatMap(item => {
      const former = old.get(keyOf(item));
      return former ? [[former, item] as const] : [];
    }),
  };
}

/** What changed from an older map to a newer one. */
export function compareBodyMaps(before: BodyMap, after: BodyMap): BodyMapChanges {
  // A mark that was moved keeps its id and is reported as changed, with "position"; the same spot
  // under a new id counts as one removed and one added.
  const burn = match(before.burnRegions ?? [], after.burnRegions ?? [], each => each.regionId);
  const marks = match(before.marks ?? [], after.marks ?? [], each => each.id);
  const [from, to] = [before.tbsaPercent ?? null, after.tbsaPercent ?? null];
  return {
    tbsaChange: from === null || to === null ? null : Math.round((to - from) * 10) / 10,
    burn: {
      added: burn.added,
      removed: burn.removed,
      changed: burn.kept
        .filter(([old, now]) => old.depth !== now.depth || old.fraction !== now.fraction)
        .map(([old, now]) => ({ regionId: now.regionId, from: old, to: now })),
    },
    marks: {
      added: marks.added,
      removed: marks.removed,
      changed: marks.kept
        .map(([old, mark]) => ({ mark, before: old, fields: changedFields(old, mark) }))
        .filter(each => each.fields.length > 0),
    },
  };
}

/**
 * An unreadable time gives NaN, which would upset the sorting; as 0 it counts as 1970.
 */
const timeOf = (map: BodyMap) => Date.parse(map.recordedAt) || 0;

export const newestFirst = (maps: readonly BodyMap[]): BodyMap[] =>
  maps.toSorted((a, b) => timeOf(b) - timeOf(a));

/** The version that a map replaced, else the last map of its kind before it. */
export function previousBodyMap(map: BodyMap | null | undefined, maps: readonly BodyMap[]): BodyMap | null {
  if (!map) return null;
  const replaced = maps.find(each => each.id === map.supersedesId);
  if (replaced) return replaced;
  // Only strictly earlier maps count, so one recorded at the same moment is no predecessor.
  const earlier = maps.filter(
    each => each.kind === map.kind && each.id !== map.id && timeOf(each) < timeOf(map),
  );
  return newestFirst(earlier)[0] ?? null;
}

const worded = (item: unknown) => (typeof item === 'string' ? item : JSON.stringify(item));

/** What the server said was wrong; empty when it said nothing. */
export function bodyMapErrorMessage(error: unknown): string {
  const body = isRecord(error) ? error : {};
  const answered = isRecord(body.response) ? body.response.data : undefined;
  // The answer's own words come before the message of the error itself, which serves only when
  // neither of the first two places has one.
  const places = [body.data, answered, error];
  const message = places.map(place => (isRecord(place) ? place.message : undefined)).find(Boolean);
  // Several messages become one text: ["Too long", "No type"] reads "Too long No type".
  if (Array.isArray(message)) return message.map(worded).join(' ');
  return isRecord(message) ? JSON.stringify(message) : asText(message).trim();
}
