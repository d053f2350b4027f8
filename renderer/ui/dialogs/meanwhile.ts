import { createElement } from 'react';
import { isOfflineError } from '#core/http/ApiError';
import { MeanwhileDialog } from './MeanwhileDialog';
import { differencesSince, type Meanwhile, type RecordPart, withPartsOf } from './meanwhileRules';
import { showQuestion } from './usePrompt';

/**
 * What is to be saved of a form after the person has decided about everything that a colleague has changed since
 * it was opened, and `before`: what a form that sends only its changes has to be compared with. Fails when they go back to the form, and when the record can't be read, unless there is no
 * connection: what waits on this device is compared field by field when it is sent.
 */
export async function settleMeanwhile<Form extends object>(
  first: Form,
  yours: Form,
  meanwhile: Meanwhile<Form>,
): Promise<{ chosen: Form; before: Form }> {
  const theirs = await meanwhile.read().catch(error => {
    if (isOfflineError(error)) return undefined;
    throw error;
  });
  if (!theirs) return { chosen: yours, before: first };
  const differences = differencesSince(first, { yours, theirs }, meanwhile);
  const before = meanwhile.onlyClashes ? withPartsOf(first, theirs, differences) : theirs;
  if (differences.length === 0) return { chosen: yours, before };
  const taken = await showQuestion<readonly RecordPart<Form>[]>(answer =>
    createElement(MeanwhileDialog<Form>, { differences, answer }),
  );
  if (!taken) throw new Error('Not saved yet: a colleague has changed this meanwhile.');
  return { chosen: withPartsOf(yours, theirs, taken), before };
}
