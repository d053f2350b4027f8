import type { FormField } from '#areas/forms/services/formDefinition';
import { asText } from '#core/kit/answers';
import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import { dayThere, momentThere } from '../kit/wallClock';
import { hospitalClock } from './roster/hospitalClock';

/** When somebody did it: what waited for a connection tells, and nobody acts in the future. */
export function doneAt(told: unknown): string {
  const present = new Date().toISOString();
  return typeof told === 'string' && told < present ? told : present;
}

const changes = (call: Call) => call.table<Row & { changedAt?: string }>('ehr:clinical-form-changes');
const DAY = 86_400_000;

/** Keeps which answers somebody has changed, and when, by the questions' codes. */
export function noteChanges(
  call: Call,
  [before = {}, after = {}]: readonly Fields[],
  entryId: string,
  changedAt: string,
): void {
  for (const code of Object.keys(after)) {
    if (JSON.stringify(before[code]) === JSON.stringify(after[code])) continue;
    const _id = `${entryId} ${code}`;
    if (changes(call).get(_id)) changes(call).update(_id, { changedAt });
    else changes(call).add({ _id, changedAt });
  }
}

/** When the answers to these questions were last changed, in milliseconds: none for those that stand as they were first written. */
export const changesOf = (call: Call, entryId: string, questions: readonly string[]): number[] =>
  questions
    .map(code => changes(call).get(`${entryId} ${code}`))
    .map(change => Date.parse(String(change?.changedAt ?? change?.updatedAt)))
    .filter(changed => !Number.isNaN(changed));

/**
 * When an entry of a form was true, in milliseconds: the time that somebody typed, by the hospital's clock. Nobody has observed
 * anything after it was written down. Whoever asks again days later corrects the same form, where it has no time of its own.
 */
export function observedIn(call: Call, entry: Row, questions: readonly string[] = []): number {
  const { _id, observedAt, entryDate, createdAt } = entry;
  const told = momentThere(hospitalClock(call), observedAt ?? entryDate ?? createdAt);
  const written = Date.parse(String(createdAt));
  const at = told > written ? written : told;
  const askedAgain = changesOf(call, _id, observedAt ? [] : questions).filter(changed => changed > at + DAY);
  return Math.max(at, ...askedAgain);
}

const HOUR = DAY / 24;
const NAMES_TIME =
  /^\W*(?:date\W+(?:and )?)?(?:time|hour|when)(?: (?:of observation|taken|observed|measured))?\W*$|^\W*(?:observed|taken|measured)(?: at)?\W*$/i;

/**
 * Of what time a line of a hospital's own sheet is, in milliseconds: many write down in the morning what they have measured at
 * night. "23:40" that was written at 00:10 is of yesterday.
 */
export function lineTime(call: Call, columns: readonly FormField[], line: Fields, written: number): number {
  const asked = columns.find(({ type, label }) => /time$/.test(type) && NAMES_TIME.test(label));
  const told = asked && asText(line[asked.code]);
  if (!told || Number.isNaN(written)) return written;
  const isOfDay = asked.type === 'time';
  const there = hospitalClock(call);
  const at = momentThere(there, isOfDay ? `${dayThere(there, written)}T${told.slice(0, 5)}` : told);
  if (Number.isNaN(at)) return written;
  return isOfDay && at > written + HOUR ? at - DAY : Math.min(at, written);
}

interface Correctable extends Row {
  replaces?: string;
  submittedAt?: string;
  amendedAt?: string;
}

/** An entry of a hospital's own form with those that it corrects, the newest first. */
export function versionsOfEntry(call: Call, entry: Correctable): Correctable[] {
  const before = entry.replaces
    ? call.table<Correctable>('ehr:custom-form-entries').get(entry.replaces)
    : undefined;
  return [entry, ...(before ? versionsOfEntry(call, before) : [])];
}
