import { needUnchanged } from '#core/http/decidedTogether';
import type { DecidedOn, Fact } from '#core/http/decisions';
import { getSessionOwner } from '#core/session/sessionUser';
import { pharmacy } from './pharmacyCalls';
import type { PharmacyPrescriptionRow, PrescriptionLine } from './prescriptionRows';

/** What a step leaves in its order, so that the next one of the same decision tells it from a colleague's. */
export type OrderTrace =
  | { status: 'confirmed'; verifiedById: string }
  | { status: 'returned'; returnReason: string }
  | { status: 'referred_out'; targetPharmacyId: string };

const inOrder = (id: string, field: string) => [`${id}.${field}`, `${id}.medications.${id}.${field}`];

/**
 * Fails where a colleague has decided on some of these medicines since they were shown: whoever then decides on all of
 * them may approve the one that was left out, or take back what was approved. The steps are given the answer, and those
 * that have to wait are looked at once more.
 */
export function needUndecided(
  { lines, status }: PharmacyPrescriptionRow,
  leaves: OrderTrace = { status: 'confirmed', verifiedById: getSessionOwner() ?? '' },
): Promise<DecidedOn> {
  const known = lines.filter(({ orderId }) => orderId);
  const isTwice = (name: string) => known.filter(line => line.name === name).length > 1;
  const ofEach = <Known>(factOf: (line: PrescriptionLine) => Known) =>
    Object.fromEntries(
      known.map((line, at) => [isTwice(line.name) ? `${at + 1}. ${line.name}` : line.name, factOf(line)]),
    );
  return needUnchanged({
    read: known.map(({ orderId }) => pharmacy.addressOf('order', [orderId])),
    facts: ofEach(({ orderId, status: own }): Fact => [own || status, `${orderId}.status`]),
    own: ofEach(({ orderId }) =>
      Object.entries(leaves).map(([field, value]): Fact => [value, ...inOrder(orderId, field)]),
    ),
    by: known.flatMap(({ orderId }) => inOrder(orderId, 'verifiedByName')),
  });
}

/** The part of a decision on a whole prescription that the step of one order is given. */
export function ofOrder(decidedOn: DecidedOn, orderId: string): DecidedOn {
  const own = Object.values(decidedOn.own ?? {})
    .flat()
    .filter(([, name]) => name?.startsWith(`${orderId}.`));
  return own.length > 0 ? { ...decidedOn, done: Object.fromEntries(own.entries()) } : decidedOn;
}
