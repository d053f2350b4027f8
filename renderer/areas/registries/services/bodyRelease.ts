import { emitDataChanged } from '#core/events/dataChanged';
import { isOfflineError } from '#core/http/ApiError';
import { watchDeviceAnswers } from '#core/http/deviceAnswers';
import type { DeceasedListRow } from './death';
import { deathCalls } from './deathCalls';
import { AUTOPSY_HOLDS_BODY, autopsyHoldsBody, recipientOf } from './deathRules';

const NOBODY_ASKED =
  'The connection was lost, and nobody could be asked whether an autopsy needs the body. Call whoever orders autopsies, then press again.';

interface Release {
  /** Who takes the body. */
  to: string;
  /** Whoever presses has read that nobody could be asked for an autopsy. */
  isBlind?: boolean;
}

/** Hands a body over. The autopsy is looked up right before: it may have been ordered a minute ago. */
export async function releaseBody(death: DeceasedListRow, { to, isBlind = false }: Release): Promise<void> {
  const look = await watchDeviceAnswers(() => deathCalls.getDeath(death._id)).catch(error => {
    if (isOfflineError(error)) return { fromDevice: true, value: death };
    throw error;
  });
  if (look.fromDevice && !isBlind) throw new Error(NOBODY_ASKED);
  const now = look.value;
  if (autopsyHoldsBody(now.autopsy)) throw new Error(AUTOPSY_HOLDS_BODY);
  const recipient = to.trim();
  await deathCalls.releaseBody(now, {
    bodyStatus: 'Released',
    // What the record says already it need not be told.
    ...(recipient && recipient !== recipientOf(now) && { releasedTo: recipient }),
  });
  // The body has left; a bay that could not be freed shows in the record.
  if (now.morgueBay) await deathCalls.releaseMorgueBay(death._id).catch(() => {});
  emitDataChanged(['deceased', 'deaths', 'morgue-bays'], 'update');
}
