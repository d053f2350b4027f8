import { batchKey } from '#areas/pharmacy/services/batchNumbers';
import { PHARMACY_CODES } from '#areas/pharmacy/services/pharmacyCodes';
import { plainText } from '#core/kit/words';
import { accountName } from '#servers/kit/accounts';
import type { SampleDrug } from '#servers/sample/formulary';
import { packName, type StockBatch } from '#servers/sample/pharmacyStock';
import { refuse } from '../kit/answers';
import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import { todayOf } from '../kit/wallClock';
import { type Notification, notify, peopleWith } from './notifications';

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

/**
 * Who may change what lies on its shelves, and read what patients get from it: the front desk, which keeps the list of
 * medicines, reads neither. Administrators always may.
 */
export const PHARMACY_STAFF = {
  roles: ['pharmacist', 'senior pharmacist', 'pharmacy assistant', 'pharmacy technician', 'pharmacy'],
};

export const stockOfPharmacy = (call: Call) => call.table<StockBatch>('ehr:pharmacy-stock');

/** What a pharmacy keeps of a kind, the newest first. */
export const newestOfPharmacy = (call: Call, table: string): Row[] =>
  call
    .table(table)
    .by('facilityId', pharmacyOf(call))
    .sort((a, b) => String(b.createdAt).localeCompare(String(a.createdAt)));

/** A batch that tells what a medicine is. */
export const batchOfMedicine = (call: Call, medicineId: unknown): (StockBatch & Row) | undefined =>
  stockOfPharmacy(call)
    .by('medicineId', String(medicineId))
    .find(batch => batch.facilityId === pharmacyOf(call));

// Making one takes longer than reading a shelf.
interface Recall {
  drugCode: string;
  batchNumbers: string[];
  raisedAt?: string;
}

/** Since when a batch must not be given any more; nothing where it may. */
export function recalledSince(
  call: Call,
  { drugCode, batchNumber }: Pick<StockBatch, 'drugCode' | 'batchNumber'>,
): string | undefined {
  return call
    .table<Recall>('ehr:stock-recalls')
    .by('drugCode', drugCode)
    .filter(
      recall =>
        recall.status === 'open' &&
        (!recall.batchNumbers?.length ||
          recall.batchNumbers.some(batch => batchKey(batch) === batchKey(batchNumber))),
    )
    .map(({ raisedAt = '' }) => raisedAt)
    .sort()[0];
}

export const isRecalledBatch = (call: Call, batch: Pick<StockBatch, 'drugCode' | 'batchNumber'>): boolean =>
  recalledSince(call, batch) !== undefined;

/** What may be given of a medicine, the first to expire first. A batch is good through its last day. */
export function usableBatches(
  call: Call,
  drugCode: string,
  pharmacy = pharmacyOf(call),
): (StockBatch & Row)[] {
  const day = todayOf(call);
  return stockOfPharmacy(call)
    .by('drugCode', drugCode)
    .filter(batch => batch.isActive && batch.quantity > 0 && batch.facilityId === pharmacy)
    .filter(batch => batch.expiryDate.slice(0, 10) >= day && !isRecalledBatch(call, batch))
    .sort((a, b) => a.expiryDate.localeCompare(b.expiryDate));
}

export const usableQuantity = (call: Call, drugCode: string, pharmacy?: string): number =>
  usableBatches(call, drugCode, pharmacy).reduce((sum, batch) => sum + batch.quantity, 0);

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
    medicineName: packName(batch),
    batchNumber: batch.batchNumber,
    quantity: change,
    balanceAfter: batch.quantity + change,
    unit: batch.unit,
    userId: call.user._id,
    userName: accountName(call.user),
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

const DISPENSERS = ['pharmacist', 'senior pharmacist'];
export const pharmacistsOf = (call: Call, pharmacy: string): Set<string> =>
  new Set(DISPENSERS.flatMap(role => peopleWith(call, role, pharmacy)));
const DAY = 86_400_000;

/**
 * What is left of a medicine that was prescribed. Whoever prescribes what is short reads that the pharmacy was told: it
 * hears of each medicine once a day at most, and not again before that was read.
 */
export function withPharmacyTold(call: Call, medicine: string, stock: Fields | undefined) {
  if (!stock || (stock.available && !stock.isLowStock)) return stock;
  const pharmacy = pharmacyOf(call);
  const people = pharmacistsOf(call, pharmacy);
  const title = `${medicine} is ${stock.available ? 'low' : 'out of stock'}`;
  const left = stock.available ? `${String(stock.quantityOnHand)} are left` : 'there is none left';
  const known = call.table<Notification>('ehr:notifications');
  const dayAgo = new Date(Date.now() - DAY).toISOString();
  const isKnown = (each: Notification) => each.title === title && (!each.isRead || each.createdAt > dayAgo);
  for (const person of people)
    if (!known.by('recipientUserId', person).some(isKnown))
      notify(call, person, {
        title,
        message: `It was prescribed now, and ${left}.`,
        type: 'pharmacy',
        facilityId: pharmacy,
      });
  return { ...stock, notified: people.size > 0 };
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
    batch => !batchNumber || plainText(batch.batchNumber) === plainText(batchNumber),
  );
  const totalAvailable = batches.reduce((sum, batch) => sum + batch.quantity, 0);
  if (totalAvailable < wanted) {
    const unit = stockOfPharmacy(call).first('drugCode', drugCode)?.unit;
    refuse(422, 'There is not enough of it in stock', {
      code: PHARMACY_CODES.notEnoughStock,
      requestedQuantity: wanted,
      totalAvailable,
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
  const batch =
    batches.find(each => each.batchNumber === batchNumber) ??
    batches.find(each => each.isActive) ??
    batches[0];
  if (!batch) return;
  noteMovement(call, batch, quantity, type);
  // One that somebody had removed stands there again.
  stockOfPharmacy(call).update(batch._id, { quantity: batch.quantity + quantity, isActive: true });
  tellDoctors(call, batch.drugCode);
}

const joined = (...texts: unknown[]) => texts.map(plainText).join('').replace(/\s/g, '');

/** A batch of the same medicine, by its code or what stands on its packs, else by its whole name. */
export function sameMedicine(call: Call, wanted: Fields): (StockBatch & Row) | undefined {
  const own = stockOfPharmacy(call).by('facilityId', pharmacyOf(call));
  const name = joined(wanted.medicineName, wanted.strength);
  return (
    own.find(
      each =>
        each.drugCode === wanted.drugCode || (Boolean(wanted.barcode) && each.barcode === wanted.barcode),
    ) ??
    own.find(
      each =>
        joined(each.medicineName, each.strength) === name &&
        (!wanted.category || each.category === wanted.category),
    )
  );
}

/** What is true of every batch of a medicine, and not of this one alone. */
export function productOf(batch: (StockBatch & Row) | undefined): Partial<StockBatch> {
  const { _id, id, createdAt, updatedAt, batchNumber, expiryDate, manufacturingDate, remarks, ...product } =
    batch ?? ({} as Partial<StockBatch & Row>);
  return product;
}

interface Delivery {
  drugCode: string;
  medicineName: string;
  batchNumber: string;
  /** Empty where nobody knows it: then nothing of it can be given until somebody has looked. */
  expiryDate: string;
  quantity: number;
  purchasePrice?: number;
  strength?: string;
  category?: string;
  sellingPrice?: number;
}

/** The first batch here, or another brand, is as controlled as that medicine is elsewhere. */
export const isControlledElsewhere = (call: Call, drugCode: string, name: string): boolean =>
  stockOfPharmacy(call)
    .all()
    .filter(each => each.isControlledDrug)
    .some(each => {
      const generic = plainText(each.genericName);
      return each.drugCode === drugCode || (generic !== '' && plainText(name).startsWith(generic));
    });

/** Puts a delivery on the shelf: into its batch where that stands there already, else as a new one. */
export function deliverToShelf(call: Call, delivery: Delivery, type: string, more: Fields = {}): void {
  const { drugCode, medicineName, batchNumber, quantity, purchasePrice } = delivery;
  const expiryDate = delivery.expiryDate && `${delivery.expiryDate.slice(0, 10)}T00:00:00.000Z`;
  const own = stockOfPharmacy(call)
    .by('drugCode', drugCode)
    .filter(batch => batch.facilityId === pharmacyOf(call));
  const same = own.find(
    batch => plainText(batch.batchNumber) === plainText(batchNumber) && batch.expiryDate === expiryDate,
  );
  const batch =
    same ??
    stockOfPharmacy(call).add({
      medicineId: stockOfPharmacy(call).first('drugCode', drugCode)?.medicineId ?? drugCode,
      medicineName,
      genericName: medicineName,
      unit: 'unit',
      strength: delivery.strength ?? '',
      category: delivery.category ?? 'other',
      reorderLevel: 10,
      sellingPrice: delivery.sellingPrice ?? purchasePrice ?? 0,
      isControlledDrug: own.length === 0 && isControlledElsewhere(call, drugCode, medicineName),
      ...productOf(own[0]),
      drugCode,
      batchNumber,
      expiryDate,
      quantity: 0,
      facilityId: pharmacyOf(call),
      ...(purchasePrice !== undefined && { purchasePrice }),
      isActive: true,
    });
  noteMovement(call, batch, quantity, type, more);
  stockOfPharmacy(call).update(batch._id, { quantity: batch.quantity + quantity, isActive: true });
  tellDoctors(call, drugCode);
}
