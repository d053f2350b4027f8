/*
 * Makes up how the sample pharmacy is supplied: its suppliers, purchase orders, deliveries, stock
 * movements, write-offs and fridge readings. Most of it starts from the stock rows, often through
 * `products`, which leaves one batch for each medicine. `goodsReceipts` in turn reads the purchase
 * orders through `sample.rows`, so those have to be obtainable there first. Dates count back from
 * today, and those that could fall later today pass through `soFar`.
 */
import { PURCHASE_ORDER_STATUSES as STATUS } from '#areas/pharmacy/services/pharmacyCodes';
import { type Sample, sampleId } from '../kit/sample';
import { pharmacy } from './facilities';
import { packName, type StockBatch, SUPPLIERS, supplierId } from './pharmacyStock';
import { soFar } from './soFar';

/**
 * The one user behind these records. Movements take both fields; the other records take only the
 * name.
 */
const JOSEPH = { userId: sampleId('ehr user', 'pharmacist'), userName: 'Joseph Mek' };
const HERE = { facilityId: pharmacy._id };

export const suppliers = (sample: Sample): object[] =>
  SUPPLIERS.map(([name, leadTimeDays, paymentTerms, contactName], at) => ({
    _id: supplierId(at),
    id: supplierId(at),
    name,
    leadTimeDays,
    paymentTerms,
    contactName,
    phone: `+675 32${at} 45${at}0`,
    email: `orders@${name.split(' ')[0]!.toLowerCase()}${at}.example`,
    address: 'Port Moresby',
    isActive: true,
    createdAt: sample.time(-700 + at, 9),
    ...HERE,
  }));

/** One batch of each medicine of this pharmacy, the first that is on its shelf. */
export function products(sample: Sample): StockBatch[] {
  // A map keeps the order of insertion, so the medicines come out as they stand in the stock.
  // `stockMovements` and `purchaseOrders` choose by that position.
  const once = new Map<string, StockBatch>();
  for (const batch of sample.rows<StockBatch>('ehr/pharmacy-stock'))
    if (batch.facilityId === pharmacy._id && !once.has(batch.drugCode)) once.set(batch.drugCode, batch);
  return [...once.values()];
}

/** What left the shelves in the last 90 days, and what came: usage and order points follow from it. */
export function stockMovements(sample: Sample): object[] {
  const dice = sample.dice('stock movements');
  const rows = products(sample).flatMap((batch, at) => {
    // Every fourth medicine has no movement at all, and so no usage.
    if (at % 4 === 3) return [];
    const count = dice.int(2, 5);
    // One quantity for all steps of a medicine, which lets the balance be reckoned back by
    // multiplying.
    const each = dice.int(5, 60);
    // Step 0 is the newest, and later steps go further back. With five steps the last is 68 days
    // back, plus at most 4 for the medicine's position, so all stay within 90 days.
    return Array.from({ length: count }, (_, step) => {
      const _id = sampleId('stock movement', `${at} ${step}`);
      const createdAt = soFar(
        sample.time(-Math.floor((step * 85) / count) - (at % 5), dice.int(8, 16), dice.int(0, 59)),
      );
      // Only the oldest step can be a delivery, and only for every third medicine. It is positive
      // and eight times an issue; issues are negative.
      const isDelivery = step === count - 1 && at % 3 === 0;
      return {
        _id,
        id: _id,
        type: isDelivery ? 'received' : at % 2 ? 'ward issue' : 'dispensed',
        drugCode: batch.drugCode,
        medicineName: packName(batch),
        batchNumber: batch.batchNumber,
        quantity: isDelivery ? each * 8 : -each,
        balanceAfter: batch.quantity + step * each,
        unit: batch.unit,
        ...JOSEPH,
        createdAt,
        ...HERE,
      };
    });
  });
  // The rows were built medicine by medicine and newest first; this puts them all in order of
  // time. Comparing text is enough as long as the timestamps share one format with the year in
  // front.
  return rows.sort((a, b) => a.createdAt.localeCompare(b.createdAt));
}

/**
 * Newest first, so that the order numbers, from PO-1080 downwards, fall with age. `lines` is the
 * most an order can have, and `packs` is ordered on each line.
 */
const ORDERS: readonly [status: string, daysAgo: number, lines: number, packs: number, reason?: string][] = [
  [STATUS.AWAITING_APPROVAL, 0, 4, 900],
  [STATUS.ORDERED, 2, 3, 100],
  [STATUS.PARTIALLY_RECEIVED, 9, 3, 120],
  [STATUS.ORDERED, 16, 2, 60],
  [STATUS.REJECTED, 20, 1, 2000, 'Order a quarter of it: the budget of this month is spent.'],
  [STATUS.RECEIVED, 31, 5, 80],
  [STATUS.CANCELLED, 40, 1, 50, 'The supplier has none before March.'],
  [STATUS.RECEIVED, 62, 6, 100],
];

export function purchaseOrders(sample: Sample): object[] {
  // Controlled medicines are never ordered here.
  const offered = products(sample).filter(batch => !batch.isControlledDrug);
  if (offered.length === 0) return [];
  return ORDERS.map(([status, daysAgo, count, quantity, reason], at) => {
    const _id = sampleId('purchase order', at);
    const supplier = at % SUPPLIERS.length;
    // Each order takes from its own window of six products of its supplier, so two orders to one
    // supplier share none: the first takes 0 to 3, the sixth 30 to 34. This holds while no order
    // has more than six lines. A supplier with too few products gives a shorter or empty order.
    const own = offered
      .filter(batch => batch.supplierId === supplierId(supplier))
      .slice(at * 6, at * 6 + count);
    // The part that has come. Of 120 ordered, a partly received line has 48; other unfinished
    // orders have 0. Only a full 1 adds `receivedAt`.
    const received = status === STATUS.RECEIVED ? 1 : status === STATUS.PARTIALLY_RECEIVED ? 0.4 : 0;
    const lines = own.map((batch, line) => ({
      id: sampleId('purchase line', `${at} ${line}`),
      drugCode: batch.drugCode,
      medicineName: packName(batch),
      quantityOrdered: quantity,
      quantityReceived: Math.floor(quantity * received),
      unitCost: batch.purchasePrice,
    }));
    return {
      _id,
      id: _id,
      orderNumber: `PO-${1080 - at}`,
      status,
      lines,
      reason,
      supplierId: supplierId(supplier),
      supplier: SUPPLIERS[supplier]![0],
      expectedDeliveryDate: `${sample.day(-daysAgo + (SUPPLIERS[supplier]![1] ?? 7))}T00:00:00.000Z`,
      createdByName: JOSEPH.userName,
      ...(received === 1 && { receivedAt: sample.time(-daysAgo + 6 + at, 10) }),
      createdAt: soFar(sample.time(-daysAgo, 9, 20)),
      ...HERE,
    };
  });
}

/**
 * What `goodsReceipts` reads of a purchase order. `receivedAt` is absent on a partly received one,
 * and the receipt is then dated two days ago.
 */
interface Ordered {
  _id: string;
  supplierId: string;
  createdAt: string;
  receivedAt?: string;
  lines: readonly { id: string; drugCode: string; medicineName: string; quantityReceived: number }[];
}

/** What came of these orders; once some of it was broken. */
export function goodsReceipts(sample: Sample): object[] {
  // Order lines carry no batch, so the number and expiry are looked up by drug code. For a
  // medicine no longer among the products both stay undefined.
  const batches = new Map(products(sample).map(batch => [batch.drugCode, batch]));
  return sample
    .rows<Ordered>('ehr/purchase-orders')
    .filter(order => order.lines.some(line => line.quantityReceived > 0))
    .map(({ _id: poId, supplierId, lines, ...order }, at) => {
      const _id = sampleId('goods receipt', at);
      const came = lines.map(({ id: poLineId, drugCode, medicineName, quantityReceived }) => {
        const { batchNumber, expiryDate } = batches.get(drugCode) ?? {};
        return { poLineId, drugCode, medicineName, quantityReceived, batchNumber, expiryDate };
      });
      // Laid over a copy of the first line, so the same order line appears twice in the first
      // receipt: once with what came whole and once with 6 damaged. Without any line it is left
      // out.
      const broken = { quantityReceived: 6, damaged: true, damageNotes: 'Carton wet, bottles broken' };
      return {
        _id,
        id: _id,
        poId,
        supplierId,
        lines: at === 0 && came[0] ? [...came, { ...came[0], ...broken }] : came,
        ...(at === 0 && { notes: 'The rest follows with the next ship' }),
        receivedByName: JOSEPH.userName,
        createdAt: order.receivedAt ?? soFar(sample.time(-2, 10, 40)),
        ...HERE,
      };
    });
}

export function writeOffs(sample: Sample): object[] {
  // Everything uncontrolled with some stock left; the expiry date plays no part in the choice.
  const expired = sample
    .rows<StockBatch>('ehr/pharmacy-stock')
    .filter(each => each.facilityId === pharmacy._id && !each.isControlledDrug && each.quantity > 0);
  return expired
    .filter((_, at) => at % 97 === 5)
    .slice(0, 9)
    .map((batch, at) => {
      // `at` counts the chosen batches anew from 0, not their place in the stock. Quantities thus
      // run 4, 7, 10 up to 28, and the dates from 3 to 91 days ago.
      const _id = sampleId('write-off', at);
      return {
        _id,
        id: _id,
        medicineId: batch.medicineId,
        batchNumber: batch.batchNumber,
        unit: batch.unit,
        medicineName: packName(batch),
        quantity: 4 + at * 3,
        unitPrice: batch.purchasePrice,
        reason: ['expired', 'damaged', 'expired', 'temperature', 'lost'][at % 5],
        createdByName: JOSEPH.userName,
        createdAt: sample.time(-3 - at * 11, 15, 10),
        ...HERE,
      };
    });
}

/**
 * The position matters: reading 17 falls on the third device, the vaccine fridge.
 */
const DEVICES: readonly [deviceId: string, location: string, holds: string][] = [
  ['Fridge 1', 'Dispensary', 'Insulin glargine, Insulin soluble'],
  ['Fridge 2', 'Store', 'Oxytocin 10 units/mL, Suxamethonium'],
  ['Vaccine fridge', 'Store', 'Tetanus toxoid, Hepatitis B vaccine'],
];

/** Each device twice a day for the last three weeks; the vaccines were too warm once. */
export const coldChainLogs = (sample: Sample): object[] =>
  Array.from({ length: 126 }, (_, at) => {
    const _id = sampleId('cold chain', at);
    // Each reading asks for dice under its own identifier and shares none with the others.
    const dice = sample.dice(_id);
    const [deviceId, location, holds] = DEVICES[at % 3]!;
    const isWarm = at === 17;
    // Three readings, one for each device, make a half day. Even halves are at 16 hours and odd
    // ones at 8, newest first; reading 17 is in half 5, so two days ago in the morning. 126
    // readings give 42 halves, or 21 days.
    const half = Math.floor(at / 3);
    const recordedAt = soFar(sample.time(-Math.floor(half / 2), half % 2 ? 8 : 16, dice.int(0, 25)));
    return {
      _id,
      id: _id,
      deviceId,
      location,
      recordedAt,
      createdAt: recordedAt,
      ...HERE,
      minTemp: 2 + dice.int(2, 14) / 10,
      maxTemp: isWarm ? 11.4 : 4 + dice.int(2, 30) / 10,
      notes: `${isWarm ? 'The door stood open | ' : ''}Stored medicines: ${holds}`,
      recordedByName: JOSEPH.userName,
    };
  });
