import { type Fields, idOf, isRecord, recordOf } from '#core/kit/answers';
import { isEntered } from './localIds';
import type { SyncQueueRow } from './store';

type Change = Pick<
  SyncQueueRow,
  'method' | 'operation' | 'data' | 'lists' | 'unchanged' | 'known' | 'mayHaveArrived' | 'isRest'
>;

/**
 * Whether the record has to be looked at before a change that waited is sent: a form would set back what others have
 * changed since, and so may what is left of a change that was saved long ago.
 */
export const isOfFormerDay = ({ operation, method, unchanged = [], isRest }: Change): boolean =>
  operation === 'update' && method !== 'POST' && (isRest === true || unchanged.length > 0);

const isSame = (one: unknown, other: unknown) =>
  JSON.stringify(one ?? null) === JSON.stringify(other ?? null) ||
  (idOf(one) !== '' && idOf(one) === idOf(other));

/**
 * Whether what later changes have left of a write was perhaps saved at once, and changed by somebody else since: to send
 * it under its new key could undo that.
 */
export function isDoubtful({ data, known = {}, isRest, mayHaveArrived }: Change, answer: unknown): boolean {
  const now = recordOf(answer) ?? {};
  return (
    isRest === true &&
    mayHaveArrived === true &&
    Object.entries(isRecord(data) ? data : {}).some(
      ([name, entered]) =>
        name in known && name in now && !isSame(now[name], known[name]) && !isSame(now[name], entered),
    )
  );
}

/** The body without what is not its author's word; nothing where it can go as it stands. */
export function presentFields(change: Change, answer: unknown): Fields | undefined {
  const { data, lists = {}, unchanged = [], method } = change;
  const now = recordOf(answer) ?? {};
  const body = isRecord(data) ? data : {};
  const left: Fields = {};
  for (const [name, entered] of Object.entries(body)) {
    const value = isRecord(now[name]) && !isRecord(entered) ? idOf(now[name]) : now[name];
    const isOwnWord = !unchanged.includes(name);
    const isContent = isEntered(name) && !(name in lists) && name in now;
    if (isOwnWord || !isContent || isSame(value, entered)) left[name] = entered;
    // A PUT may have to be complete.
    else if (method === 'PUT') left[name] = value;
  }
  const isAsItWas = Object.entries(body).every(([name, entered]) => left[name] === entered);
  return isAsItWas ? undefined : left;
}

export const hasContent = (body: Fields): boolean => Object.keys(body).some(isEntered);
