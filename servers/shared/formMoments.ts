import type { Call } from '../kit/routes';
import type { Row } from '../kit/table';
import { momentThere } from '../kit/wallClock';

/**
 * When an entry of a form was true, in milliseconds: the time that somebody typed, by the hospital's clock. Nobody has observed
 * anything after it was written down.
 */
export function observedIn(call: Call, { observedAt, entryDate, createdAt }: Row): number {
  const at = momentThere(call, observedAt ?? entryDate ?? createdAt);
  const written = Date.parse(String(createdAt));
  return at > written ? written : at;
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
