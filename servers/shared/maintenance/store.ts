import { refuse } from '#servers/kit/answers';
import type { Call } from '#servers/kit/routes';
import type { Row } from '#servers/kit/table';
import { now } from './workshop';

export interface StoredPart {
  name: string;
  trade: string | null;
  unit: string;
  balance: number;
  reorderAt: number;
  reorderQty: number | null;
  unitCost: number | null;
  store: string | null;
  supplierId: string | null;
  facilityId: string;
  [more: string]: unknown;
}

export interface Movement {
  partId: string;
  type: string;
  quantity: number;
  balanceAfter: number;
  reference: string | null;
  at: string;
  facilityId: string;
  [more: string]: unknown;
}

export const partsTable = (call: Call) => call.table<StoredPart>('ehr:maintenance-parts');
export const movementsTable = (call: Call) => call.table<Movement>('ehr:maintenance-movements');

export const isLow = ({ balance, reorderAt }: StoredPart): boolean => balance <= reorderAt;

/** What was bought goes into the store, where that holds such a part. */
export function bookIn(call: Call, partId: string | null | undefined, quantity: number, reference: string) {
  const part = partId && quantity > 0 ? partsTable(call).get(partId) : undefined;
  return part && book(call, part, { type: 'received', quantity, reference });
}

/** Books what came, went or was counted. A job's parts are gone whatever the card says: then the count is wrong. */
export function book(
  call: Call,
  part: StoredPart & Row,
  movement: { type: string; quantity: number; reference?: string | null; at?: string },
  mayFallShort = false,
): Movement {
  const { type, quantity, reference = null, at = now() } = movement;
  const balance = part.balance + (type === 'issued' ? -quantity : quantity);
  if (balance < 0 && !mayFallShort)
    refuse(409, `There are only ${part.balance} of ${part.name}`, { code: 'NOT_ENOUGH_STOCK' });
  partsTable(call).update(part._id, { balance });
  const facilityId = call.facilityId;
  return movementsTable(call).add({
    partId: part._id,
    type,
    quantity,
    reference,
    at,
    balanceAfter: balance,
    facilityId,
  });
}
