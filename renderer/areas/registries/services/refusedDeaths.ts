import { asText, inside } from '#core/kit/answers';
import { correctRefusedWrite, getRefusedWrites, retryRefusedWrites } from '#core/offline/refusedWrites';
import type { DeceasedListRow } from './death';

/**
 * Sends a registration that was refused once more. A bay in which somebody else lies by now must not keep the dead out of the
 * register: it then goes without one, and this answers true.
 */
export async function sendDeathAgain({ raw }: Pick<DeceasedListRow, 'raw'>): Promise<boolean> {
  const id = asText(raw._write);
  const write = getRefusedWrites().find(each => each.id === id);
  const isBayTaken =
    write !== undefined &&
    Boolean(inside(write.data).morgueBayId) &&
    /\bbay\b|\blies in\b/i.test(write.message);
  await retryRefusedWrites([isBayTaken ? await correctRefusedWrite(write, { morgueBayId: undefined }) : id]);
  return isBayTaken;
}
