import { timeNow } from '#core/kit/dates';
import type { useWitness } from '#ui/clinical/WitnessDialog';
import type { WitnessVerification } from '#ui/clinical/witness';

/** Asks for the second person in the middle of a save; without one nothing is written. */
export async function needWitness(
  witness: ReturnType<typeof useWitness>,
  action: string,
  refused = 'Nothing was recorded: a second person has to witness it.',
): Promise<WitnessVerification> {
  const second = await witness.ask({ action });
  if (!second) throw new Error(refused);
  return second;
}

/** The parts of a write that say who has witnessed it. */
export const witnessedBy = ({ witnessName, witnessUserId, witnessToken }: WitnessVerification) => ({
  witnessName,
  ...(witnessUserId && { witnessId: witnessUserId }),
  witnessToken,
  witnessedAt: timeNow().toISOString(),
});
