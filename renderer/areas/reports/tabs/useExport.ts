import { useAction } from '#ui/data/useAction';
import { Toast } from '#ui/feedback/Toast';

/** Saves a file from a card's button: whether it was saved is said, and so is why it was not. */
export function useExport() {
  return useAction(
    async (save: () => Promise<boolean>) => {
      try {
        return await save();
      } catch (error) {
        Toast.error(error instanceof Error ? error.message : 'The file could not be saved.');
        return false;
      }
    },
    { done: isSaved => (isSaved ? 'File saved' : '') },
  );
}
