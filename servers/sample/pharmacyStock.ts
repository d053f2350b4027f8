/*
 * Fills the shelves of two sample pharmacies from the formulary and names the batches under
 * recall. `shelved` is the backbone: a medicine's position in it decides its code, barcode, maker,
 * shelf and reorder level. `pharmacyStock` turns each medicine into its batches, and
 * `stockRecalls` later reads those rows back and finds the recalled batch by the end of its
 * number. Other code reaches a medicine through `sampleCode`, which has to agree with the codes on
 * the batches.
 */
import { type Sample, sampleId } from '../kit/sample';
import { pharmacy, waterfront } from './facilities';
import { type SampleDrug, sampleDrugs, sampleVaccines } from './formulary';

/** One batch of a medicine on the shelf. */
export interface StockBatch {
  _id: string;
  /**
   * The identifier from the formulary, shared by all batches of the medicine; `drugCode` is the
   * readable counterpart.
   */
  medicineId: string;
  medicineName: string;
  genericName: string;
  brandName?: string;
  strength: string;
  dosageForm: string;
  drugCode: string;
  /** On every pack of the medicine, whatever its batch. */
  barcode: string;
  batchNumber: string;
  expiryDate: string;
  manufacturingDate: string;
  /**
   * May be 0: the batch then still has its row.
   */
  quantity: number;
  /** What is counted out: "tablet". */
  unit: string;
  category: string;
  classification: string;
  purchasePrice: number;
  sellingPrice: number;
  price: number;
  reorderLevel: number;
  supplierId: string;
  supplier: string;
  manufacturer: string;
  location: string;
  isControlledDrug: boolean;
  scheduleClass?: string;
  isActive: boolean;
  facilityId: string;
  createdAt: string;
}

/** What stands on its packs: two forms or brands of one strength are two medicines. */
export const packName = (batch: StockBatch): string =>
  [
    [batch.medicineName, batch.strength, batch.dosageForm].filter(Boolean).join(' '),
    batch.brandName?.toUpperCase(),
  ]
    .filter(Boolean)
    .join(', ');

/**
 * The first match wins, so order counts: "powder for injection" is a vial among the injections
 * because that row stands before the powders. The last row takes whatever is left. Only an empty
 * form matches nothing, and `pharmacyStock` would then fail on taking the row apart.
 */
const FORMS: readonly [means: RegExp, category: string, unit: string][] = [
  [/tablet/, 'tablets', 'tablet'],
  [/capsule/, 'capsules', 'capsule'],
  [/suppositor/, 'other', 'suppository'],
  [/pessar/, 'other', 'pessary'],
  [/patch/, 'other', 'patch'],
  [/infusion/, 'injections', 'bag'],
  [/injection/, 'injections', 'vial'],
  [/inhaler/, 'spray', 'inhaler'],
  [/cream|ointment|gel/, 'creams', 'tube'],
  [/powder|sachet|salts/, 'powders', 'sachet'],
  [/./, 'syrups', 'bottle'],
];

/**
 * The first match wins here too: an "opioid analgesic" is an Opioid because that row comes before
 * Analgesic. Apart from the first, the patterns heed case. A class that matches none becomes
 * "Other".
 */
const CLASSES: readonly [means: RegExp, classification: string][] = [
  [/nsaid/i, 'NSAID'],
  [/opioid/, 'Opioid'],
  [/analgesic/, 'Analgesic'],
  [
    /cillin|sporin|mycin|macrolide|quinolone|cycline|sulfon|antibac|penem|imidazole|glyco|lincos|oxazol/,
    'Antibiotic',
  ],
  [/tubercul|leprosy/, 'Antitubercular'],
  [/malaria/, 'Antimalarial'],
  [/antiretro/, 'Antiretroviral'],
  [/blocker|inhibitor|hypertens|dilator/, 'Antihypertensive'],
  [/diuretic/, 'Diuretic'],
  [/insulin|diabet|biguan|sulfonyl/, 'Antidiabetic'],
  [/vaccine|immunoglobulin/, 'Vaccine'],
];

/**
 * The whole generic name has to match, in upper or lower case; a name with a salt or a second
 * substance added does not. A match puts the batch in the safe and under S8, and keeps it out of
 * sales, purchase orders and write-offs.
 */
const CONTROLLED =
  /^(morphine|pethidine|fentanyl|codeine|tramadol|ketamine|diazepam|lorazepam|midazolam|phenobarbital)$/i;
const MAKERS = ['Pacific Pharma', 'Coral Generics', 'Highlands Medical', 'Southern Cross Labs'];

/**
 * The position is the supplier's number in `supplierId`, and purchase orders go through the list
 * by it. A lead time may be undefined; the expected delivery is then reckoned with 7 days.
 */
export const SUPPLIERS: readonly [
  name: string,
  leadTimeDays: number | undefined,
  terms: string,
  contact: string,
][] = [
  ['Area Medical Store Badili', 5, 'Government supply', 'Linda Haoda'],
  ['Pacific Pharma Wholesale', 10, 'Net 30', 'George Vuli'],
  ['Coral Generics', 14, 'Net 30', 'Clare Temu'],
  ['Highlands Medical Supplies', undefined, 'Net 14', 'Aaron Kuman'],
  ['Southern Cross Imports', 35, 'Before delivery', 'Julie Faleolo'],
];
export const supplierId = (at: number): string => sampleId('supplier', at);

const codeOf = (at: number) => `HP-${String(1001 + at)}`;
/**
 * Thirteen digits: 930 and ten more. The second medicine has 4,100,000,017 + 7,919, thus
 * 9304100007936.
 */
const barcodeOf = (at: number) => `930${String(4_100_000_017 + at * 7919).slice(0, 10)}`;

/**
 * Vaccines come last, so a new one at the end moves no code. A drug put in earlier shifts the
 * code, barcode and shelf of everything behind it.
 */
const shelved = [...sampleDrugs, ...sampleVaccines];

/** By the identifier under which doctors order it. */
const drugCodeOf = new Map(shelved.map((drug, at) => [drug.pharmacyMedicineId, codeOf(at)]));

/**
 * All three parts have to be equal to the letter. If none fits, the first drug of the formulary is
 * taken, so a misspelt name gives that drug's code and no error.
 */
const drugNamed = (name: string, strength: string, form: string): SampleDrug =>
  shelved.find(drug => drug.genericName === name && drug.strength === strength && drug.dosageForm === form) ??
  sampleDrugs[0]!;

export const sampleCode = (name: string, strength: string, form = 'tablet'): string =>
  drugCodeOf.get(drugNamed(name, strength, form).pharmacyMedicineId)!;

/**
 * Splits whole numbers without loss: the first part takes the remainder. 100 in 3 parts is 34, 33,
 * 33; 2 in 3 parts is 2, 0, 0.
 */
function share(total: number, parts: number): number[] {
  const each = Math.floor(total / parts);
  return Array.from({ length: parts }, (_, at) => (at === 0 ? total - each * (parts - 1) : each));
}

/**
 * 600 medicines in some 1,500 batches. What is usable of a medicine is what its doctors are told; expired and
 * recalled batches lie beside it until somebody writes them off.
 */
export function pharmacyStock(sample: Sample): StockBatch[] {
  const dice = sample.dice('pharmacy stock');
  return shelved.flatMap((drug, at) => {
    const [, category = 'other', unit = 'unit'] = FORMS.find(([means]) => means.test(drug.dosageForm))!;
    const supplier = dice.int(0, SUPPLIERS.length - 1);
    // Without a price in the formulary a unit sells at 2.50; the purchase price is 60 percent of
    // the selling price, here 1.50.
    const price = drug.unitPrice ?? 2.5;
    const isControlledDrug = CONTROLLED.test(drug.genericName);
    // `nth` has to differ within one medicine, since the identifier and the end of the batch
    // number come from it. Usable batches take 0 to 2, and 7, 8 and 9 are kept for expired,
    // recalled and second-pharmacy stock. `expiresIn` is in days from today, negative for the
    // past; at 900 days, the longest used, the making date is today, so more would put it in the
    // future.
    const batch = (quantity: number, expiresIn: number, nth: number): StockBatch => {
      const _id = sampleId('stock batch', `${drug._id} ${nth}`);
      return {
        _id,
        medicineId: drug.pharmacyMedicineId,
        medicineName: drug.genericName,
        genericName: drug.genericName,
        brandName: drug.brandName,
        strength: drug.strength,
        dosageForm: drug.dosageForm,
        drugCode: codeOf(at),
        barcode: barcodeOf(at),
        batchNumber: `${drug.genericName.slice(0, 2).toUpperCase()}${_id.slice(0, 4).toUpperCase()}${nth + 1}`,
        expiryDate: `${sample.day(expiresIn)}T00:00:00.000Z`,
        manufacturingDate: `${sample.day(expiresIn - 900)}T00:00:00.000Z`,
        quantity,
        unit,
        category,
        classification: CLASSES.find(([means]) => means.test(drug.drugClass))?.[1] ?? 'Other',
        purchasePrice: Math.round(price * 60) / 100,
        sellingPrice: price,
        price,
        reorderLevel: [20, 30, 50, 100][at % 4]!,
        supplierId: supplierId(supplier),
        supplier: SUPPLIERS[supplier]![0],
        manufacturer: MAKERS[at % MAKERS.length]!,
        location: isControlledDrug ? 'Safe' : `Shelf ${String.fromCharCode(65 + (at % 12))}${1 + (at % 7)}`,
        isControlledDrug,
        scheduleClass: isControlledDrug ? 'S8' : 'S4',
        isActive: true,
        facilityId: pharmacy._id,
        createdAt: sample.time(-dice.int(5, 200), 10),
      };
    };
    // Only the first batch may be given a near expiry, within 85 days; the others have 95 days or
    // more. Together they hold exactly `quantityOnHand`.
    const usable = share(drug.quantityOnHand, dice.pick([1, 2, 2, 3])).map((quantity, nth) =>
      batch(quantity, nth === 0 && dice.chance(0.18) ? dice.int(0, 85) : dice.int(95, 900), nth),
    );
    // Comes on top of the usable quantity and is not taken from it.
    const expired = dice.chance(0.3) ? [batch(dice.int(2, 60), -dice.int(1, 200), 7)] : [];
    // With `nth` 8 the batch number ends in 9, which is how `stockRecalls` finds it.
    const recalled = RECALLED.has(codeOf(at)) ? [batch(60, 400, 8)] : [];
    // The second pharmacy has little, and another part of it.
    const elsewhere =
      at % 6 === 0 ? [{ ...batch(at % 4 === 0 ? 0 : 80, 300, 9), facilityId: waterfront._id }] : [];
    return [...usable, ...expired, ...recalled, ...elsewhere];
  });
}

/** Of the first every batch is recalled. */
const recalledDrugs: readonly [name: string, strength: string, form: string, reason: string][] = [
  ['Amoxicillin', '125 mg/5 mL', 'suspension', 'Particles were found in bottles of this batch.'],
  ['Metformin', '500 mg', 'tablet', 'Too much of an impurity.'],
];
/**
 * Stands below `pharmacyStock`, which reads it only when called, but has to stay below
 * `drugCodeOf`, which `sampleCode` needs at once while the module loads.
 */
const RECALLED = new Set(recalledDrugs.map(([name, strength, form]) => sampleCode(name, strength, form)));

/** Batches that must not be given; the last recall is over. */
export function stockRecalls(sample: Sample): object[] {
  const stock = sample.rows<StockBatch>('ehr/pharmacy-stock');
  const recalls = recalledDrugs.map(([name, strength, form, reason], at) => {
    const drugCode = sampleCode(name, strength, form);
    const batches = stock.filter(each => each.drugCode === drugCode);
    // The batch made for the recall, or else the last one of the medicine. The first recall does
    // not use it: its empty `batchNumbers` stand for every batch.
    const batch = batches.find(each => each.batchNumber.endsWith('9')) ?? batches.at(-1);
    return {
      drugCode,
      medicineName: `${name} ${strength}`,
      reason,
      status: 'open',
      batchNumbers: at === 0 ? [] : [batch?.batchNumber],
      at,
    };
  });
  // A copy of the first recall under another medicine; its batch number, state and `at` are
  // replaced below.
  const over = {
    ...recalls[0]!,
    drugCode: sampleCode('Ibuprofen', '400 mg'),
    medicineName: 'Ibuprofen 400 mg',
  };
  return [...recalls, { ...over, batchNumbers: ['IBOLD1'], status: 'closed', at: 2 }].map(
    ({ at, ...recall }) => {
      // `at` serves only for the identifier and the dates, 4, 34 and 64 days ago, and is left out
      // of the row.
      const _id = sampleId('recall', at);
      return {
        _id,
        id: _id,
        ...recall,
        raisedAt: sample.time(-4 - at * 30, 11),
        createdAt: sample.time(-4 - at * 30, 11),
      };
    },
  );
}
