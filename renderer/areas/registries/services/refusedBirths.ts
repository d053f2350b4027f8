import { emitDataChanged } from '#core/events/dataChanged';
import { asText, inside } from '#core/kit/answers';
import { correctRefusedWrite, dismissRefusedWrites, retryRefusedWrites } from '#core/offline/refusedWrites';
import { type Birth, babyFallbackName } from './birth';
import { newDeliveryGroup } from './birthRules';
import { joinDelivery, othersOfDelivery } from './deliveries';
import { type GivenPlace, sendAgain, sendWithoutTakenPlaces } from './takenPlaces';

const COT: GivenPlace = {
  collection: 'births',
  isTaken: ({ nicuAdmission }, refusal) => Boolean(inside(nicuAdmission).bedId) && /\bbed\b/i.test(refusal),
  without: registration => {
    const { bedId: _, ...nicuAdmission } = inside(registration.nicuAdmission);
    return { nicuAdmission };
  },
};

/** Sends a registration that was refused once more; true where the baby comes into the newborn unit without its cot. */
export const sendBirthAgain = ({ raw }: Pick<Birth, 'raw'>): Promise<boolean> => sendAgain(COT, raw);

/** Until then the newborn unit knows nothing of the baby. Answers whose cots were taken. */
export async function registerWithoutTakenCots(): Promise<string[]> {
  const sent = await sendWithoutTakenPlaces(COT);
  return sent.map(({ shown }) => asText(shown?.patientName) || babyFallbackName(inside(shown)));
}

/**
 * For a twin that was entered as the only one while a colleague had registered the first: it takes the next place of that
 * delivery, with all its findings.
 */
export async function sendAsAnotherBaby({
  raw,
  motherId,
  bornAt,
}: Pick<Birth, 'raw' | 'motherId' | 'bornAt'>): Promise<void> {
  const id = asText(raw._write);
  const others = await othersOfDelivery(motherId, bornAt);
  // The other one may have been deleted since: then nothing speaks against this one as it is.
  if (others.length === 0) return retryRefusedWrites([id]);
  const fields = {
    isMultipleBirth: true,
    birthOrderInSet: Math.max(...others.map(({ orderInSet }) => orderInSet ?? 1)) + 1,
    multipleDeliveryGroupId: await joinDelivery(others, newDeliveryGroup()),
  };
  await retryRefusedWrites([await correctRefusedWrite({ id }, fields)]);
}

/** For one that somebody else has registered, or that was entered by mistake. */
export async function discardBirth({
  raw,
  isStillbirth,
}: Pick<Birth, 'raw' | 'isStillbirth'>): Promise<void> {
  await dismissRefusedWrites([asText(raw._write)]);
  emitDataChanged(isStillbirth ? 'stillbirths' : 'births');
}
