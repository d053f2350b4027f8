import { usePrompt } from '#ui/dialogs/usePrompt';

interface Question {
  title: string;
  confirmLabel: string;
}

/** Asks before something is ordered that is seldom meant. Whoever goes back finds the reason above the form. */
export function useDoubts() {
  const { confirm } = usePrompt();
  return async (doubts: readonly string[], question: Question): Promise<void> => {
    if (doubts.length === 0) return;
    const message = doubts.join(' ');
    if (!(await confirm({ ...question, message, cancelLabel: 'Go back' })))
      throw new Error(`Not ordered. ${message}`);
  };
}
