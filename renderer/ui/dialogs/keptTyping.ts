import { createContext, useCallback, useContext, useEffect, useRef, useState } from 'react';
import { keptItem } from '#core/cache/keptItem';
import { listen } from '#core/events/windowEvents';
import { byServers } from '#core/http/serverTime';
import { asNumber, idOf, isRecord } from '#core/kit/answers';
import { localMoment, momentText } from '#core/kit/dates';
import { withoutSecrets } from '#core/offline/secretFields';
import { getCurrentUser } from '#core/session/sessionStore';
import { Toast } from '../feedback/Toast';
import { sameValue } from './meanwhileRules';
import { countUnsaved } from './unsaved';

/** Longer than this nobody goes on with it, and the patient is no longer as it says. */
const KEPT_MS = 86_400_000;

interface Kept {
  at: number;
  typed: object;
  /** What is missing in it, in a sentence. */
  without?: string;
}

/** Around what a confidential clinic writes: whoever uses this computer could read what is kept of it. */
export const LeavesNothing = createContext(false);

const PLACES = 'velto_typed_';

/** One place for all that a person types: the device remembers its key for ever. */
const placeOf = (userId: string) =>
  keptItem<Record<string, Kept>>(`${PLACES}${userId}`, stored => {
    const entries = Object.entries(isRecord(stored) ? stored : {});
    const isFresh = (kept: unknown): kept is Kept =>
      isRecord(kept) && isRecord(kept.typed) && Date.now() - (asNumber(kept.at) ?? 0) < KEPT_MS;
    return Object.fromEntries(entries.filter((entry): entry is [string, Kept] => isFresh(entry[1])));
  });

/** What is too old to go on with leaves the device: its author may never sign in here again. */
function forgetOld(): void {
  for (const key of Object.keys(localStorage).filter(each => each.startsWith(PLACES))) {
    const place = placeOf(key.slice(PLACES.length));
    const fresh = place.read();
    if (Object.keys(fresh).length > 0) place.write(fresh);
    else place.remove();
  }
}
for (const end of ['velto:session-expired', 'velto:logout'] as const) listen(end, forgetOld);

const here = () => placeOf(idOf(getCurrentUser()));

const keepIn = (place: ReturnType<typeof here>, name: string, typed: object, without?: string): void =>
  void place.write({ ...place.read(), [name]: { at: Date.now(), typed: withoutSecrets(typed), without } });

function drop(place: ReturnType<typeof here>, name: string): void {
  const { [name]: found, ...others } = place.read();
  if (found) place.write(others);
}

/** What people turned away from unfinished, and find again where they left it: by name, the way to keep it. */
const leftTyped = new Map<string, () => void>();
listen('velto:session-expired', () => {
  for (const keep of leftTyped.values()) keep();
});
listen('velto:logout', () => leftTyped.clear());

/** The places on this page whose texts would be kept now. */
const keptPlaces = new Set<string>();

/** How what stands in a place is forgotten: once the session has ended, nobody can tell whose it was. */
const forgetters = new Map<string, () => void>();

/** For what was saved elsewhere than in the form itself; see `useKeptTyping`. */
export const forgetTyping = (name: string): void => (forgetters.get(name) ?? (() => drop(here(), name)))();

/** What the end of the session would do to whatever is typed on this page. */
export const fateOfTyping = (): 'kept' | 'lost' | undefined =>
  countUnsaved() > keptPlaces.size ? 'lost' : keptPlaces.size > 0 ? 'kept' : undefined;

/** What this person was typing there when their session ended. For the first state of a form. */
export const keptTyping = <Typed extends object>(name: string): Partial<Typed> | undefined =>
  here().read()[name]?.typed;

export interface BegunForm<Typed> {
  place: string;
  /** When the session ended, in words. */
  endedAt: string;
  typed: Typed;
}

/** The same for all forms of one kind, whose names begin with it: whom they are about has to be asked. */
export const begunForms = <Typed extends object>(kind: string): BegunForm<Typed>[] =>
  Object.entries(here().read())
    .filter(([name]) => name.startsWith(`${kind} `))
    .map(([place, { at, typed }]) => ({
      place,
      endedAt: momentText(new Date(byServers(at))),
      typed: typed as Typed,
    }));

interface KeptTyping {
  /** It is still there for those who turn to something else, and is kept for them as well. */
  stays?: boolean;
  /** Says of what `typed` leaves out that it has to be entered again. */
  without?: string;
  /** That of a `useDraft`. Whoever has none calls the answer after saving. */
  whenSaved?: (tell: () => void) => void;
}

/**
 * Long texts outlive the end of a session: `typed` (undefined while there is nothing to lose) is kept for its author,
 * who finds it again in `keptTyping(name)`. The name says what it is for: "discharge" with the stay's identifier. The answer
 * forgets it: call it once it was saved, also where the save waits on this device, or it is offered again and sent twice.
 * Whoever uses this computer could read it: what is confidential is never given here, and stands in `LeavesNothing`.
 */
export function useKeptTyping(
  name: string,
  given: object | undefined,
  { stays = false, without, whenSaved }: KeptTyping = {},
): () => void {
  const typed = useContext(LeavesNothing) ? undefined : given;
  // Once the session has ended, nobody can tell whose it was.
  const [place] = useState(here);
  const latest = useRef(typed);
  const missing = useRef(without);
  const forget = useCallback(() => {
    latest.current = undefined;
    drop(place, name);
  }, [name, place]);
  useEffect(() => void forgetters.set(name, forget), [name, forget]);
  useEffect(() => whenSaved?.(forget));
  useEffect(() => {
    // It was saved, or taken back, after the session had ended.
    if (latest.current && !typed) forget();
    latest.current = typed;
    missing.current = without;
    if (typed) keptPlaces.add(name);
    else keptPlaces.delete(name);
  });
  useEffect(() => () => void keptPlaces.delete(name), [name]);
  useEffect(() => {
    const { [name]: found, ...others } = place.read();
    if (found) {
      place.write(others);
      const endedAt = momentText(new Date(byServers(found.at)));
      const back = `What you had written here when your session ended (${endedAt}) is back.`;
      Toast.info([back, found.without].filter(Boolean).join(' '));
    }
    return listen('velto:session-expired', () => {
      if (latest.current) keepIn(place, name, latest.current, missing.current);
    });
  }, [name, place]);
  useEffect(() => {
    if (!stays) return undefined;
    leftTyped.delete(name);
    return () => {
      const left = latest.current;
      if (left) leftTyped.set(name, () => keepIn(place, name, left));
    };
  }, [name, place, stays]);
  return forget;
}

interface KeptDraft<Form> extends Pick<KeptTyping, 'whenSaved'> {
  values: Form;
  change: (changes: Partial<Form>) => void;
}

/** Files are chosen again: the device can't keep them as text. */
const isPlain = (value: unknown): boolean =>
  typeof value !== 'object' ||
  value === null ||
  ((Array.isArray(value) || Object.getPrototypeOf(value) === Object.prototype) &&
    Object.values(value).every(isPlain));

/** A time that was still to come when the session ended, and is over by now: nobody would look at it once more. */
const isOverBy = (now: number, since: number) => (value: unknown) => {
  const at = /^\d{4}-\d\d-\d\dT\d\d:\d\d$/.test(String(value)) ? Date.parse(String(value)) : Number.NaN;
  return at > since && at <= now;
};

function asOfNow<Form extends object>({ at, typed }: Kept, doneAt?: keyof Form & string): Partial<Form> {
  const isOver = isOverBy(Date.now(), at);
  return Object.fromEntries([
    ...(doneAt ? [[doneAt, localMoment(new Date(byServers(at)))]] : []),
    ...Object.entries(typed).filter(([, value]) => !isOver(value)),
  ]);
}

/**
 * The same for what somebody changes in a `useDraft`. `fields` names what is kept where the rest may not hold any more, such
 * as a free bed; the name carries the patient, or the next one would get it. `doneAt` is the field in which nothing means "just
 * now": hours later it has to say when that was.
 */
export function useKeptDraft<Form extends object>(
  name: string,
  { values, change, whenSaved }: KeptDraft<Form>,
  fields?: readonly (keyof Form & string)[],
  doneAt?: keyof Form & string,
): () => void {
  const [{ before, first }] = useState(() => ({ before: here().read()[name], first: values }));
  const names = (fields ?? Object.keys(values)) as readonly (keyof Form & string)[];
  const changed = names.filter(field => !sameValue(values[field], first[field]) && isPlain(values[field]));
  const typed = Object.fromEntries(changed.map(field => [field, values[field]]));
  const forget = useKeptTyping(name, changed.length > 0 ? typed : undefined, { whenSaved });
  const restore = useRef(() => before && change(asOfNow<Form>(before, doneAt)));
  useEffect(() => void restore.current(), []);
  return forget;
}
