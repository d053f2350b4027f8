import { keptItem } from '#core/cache/keptItem';
import { listen } from '#core/events/windowEvents';
import { type Fields, isRecord } from '#core/kit/answers';
import { getServerIdForLocalId } from '#core/offline/database';
import { isLocalId } from '#core/offline/localIds';

/** Who signed an order electronically on this machine. */
export interface ElectronicSignatureRecord {
  signedBy?: string;
  designation?: string;
  facility?: string;
  signedAt?: string;
  encounterId?: string;
}

/** By order. It outlives a sign-in: the record belongs to the order, not to who works here. */
const signed = keptItem<Fields>('velto_esig_orders', stored => (isRecord(stored) ? stored : {}));

export function noteElectronicSignature(orderId: string, record: ElectronicSignatureRecord): void {
  const { signedBy, designation, facility, signedAt, encounterId } = record;
  signed.write({ ...signed.read(), [orderId]: { signedBy, designation, facility, signedAt, encounterId } });
}

/** Orders made without a connection have another name once their server has them: their signatures follow. */
export async function renameSignedOrders(): Promise<void> {
  const waiting = Object.keys(signed.read()).filter(isLocalId);
  const names = await Promise.all(waiting.map(async id => [id, await getServerIdForLocalId(id)] as const));
  const found = new Map(names.filter(([, serverId]) => serverId));
  if (found.size === 0) return;
  const records = Object.entries(signed.read()).map(([id, record]) => [found.get(id) ?? id, record]);
  signed.write(Object.fromEntries(records));
}

export const watchSignedOrders = (): (() => void) =>
  listen('velto:sync-end', ({ synced }) => {
    if (synced > 0) void renameSignedOrders();
  });
