import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import { momentThere } from '../kit/wallClock';

/** When somebody did it: what waited for a connection tells, and nobody acts in the future. */
export function doneAt(told: unknown): string {
  const present = new Date().toISOString();
  return typeof told === 'string' && told < present ? told : present;
}

const changes = (call: Call) => call.table<Row>('ehr:clinical-form-changes');
const DAY = 86_400_000;

/** Keeps which answers somebody has just changed, by the questions' codes. */
export function noteChanges(call: Call, [before = {}, after = {}]: readonly Fields[], entryId: string): void {
  for (const code of Object.keys(after)) {
    if (JSON.stringify(before[code]) === JSON.stringify(after[code])) continue;
    const _id = `${entryId} ${code}`;
    if (changes(call).get(_id)) changes(call).update(_id, {});
    else changes(call).add({ _id });
  }
}

/**
 * When an entry of a form was true, in milliseconds: the time that somebody typed, by the hospital's clock. Nobody has observed
 * anything after it was written down. Whoever asks again days later corrects the same form, where it has no time of its own.
 */
export function observedIn(call: Call, entry: Row, questions: readonly string[] = []): number {
  const { _id, observedAt, entryDate, createdAt } = entry;
  const told = momentThere(call, observedAt ?? entryDate ?? createdAt);
  const written = Date.parse(String(createdAt));
  const at = told > written ? written : told;
  const askedAgain = (observedAt ? [] : questions)
    .map(code => Date.parse(String(changes(call).get(`${_id} ${code}`)?.updatedAt)))
    .filter(changed => changed > at + DAY);
  return Math.max(at, ...askedAgain);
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
