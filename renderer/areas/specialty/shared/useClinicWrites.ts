import { useRef, useState } from 'react';
import type { Fields } from '#core/kit/answers';
import { type ActionOptions, useAction } from '#ui/data/useAction';
import { saying, warningsOf } from '../services/clinicAnswers';

type Answer = Partial<Fields>;
type Write = () => Promise<Answer>;

interface ClinicWritesOptions extends Pick<ActionOptions<Answer>, 'reload'> {
  /** Told after every write that was done. */
  onChanged: () => void;
}

/**
 * The writes of a clinic's panel: one at a time, what stands around is loaded anew, and what the server has to say of
 * them is kept in sight as `notice`. Forms that send by themselves take `after`.
 */
export function useClinicWrites({ reload, onChanged }: ClinicWritesOptions) {
  const [notice, setNotice] = useState('');
  const answer = useRef<Answer>(undefined);
  const after = <Result = unknown>(onDone?: (result: Result) => void) => ({
    reload,
    // A server that has something to say is read, not "Saved".
    done: (result: Result) => (warningsOf(result).length > 0 ? '' : 'Saved'),
    onDone: (result: Result) => {
      setNotice(warningsOf(result).join(' · '));
      onChanged();
      onDone?.(result);
    },
  });
  const action = useAction(async (write: Write) => {
    answer.current = undefined;
    answer.current = await saying(write());
    return answer.current;
  }, after<Answer>());
  return {
    after,
    notice,
    setNotice,
    busy: action.busy,
    error: action.error,
    clearError: action.clearError,
    /** What stands around is loaded anew: somebody else has written to it. */
    reload: () => Promise.all([reload ?? []].flat().map(each => each.reload())),
    /** Answers what the server said, or nothing where it failed: then what is typed stays. */
    run: async (write: Write): Promise<Answer | undefined> => {
      setNotice('');
      return (await action.run(write)) ? (answer.current ?? {}) : undefined;
    },
  };
}

export type ClinicWrites = ReturnType<typeof useClinicWrites>;
