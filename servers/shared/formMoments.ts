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
