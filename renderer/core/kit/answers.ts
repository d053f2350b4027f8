/** A record of unknown fields, as servers send them. */
export type Fields = Record<string, unknown>;

const LIST_KEYS = ['items', 'results', 'rows', 'records', 'list', 'entries'];
const TOTAL_KEYS = ['total', 'totalCount', 'totalItems', 'totalRecords'];

export function isRecord(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** The answer without its wrapper: what stands in `data`, or the answer itself when it has none. */
function unwrap(answer: unknown): unknown {
  return isRecord(answer) && answer.data !== undefined && answer.data !== null ? answer.data : answer;
}

/** The one record of an answer: `data`, its field under one of the keys, or the answer itself. */
export function recordOf<T = Fields>(answer: unknown, ...keys: string[]): T | undefined {
  const inner = unwrap(answer);
  for (const holder of [inner, answer]) {
    if (!isRecord(holder)) continue;
    for (const key of keys) if (isRecord(holder[key])) return holder[key] as T;
  }
  return isRecord(inner) ? (inner as T) : undefined;
}

function findList(answer: unknown, keys: string[]): unknown[] | undefined {
  const inner = unwrap(answer);
  for (const holder of [inner, unwrap(inner), answer]) {
    if (Array.isArray(holder)) return holder;
    if (!isRecord(holder)) continue;
    for (const key of [...keys, ...LIST_KEYS]) if (Array.isArray(holder[key])) return holder[key];
  }
  return undefined;
}

/**
 * The list of an answer: itself, its `data`, or what stands there under one of the keys or a usual name.
 * Without any list it is empty; where that must not pass for "there is none", use `expectList`.
 */
export function listOf<T = Fields>(answer: unknown, ...keys: string[]): T[] {
  return (findList(answer, keys) ?? []) as T[];
}

/** Like `listOf`, but an answer that holds no list fails instead of looking like an empty one. */
export function expectList<T = Fields>(answer: unknown, ...keys: string[]): T[] {
  const list = findList(answer, keys);
  if (!list) throw new Error('The server sent an answer that could not be read. Please try again.');
  return list as T[];
}

/** How many there are in all, where the answer says so; `undefined` is not zero. */
export function totalOf(answer: unknown): number | undefined {
  const inner = unwrap(answer);
  for (const holder of [answer, inner]) {
    if (!isRecord(holder)) continue;
    for (const place of [holder, holder.meta, holder.pagination]) {
      if (!isRecord(place)) continue;
      for (const key of TOTAL_KEYS) {
        const total = asNumber(place[key]);
        if (total !== undefined) return total;
      }
    }
  }
  return undefined;
}

/** The first value that is given: neither missing nor an empty text. Zero and false count as given. */
export function firstOf<T extends unknown[]>(...values: T): NonNullable<T[number]> | undefined {
  return values.find(value => value !== undefined && value !== null && value !== '') ?? undefined;
}

/** A value as text that can be shown: texts, numbers and booleans; anything else is empty. */
export function asText(value: unknown): string {
  if (typeof value === 'string') return value;
  return typeof value === 'number' || typeof value === 'boolean' ? String(value) : '';
}

/** A finite number, also when it came as text; `undefined` for anything else, never zero. */
export function asNumber(value: unknown): number | undefined {
  if (typeof value === 'number') return Number.isFinite(value) ? value : undefined;
  if (typeof value !== 'string' || value.trim() === '') return undefined;
  const number = Number(value);
  return Number.isFinite(number) ? number : undefined;
}

/** The identifier of a record (`_id`, else `id`), or of a field that holds either a record or an identifier. */
export function idOf(value: unknown): string {
  if (isRecord(value)) return asText(firstOf(value._id, value.id));
  return typeof value === 'boolean' ? '' : asText(value);
}
