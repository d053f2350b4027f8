import { refuse } from '#servers/kit/answers';
import type { Call } from '#servers/kit/routes';
import type { Fields, Row } from '#servers/kit/table';
import type { Bed } from '#servers/sample/beds';
import type { Patient } from '#servers/sample/patients';
import { type BedRow, changeBed, needFreeBed, stateOf } from '../beds';
import type { Case } from './cases';

/** How an emergency patient comes; its identifier is the referral's. */
export type Transfer = Row & {
  reservedBedId?: string | null;
  etaAt?: string;
  departedAt?: string;
  conditionOnArrival?: string;
};

export const transfersOf = (call: Call) => call.table<Transfer>('referral-transfers');

/** The bed as long as it is kept: a hold ends by itself, and a ward may have had to give the bed away. */
export function heldBed(call: Call, transfer: Transfer | undefined): BedRow | undefined {
  const bed = transfer?.reservedBedId ? call.table<Bed>('beds').get(transfer.reservedBedId) : undefined;
  const isKept = bed?.reservedForReferralId === transfer?._id && bed && stateOf(call, bed) === 'reserved';
  return isKept ? bed : undefined;
}

export function shownTransfer(call: Call, transfer: Transfer | undefined): Fields | null {
  if (!transfer) return null;
  const bed = heldBed(call, transfer);
  return {
    ...transfer,
    reservedBedId: bed?._id,
    reservedBed: bed && { id: bed._id, wardName: bed.wardName, bedNumber: bed.bedNumber },
  };
}

export function saveTransfer(call: Call, row: Case, changes: Fields): Transfer {
  const { _id, id, reservedBedId, ...fields } = changes;
  // An emptied field is sent as null and has no value from then on.
  const kept = Object.fromEntries(Object.entries(fields).map(([name, value]) => [name, value ?? undefined]));
  const saved = transfersOf(call).get(row._id)
    ? transfersOf(call).update(row._id, kept)
    : transfersOf(call).add({ _id: row._id, ...kept });
  // Whoever comes later still finds the bed.
  const bed = heldBed(call, saved);
  const comes = Date.parse(String(changes.etaAt ?? ''));
  if (bed && comes + 2 * HOUR > Date.parse(String(bed.reservedUntil)))
    call.table<Bed>('beds').update(bed._id, { reservedUntil: heldUntil(saved) });
  return saved;
}

/** The next case of the same journey: what was done on the way stays known, and here the bed stays kept. */
export function moveTransfer(call: Call, row: Case, next: Case): void {
  const former = transfersOf(call).get(row._id);
  if (!former) return;
  const { _id, id, createdAt, updatedAt, reservedBedId, ...travel } = former;
  const bed = row.referredToFacility === next.referredToFacility ? heldBed(call, former) : undefined;
  transfersOf(call).add({ ...travel, _id: next._id, reservedBedId: bed?._id });
  if (!bed) return;
  call.table<Bed>('beds').update(bed._id, { reservedForReferralId: next._id });
  transfersOf(call).update(row._id, { reservedBedId: null });
}

const isInfoOpen = (status: string) =>
  ['pending', 'sent', 'received', 'seen', 'delegated', 'info_requested', 'accepted', 'scheduled'].includes(
    status,
  );

/** The held bed becomes free again for others. */
export function letBedGo(call: Call, row: Case): void {
  const transfer = transfersOf(call).get(row._id);
  const bed = transfer?.reservedBedId ? call.table<Bed>('beds').get(transfer.reservedBedId) : undefined;
  if (bed?.status === 'reserved' && bed.reservedForReferralId === row._id)
    changeBed(call, bed, { status: 'available' });
  if (transfer) transfersOf(call).update(row._id, { reservedBedId: null });
}

const HOUR = 3_600_000;
const USUAL_HOURS = 12;

/** Nobody's bed is given away before they can be here. */
function heldUntil({ etaAt }: Partial<Transfer>): string {
  const eta = Date.parse(String(etaAt ?? '')) || 0;
  return new Date(Math.max(Date.now() + USUAL_HOURS * HOUR, eta + 2 * HOUR)).toISOString();
}

export function holdBed(call: Call, row: Case, bedId: unknown, hours: unknown): Transfer {
  if (row.referredToFacility !== call.facilityId) refuse(403, 'Only the receiving facility holds a bed');
  if (!isInfoOpen(row.status)) refuse(422, `This referral is ${row.status}: no bed can be held for it`);
  const bed = needFreeBed(call, bedId);
  if (stateOf(call, bed) === 'reserved') refuse(409, `Bed ${bed.bedNumber} is held for somebody else`);
  letBedGo(call, row);
  const reservedUntil = Number(hours)
    ? new Date(Date.now() + Number(hours) * HOUR).toISOString()
    : heldUntil(transfersOf(call).get(row._id) ?? {});
  // The ward sees for whom it is kept.
  const patient = call.table<Patient>('patients').get(row.patientId);
  const reservation = { label: [patient?.fullName, row.referralNumber].filter(Boolean).join(' · ') };
  changeBed(call, bed, { status: 'reserved', reservedForReferralId: row._id, reservedUntil, reservation });
  const transfer = transfersOf(call).get(row._id) ?? transfersOf(call).add({ _id: row._id });
  return transfersOf(call).update(transfer._id, { reservedBedId: bed._id });
}

export const mayTravel = isInfoOpen;
