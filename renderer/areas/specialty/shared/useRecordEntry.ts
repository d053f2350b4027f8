import { useMemo, useState } from 'react';
import { settleMeanwhile } from '#ui/dialogs/meanwhile';
import type { RecordPart } from '#ui/dialogs/meanwhileRules';
import { useUnsaved } from '#ui/dialogs/unsaved';

const isSame = (one: unknown, other: unknown) =>
  JSON.stringify(one ?? null) === JSON.stringify(other ?? null) ||
  (!one && !other && one !== false && other !== false);

interface Typed<Form> {
  changes: Partial<Form>;
  /** What stood there when somebody began to change it. */
  known: Partial<Form>;
  /** The record as it was when the changes were saved: they stay in sight until the new one has come. */
  saved?: Form;
}

const NOTHING = { changes: {}, known: {} };

/**
 * The fields of a record that somebody changes while others write to it too: what is typed stays, all else follows. Keep
 * `stored` the same as long as the record is.
 */
export function useRecordEntry<Form extends object>(stored: Form, parts: readonly RecordPart<Form>[] = []) {
  const [typed, setTyped] = useState<Typed<Form>>(NOTHING);
  if (typed.saved && typed.saved !== stored) setTyped(NOTHING);
  const values = useMemo((): Form => ({ ...stored, ...typed.changes }), [stored, typed]);
  const names = Object.keys(typed.changes) as (keyof Form)[];
  const isUnsaved = !typed.saved && names.some(name => !isSame(values[name], stored[name]));
  const guard = useUnsaved(isUnsaved);
  return {
    values,
    isUnsaved,
    leave: guard.leave,
    change: (changes: Partial<Form>) =>
      setTyped(now => {
        const before = Object.keys(changes).map(name => [name, stored[name as keyof Form]]);
        return {
          changes: { ...now.changes, ...changes },
          known: { ...(Object.fromEntries(before) as Partial<Form>), ...now.known },
        };
      }),
    /** What is to be saved: where a colleague has changed the same meanwhile, the person chooses. */
    settled: async (read: () => Promise<Form>): Promise<Form> => {
      const theirs = await read();
      const { chosen } = await settleMeanwhile(
        { ...theirs, ...typed.known },
        { ...theirs, ...typed.changes },
        { read: async () => theirs, onlyClashes: true, parts },
      );
      return chosen;
    },
    saved: () => {
      guard.saved();
      setTyped(now => ({ ...now, saved: stored }));
    },
  };
}
