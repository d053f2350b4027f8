import { serverAhead } from './serverTime';

/**
 * Writes that failed without anybody knowing whether they took effect. When people press the button again, the very
 * same request goes out under the same key, so that nothing is paid, given or registered twice.
 */

interface Attempt {
  key: string;
  savedAt: number;
  until: number;
  /** The moments at which it was saved first, in the order in which they stand in the body. */
  stamps: readonly string[];
}

/** Nobody pays the same twice within half an hour, but may well find the same pulse again after ten minutes. */
const SAME_PAYMENT_MS = 30 * 60_000;
const SAME_ENTRY_MS = 5 * 60_000;
const JUST_NOW_MS = 60_000;
/** As `toISOString` writes them. What people type has no seconds. */
const MOMENT = /^\d{4}-\d\d-\d\dT\d\d:\d\d:(?!00\.000)\d\d\.\d{3}Z$/;

const attempts = new Map<string, Attempt>();

/** The body with every moment of saving replaced. */
function mapStamps<T>(body: T, savedAt: number, replace: (stamp: string) => string): T {
  // By this device's clock or by the servers'.
  const clocks = [savedAt, savedAt + serverAhead()];
  const isNow = (time: number) => clocks.some(clock => Math.abs(clock - time) < JUST_NOW_MS);
  const isStamp = (value: unknown): value is string =>
    typeof value === 'string' && MOMENT.test(value) && isNow(Date.parse(value));
  return JSON.parse(JSON.stringify(body ?? null), (_, value) => (isStamp(value) ? replace(value) : value));
}

/** The same for the same write; nothing of it can be read from the result. */
async function nameOf(write: readonly unknown[], body: unknown): Promise<string> {
  const text = new TextEncoder().encode(JSON.stringify([...write, body]));
  return String.fromCharCode(...new Uint8Array(await crypto.subtle.digest('SHA-256', text)));
}

/** A body is known as it stands, and by what it is apart from the moment of pressing the button. */
const namesOf = (write: readonly unknown[], body: unknown, savedAt: number) =>
  Promise.all([
    nameOf(write, body),
    nameOf(
      [...write, 'any time'],
      mapStamps(body, savedAt, () => ''),
    ),
  ]);

export interface FirstAttempt<T> {
  key: string;
  /** When it was saved first, and the body with the moments that it had then. */
  savedAt: number;
  body: T;
}

/** The earlier attempt at a write, if there was one lately; it is then forgotten. */
export async function earlierAttempt<T>(
  write: readonly unknown[],
  body: T,
  savedAt: number,
): Promise<FirstAttempt<T> | undefined> {
  if (attempts.size === 0) return undefined;
  const names = await namesOf(write, body, savedAt);
  const place = names.findIndex(name => attempts.has(name));
  const earlier = attempts.get(names[place] ?? '');
  if (!earlier) return undefined;
  for (const [name, attempt] of attempts) if (attempt === earlier) attempts.delete(name);
  if (performance.now() > earlier.until) return undefined;
  const stamps = [...earlier.stamps];
  const isAsItWas = place === 0 || stamps.length === 0;
  return {
    key: earlier.key,
    savedAt: earlier.savedAt,
    body: isAsItWas ? body : mapStamps(body, savedAt, stamp => stamps.shift() ?? stamp),
  };
}

/** Remembers that a write may have taken effect; longer where its author needed the server's word at once. */
export async function rememberAttempt(
  write: readonly unknown[],
  { key, savedAt, body }: FirstAttempt<unknown>,
  isUrgent = false,
): Promise<void> {
  const stamps: string[] = [];
  mapStamps(body, savedAt, stamp => {
    stamps.push(stamp);
    return stamp;
  });
  const until = performance.now() + (isUrgent ? SAME_PAYMENT_MS : SAME_ENTRY_MS);
  const attempt = { key, savedAt, until, stamps };
  for (const name of await namesOf(write, body, savedAt)) attempts.set(name, attempt);
}
