/*
 * Marks prepared medicines as collected, and reminds patients of those still waiting. Where the
 * patient is known, the allergies are read again before a collection is sent; a "no" to the
 * question that may follow throws, and nothing is sent. Once the server has taken the collection,
 * or had it already, the entry also leaves the list kept in session storage. Both actions reload
 * the lists that the caller passes in.
 */
import { mayBeMissing } from '#core/clinical/allergyState';
import { inOtherWords } from '#core/http/ApiError';
import { isRecord } from '#core/kit/answers';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { useAction } from '#ui/data/useAction';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { Toast } from '#ui/feedback/Toast';
import type { HandedOut } from '../services/handedOut';
import { PHARMACY_CODES } from '../services/pharmacyCodes';
import { pharmacyErrorBody, pharmacyErrorCode, pharmacyErrorMessage } from '../services/pharmacyErrors';
import { pharmacyService } from '../services/pharmacyService';
import { readAllergies } from '../services/readAllergies';
import { allergicSince } from './queueRules';
import { removeUncollected } from './uncollectedEntries';

interface Collected {
  dispensingId: string;
  rxId: string;
  patient: string;
  /** While it lay ready, something may have become known that speaks against it. */
  bag: Bag;
}
type Bag = Pick<HandedOut, 'orderId' | 'patientId' | 'patient' | 'medication' | 'dispensedAt'>;

const LOOK_MS = 3_000;

type Lists = readonly { reload: () => Promise<void> }[];

/** Somebody else has given it out already: that is no failure. */
function isCollectedAlready(error: unknown): boolean {
  // The wording counts beside the code, so an answer without `alreadyCollected` is still
  // recognised. The body of the answer goes first, then the error's own message; where neither has
  // a text the pattern finds nothing, and the error stays a failure.
  const message = pharmacyErrorBody(error).message ?? (isRecord(error) ? error.message : '');
  return (
    pharmacyErrorCode(error) === PHARMACY_CODES.alreadyCollected ||
    /already been collected/i.test(String(message))
  );
}

/** The patient takes a medicine along, or is told that it is ready. */
export function useCollect(user: StoredSessionUser, reload: Lists = []) {
  const prompt = usePrompt();
  const askAbout = async ({ patientId, patient, medication, dispensedAt, orderId }: Bag) => {
    // The signal aborts the reading after three seconds. Finding nothing is not yet an answer, as
    // the list itself may be incomplete: the next condition asks about that.
    const allergies = await readAllergies(patientId, undefined, AbortSignal.timeout(LOOK_MS));
    const found = allergicSince(medication, dispensedAt, allergies);
    if (found.length === 0 && mayBeMissing(allergies)) {
      const isAsked = await prompt.confirm({
        title: `Give ${medication} to ${patient}?`,
        message: 'The allergies could not be loaded: ask the patient.',
        confirmLabel: 'Give it',
        cancelLabel: 'Keep it here',
        danger: true,
      });
      if (!isAsked) throw new Error(`${medication} stays here.`);
    }
    if (found.length === 0) return;
    const reason = await prompt.ask({
      title: `Give ${medication} to ${patient}?`,
      message: `${found.join(' ')} This was recorded after the medicine had been prepared.`,
      label: 'Reason',
      placeholder: 'What was clarified, and with whom',
      confirmLabel: 'Give it anyway',
      cancelLabel: 'Keep it here',
      danger: true,
    });
    if (!reason)
      throw new Error(`${medication} stays here. Tell the prescriber: ${patient} needs something else.`);
    // The reason is recorded before the collection is sent. If this call fails, its error ends
    // `collect`, and the medicine still counts as waiting.
    await pharmacyService.acknowledgeOverride(orderId, reason);
  };
  const collect = useAction(
    async ({ dispensingId, rxId, patient, bag }: Collected) => {
      if (bag.patientId) await askAbout(bag);
      try {
        await pharmacyService.collectMedication({ dispensingId, collectedBy: user.id || (user._id ?? '') });
      } catch (error) {
        // Collected by somebody else falls through to the lines below, so that the entry
        // disappears here too; any other error leaves it in the list.
        if (!isCollectedAlready(error))
          throw inOtherWords(
            error,
            pharmacyErrorMessage(error, 'Failed to mark medication as collected. Please try again.'),
          );
      }
      removeUncollected(dispensingId);
      return `Collected: ${rxId || patient || 'Patient'}`;
    },
    { reload, done: text => text },
  );
  const notify = useAction(
    async (dispensingId: string) => {
      try {
        await pharmacyService.notifyReady(dispensingId);
      } catch (error) {
        throw inOtherWords(error, pharmacyErrorMessage(error, 'Could not send the reminder.'));
      }
      Toast.success('Patient notified that the medication is ready.', 4000);
    },
    { reload, done: false },
  );
  return {
    collect: (item: Collected) => collect.run(item),
    notify: (dispensingId: string) => notify.run(dispensingId),
    // `running` holds the arguments of the run in progress, so only the button of that one
    // medicine shows it.
    isCollecting: (dispensingId: string) => collect.running?.[0].dispensingId === dispensingId,
    isNotifying: (dispensingId: string) => notify.running?.[0] === dispensingId,
    /** One after the other: what is pressed for the next medicine meanwhile would come to nothing. */
    waits: { collect: collect.busy, notify: notify.busy },
    errors: [collect, notify],
  };
}
