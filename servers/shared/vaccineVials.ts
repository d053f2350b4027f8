import { refuse } from '../kit/answers';
import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import { dayThere } from '../kit/wallClock';
import type { StockBatch } from '../sample/pharmacyStock';
import type { PlanRow, ScheduleTemplate } from '../sample/vaccines';
import {
  isRecalledBatch,
  pharmacyOf,
  putOnShelf,
  recalledSince,
  stockOfPharmacy,
  takeFromShelf,
  usableBatches,
} from './pharmacyShelves';

/** A vial with several doses that somebody has opened. */
interface OpenVial {
  _id: string;
  facilityId: string;
  drugCode: string;
  batchId: string;
  batchNumber: string;
  dosesLeft: number;
  dosesPerUnit: number;
  usableUntil: string;
}

/** How a client names the vial: not at all, by its batch, or by a lot that came from elsewhere. */
export interface VaccineSource extends Fields {
  administeredDate?: unknown;
  stockBatchId?: unknown;
  lotNumber?: unknown;
  skipStock?: unknown;
  expirationDate?: unknown;
}

export interface TakenDose {
  lotNumber: string;
  /** The pharmacy's item, for whoever looks for a recalled lot. */
  drugCode?: string;
  expirationDate?: string;
  stock?: Fields;
  stockWarning?: string;
  /** Where it came from, for an entry that turns out to be wrong. */
  taken?: Fields;
}

const HOUR = 3_600_000;
const vialsOf = (call: Call) => call.table<OpenVial>('ehr:open-vials');

/** The open vials from which a dose can still be taken, the first to expire first. */
function openVials(call: Call, drugCode: string, at = new Date().toISOString()): (OpenVial & Row)[] {
  return vialsOf(call)
    .by('drugCode', drugCode)
    .filter(vial => vial.dosesLeft > 0 && vial.usableUntil > at && vial.facilityId === pharmacyOf(call))
    .filter(vial => !isRecalledBatch(call, vial))
    .sort((a, b) => a.usableUntil.localeCompare(b.usableUntil));
}

/** A vaccine on the shelves. A batch of which only an open vial is left can still be chosen. */
export function stockItem(call: Call, drugCode: string): Fields | undefined {
  const usable = usableBatches(call, drugCode);
  const open = openVials(call, drugCode);
  const opened = open.map(({ batchId }) => stockOfPharmacy(call).get(batchId)).filter(batch => !!batch);
  const all = [...new Map([...usable, ...opened].map(batch => [batch._id, batch])).values()];
  const known = all[0] ?? stockOfPharmacy(call).first('drugCode', drugCode);
  if (!known) return undefined;
  const leftIn = (batch: Row) =>
    open.filter(vial => vial.batchId === batch._id).reduce((sum, vial) => sum + vial.dosesLeft, 0);
  return {
    id: drugCode,
    facilityId: pharmacyOf(call),
    drugCode,
    drugName: known.medicineName,
    strength: known.strength,
    unit: known.unit,
    usableQuantity: usable.reduce((sum, batch) => sum + batch.quantity, 0),
    batches: all
      .sort((a, b) => a.expiryDate.localeCompare(b.expiryDate))
      .map(batch => ({
        id: batch._id,
        batchNumber: batch.batchNumber,
        expiryDate: batch.expiryDate,
        remainingQuantity: batch.quantity,
        openVialDosesLeft: leftIn(batch),
      })),
  };
}

const fromVial = (call: Call, vial: OpenVial & Row, batch: StockBatch | undefined): TakenDose => {
  const { dosesLeft } = vialsOf(call).update(vial._id, { dosesLeft: vial.dosesLeft - 1 });
  return {
    lotNumber: vial.batchNumber,
    drugCode: vial.drugCode,
    expirationDate: batch?.expiryDate,
    stock: {
      drugName: batch?.medicineName ?? '',
      dosesPerUnit: vial.dosesPerUnit,
      unitTaken: false,
      dosesLeftInVial: dosesLeft,
    },
    taken: { vialId: vial._id },
  };
};

/** Opens a new unit of a batch; what is left of it can be given for some hours. */
function fromShelf(
  call: Call,
  batch: StockBatch & Row,
  template: Partial<ScheduleTemplate & Fields> | undefined,
  planned: PlanRow,
  at: string,
): TakenDose {
  const isLinked = template?.stockDrugCode === batch.drugCode;
  const dosesPerUnit = (isLinked && Number(template?.dosesPerUnit)) || 1;
  const about = { patientId: planned.patientId, source: 'immunization' };
  takeFromShelf(call, batch.drugCode, 1, 'vaccination', about, batch.batchNumber);
  const hours = Number(template?.openVialHours ?? template?.defaultOpenVialHours ?? 6);
  const vial =
    dosesPerUnit > 1
      ? vialsOf(call).add({
          facilityId: pharmacyOf(call),
          drugCode: batch.drugCode,
          batchId: batch._id,
          batchNumber: batch.batchNumber,
          dosesLeft: dosesPerUnit - 1,
          dosesPerUnit,
          openedAt: at,
          usableUntil: new Date(Date.parse(at) + hours * HOUR).toISOString(),
        })
      : undefined;
  return {
    lotNumber: batch.batchNumber,
    drugCode: batch.drugCode,
    expirationDate: batch.expiryDate,
    stock: {
      drugName: batch.medicineName,
      dosesPerUnit,
      dosesLeftInVial: vial?.dosesLeft ?? 0,
      unitTaken: true,
    },
    taken: { vialId: vial?._id, medicineId: batch.medicineId, batchNumber: batch.batchNumber },
  };
}

const plainLot = (lot: unknown) => String(lot).trim().toLowerCase();

/** The pharmacy's item of a lot that was typed, so that a recall finds who got it. */
function codeOfLot(call: Call, lotNumber: string, linked: string | null | undefined): string | undefined {
  const codes = stockOfPharmacy(call)
    .by('classification', 'Vaccine')
    .filter(batch => plainLot(batch.batchNumber) === plainLot(lotNumber))
    .map(({ drugCode }) => drugCode);
  return codes.find(code => code === linked) ?? codes[0] ?? linked ?? undefined;
}

/** The child has had it: that is recorded whatever became of its lot. */
const recalledWarning = (lotNumber: string) =>
  `Lot ${lotNumber} is recalled: give no more of it, and ask a doctor what this child needs.`;

/** Takes one dose: from an open vial first, else from the batch that expires next. */
export function takeDose(
  call: Call,
  template: Partial<ScheduleTemplate & Fields> | undefined,
  planned: PlanRow,
  item: VaccineSource,
): TakenDose {
  const at = new Date(String(item.administeredDate)).toISOString();
  const lotNumber = String(item.lotNumber ?? '').trim();
  if (item.skipStock || (lotNumber && !item.stockBatchId)) {
    if (!lotNumber) refuse(400, 'Which lot was it?');
    const expirationDate = item.expirationDate ? String(item.expirationDate) : undefined;
    if (expirationDate && expirationDate.slice(0, 10) < dayThere(call, at))
      refuse(422, `Lot ${lotNumber} had expired`, { code: 'LOT_EXPIRED' });
    const drugCode = codeOfLot(call, lotNumber, template?.stockDrugCode);
    const isRecalled = drugCode !== undefined && isRecalledBatch(call, { drugCode, batchNumber: lotNumber });
    return {
      lotNumber,
      expirationDate,
      drugCode,
      ...(isRecalled && { stockWarning: recalledWarning(lotNumber) }),
    };
  }
  if (item.stockBatchId) {
    const batch = stockOfPharmacy(call).need(item.stockBatchId);
    const since = recalledSince(call, batch);
    if (since !== undefined && at >= since)
      refuse(422, `Lot ${batch.batchNumber} is recalled and must not be given`, { code: 'LOT_RECALLED' });
    if (since !== undefined)
      return {
        lotNumber: batch.batchNumber,
        drugCode: batch.drugCode,
        expirationDate: batch.expiryDate,
        stockWarning: recalledWarning(batch.batchNumber),
      };
    const vial = openVials(call, batch.drugCode, at).find(each => each.batchId === batch._id);
    if (vial) return fromVial(call, vial, batch);
    if (usableBatches(call, batch.drugCode).some(each => each._id === batch._id))
      return fromShelf(call, batch, template, planned, at);
    // The lot is known and the dose was given: what the shelves say is the pharmacy's to mend.
    return {
      lotNumber: batch.batchNumber,
      drugCode: batch.drugCode,
      expirationDate: batch.expiryDate,
      stockWarning: `By the books nothing was left of lot ${batch.batchNumber}: ask the pharmacy to count it.`,
    };
  }
  const code = template?.stockDrugCode;
  if (!code) refuse(422, 'No vaccine of the pharmacy is linked to this dose: enter the lot of the vial');
  const [vial] = openVials(call, code, at);
  if (vial) return fromVial(call, vial, stockOfPharmacy(call).get(vial.batchId));
  const [batch] = usableBatches(call, code);
  if (!batch) refuse(422, 'The pharmacy has none left: enter the lot of the vial', { code: 'NONE_LEFT' });
  return fromShelf(call, batch, template, planned, at);
}

/** Gives back what an entry took that was wrong: a whole unit where nobody has used the vial since. */
export function giveBackDose(call: Call, taken: unknown): Fields {
  const { vialId, medicineId, batchNumber } = (taken ?? {}) as Record<string, string | undefined>;
  const vial = vialId ? vialsOf(call).get(vialId) : undefined;
  const isUntouched = medicineId !== undefined && (!vial || vial.dosesLeft + 1 === vial.dosesPerUnit);
  if (isUntouched) {
    if (vial) vialsOf(call).remove(vial._id);
    putOnShelf(call, medicineId, 1, 'vaccination returned', batchNumber);
    return { restocked: true };
  }
  if (!vial || vial.usableUntil < new Date().toISOString()) return { restocked: false };
  vialsOf(call).update(vial._id, { dosesLeft: vial.dosesLeft + 1 });
  return { returned: 'dose', restocked: false };
}

export const vaccineCodes = (call: Call): string[] => [
  ...new Set(
    stockOfPharmacy(call)
      .by('classification', 'Vaccine')
      .filter(batch => batch.facilityId === pharmacyOf(call))
      .map(({ drugCode }) => drugCode),
  ),
];
