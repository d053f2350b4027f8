import { useState } from 'react';
import { isRecord } from '#core/kit/answers';

const textOf = (value: unknown) =>
  JSON.stringify(isRecord(value) ? Object.entries(value).sort() : (value ?? ''));
const sameValue = (one: unknown, other: unknown) => textOf(one) === textOf(other);

/** What differs of a form from its saved state; a missing value is an empty one. */
export const changedFields = <Form extends object>(saved: Form, edited: Partial<Form>): (keyof Form)[] =>
  (Object.keys(edited) as (keyof Form)[]).filter(name => !sameValue(saved[name], edited[name]));

/** A form over what the server holds: only what somebody changed lies above it, so a fresh answer shows through. */
export function useEdits<Form extends object>(loaded: Form | undefined) {
  const [stored, setStored] = useState<{ form: Form; over: Form | undefined }>();
  const [changes, setChanges] = useState<Partial<Form>>({});
  // It stands in for the next answer alone: later ones know what others have changed.
  const isAnswered = stored !== undefined && loaded !== undefined && !sameValue(stored.over, loaded);
  if (isAnswered) setStored(undefined);
  const saved = isAnswered ? loaded : (stored?.form ?? loaded);
  return {
    saved,
    edited: saved && { ...saved, ...changes },
    dirty: saved ? changedFields(saved, changes).length : 0,
    change: (fields: Partial<Form>) => setChanges(now => ({ ...now, ...fields })),
    discard: () => setChanges({}),
    /** The server has this now, which may read otherwise than what was sent ("7,5"); what was typed since stays a change. */
    keep: (held: Form, sent = held) => {
      setStored({ form: held, over: loaded });
      setChanges(
        now => Object.fromEntries(changedFields(sent, now).map(name => [name, now[name]])) as Partial<Form>,
      );
    },
  };
}
