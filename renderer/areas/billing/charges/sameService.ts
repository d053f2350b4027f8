import { isSameText } from '#core/kit/words';
import type { ChargeItem } from '../services/chargesService';

const beginsWith = (text: string, start: string): boolean =>
  isSameText(text.slice(0, start.length), start) && !/^[\p{L}\p{N}]/u.test(text.slice(start.length));

/** The newest charge for what somebody is about to post: "Hernia repair" may stand there as "Hernia repair, left". */
export function sameService(charges: readonly ChargeItem[], description: string): ChargeItem | undefined {
  const typed = description.trim();
  if (!typed) return undefined;
  return charges.findLast(
    each => each.description && (beginsWith(each.description, typed) || beginsWith(typed, each.description)),
  );
}
