import { isRecord } from '#core/kit/answers';
import { serverAhead } from './serverTime';

/**
 * Writes that failed without anybody knowing whether they took effect. When people press the button again, the very
 * same request goes out under the same key, so that nothing is paid, given or registered twice.
 */

interface Attempt {
  key: string;
  savedAt: number;
  until: number;
  /** The moments at which it was saved first, and who signed for it, in the order in which they stand in the body. */
  stamps: readonly string[];
  place?: Place;
  /** It sets something, whatever was there before, and does not add to it. */
  isChange: boolean;
}

/** The record that a write changes, and where it is sent to. */
export interface Place {
  record: string;
  address: string;
}

/** Nobody pays the same twice within half an hour, but may well find the same pulse again after ten minutes. */
const SAME_PAYMENT_MS = 30 * 60_000;
const SAME_ENTRY_MS = 5 * 60_000;
/** Later a colleague may have changed it back: it has to be done again then, not only answered again. */
const SAME_CHANGE_MS = 60_000;
const JUST_NOW_MS = 60_000;
/** As `toISOString` writes them. What people type has no seconds. */
const MOMENT = /^\d{4}-\d\d-\d\dT\d\d:\d\d:(?!00\.000)\d\d\.\d{3}Z$/;

/** A token serves one write, so whoever presses again has had somebody sign anew. */
const SIGNATURE = /^(witness(Token|Id|Name)|authoriserToken|authorisedBy)$/;

const attempts = new Map<string, Attempt>();

/** The body with every moment of saving replaced, and every signature. */
function mapStamps<T>(body: T, savedAt: number, replace: (stamp: string) => string): T {
  // By this device's clock or by the servers'.
  const clocks = [savedAt, savedAt + serverAhead()];
  const isNow = (time: number) => clocks.some(clock => Math.abs(clock - time) < JUST_NOW_MS);
  const isStamp = (value: unknown): value is string =>
    typeof value === 'string' && MOMENT.test(value) && isNow(Date.parse(value));
  const isSigned = isRecord(body) && typeof body.witnessToken === 'string';
  const isSignature = (name: string, value: unknown): value is string =>
    isSigned && typeof value === 'string' && SIGNATURE.test(name);
  return JSON.parse(JSON.stringify(body ?? null), (name, value) =>
    isStamp(value) || isSignature(name, value) ? replace(value) : value,
  );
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

/** The earlier attempt at a write, if there was one lately. */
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
  if (performance.now() > earlier.until) {
    forgetAttempt(earlier.key);
    return undefined;
  }
  const stamps = [...earlier.stamps];
  const isAsItWas = place === 0 || stamps.length === 0;
  return {
    key: earlier.key,
    savedAt: earlier.savedAt,
    body: isAsItWas ? body : mapStamps(body, savedAt, stamp => stamps.shift() ?? stamp),
  };
}

function forget(isOver: (attempt: Attempt) => boolean): void {
  for (const [name, attempt] of attempts) if (isOver(attempt)) attempts.delete(name);
}

/** The server has decided, or the queue has it: the same once more is another one. */
export const forgetAttempt = (key: string): void => forget(attempt => attempt.key === key);

/**
 * A record was changed otherwise since: setting it back is no repetition, which would be answered and not done. What
 * may add up stays the same one, unless another one has certainly gone the same way.
 */
export const forgetOvertaken = (key: string, { record, address }: Place, isCertain: boolean): void =>
  forget(
    attempt =>
      attempt.key !== key &&
      attempt.place?.record === record &&
      (attempt.isChange || (isCertain && attempt.place.address === address)),
  );

interface Kind {
  /** Its author needed the server's word at once. */
  isUrgent?: boolean;
  /** It gives values that a colleague may give too. */
  isSetting: boolean;
  isChange: boolean;
  place?: Place;
}

/** Remembers that a write may have taken effect; longer where its author needed the server's word at once. */
export async function rememberAttempt(
  write: readonly unknown[],
  { key, savedAt, body }: FirstAttempt<unknown>,
  { isUrgent, isSetting, isChange, place }: Kind,
): Promise<void> {
  const stamps: string[] = [];
  mapStamps(body, savedAt, stamp => {
    stamps.push(stamp);
    return stamp;
  });
  const time = isSetting ? SAME_CHANGE_MS : isUrgent ? SAME_PAYMENT_MS : SAME_ENTRY_MS;
  const attempt = { key, savedAt, until: performance.now() + time, stamps, place, isChange };
  for (const name of await namesOf(write, body, savedAt)) attempts.set(name, attempt);
}
