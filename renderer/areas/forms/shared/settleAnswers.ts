import type { Fields } from '#core/kit/answers';
import { settleMeanwhile } from '#ui/dialogs/meanwhile';
import { answerText } from '../services/answerText';
import type { ClinicalFormDefinition } from '../services/formDefinition';
import { answerOf, takesAnswer } from '../services/formRules';

interface Answered {
  /** What the form began with, and what it holds now. */
  before: Fields;
  data: Fields;
  /** The answers as the server has them now; none where nobody has entered any. */
  read: () => Promise<Fields | undefined>;
}

/** What is to be saved of a form that a colleague may have filled or amended since it was opened. */
export async function settleAnswers(
  definition: ClinicalFormDefinition,
  { before, data, read }: Answered,
): Promise<Fields> {
  // What is worked out follows from the answers: nobody has to choose it.
  const questions = definition.fields.filter(takesAnswer);
  const answersIn = (answers: Fields): Fields =>
    Object.fromEntries(questions.map(({ code }) => [code, answerOf(answers, code)]));
  const parts = questions.map(field => ({
    label: field.label || field.code,
    fields: [field.code],
    text: (answers: Fields) => answerText(field, answerOf(answers, field.code)),
  }));
  const { chosen } = await settleMeanwhile(answersIn(before), answersIn(data), {
    read: async () => {
      const now = await read();
      return now && answersIn(now);
    },
    parts,
  });
  const given = Object.entries(chosen).filter(([code, answer]) => answer !== undefined || code in data);
  return { ...data, ...Object.fromEntries(given) };
}
