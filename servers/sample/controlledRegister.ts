/*
 * Builds the book of controlled medicines kept by the pharmacy, with its disputed counts and its
 * destroyed stock. Everything starts from the stock batches, which are first summed into one
 * product per medicineId. The log then walks backwards in time from the amount held now, undoing
 * one movement after the other, and is turned round and numbered at the end. Investigations and
 * destructions take products by their place in the same list, so its order decides which medicines
 * they concern.
 */
import { type Sample, sampleId } from '../kit/sample';
import { harbour, pharmacy } from './facilities';
import type { Patient } from './patients';
import { packName, type StockBatch } from './pharmacyStock';
import { soFar } from './soFar';
import { doctorsOf } from './staff';

export interface ControlledLog {
  _id: string;
  medicineId: string;
  medicineName: string;
  /** "receipt", "supply", "return", "wastage" or "adjustment". */
  movementType: string;
  /**
   * Never negative, whatever the movement: the direction has to be read from movementType.
   */
  quantityDispensed: number;
  units: string;
  /**
   * What is left after this movement, not before it.
   */
  runningBalance: number;
  createdAt: string;
  /** Its place in the book. */
  sequence: number;
  facilityId: string;
  isVoided?: boolean;
  [more: string]: unknown;
}

interface Product {
  medicineId: string;
  name: string;
  unit: string;
  batchNumber: string;
  expiryDate: string;
  /** What lies in the safe now, whether it may still be given or not. */
  held: number;
}

const WITNESS = { witnessId: sampleId('ehr user', 'seniorpharmacist'), witnessName: 'Miriam Haro' };
const PHARMACIST = sampleId('ehr user', 'pharmacist');
const WARDS = ['Surgical Ward', 'Medical Ward', 'Emergency', 'Theatre', 'Orthopaedic Ward'];

/**
 * Sums the batches of the pharmacy by medicineId. Unit, batch number, expiry date and name are
 * those of the first batch found. A Map keeps a key in its first place when it is set again, so
 * the products stand in the order of their first batches.
 */
function controlledProducts(sample: Sample): Product[] {
  const found = new Map<string, Product>();
  for (const batch of sample.rows<StockBatch>('ehr/pharmacy-stock')) {
    if (!batch.isControlledDrug || batch.facilityId !== pharmacy._id) continue;
    const { medicineId, unit, batchNumber, expiryDate } = batch;
    const known = found.get(medicineId) ?? {
      medicineId,
      unit,
      batchNumber,
      expiryDate,
      held: 0,
      // Two makers of the same tablet have a page each in the book.
      name: packName(batch),
    };
    found.set(medicineId, { ...known, held: known.held + batch.quantity });
  }
  return [...found.values()];
}

/** The last year of the safe, reckoned back from what lies in it now, so that the book and the shelf agree. */
export function controlledLogs(sample: Sample): ControlledLog[] {
  const dice = sample.dice('controlled register');
  const patients = sample
    .rows<Patient>('ehr/patients')
    .filter(each => !each.isDeceased && each.dateOfBirth < '2005')
    .slice(0, 120);
  const doctors = doctorsOf(sample, harbour._id);
  // A patient and a doctor are drawn for each step, even for a receipt, so there must be at least
  // one of both.
  if (patients.length === 0 || doctors.length === 0) return [];
  const each = sample.size === 'large' ? 400 : 40;
  const rows = controlledProducts(sample).flatMap((product, at) => {
    // Starts at today's amount. Step 0 is the newest movement, and a higher step lies further
    // back.
    let balance = product.held;
    return Array.from(
      { length: each },
      (_, step): Omit<ControlledLog, 'sequence'> & { createdAt: string } => {
        const _id = sampleId('controlled log', `${at} ${step}`);
        // With 40 steps they lie about nine days apart: step 1 is floor(365 / 40) = 9 days back.
        // The remainder of at shifts the products by up to five days against each other.
        const days = Math.floor((step * 365) / each) + (at % 6);
        const createdAt = soFar(sample.time(-days, step % 2 === 0 ? 15 : 9, dice.int(0, 59)));
        // Above 160 a receipt is forced, which keeps the balance from growing without end on the
        // way back. Between 61 and 160 it is left to chance, except at step 0.
        const isReceipt = balance > 160 || (step > 0 && balance > 60 && dice.chance(0.12));
        const kind = isReceipt
          ? 'receipt'
          : dice.chance(0.05)
            ? 'wastage'
            : balance > 4 && dice.chance(0.04)
              ? 'return'
              : 'supply';
        // A receipt must stay smaller than the balance it led to. From 200 it is 110, which leaves
        // 90 before it; from 61, the lowest possible, it is 40 and leaves 21.
        const quantity = isReceipt ? Math.floor(balance / 2) + 10 : kind === 'supply' ? dice.int(2, 14) : 2;
        const runningBalance = balance;
        // The signs are the reverse of the movement, because this undoes it: before a supply of 5
        // that left 20 there were 25 in the safe.
        balance += kind === 'receipt' || kind === 'return' ? -quantity : quantity;
        const patient = dice.pick(patients);
        const doctor = dice.pick(doctors);
        // Only these two name a patient, a prescriber and a ward. The patientId written for them
        // is the mrn, not the _id.
        const isForPatient = kind === 'supply' || kind === 'return';
        return {
          _id,
          id: _id,
          medicineId: product.medicineId,
          medicineName: product.name,
          movementType: kind,
          quantityDispensed: quantity,
          units: product.unit,
          runningBalance,
          batchNumber: product.batchNumber,
          expiryDate: product.expiryDate,
          stockLocation: 'Safe',
          ...(isForPatient && {
            patientName: patient.fullName,
            patientId: patient.mrn,
            prescribingDoctor: doctor.name,
            ward: dice.pick(WARDS),
          }),
          ...WITNESS,
          witnessVerified: true,
          witnessedAt: createdAt,
          enteredById: PHARMACIST,
          facilityId: pharmacy._id,
          createdAt,
          updatedAt: createdAt,
        };
      },
    );
  });
  // In the order of the book: of the same moment the earlier step stands first.
  return rows
    .reverse()
    .sort((a, b) => a.createdAt.localeCompare(b.createdAt))
    .map((row, sequence) => ({ ...row, sequence }) as ControlledLog);
}

/** One count that did not agree and is still being looked into, and one that was explained. */
export function investigations(sample: Sample): object[] {
  // More than 10 must be held, so that the count, two short of it, stays well above zero.
  const products = controlledProducts(sample).filter(({ held }) => held > 10);
  return products.slice(0, 2).map(({ medicineId, name, unit, held }, at) => {
    const _id = sampleId('investigation', at);
    // The open one began 2 days ago, the closed one 42 days ago, two days before its closedAt.
    const openedAt = sample.time(-2 - at * 40, 12);
    return {
      _id,
      id: _id,
      medicineId,
      medicineName: name,
      units: unit,
      expectedBalance: held,
      countedQuantity: held - 2,
      discrepancy: -2,
      notes: 'Counted twice',
      openedByName: 'Joseph Mek',
      openedAt,
      facilityId: pharmacy._id,
      ...(at === 0
        ? { status: 'open' }
        : {
            status: 'closed',
            outcome: 'explained',
            findings: 'Two were lent to the theatre and written down late.',
            closedByName: 'Miriam Haro',
            closedAt: sample.time(-40, 15),
          }),
      createdAt: openedAt,
    };
  });
}

export function destructions(sample: Sample): object[] {
  // Takes the fourth to the ninth product, so with three or fewer there are no destructions. For
  // at = 1 the quantity is 4 + 3 = 7 and the day 12 + 45 = 57 days back.
  return controlledProducts(sample)
    .slice(3, 9)
    .map(({ medicineId, name, batchNumber }, at) => {
      const _id = sampleId('destruction', at);
      const destroyedAt = sample.time(-12 - at * 45, 14, 20);
      return {
        _id,
        id: _id,
        medicineId,
        medicineName: name,
        batchNumber,
        quantity: 4 + at * 3,
        denaturingMethod: ['kit', 'kit', 'incineration', 'encapsulation'][at % 4],
        witness: { fullName: 'Julie Dadi', email: 'pharmacist2@velto.example' },
        authoriser: { fullName: 'Miriam Haro', email: 'seniorpharmacist@velto.example' },
        ...(at % 2 === 0 && { regulatorFormReference: `CD-${2200 + at}` }),
        destroyedAt,
        createdAt: destroyedAt,
        facilityId: pharmacy._id,
      };
    });
}
