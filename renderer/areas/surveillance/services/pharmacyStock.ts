import { code, flag, number, type RecordBy, recordReader, text } from '#core/kit/records';

/** A medicine at one pharmacy, and under which names the server sends it. */
export const SURVEILLANCE_STOCK_ITEM = {
  drugName: text('drugName'),
  genericName: text('genericName'),
  name: text('name'),
  drugCode: text('drugCode'),
  doseForm: text('doseForm'),
  strength: text('strength'),
  classification: text('classification'),
  currentQuantity: number('currentQuantity'),
  unit: text('unit'),
  /** From here on it has to be ordered again. */
  reorderLevel: number('reorderLevel', 'minimumQuantity'),
  /** Empty where nobody has entered one: that is not "unscheduled". */
  scheduleClass: text('scheduleClass'),
  /** As stored: active, out_of_stock, recalled, discontinued */
  status: code('status'),
  facilityName: text('facilityName', 'facility.name'),
};
export const surveillanceStockItemOf = recordReader('item', SURVEILLANCE_STOCK_ITEM, 'inventory');
export type SurveillanceStockItem = RecordBy<typeof surveillanceStockItemOf>;

export const SURVEILLANCE_DRUG_BATCH = {
  batchNumber: text('batchNumber'),
  lotNumber: text('lotNumber'),
  drugName: text('stockItem.drugName', 'drugName'),
  expiryDate: text('expiryDate'),
  receivedDate: text('receivedDate'),
  remainingQuantity: number('remainingQuantity', 'quantity'),
  supplier: text('supplier'),
  /** active, expired, depleted, recalled, quarantined */
  status: code('status'),
  facilityName: text('facilityName', 'facility.name'),
};
export const surveillanceDrugBatchOf = recordReader('batch', SURVEILLANCE_DRUG_BATCH, 'batches');
export type SurveillanceDrugBatch = RecordBy<typeof surveillanceDrugBatchOf>;

const controlled = {
  drugCode: text('drugCode'),
  drugName: text('drugName'),
  genericName: text('genericName'),
  scheduleClass: text('scheduleClass'),
  facilityName: text('facilityName', 'facility.name'),
};

export const SURVEILLANCE_CONTROLLED_BALANCE = {
  ...controlled,
  runningBalance: number('runningBalance', 'balance'),
  lastActionDate: text('lastActionDate', 'lastMovement'),
};
export const surveillanceControlledBalanceOf = recordReader('balance', SURVEILLANCE_CONTROLLED_BALANCE);

export const SURVEILLANCE_CONTROLLED_LOG = {
  ...controlled,
  actionDate: text('actionDate'),
  /** As the pharmacy worded it. */
  actionType: text('actionType'),
  quantity: number('quantity'),
  /** What was left after it. */
  runningBalance: number('runningBalance'),
  performedBy: text('performedBy'),
  witnessedBy: text('witnessedBy'),
  requiresReview: flag('requiresReview'),
};
export const surveillanceControlledLogOf = recordReader('log', SURVEILLANCE_CONTROLLED_LOG);
export type SurveillanceControlledLog = RecordBy<typeof surveillanceControlledLogOf>;
