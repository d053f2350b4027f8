import { emitDataChanged } from '#core/events/dataChanged';
import { asText, inside } from '#core/kit/answers';
import {
  correctRefusedWrite,
  dismissRefusedWrites,
  getRefusedWrites,
  retryRefusedWrites,
} from '#core/offline/refusedWrites';
import type { Birth } from './birth';
import { newDeliveryGroup } from './birthRules';
import { joinDelivery, othersOfDelivery } from './deliveries';

/**
 * Sends a registration that was refused once more. A cot that somebody has taken meanwhile must not keep the baby out of the
 * register: it then comes into the newborn unit without one, and this answers true.
 */
export async function sendBirthAgain({ raw }: Pick<Birth, 'raw'>): Promise<boolean> {
  const id = asText(raw._write);
  const write = getRefusedWrites().find(each => each.id === id);
  const { bedId, ...nicuAdmission } = inside(inside(write?.data).nicuAdmission);
  const isCotTaken = write !== undefined && Boolean(bedId) && /\bbed\b/i.test(write.message);
  await retryRefusedWrites([isCotTaken ? await correctRefusedWrite(write, { nicuAdmission }) : id]);
  return isCotTaken;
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
