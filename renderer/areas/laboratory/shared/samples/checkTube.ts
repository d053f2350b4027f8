import { askPerson } from '#ui/dialogs/usePrompt';
import type { OrderedTest } from '../../services/labOrder';
import { neededTubes } from './specimenChoices';

/** Asks about a tube that none of the tests is done in, and fails where it was a slip. */
export async function checkTube(
  tube: string | undefined,
  tests: readonly OrderedTest[],
  testNames: string,
): Promise<void> {
  const needed = neededTubes(tests.map(({ code }) => code));
  if (!tube || needed.length === 0 || needed.includes(tube)) return;
  const isMeant = await askPerson({
    title: `${tube} for ${testNames}?`,
    message: `The tests need: ${needed.join(' or ')}. In another tube a result can be wrong, and look dangerous.`,
    confirmLabel: 'It is in this tube',
    cancelLabel: 'Choose another tube',
    danger: true,
  });
  if (!isMeant) throw new Error('Choose the tube that was filled.');
}
