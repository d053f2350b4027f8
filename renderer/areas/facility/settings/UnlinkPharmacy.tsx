/*
 * Asks what should become of the prescriptions waiting at a pharmacy, then ends the facility's
 * link to it. The count is loaded first, because it decides whether the question is asked at all.
 * On confirming, prescriptions are returned if that was chosen, and only then is the link ended.
 * The sentence describing both steps goes to `onUnlinked`, or into the error if the second step
 * fails.
 */
import { Button, Radio } from '@mantine/core';
import { useState } from 'react';
import { counted } from '#core/display/counts';
import { inOtherWords } from '#core/http/ApiError';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { facilitySettingsService, type PharmacyRef } from '../services/facilitySettingsService';
import { returnedText } from './settingsRules';

/** What becomes of the prescriptions that still wait at a pharmacy. */
export interface UnlinkDecision {
  pharmacyId: string;
  /**
   * How many were shown as waiting when the button was pressed. It also stands in for the total if
   * the server's answer names none.
   */
  movable: number;
  choice: 'return' | 'leave';
}

/**
 * Sends back what waits, then ends the link. What has gone back is said in any case: its prescribers have to act on it,
 * also where the pharmacy stays linked.
 */
async function unlinkPharmacy(facilityId: string, decision?: UnlinkDecision): Promise<string> {
  // Stays empty unless prescriptions were sent back, which is how the error handling below knows
  // whether there is something to report.
  let back = '';
  // With 'leave', with no decision or with nothing waiting, the link is ended straight away. The
  // count is tested too, since a choice made earlier outlasts a reload that finds none left.
  if (decision?.choice === 'return' && decision.movable > 0) {
    // Comes before the unlinking: if it throws, the link has not been touched.
    const counts = await facilitySettingsService.returnWaitingPrescriptions(decision.pharmacyId);
    // Begins with a space and a dash, to be joined to either sentence: 12 returned of 14 gives
    // "Pharmacy unlinked — 12 of 14 waiting prescription(s) returned to their prescribers".
    back = returnedText(counts, decision.movable);
  }
  try {
    await facilitySettingsService.unlinkPharmacy(facilityId);
  } catch (error) {
    // The return is not undone when unlinking fails, so the message has to tell both: what went
    // back, and that the link still stands.
    if (back) throw inOtherWords(error, `The pharmacy is still linked${back}. ${reasonOf(error)}`);
    throw error;
  }
  return `Pharmacy unlinked${back}`;
}

/**
 * Declared below its user, which works because `unlinkPharmacy` runs only after the module has
 * been evaluated.
 */
const reasonOf = (error: unknown) => (error instanceof Error ? error.message : 'Failed to unlink pharmacy');

interface UnlinkPharmacyProps {
  facilityId: string;
  pharmacy: PharmacyRef;
  onKeep: () => void;
  onUnlinked: (said: string) => void;
}

const prescriptions = (count: number) => counted(count, 'prescription');

/** Asked where "Unlink…" was pressed: nobody looks for prescriptions at a pharmacy that is no longer theirs. */
export function UnlinkPharmacy({ facilityId, pharmacy, onKeep, onUnlinked }: UnlinkPharmacyProps) {
  // Undefined until one is picked. No option is preselected, and the red button stays disabled
  // while prescriptions wait without a choice.
  const [choice, setChoice] = useState<UnlinkDecision['choice']>();
  const waiting = useLoaded({
    choice: [pharmacy.id],
    load: signal => facilitySettingsService.getWaitingPrescriptions(signal),
    changes: ['orders', 'linked-pharmacy'],
  });
  // The count comes in as an argument because it is known only inside `Loaded`. Without a choice
  // the decision is undefined, and nothing but the link is changed.
  const unlink = useAction(
    (movable: number) => unlinkPharmacy(facilityId, choice && { pharmacyId: pharmacy.id, movable, choice }),
    { reload: waiting, done: false, failed: 'Failed to unlink pharmacy', onDone: onUnlinked },
  );
  return (
    <div className="fs-decision">
      <ActionError of={unlink} />
      <Loaded from={waiting} failed="How many prescriptions wait there could not be loaded.">
        {({ linked, elsewhere }) => {
          // The linked pharmacy's entry comes first; failing that, this pharmacy is looked up
          // among the others by id. Found in neither, it counts as having nothing waiting.
          const there = linked ?? elsewhere.find(each => each.pharmacyId === pharmacy.id);
          const movable = there?.movable ?? 0;
          return (
            <>
              {movable > 0 ? (
                <Radio.Group
                  label={`${prescriptions(movable)} still ${movable === 1 ? 'waits' : 'wait'} at ${pharmacy.name}. What becomes of ${movable === 1 ? 'it' : 'them'}?`}
                  value={choice ?? null}
                  onChange={value => setChoice(value as UnlinkDecision['choice'])}
                >
                  <Radio value="return" label="Return them to their prescribers" mt="xs" />
                  <Radio value="leave" label="Leave them waiting there" />
                </Radio.Group>
              ) : (
                <b>No prescription waits at {pharmacy.name}.</b>
              )}
              <p>New prescriptions go to no pharmacy until another one is linked.</p>
              <footer>
                <Button size="xs" variant="default" disabled={unlink.busy} onClick={onKeep}>
                  Keep the link
                </Button>
                <Button
                  size="xs"
                  color="red"
                  disabled={movable > 0 && !choice}
                  loading={unlink.busy}
                  onClick={() => unlink.run(movable)}
                >
                  Unlink {pharmacy.name}
                </Button>
              </footer>
            </>
          );
        }}
      </Loaded>
      {!waiting.data && !waiting.loading && (
        <footer>
          <Button size="xs" variant="default" onClick={onKeep}>
            Keep the link
          </Button>
        </footer>
      )}
    </div>
  );
}
