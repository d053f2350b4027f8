import { formatMoney } from '#core/display/money';
import { askPerson, type Question } from '#ui/dialogs/usePrompt';

/** Asks before something is saved, where there is a question; who goes back finds the form as they left it. */
export async function makeSure(question: Question | undefined): Promise<void> {
  if (question && !(await askPerson(question))) throw new Error('Nothing was saved.');
}

/** The note that was handed over is not what is paid: change counted as paid is missing from the drawer in the evening. */
export const makeSureOfExcess = (
  paying: number,
  due: number,
  money = (amount: number) => formatMoney(amount),
) =>
  makeSure(
    paying > due
      ? {
          title: 'More than is due',
          message: `${money(due)} is due. Record ${money(paying)} only if all of it stays here; change that you give back does not count as paid.`,
          confirmLabel: `Record ${money(paying)}`,
          cancelLabel: 'Correct the amount',
        }
      : undefined,
  );
