import { PHARMACY_CODES } from '#areas/pharmacy/services/pharmacyCodes';
import type { SampleDrug } from '#servers/sample/formulary';
import type { StockBatch } from '#servers/sample/pharmacyStock';
import { refuse } from '../kit/answers';
import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';

interface Facility {
  organizationType?: string;
  linkedPharmacyId?: string;
}

/** The pharmacy that somebody works in, or the one that serves their hospital. */
export function pharmacyOf(call: Call): string {
  const facility = call.table<Facility>('ehr:facilities').get(call.facilityId);
  return facility?.organizationType === 'pharmacy'
    ? call.facilityId
    : (facility?.linkedPharmacyId ?? call.facilityId);
}

export const stockOfPharmacy = (call: Call) => call.table<StockBatch>('ehr:pharmacy-stock');

const plain = (value: unknown) =>
  String(value ?? '')
    .trim()
    .toLowerCase();
const today = (call: Call) => new Date().toLocaleString('sv-SE', { timeZone: call.query.tz }).slice(0, 10);

interface Recall {
  drugCode: string;
  batchNumbers: string[];
}

export function isRecalledBatch(
  call: Call,
  { drugCode, batchNumber }: Pick<StockBatch, 'drugCode' | 'batchNumber'>,
): boolean {
  return call
    .table<Recall>('ehr:stock-recalls')
    .by('drugCode', drugCode)
    .some(
      recall =>
        recall.status === 'open' &&
        (!recall.batchNumbers?.length ||
          recall.batchNumbers.some(batch => plain(batch) === plain(batchNumber))),
    );
}

/** What may be given of a medicine, the first to expire first. A batch is good through its last day. */
export const usableBatches = (call: Call, drugCode: string): (StockBatch & Row)[] =>
  stockOfPharmacy(call)
    .by('drugCode', drugCode)
    .filter(batch => batch.isActive && batch.quantity > 0 && batch.facilityId === pharmacyOf(call))
    .filter(batch => batch.expiryDate.slice(0, 10) >= today(call) && !isRecalledBatch(call, batch))
    .sort((a, b) => a.expiryDate.localeCompare(b.expiryDate));

export const usableQuantity = (call: Call, drugCode: string): number =>
  usableBatches(call, drugCode).reduce((sum, batch) => sum + batch.quantity, 0);

/** The book of everything that came and went. */
export function noteMovement(
  call: Call,
  batch: StockBatch,
  change: number,
  type: string,
  more: Fields = {},
): void {
  call.table('ehr:stock-movements').add({
    type,
    drugCode: batch.drugCode,
    medicineName: `${batch.medicineName} ${batch.strength}`,
    batchNumber: batch.batchNumber,
    quantity: change,
    balanceAfter: batch.quantity + change,
    unit: batch.unit,
    userId: call.user._id,
    userName: `${call.user.firstName} ${call.user.lastName}`,
    facilityId: pharmacyOf(call),
    ...more,
  });
}

/** Doctors are told at once what is left. */
export function tellDoctors(call: Call, drugCode: string): void {
  const medicineId = stockOfPharmacy(call).first('drugCode', drugCode)?.medicineId;
  const drugs = call.table<SampleDrug>('ehr:facility-drugs');
  const drug = medicineId && drugs.first('pharmacyMedicineId', medicineId);
  if (drug) drugs.update(drug._id, { quantityOnHand: usableQuantity(call, drugCode) });
}

export interface Allocation {
  batchNumber: string;
  expiryDate: string;
  quantity: number;
}

/**
 * Takes a quantity off the shelf, or refuses with what there is: from the batches that expire first, or from the
 * one that somebody has chosen.
 */
export function takeFromShelf(
  call: Call,
  drugCode: string,
  wanted: number,
  type: string,
  more: Fields = {},
  batchNumber?: unknown,
): Allocation[] {
  const batches = usableBatches(call, drugCode).filter(
    batch => !batchNumber || plain(batch.batchNumber) === plain(batchNumber),
  );
  const totalAvailable = batches.reduce((sum, batch) => sum + batch.quantity, 0);
  if (totalAvailable < wanted) {
    const unit = stockOfPharmacy(call).first('drugCode', drugCode)?.unit;
    refuse(422, 'There is not enough of it in stock', {
      ...{ code: PHARMACY_CODES.notEnoughStock, requestedQuantity: wanted, totalAvailable },
      ...(unit && { unit: `${unit}s` }),
    });
  }
  let left = wanted;
  const taken: Allocation[] = [];
  for (const batch of batches) {
    const quantity = Math.min(left, batch.quantity);
    if (quantity === 0) break;
    noteMovement(call, batch, -quantity, type, more);
    stockOfPharmacy(call).update(batch._id, { quantity: batch.quantity - quantity });
    taken.push({ batchNumber: batch.batchNumber, expiryDate: batch.expiryDate, quantity });
    left -= quantity;
  }
  tellDoctors(call, drugCode);
  return taken;
}

/** Puts what came back or was delivered to its batch, else to the one that lasts longest. */
export function putOnShelf(
  call: Call,
  medicineId: string,
  quantity: number,
  type: string,
  batchNumber?: unknown,
): void {
  const batches = stockOfPharmacy(call)
    .by('medicineId', medicineId)
    .filter(batch => batch.facilityId === pharmacyOf(call))
    .sort((a, b) => b.expiryDate.localeCompare(a.expiryDate));
  const batch = batches.find(each => each.batchNumber === batchNumber) ?? batches[0];
  if (!batch) return;
  noteMovement(call, batch, quantity, type);
  stockOfPharmacy(call).update(batch._id, { quantity: batch.quantity + quantity });
  tellDoctors(call, batch.drugCode);
}

interface Delivery {
  drugCode: string;
  medicineName: string;
  batchNumber: string;
  expiryDate: string;
  quantity: number;
  purchasePrice?: number;
}

/** Puts a delivery on the shelf: into its batch where that stands there already, else as a new one. */
export function deliverToShelf(call: Call, delivery: Delivery, type: string, more: Fields = {}): void {
  const { drugCode, medicineName, batchNumber, quantity, purchasePrice } = delivery;
  const expiryDate = `${delivery.expiryDate.slice(0, 10)}T00:00:00.000Z`;
  const own = stockOfPharmacy(call)
    .by('drugCode', drugCode)
    .filter(batch => batch.facilityId === pharmacyOf(call));
  const same = own.find(
    batch => plain(batch.batchNumber) === plain(batchNumber) && batch.expiryDate === expiryDate,
  );
  const { _id, id, createdAt, updatedAt, ...product } = own[0] ?? ({} as Partial<StockBatch & Row>);
  const batch =
    same ??
    stockOfPharmacy(call).add({
      ...{ medicineId: drugCode, medicineName, genericName: medicineName, strength: '', unit: 'unit' },
      ...{ category: 'other', reorderLevel: 10, sellingPrice: purchasePrice ?? 0, isControlledDrug: false },
      ...product,
      ...{ drugCode, batchNumber, expiryDate, quantity: 0, facilityId: pharmacyOf(call) },
      ...(purchasePrice !== undefined && { purchasePrice }),
      isActive: true,
    });
  noteMovement(call, batch, quantity, type, more);
  stockOfPharmacy(call).update(batch._id, { quantity: batch.quantity + quantity, isActive: true });
  tellDoctors(call, drugCode);
}
