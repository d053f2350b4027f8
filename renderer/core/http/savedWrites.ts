import { idsOf } from '#core/cache/collections';
import { noteSaved } from '#core/cache/savedHere';
import { inFacility } from '#core/cache/scopedStorage';
import { type Fields, idOf, isRecord } from '#core/kit/answers';
import { answeredId, segmentsOf } from '#core/offline/localIds';
import { holdsConfidential } from './answerRows';
import { isWrite } from './exchange';
import type { Request } from './pipeline';
import { othersInPath } from './readPaths';
import { changedFields, type WaitingChange } from './waitingChanges';
import { noteTaken, waitingChange } from './waitingWrites';

/** The record that an answer holds, where it is the one with this identifier. */
function recordIn(answer: unknown, id: string): Fields | undefined {
  const data = isRecord(answer) ? answer.data : undefined;
  return [data, answer].filter(isRecord).find(record => idsOf(record).includes(id));
}

/** Remembers a new record, which lists that were read before cannot have. */
export const noteNew = (collection: string, record: Fields): void =>
  noteSaved({ collection, id: idOf(record), kind: 'new', fields: record });

/** Remembers a change that its server has taken at once: older copies are brought up to date with it. */
export function noteChange(
  collection: string,
  id: string,
  path: string,
  body: unknown,
  answer: unknown,
): void {
  const entered = isRecord(body) ? changedFields(path, id, body) : {};
  const fields = { ...entered, ...recordIn(answer, id) };
  const owners = othersInPath(path, id);
  noteSaved({ collection, id, kind: 'changed', fields, entered: Object.keys(entered), owners });
}

/** Remembers that a record was removed, or taken out of where its address says. */
export const noteGone = (collection: string, id: string, path: string): void =>
  noteSaved({ collection, id, kind: 'gone', owners: othersInPath(path, id) });

function noteDelivered(
  { kind, collection, facility, owners, ...change }: WaitingChange,
  path: string,
  answer: unknown,
) {
  const { _isLocal, _offlineQueued, _syncFailed, _syncError, ...sent } = change.fields;
  const isOpen = !holdsConfidential(answer);
  const entered = isOpen ? sent : {};
  const names = Object.keys(entered);
  const id = kind === 'new' ? answeredId(answer) : change.id;
  // Some servers answer a new part with the whole that it belongs to.
  if (!id || (kind === 'new' && segmentsOf(path).includes(id))) return;
  const fields = { ...entered, ...(isOpen && recordIn(answer, id)), ...(kind === 'new' && { _id: id, id }) };
  inFacility(facility, () =>
    noteSaved({
      collection,
      id,
      kind,
      fields,
      entered: names,
      owners,
      ...(kind === 'new' && { was: change.id }),
    }),
  );
}

/** A client's request as the queue uses it: what is delivered counts as saved, and no longer as waiting. */
export function delivering(request: Request): Request {
  return async (path, options = {}) => {
    const key = isWrite(options.method) ? options.headers?.['Idempotency-Key'] : undefined;
    if (!key) return request(path, options);
    const [answer, change] = await Promise.all([request(path, options), waitingChange(key)]);
    noteTaken(key);
    if (change) noteDelivered(change, path, answer);
    return answer as never;
  };
}
