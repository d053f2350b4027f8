import { useRef, useState } from 'react';
import {
  countMeasures,
  enteredMeasures,
  type MeasureField,
  type MeasureTexts,
  measureStatus,
} from '#core/clinical/measureRules';
import { serverNow } from '#core/http/serverTime';
import { apiErrorMessage } from '#core/kit/errors';
import { watchQueuedWrites } from '#core/offline/queuedWrites';
import { type ActionOptions, useAction } from '../data/useAction';
import { useUnsaved } from '../dialogs/unsaved';
import { tellUnsentAlarm } from './tellUnsentAlarm';

/** One request, and the fields that are done with it. */
export interface MeasureWrite {
  keys: readonly string[];
  send: () => Promise<unknown>;
}

/** How a save of several requests ended. */
export interface MeasureOutcome {
  sent: number;
  saved: number;
  /** What the server said to the first that failed. */
  reason: string;
  /** The same moment for all, taken when the person pressed "Save". */
  recordedAt: string;
}

interface MeasuresOptions<Person> extends Pick<ActionOptions<MeasureOutcome>, 'reload' | 'done' | 'onDone'> {
  /** The same for all, or by the person's age. */
  fields: readonly MeasureField[] | ((person: Person) => readonly MeasureField[]);
  /** Whom it is measured on, each with an `id`. */
  people: readonly Person[];
  /** The requests for what somebody entered; nothing else is in `values`. */
  writes: (person: Person, values: Record<string, number | string>, recordedAt: string) => MeasureWrite[];
  /**
   * Whose values they are, and which of them are critical: "SpO₂ 78 %". While they wait on this device, whoever measured
   * them is asked to tell the doctor.
   */
  criticalOf?: (
    person: Person,
    values: Record<string, number | string>,
  ) => { name: string; critical: string };
  /** What is wrong between fields, by their keys: `checkPressure()`. */
  check?: (texts: MeasureTexts) => Readonly<Record<string, string>>;
  /** Called whenever anything was saved, also where another part failed: load what shows it anew. */
  onSaved?: (outcome: MeasureOutcome) => void;
  /** The sentence for a save of which a part failed. */
  failed?: (outcome: MeasureOutcome) => string;
}

const NONE: MeasureTexts = {};

const failedText = ({ sent, saved, reason }: MeasureOutcome) =>
  saved === 0 ? reason : `${saved} of ${sent} saved. What failed is still open: ${reason}`;

/**
 * Measured values of one or several people: empty at first, sent once, and after a failure only what failed
 * stays and is sent again.
 */
export function useMeasures<Person extends { id: string }>(options: MeasuresOptions<Person>) {
  const {
    fields,
    people,
    writes,
    check = () => NONE,
    failed = failedText,
    onSaved,
    criticalOf,
    ...action
  } = options;
  const [typed, setTyped] = useState<Readonly<Record<string, MeasureTexts>>>({});
  // A second try is about the same measurement: it keeps the time of the first.
  const triedAt = useRef(new Map<string, string>());
  const textsOf = (id: string) => typed[id] ?? NONE;
  const fieldsOf = (person: Person) => (typeof fields === 'function' ? fields(person) : fields);
  const counts = people
    .map(person => {
      const texts = textsOf(person.id);
      const { entered, refused } = countMeasures(fieldsOf(person), texts);
      return { entered, refused: refused + Object.keys(check(texts)).length };
    })
    .reduce((a, b) => ({ entered: a.entered + b.entered, refused: a.refused + b.refused }), {
      entered: 0,
      refused: 0,
    });
  const guard = useUnsaved(counts.entered > 0);

  const clear = (id: string, keys: readonly string[]) =>
    setTyped(all => {
      const left = Object.entries(all[id] ?? NONE).filter(([key]) => !keys.includes(key));
      return { ...all, [id]: Object.fromEntries(left) };
    });

  const saving = useAction(
    async (): Promise<MeasureOutcome> => {
      const now = serverNow().toISOString();
      const wanted = people.flatMap(person => {
        const values = enteredMeasures(fieldsOf(person), textsOf(person.id));
        if (Object.keys(values).length === 0) return [];
        const at = triedAt.current.get(person.id) ?? now;
        triedAt.current.set(person.id, at);
        return writes(person, values, at).map(write => ({ ...write, person, values }));
      });
      const { value: results, waits } = await watchQueuedWrites(() =>
        Promise.allSettled(wanted.map(write => write.send())),
      );
      const saved = wanted.filter((_, at) => results[at]!.status === 'fulfilled');
      for (const { person, values, keys } of saved) {
        clear(person.id, keys);
        if (!waits || !criticalOf) continue;
        // Also where another part failed: the next try knows nothing of these any more.
        const { name, critical } = criticalOf(
          person,
          Object.fromEntries(keys.map(key => [key, values[key]!])),
        );
        tellUnsentAlarm(name, critical);
      }
      const failure = results.find(result => result.status === 'rejected');
      const reason = failure ? apiErrorMessage(failure.reason) : '';
      const outcome = { sent: wanted.length, saved: saved.length, reason, recordedAt: now };
      if (saved.length > 0) onSaved?.(outcome);
      if (failure) throw new Error(failed(outcome));
      return outcome;
    },
    {
      ...action,
      onDone: (outcome, waits) => {
        triedAt.current.clear();
        guard.saved();
        action.onDone?.(outcome, waits);
      },
    },
  );

  return {
    /** One person's fields: `<MeasureFields {...measures.of(patient)} />` */
    of: (person: Person) => {
      const { id } = person;
      const texts = textsOf(id);
      return {
        fields: fieldsOf(person),
        texts,
        problems: check(texts),
        disabled: saving.busy,
        onChange: (key: string, text: string) => {
          triedAt.current.delete(id);
          setTyped(all => ({ ...all, [id]: { ...all[id], [key]: text } }));
        },
      };
    },
    ...counts,
    /** "5 values ready to save" */
    status: measureStatus(counts),
    canSave: counts.entered > 0 && counts.refused === 0,
    /** Sends what was entered; does nothing while a value is refused. */
    submit: () => {
      if (counts.entered > 0 && counts.refused === 0) void saving.run();
    },
    unsaved: counts.entered > 0,
    leave: guard.leave,
    busy: saving.busy,
    error: saving.error,
    clearError: saving.clearError,
  };
}
