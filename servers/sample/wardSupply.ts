/*
 * Builds the supply trail of the wards and of the store behind the pharmacy: stock, requisitions,
 * issues, returns and transfers. Most of it starts from the pharmacy's products, narrowed by
 * usual, and picks batches by index arithmetic, so the order of that list decides who gets what.
 * Two steps read rows back: wardIssues needs 'ehr/ward-requisitions', and the lines of warehouse
 * records need 'ehr/warehouse-stock', so both must be filled first.
 */
import { type Sample, sampleId } from '../kit/sample';
import { harbour, pharmacy } from './facilities';
import { packName } from './pharmacyStock';
import { products } from './pharmacySupply';
import { wards } from './places';
import { soFar } from './soFar';

/** What a ward has of one batch. */
export interface WardBatch {
  _id: string;
  id: string;
  wardId: string;
  medicineId: string;
  medicineName: string;
  drugCode: string;
  batchNumber: string;
  expiryDate: string;
  unit: string;
  quantity: number;
  facilityId: string;
}

const BETWEEN = { facilityId: harbour._id, pharmacyId: pharmacy._id };
/**
 * Exactly 30 is too few. Callers index into this filtered list, so a changed limit moves the
 * batches in stock, requisitions and returns alike.
 */
const usual = (sample: Sample) =>
  products(sample).filter(batch => !batch.isControlledDrug && batch.quantity > 30);

export function wardStock(sample: Sample): WardBatch[] {
  const dice = sample.dice('ward stock');
  const offered = usual(sample);
  // The third ward, place 2, gets batches 2, 16, 30 and so on. Places run only from 0 to 6 here,
  // so batches whose index leaves 7 to 13 lie in no ward, and wards seven apart hold the same
  // ones.
  return wards.flatMap((ward, place) =>
    offered
      .filter((_, at) => at % 14 === place % 7)
      .map((batch): WardBatch => {
        const { medicineId, drugCode, batchNumber, expiryDate, unit } = batch;
        const _id = sampleId('ward batch', `${ward._id} ${batch._id}`);
        return {
          _id,
          id: _id,
          wardId: ward._id,
          medicineId,
          drugCode,
          batchNumber,
          expiryDate,
          unit,
          medicineName: packName(batch),
          quantity: dice.int(0, 60),
          facilityId: harbour._id,
        };
      }),
  );
}

const STATES = ['submitted', 'submitted', 'submitted', 'partially_issued', 'issued', 'issued', 'cancelled'];
const URGENCIES = ['routine', 'urgent', 'routine', 'stat', 'routine'];

export function wardRequisitions(sample: Sample): object[] {
  const dice = sample.dice('requisitions');
  const offered = usual(sample);
  // Without this, the remainder by zero below would be NaN and the batch undefined.
  if (offered.length === 0) return [];
  return Array.from({ length: 34 }, (_, at) => {
    const _id = sampleId('requisition', at);
    const ward = wards[(at * 5) % wards.length]!;
    // The four newest are still open whatever the list says: index 3 would be partially issued,
    // and the first that really is comes at index 10.
    const status = at < 4 ? 'submitted' : STATES[at % STATES.length]!;
    const items = Array.from({ length: dice.int(1, 6) }, (_none, line) => {
      const batch = offered[(at * 11 + line * 17) % offered.length]!;
      const quantityRequested = dice.int(1, 6) * 10;
      // A partial issue hands out half of the first line and nothing of the rest: 50 asked for
      // gives 25. Requests are in tens, so the half is a whole number.
      const share = status === 'issued' ? 1 : status === 'partially_issued' && line === 0 ? 0.5 : 0;
      return {
        id: sampleId('requisition item', `${at} ${line}`),
        medicineId: batch.medicineId,
        drugCode: batch.drugCode,
        unit: batch.unit,
        quantityRequested,
        medicineName: packName(batch),
        quantityIssued: quantityRequested * share,
      };
    });
    return {
      _id,
      id: _id,
      requisitionNumber: `WR-${3100 - at}`,
      status,
      items,
      wardId: ward._id,
      wardName: ward.name,
      urgency: URGENCIES[at % URGENCIES.length],
      createdByName: 'Helen Sios',
      ...(status === 'cancelled' && { cancellationReason: 'Ordered twice' }),
      ...(at % 6 === 2 && { notes: 'For the weekend' }),
      createdAt: soFar(sample.time(-Math.floor(at / 3), 7 + (at % 6), 15)),
      ...BETWEEN,
    };
  });
}

/**
 * The fields that wardIssues reads from a stored requisition; the rest are carried over unseen.
 */
interface Asked {
  _id: string;
  status: string;
  requisitionNumber: string;
  createdAt: string;
  items: { quantityIssued: number; drugCode: string; medicineName: string; unit: string }[];
}

/** What was handed to the wards for their requisitions. */
export function wardIssues(sample: Sample): object[] {
  // If several batches share a drug code, the last one in the list gives its number.
  const batches = new Map(usual(sample).map(batch => [batch.drugCode, batch.batchNumber]));
  return sample
    .rows<Asked>('ehr/ward-requisitions')
    .filter(({ items }) => items.some(item => item.quantityIssued > 0))
    .map(({ _id: requisitionId, requisitionNumber, items, status: _state, ...requisition }, at) => {
      // Counted after the filter, so the issue numbers have no gaps. The spread below keeps the
      // requisition's ward and createdAt, while its own id, number, state and items were taken out
      // before.
      const _id = sampleId('ward issue', at);
      return {
        ...requisition,
        _id,
        id: _id,
        requisitionId,
        issueNumber: `WI-${8000 - at}`,
        status: 'issued',
        items: items
          .filter(item => item.quantityIssued > 0)
          .map(({ quantityIssued: quantity, drugCode, medicineName, unit }) => ({
            drugCode,
            medicineName,
            unit,
            quantity,
            batchNumber: batches.get(drugCode),
          })),
        createdByName: 'Joseph Mek',
      };
    });
}

/**
 * Takes batches 20 to 28, so a shorter list gives fewer returns, and one of 20 or less gives none.
 */
export const wardReturns = (sample: Sample): object[] =>
  usual(sample)
    .slice(20, 29)
    .map((batch, at) => {
      const _id = sampleId('ward return', at);
      const ward = wards[at % wards.length]!;
      const { drugCode, medicineId, unit, batchNumber } = batch;
      const returnedAt = soFar(sample.time(-1 - at * 4, 14, 40));
      return {
        _id,
        id: _id,
        returnNumber: `RT-${540 - at}`,
        wardId: ward._id,
        wardName: ward.name,
        reason: ['Surplus stock', 'Patient discharged', 'Expires soon'][at % 3],
        items: [{ drugCode, medicineId, unit, batchNumber, medicineName: packName(batch), quantity: 5 + at }],
        createdByName: 'Anna Wari',
        returnedAt,
        createdAt: returnedAt,
        ...BETWEEN,
      };
    });

/**
 * Uses the same remainder rule as wardStock, so each of the first five wards lists medicines that
 * it holds, twelve at most.
 */
export const wardStockLists = (sample: Sample): object[] =>
  wards.slice(0, 5).map((ward, at) => {
    const _id = sampleId('ward stock list', at);
    return {
      _id,
      id: _id,
      wardId: ward._id,
      wardName: ward.name,
      createdByName: 'Joseph Mek',
      items: usual(sample)
        .filter((_, place) => place % 14 === at % 7)
        .slice(0, 12)
        .map(batch => ({
          drugCode: batch.drugCode,
          medicineName: packName(batch),
          parLevel: 40,
          reorderPoint: 15,
        })),
      createdAt: sample.time(-90 - at, 9),
      ...BETWEEN,
    };
  });

/** The store behind the pharmacy, in the fields that it has of its own. */
export function warehouseStock(sample: Sample): object[] {
  const dice = sample.dice('warehouse');
  return products(sample)
    .filter((batch, at) => !batch.isControlledDrug && at % 2 === 0)
    .map((batch, at) => {
      const _id = sampleId('warehouse batch', batch._id);
      // "500 mg" gives 500 and "mg"; "40 mg in 0.4 mL" gives 40 and "mg in 0.4 mL". A strength
      // that doesn't begin with a digit or a point matches nothing, and both strength fields are
      // left out.
      const [, value, unit] = /^([\d.]+)\s*(.*)$/.exec(batch.strength) ?? [];
      const { medicineId, drugCode, category, manufacturer, batchNumber, sellingPrice } = batch;
      return {
        _id,
        id: _id,
        medicineId,
        drugCode,
        category,
        manufacturer,
        batchNumber,
        sellingPrice,
        medicationName: batch.medicineName,
        ...(value && { strengthValue: Number(value), strengthUnit: unit }),
        quantity: at % 13 === 0 ? 0 : at % 9 === 0 ? dice.int(5, 90) : dice.int(200, 4000),
        costPrice: batch.purchasePrice,
        expiryDate: `${sample.day(dice.int(60, 1100))}T00:00:00.000Z`,
        reorderLevel: 100,
        createdAt: batch.createdAt,
        facilityId: pharmacy._id,
      };
    });
}

interface StoreBatch {
  _id: string;
  medicationName: string;
  strengthValue?: number;
  strengthUnit?: string;
  batchNumber: string;
  quantity: number;
}

/**
 * Each line moves 100 from a batch that holds more than 200. The strength is joined without a
 * space, as in "500mg", and the trim removes the gap left when there is none. A range past the end
 * gives fewer lines or an empty list.
 */
const linesFrom = (sample: Sample, first: number, count: number) =>
  sample
    .rows<StoreBatch>('ehr/warehouse-stock')
    .filter(each => each.quantity > 200)
    .slice(first, first + count)
    .map(each => ({
      stockId: each._id,
      medicationName: `${each.medicationName} ${each.strengthValue ?? ''}${each.strengthUnit ?? ''}`.trim(),
      quantity: 100,
      batchNumber: each.batchNumber,
    }));

/**
 * Makes a builder for one kind of record, with one record for each state. The kind goes into the
 * ids and also names the number field, so 'transfer' gives transferNumber.
 */
const warehouseRecords =
  (kind: string, prefix: string, states: readonly string[], more: (at: number) => object) =>
  (sample: Sample): object[] =>
    states.map((status, at) => {
      const _id = sampleId(`warehouse ${kind}`, at);
      // Only closed records get completedAt, one day after they were made. At index 0 that would
      // be tomorrow before soFar is applied; the lists below all begin with 'pending'.
      const isOver = ['received', 'rejected', 'cancelled'].includes(status);
      const createdAt = soFar(sample.time(-at * 2, 8, 30 + at));
      return {
        _id,
        id: _id,
        [`${kind}Number`]: `${prefix}-${700 - at}`,
        status,
        ...more(at),
        items: linesFrom(sample, at * 3, 1 + (at % 4)),
        createdByName: 'Isaac Waim',
        createdAt,
        facilityId: pharmacy._id,
        ...(isOver && { completedAt: soFar(sample.time(-at * 2 + 1, 11)) }),
      };
    });

/**
 * The approved request at index 3 points to the transfer at index 1, approved too. The link holds
 * because both ids are made from the same kind and index, so moving entries in either list can
 * break it.
 */
export const warehouseRequests = warehouseRecords(
  'request',
  'SR',
  ['pending', 'pending', 'pending', 'approved', 'rejected', 'approved', 'cancelled'],
  at => ({
    urgency: URGENCIES[(at + 1) % URGENCIES.length],
    ...(at === 3 && { transferId: sampleId('warehouse transfer', 1) }),
  }),
);
export const warehouseTransfers = warehouseRecords(
  'transfer',
  'TR',
  ['pending', 'approved', 'received', 'received', 'rejected', 'received', 'cancelled', 'received'],
  at => (at % 3 === 0 ? { notes: 'Bring the trolley back to the store when it is unloaded, please.' } : {}),
);
/** What goes back lies on the pharmacy's own shelves. */
export function warehouseReturns(sample: Sample): object[] {
  const offered = usual(sample).filter(batch => batch.quantity > 100);
  // The builder fills items from the warehouse stock, but here they are replaced by pharmacy
  // batches: index 0, then 2 and 3, then 4 to 6, so no batch goes back twice.
  const records = warehouseRecords('return', 'WRT', ['pending', 'rejected', 'rejected'], () => ({}));
  return records(sample).map((record, at) => ({
    ...record,
    reason: 'Overstocked',
    items: offered.slice(at * 2, at * 2 + 1 + at).map(batch => ({
      stockId: batch._id,
      medicationName: packName(batch),
      quantity: 40,
      batchNumber: batch.batchNumber,
    })),
  }));
}
