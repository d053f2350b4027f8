/*
 * Makes up the shelves of the pharmacies, the deliveries behind them and the register of
 * controlled medicines. Everything starts from stock, which batches and controlled call again for
 * themselves instead of being handed its rows. They agree with each other only as long as the same
 * sample gives the same draws on every call. Each of the three has dice of its own, so more draws
 * in one leave the others as they are.
 */
import { type Sample, sampleId } from '#servers/kit/sample';
import { soFar } from '../soFar';
import { greenwichDay } from './days';
import { facilities } from './facilities';

/**
 * Where a row belongs. The facility's name is copied beside its id, so rows can be shown without
 * looking the facility up.
 */
interface Placed {
  _id: string;
  facilityId: string;
  facilityName: string;
}

export interface StockRow extends Placed {
  drugName: string;
  genericName?: string;
  drugCode?: string;
  doseForm?: string;
  strength?: string;
  classification?: string;
  category: string;
  currentQuantity: number;
  unit: string;
  /**
   * A row carries either this or minimumQuantity, not both, so a reader has to cope with either
   * one missing.
   */
  reorderLevel?: number;
  minimumQuantity?: number;
  scheduleClass?: string;
  isControlled?: boolean;
  status: string;
}

export interface BatchRow extends Placed {
  batchNumber: string;
  lotNumber?: string;
  /**
   * Points back to the StockRow by its _id.
   */
  stockItem: { id: string; drugName: string };
  expiryDate?: string;
  receivedDate: string;
  remainingQuantity: number;
  supplier?: string;
  status: string;
}

export interface ControlledRow extends Placed {
  actionDate: string;
  drugName: string;
  genericName?: string;
  drugCode?: string;
  scheduleClass: string;
  actionType: string;
  quantity: number;
  /**
   * What was left after this movement, not before it.
   */
  runningBalance: number;
  performedBy?: string;
  witnessedBy?: string;
  /**
   * The exact opposite of having a witness: it is true where witnessedBy is missing.
   */
  requiresReview: boolean;
}

/**
 * A stock row without its place and numbers. The usual quantity is the measure for what is on the
 * shelf and for the reorder level. The position in the list counts too: it goes into the ids and
 * decides which item is recalled and which field holds the threshold.
 */
type Drug = Partial<StockRow> & Pick<StockRow, 'drugName' | 'category' | 'unit'> & { usual: number };

/** Of morphine nobody has entered a class yet; it is on the register all the same. */
const DRUGS: Drug[] = [
  {
    drugName: 'Panadol',
    genericName: 'Paracetamol',
    drugCode: 'N02BE01',
    doseForm: 'Tablet',
    strength: '500mg',
    classification: 'Analgesic',
    category: 'tablets',
    unit: 'tablets',
    scheduleClass: 'unscheduled',
    usual: 4000,
  },
  {
    drugName: 'Amoxil',
    genericName: 'Amoxicillin',
    drugCode: 'J01CA04',
    doseForm: 'Capsule',
    strength: '500mg',
    classification: 'Antibiotic',
    category: 'capsules',
    unit: 'capsules',
    scheduleClass: 'S4',
    usual: 2400,
  },
  {
    drugName: 'Coartem',
    genericName: 'Artemether and lumefantrine',
    drugCode: 'P01BF01',
    doseForm: 'Tablet',
    strength: '20/120mg',
    classification: 'Antimalarial',
    category: 'tablets',
    unit: 'tablets',
    scheduleClass: 'S4',
    usual: 1800,
  },
  {
    drugName: 'Oral rehydration salts',
    drugCode: 'A07CA',
    doseForm: 'Powder',
    classification: 'Antidiarrheal',
    category: 'powders',
    unit: 'sachets',
    scheduleClass: 'unscheduled',
    usual: 900,
  },
  {
    drugName: 'Metformin Sandoz',
    genericName: 'Metformin',
    drugCode: 'A10BA02',
    doseForm: 'Tablet',
    strength: '850mg',
    classification: 'Antidiabetic',
    category: 'tablets',
    unit: 'tablets',
    scheduleClass: 'S4',
    usual: 1500,
  },
  {
    drugName: 'Ventolin',
    genericName: 'Salbutamol',
    drugCode: 'R03AC02',
    doseForm: 'Inhaler',
    strength: '100mcg',
    classification: 'Bronchodilator',
    category: 'spray',
    unit: 'inhalers',
    scheduleClass: 'S3',
    usual: 120,
  },
  {
    drugName: 'Morphine sulfate',
    genericName: 'Morphine',
    drugCode: 'N02AA01',
    doseForm: 'Ampoule',
    strength: '10mg/ml',
    category: 'injections',
    unit: 'ampoules',
    isControlled: true,
    usual: 80,
  },
  {
    drugName: 'Pethidine',
    genericName: 'Pethidine',
    drugCode: 'N02AB02',
    doseForm: 'Ampoule',
    strength: '100mg/2ml',
    classification: 'Opioid',
    category: 'injections',
    unit: 'ampoules',
    scheduleClass: 'S8',
    isControlled: true,
    usual: 40,
  },
  {
    drugName: 'Valium',
    genericName: 'Diazepam',
    drugCode: 'N05BA01',
    doseForm: 'Tablet',
    strength: '5mg',
    classification: 'Antianxiety',
    category: 'tablets',
    unit: 'tablets',
    scheduleClass: 's4',
    isControlled: true,
    usual: 300,
  },
];

/**
 * The order of the facilities is kept, and stock relies on it to find the third pharmacy.
 */
const pharmacies = (sample: Sample) => facilities(sample).filter(each => each.facilityType === 'pharmacy');

/** Nine medicines at each pharmacy: some run low, some are gone, one was recalled. */
export function stock(sample: Sample): StockRow[] {
  // The usual quantity is taken off before the rest of the drug is spread into the row, so it
  // doesn't end up in the stock.
  const dice = sample.dice('pharmacy stock');
  return pharmacies(sample).flatMap((pharmacy, at) =>
    DRUGS.map(({ usual, ...drug }, number): StockRow => {
      // One draw decides both: below 0.06 the item is gone, from there to 0.2 it is low, so 14 in
      // 100 are low. Only an item in good supply takes a second draw.
      const draw = dice.next();
      const isGone = draw < 0.06;
      const isLow = draw < 0.2;
      // Of a usual 4000, a low shelf holds 600, under the threshold of 1000, and a good one 1600
      // to 5600. Items 3 and 7 have the threshold as minimumQuantity. Item 4 of the third pharmacy
      // is recalled, unless the dice say it is gone, for that is asked first.
      return {
        _id: sampleId('pharmacy stock', `${pharmacy._id} ${number}`),
        facilityId: pharmacy._id,
        facilityName: pharmacy.name,
        ...drug,
        currentQuantity: isGone ? 0 : Math.round(usual * (isLow ? 0.15 : 0.4 + dice.next())),
        ...(number % 4 === 3 ? { minimumQuantity: usual * 0.25 } : { reorderLevel: usual * 0.25 }),
        status: isGone ? 'out_of_stock' : at === 2 && number === 4 ? 'recalled' : 'active',
      };
    }),
  );
}

/** Two deliveries of each medicine; some are past their date, others close to it. */
export function batches(sample: Sample): BatchRow[] {
  // The number runs on over the items of all pharmacies, not over the medicines of one.
  const dice = sample.dice('pharmacy batches');
  return stock(sample).flatMap((item, number) =>
    [0, 1].map((second): BatchRow => {
      const draw = dice.next();
      // Three in 100 have expired within the last 40 days or expire today, 11 in 100 have up to 90
      // days left, and the others at least 120.
      const days = draw < 0.03 ? -dice.int(0, 40) : draw < 0.14 ? dice.int(1, 90) : dice.int(120, 900);
      // Only the first delivery can be used up. For the second the dice are not even thrown, since
      // && stops before them.
      const isEmpty = second === 0 && dice.next() < 0.25;
      // Item 2 gives B24114 and B24117; steps of 7 and 3 keep the numbers of different items
      // apart. For the status a recall outranks an empty batch, and that outranks the date. A
      // batch with 0 days left counts as expired.
      return {
        _id: sampleId('pharmacy batch', `${number} ${second}`),
        facilityId: item.facilityId,
        facilityName: item.facilityName,
        batchNumber: `B${(24_100 + number * 7 + second * 3).toString()}`,
        ...(number % 3 === 0 && { lotNumber: `L-${1000 + number}` }),
        stockItem: { id: item._id, drugName: item.drugName },
        expiryDate: greenwichDay(sample, days),
        receivedDate: greenwichDay(sample, -dice.int(20, 400)),
        remainingQuantity: isEmpty ? 0 : Math.round(item.currentQuantity / 2),
        ...(number % 5 !== 4 && { supplier: number % 2 ? 'Area Medical Store' : 'Pacific Pharma' }),
        status:
          item.status === 'recalled' ? 'recalled' : isEmpty ? 'depleted' : days <= 0 ? 'expired' : 'active',
      };
    }),
  );
}

/**
 * The witness is the next name in the list, so nobody witnesses their own entry. The 3 in the
 * remainders below is the length of this list.
 */
const PEOPLE = ['Mary Kora', 'Peter Sui', 'Janet Mek'];

/** Each movement of what is controlled, with what was left after it. */
export function controlled(sample: Sample): ControlledRow[] {
  const dice = sample.dice('controlled drugs');
  // Items that are out of stock are left out, so each register starts from a balance above zero.
  const items = stock(sample).filter(each => each.isControlled && each.status === 'active');
  return items.flatMap((item, number) => {
    // The register is written backwards from what is on the shelf now, so that its newest row
    // agrees with the stock.
    let balance = item.currentQuantity;
    return Array.from({ length: 5 }, (_, back): ControlledRow => {
      // The fifth row is the oldest, and it is the delivery from which the others were dispensed.
      const isDelivery = back === 4;
      const quantity = isDelivery ? 50 : dice.int(1, 6);
      // Kept before the balance moves on. With 80 on the shelf and 4 dispensed last, the newest
      // row says 80 and the one before it 84.
      const runningBalance = balance;
      // Going back in time turns the signs round: what was dispensed is added again, what was
      // received is taken off.
      balance += isDelivery ? -quantity : quantity;
      const isWitnessed = dice.next() > 0.06;
      // Rows of one item lie three days apart. Where a medicine has no class of its own, as with
      // morphine, the register says S8.
      return {
        _id: sampleId('controlled log', `${number} ${back}`),
        facilityId: item.facilityId,
        facilityName: item.facilityName,
        actionDate: soFar(sample.time(-back * 3 - (number % 3), 9 + (number % 7), 15)),
        drugName: item.drugName,
        genericName: item.genericName,
        ...(number % 6 !== 5 && { drugCode: item.drugCode }),
        scheduleClass: item.scheduleClass ?? 'S8',
        actionType: isDelivery ? 'received' : 'dispensed',
        quantity,
        runningBalance,
        performedBy: PEOPLE[number % 3],
        ...(isWitnessed && { witnessedBy: PEOPLE[(number + 1) % 3] }),
        requiresReview: !isWitnessed,
      };
    });
  });
}
