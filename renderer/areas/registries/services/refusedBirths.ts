import { emitDataChanged } from '#core/events/dataChanged';
import { asText, inside } from '#core/kit/answers';
import {
  correctRefusedWrite,
  dismissRefusedWrites,
  getRefusedWrites,
  isOwnRefusal,
  type RefusedWrite,
  retryRefusedWrites,
} from '#core/offline/refusedWrites';
import { type Birth, babyFallbackName } from './birth';
import { newDeliveryGroup } from './birthRules';
import { joinDelivery, othersOfDelivery } from './deliveries';

const isCotTaken = ({ data, message }: RefusedWrite): boolean =>
  Boolean(inside(inside(data).nicuAdmission).bedId) && /\bbed\b/i.test(message);

/** Answers whether it was this window that did it. */
async function sendWithoutCot(write: RefusedWrite): Promise<boolean> {
  const { bedId: _, ...nicuAdmission } = inside(inside(write.data).nicuAdmission);
  const id = await correctRefusedWrite(write, { nicuAdmission });
  await retryRefusedWrites([id]);
  return id !== write.id;
}

/**
 * Sends a registration that was refused once more. A cot that somebody has taken meanwhile must not keep the baby out of the
 * register: it then comes into the newborn unit without one, and this answers true.
 */
export async function sendBirthAgain({ raw }: Pick<Birth, 'raw'>): Promise<boolean> {
  const id = asText(raw._write);
  const write = getRefusedWrites().find(each => each.id === id);
  if (!write || !isCotTaken(write)) {
    await retryRefusedWrites([id]);
    return false;
  }
  await sendWithoutCot(write);
  return true;
}

/** Until then the newborn unit knows nothing of the baby, so nobody has to press for it. Answers whose cots were taken. */
export async function registerWithoutTakenCots(): Promise<string[]> {
  const sent: string[] = [];
  for (const write of getRefusedWrites())
    if (
      write.collection === 'births' &&
      write.operation === 'create' &&
      isOwnRefusal(write) &&
      isCotTaken(write) &&
      (await sendWithoutCot(write))
    )
      sent.push(asText(write.shown?.patientName) || babyFallbackName(inside(write.shown)));
  return sent;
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
