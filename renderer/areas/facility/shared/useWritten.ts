import { useAnswered } from '#ui/data/useAnswered';
import type { LoadedState } from '#ui/data/useLoaded';

/**
 * What was loaded, until a write answers with the state of now. An answer that tells nothing of it is no failure of the
 * write: the state is loaded anew then.
 */
export function useWritten<T>(
  loaded: LoadedState<T>,
  read: (answer: unknown) => T,
): [T | undefined, (answer: unknown) => Promise<void>] {
  const [now, answered] = useAnswered(loaded);
  const take = async (answer: unknown) => {
    try {
      answered(read(answer));
    } catch {
      await loaded.reload();
    }
  };
  return [now, take];
}
