import type { Draft } from '#ui/dialogs/useDraft';

/** What the server would not have begins with a word that tells it from what is wrong with a field. */
export const submissionError = <Own extends Draft>(draft: Own, word = 'Submission Error:'): Own =>
  draft.error && !draft.atField ? { ...draft, error: `${word} ${draft.error}` } : draft;
