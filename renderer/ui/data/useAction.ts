import { useCallback, useEffect, useRef, useState } from 'react';
import { apiErrorMessage } from '#core/kit/errors';

export interface ActionOptions<Result> {
  /** What shows the changed data: loaded anew after success. */
  reload?: Reloadable | readonly Reloadable[];
  /** Called after success, with what the action answered: close the dialog, raise the toast. */
  onDone?: (result: Result) => void;
  /** The sentence shown when the server gives none. */
  failed?: string;
}

interface Reloadable {
  reload: () => Promise<void>;
}

export interface Action<Args extends readonly unknown[]> {
  /** Starts the action, unless it runs already. True when it succeeded; never throws. */
  run: (...args: Args) => Promise<boolean>;
  /** From the start until the reloaded data has come. */
  busy: boolean;
  /** What the running call was given, to mark its row. */
  running: Args | undefined;
  /** One sentence for the place where the person acted, or an empty text. */
  error: string;
  clearError: () => void;
}

/** Runs a write: once at a time, its error in place, then a reload. */
export function useAction<Args extends readonly unknown[], Result>(
  act: (...args: Args) => Promise<Result>,
  options: ActionOptions<Result> = {},
): Action<Args> {
  const [running, setRunning] = useState<Args>();
  const [error, setError] = useState('');
  // State arrives with the next paint: a double click is faster.
  const underWay = useRef(false);
  const latest = useRef({ act, options });
  useEffect(() => {
    latest.current = { act, options };
  });

  const run = useCallback(async (...args: Args) => {
    if (underWay.current) return false;
    underWay.current = true;
    setRunning(args);
    setError('');
    const finish = () => {
      underWay.current = false;
      setRunning(undefined);
    };
    let result: Result;
    try {
      result = await latest.current.act(...args);
    } catch (failure) {
      setError(apiErrorMessage(failure, latest.current.options.failed));
      finish();
      return false;
    }
    const { reload = [], onDone } = latest.current.options;
    const shown = 'reload' in reload ? [reload] : reload;
    Promise.allSettled(shown.map(state => state.reload())).then(finish);
    onDone?.(result);
    return true;
  }, []);

  const clearError = useCallback(() => setError(''), []);
  return { run, busy: running !== undefined, running, error, clearError };
}
