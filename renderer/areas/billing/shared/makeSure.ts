import { askPerson, type Question } from '#ui/dialogs/usePrompt';

/** Asks before something is saved, where there is a question; who goes back finds the form as they left it. */
export async function makeSure(question: Question | undefined): Promise<void> {
  if (question && !(await askPerson(question))) throw new Error('Nothing was saved.');
}
