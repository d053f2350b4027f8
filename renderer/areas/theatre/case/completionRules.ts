/*
 * Checks the form that ends an operation and turns it into the body that is sent. Both steps treat
 * a death on the table alike: no destination is asked for, and one that was picked before is
 * ignored.
 */
import type { Problems } from '#ui/dialogs/useDraft';
import { destinationOf, NO_PLACE } from '../shared/postOpPlace';

export const NO_COMPLETION = { outcome: null as string | null, where: '', place: NO_PLACE };
type Completion = typeof NO_COMPLETION;

const hasDied = ({ outcome }: Completion) => outcome === 'death_on_table';

export function checkCompletion(form: Completion): Problems<Completion> {
  if (!form.outcome) return { outcome: 'Please choose the outcome.' };
  if (hasDied(form)) return {};
  if (!form.where) return { where: 'Please say where the patient goes.' };
  return form.where === 'move' && !form.place.bedId
    ? { place: 'Pick a post-op bed, or choose "return to the same bed".' }
    : {};
}

/** What is sent: a bed, or that there is none to be given. */
export function completionBody(form: Completion) {
  const outcome = form.outcome ?? '';
  // The place counts with "move" alone: a bed left in the form from an earlier choice is not sent.
  if (form.where !== 'move' || hasDied(form))
    return { status: 'completed', outcome, keepSameBed: true, postOpDestination: 'same_bed' };
  const { bedId, wardType } = form.place;
  return {
    status: 'completed',
    outcome,
    postOpBedId: bedId,
    postOpDestination: destinationOf(wardType),
  };
}
