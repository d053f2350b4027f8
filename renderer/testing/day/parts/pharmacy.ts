/*
 * Acts out a day at the pharmacy, from approving prescriptions to supplying wards and selling over
 * the counter, and checks the stock at the end. The morning puts the same quantity of each
 * medicine on the shelf. Acts that move shelf stock pass the drug and the quantity, or several
 * drugs as `parts`, as facts to `press`. `between` turns these into a lower and an upper limit,
 * and the shelf promise compares them with what is held. The other promises compare stored records
 * with each other, or look for the text that `press` gave to a deed.
 */
import { patientService } from '#areas/patients/services/patientService';
import { pharmacyService } from '#areas/pharmacy/services/pharmacyService';
import { orderIdsOf } from '#areas/pharmacy/services/prescriptionRows';
import { idOf } from '#core/kit/answers';
import { SAMPLE_PASSWORD } from '#servers/sample/people';
import type { Act, DayPart, Evening } from '../dayPart';
import { MEDICINES, ON_THE_SHELF } from '../medicines';

/**
 * One medicine can lie on the shelf in several batches, so the promises add up the batches by
 * `drugCode` before they compare.
 */
interface Batch {
  drugCode: string;
  batchNumber: string;
  quantity: number;
}
/**
 * `sequence` gives the order of the entries for a medicine, and the `runningBalance` of the last
 * one is what the book says is left. An entry without a `dispensingId` has not been handed out
 * yet.
 */
interface Entry {
  medicineId: string;
  runningBalance: number;
  sequence: number;
  quantityDispensed: number;
  orderId?: string;
  dispensingId?: string;
  isVoided?: boolean;
  witnessVerified?: boolean;
}

const sum = (numbers: readonly number[]) => numbers.reduce((total, each) => total + each, 0);

interface Requisition {
  _id: string;
  items: { quantityRequested: number; quantityIssued: number }[];
}

/**
 * Counting, selling, writing off and supplying wards keep to these medicines. In this day,
 * controlled ones leave the shelf only through `handsOut`, with a witness.
 */
const IN_THE_OPEN = MEDICINES.filter(({ isControlledDrug }) => !isControlledDrug);

/** All that is left, or a part: a colleague may have the same requisition open. */
const suppliesAWard = (by: string): Act => ({
  by,
  often: 2,
  async act({ pick, press, think, dice }) {
    const query = { status: 'submitted,partially_issued', limit: 100 };
    const requisition = pick((await pharmacyService.getWardRequisitions(query)).rows);
    // Takes the first item that is not fully issued yet. When no requisition was picked, the
    // result is undefined as well, so the one test below covers both cases and makes
    // `requisition!` sound further down.
    const item = requisition?.items.find(({ quantity, issued }) => issued < quantity);
    if (!item) return;
    await think();
    const { drugCode, medicineName } = item;
    const left = item.quantity - item.issued;
    const quantity = dice.chance(0.6) ? left : 1 + dice.below(left);
    const items = [{ drugCode, medicineName, quantity, requisitionItemId: item.id }];
    const issue = { wardId: requisition!.wardId, requisitionId: requisition!.id, items };
    // The quantity in the facts is the one asked for in this press, not the total of the
    // requisition, because the shelf promise adds up the 'supply' deeds.
    await press('supply', () => pharmacyService.issueWardStock(issue), { drugCode, quantity });
  },
});

/**
 * Builds the act for two roles, who work from the same list of pending lines and may reach for the
 * same one.
 */
const handsOut = (by: string): Act => ({
  by,
  often: 5,
  async act({ pick, press, think, dice, colleague }) {
    const { rows } = await pharmacyService.getPendingDispensing({ limit: 100 });
    const line = pick(rows.filter(({ status }) => status === 'confirmed').flatMap(({ lines }) => lines));
    if (!line) return;
    await think();
    // A line without a prescribed quantity counts as 0. Mostly all that is left is handed out;
    // otherwise a part, so that an order can take several turns.
    const left = (line.prescribed ?? 0) - line.dispensed;
    const quantity = dice.chance(0.7) ? left : 1 + dice.below(left);
    const facts = { order: line.orderId, drugCode: line.drugCode, quantity };
    if (line.isControlled) {
      // The witness comes from the other role, so nobody witnesses their own handing out.
      const second = colleague(by === 'pharmacist' ? 'seniorpharmacist' : 'pharmacist').username;
      // Verifying and writing the register entry share one press, since the entry needs the token.
      // If that press does not succeed, nothing may be dispensed, so the act ends. No drug or
      // quantity is passed as a fact: the shelf changes only with 'dispense', and counting both
      // would take the tablets off twice.
      const isWitnessed = await press('witness', async () => {
        const { witnessToken } = await pharmacyService.witnessVerify(second, SAMPLE_PASSWORD);
        const entry = { medicineId: line.drugCode, orderId: line.orderId, quantityDispensed: quantity };
        return pharmacyService.createControlledLog({ ...entry, witnessToken });
      });
      if (!isWitnessed) return;
      await think();
    }
    const record = {
      orderId: line.orderId,
      drugCode: line.drugCode,
      drugName: line.name,
      unit: line.unit,
      quantityOrdered: line.prescribed ?? 0,
      quantityDispensed: quantity,
      dispensedBy: '',
    };
    // The quantity already dispensed goes along as it was seen before the pause, which shows what
    // this decision was based on.
    await press('dispense', () => pharmacyService.dispense(record, { dispensed: line.dispensed }), facts);
  },
});

type Parts = Readonly<Record<string, number>>;
/**
 * Adds up the lines by medicine: A 2, B 1 and A 3 become A 5 and B 1. The keys are medicine ids,
 * while `between` looks them up by drug code, so the two must be the same text.
 */
const partsOf = (lines: readonly { medicineId?: unknown; quantity?: unknown }[]): Parts =>
  lines.reduce<Record<string, number>>((parts, { medicineId, quantity }) => {
    const code = String(medicineId);
    return { ...parts, [code]: (parts[code] ?? 0) + Number(quantity) };
  }, {});

/** What was surely written and what may have been, of the deeds about one medicine. */
function between(evening: Evening, what: string, drugCode: string): { least: number; most: number } {
  // Facts come in two shapes. With `parts`, the quantity of this medicine is read from the map;
  // otherwise the single `quantity` counts if the code fits. A deed about another medicine adds 0.
  const quantityIn = ({ parts, drugCode: code, quantity }: Record<string, unknown>) =>
    parts ? ((parts as Parts)[drugCode] ?? 0) : code === drugCode ? Number(quantity) : 0;
  const total = (...told: string[]) =>
    sum(
      evening
        .deeds(what)
        .filter(deed => told.includes(deed.told))
        .map(({ facts }) => quantityIn(facts)),
    );
  return { least: total('done'), most: total('done', 'unclear') };
}

export default {
  morning: ({ people }) => {
    const { facilityId } = people.pharmacist!;
    const shelf = MEDICINES.map(({ name, strength, drugCode, isControlledDrug }, at) => {
      const _id = `5b1f1a52-0000-4000-b000-00000000000${at}`;
      // `medicineId` is set to the drug code on purpose: the sales and the register of controlled
      // drugs are matched to medicines by that equality.
      const product = { medicineId: drugCode, medicineName: name, drugCode, strength, isControlledDrug };
      return {
        _id,
        id: _id,
        ...product,
        dosageForm: 'tablet',
        unit: 'tablet',
        category: 'tablets',
        batchNumber: 'FIRST',
        expiryDate: '2099-01-31',
        quantity: ON_THE_SHELF,
        reorderLevel: 5,
        sellingPrice: 2,
        isActive: true,
        facilityId,
      };
    });
    return { 'pharmacy-stock': shelf };
  },

  acts: {
    'approves a prescription': {
      by: 'pharmacist',
      often: 6,
      async act({ pick, press, think }) {
        const row = pick((await pharmacyService.getPendingPrescriptions({ limit: 100 })).rows);
        if (!row) return;
        await think();
        await press('approve', async () => {
          // The check comes first, and its answer goes along with each approval. One row can stand
          // for several orders, which are approved side by side. If one of them fails, the whole
          // press fails, although the others have already been sent.
          const decidedOn = await pharmacyService.needUndecided(row);
          const steps = orderIdsOf(row).map(id => pharmacyService.approvePrescription(id, decidedOn));
          return (await Promise.all(steps))[0];
        });
      },
    },
    'a pharmacist hands out a medicine': handsOut('pharmacist'),
    'another one hands out a medicine': handsOut('seniorpharmacist'),
    'receives a delivery': {
      by: 'seniorpharmacist',
      async act({ press, dice }) {
        const { name, strength, drugCode, isControlledDrug } = dice.pick(MEDICINES);
        const quantity = 10 + dice.below(20);
        const item = {
          medicineId: drugCode,
          medicineName: name,
          strength,
          drugCode,
          isControlledDrug,
          quantity,
        };
        // The text from `press` serves as the batch number, by which 'deliveries are there once'
        // finds the delivery again. It must therefore not be replaced or merged into another
        // batch.
        await press(
          'receive',
          batchNumber =>
            pharmacyService.addStock({
              ...item,
              batchNumber,
              expiryDate: '2099-06-30',
              unit: 'tablet',
              category: 'tablets',
              dosageForm: 'tablet',
            }),
          { drugCode, quantity },
        );
      },
    },
    'counts a shelf': {
      by: 'pharmacist',
      async act({ pick, press, think }) {
        const { rows } = await pharmacyService.getStockInventory({ limit: 100 });
        const batch = pick(rows.filter(({ isControlledDrug }) => !isControlledDrug));
        if (!batch) return;
        await think();
        // Two are broken; whoever writes down an old number would bring back what was handed out since.
        const [before, id] = [Number(batch.quantity), String(batch._id)];
        const counted = { quantity: before, search: String(batch.drugCode) };
        // The new total is written, but the facts carry the difference, because 'count' is summed
        // as stock that has gone. A batch of 40 is set to 38 and reported as 2.
        await press('count', () => pharmacyService.updateStock(id, { quantity: before - 2 }, counted), {
          drugCode: batch.drugCode,
          quantity: 2,
        });
      },
    },
    'a ward asks for a medicine': {
      by: 'headnurse',
      async act({ pick, press, dice }) {
        const ward = pick(await pharmacyService.getSuppliedWards());
        if (!ward) return;
        const { name: medicineName, drugCode } = dice.pick(IN_THE_OPEN);
        const items = [{ drugCode, medicineName, quantityRequested: 4 + dice.below(6) }];
        // One item per requisition is enough here, and the promise about wards relies on it by
        // looking at the first item only.
        await press('ask', notes => pharmacyService.createWardRequisition({ wardId: ward.id, items, notes }));
      },
    },
    'a pharmacist supplies a ward': suppliesAWard('pharmacist'),
    'another one supplies a ward': suppliesAWard('seniorpharmacist'),
    'sells over the counter': {
      by: 'seniorpharmacist',
      async act({ pick, press, dice, think }) {
        const patientId = idOf(pick((await patientService.getAll({ limit: 100 })).rows));
        if (!patientId) return;
        const { drugCode } = dice.pick(IN_THE_OPEN);
        await press('put into a cart', () =>
          pharmacyService.addToCart(drugCode, 1 + dice.below(3), patientId),
        );
        // The cart is read again because it may still hold things from an earlier sale that was
        // not finished. The sale covers all of them, so the facts are made from the cart and not
        // from the one medicine picked above.
        const { items = [] } = await pharmacyService.getCart(patientId);
        if (items.length === 0) return;
        await think();
        await press(
          'sell',
          notes => pharmacyService.billingCheckout({ patientId, paymentMethod: 'cash', notes }),
          { parts: partsOf(items) },
        );
      },
    },
    'takes a sale back': {
      by: 'seniorpharmacist',
      async act({ pick, press, think }) {
        const { rows } = await pharmacyService.getBillingList({ limit: 100, status: 'pending' });
        const sale = pick(rows);
        if (!sale) return;
        await think();
        // Taking back a sale returns its medicines to the shelf. The parts are built in the same
        // way as for 'sell', so that a sale and its return cancel each other out.
        await press('take back', reason => pharmacyService.deleteInvoice(idOf(sale), reason), {
          parts: partsOf(sale.lineItems as { medicineId: string; quantity: number }[]),
        });
      },
    },
    'writes something off': {
      by: 'seniorpharmacist',
      async act({ press, dice }) {
        const { drugCode } = dice.pick(IN_THE_OPEN);
        const quantity = 1 + dice.below(4);
        await press(
          'write off',
          reason => pharmacyService.createWriteOff({ medicineId: drugCode, quantity, reason }),
          { drugCode, quantity },
        );
      },
    },
  },

  promises: {
    'the shelves hold what came less what went': {
      async broken(evening) {
        const stock = await evening.records<Batch>('pharmacy-stock');
        return MEDICINES.flatMap(({ name, drugCode }) => {
          const held = sum(stock.filter(each => each.drugCode === drugCode).map(({ quantity }) => quantity));
          // The names must be the ones given to `press`. A misspelt one finds no deeds and counts
          // as zero without any error.
          const of = (...deeds: string[]) => deeds.map(what => between(evening, what, drugCode));
          const came = of('receive', 'take back');
          const gone = of('dispense', 'write off', 'count', 'supply', 'sell');
          // The lowest stock assumes the least came and the most went, the highest the reverse.
          // With 10 received, 4 surely dispensed and 3 unclear, the shelf must hold between 3 and
          // 6 more than in the morning.
          const [least, most] = [
            ON_THE_SHELF + sum(came.map(each => each.least)) - sum(gone.map(each => each.most)),
            ON_THE_SHELF + sum(came.map(each => each.most)) - sum(gone.map(each => each.least)),
          ];
          return held >= least && held <= most
            ? []
            : [`${held} ${name} on the shelf, and it should be ${least} to ${most}`];
        });
      },
    },
    'deliveries are there once': {
      broken: async ({ records, deeds, once }) =>
        once(
          deeds('receive'),
          (await records('pharmacy-stock')).map(({ batchNumber }) => batchNumber),
        ),
    },
    'nobody gets more than was prescribed': {
      async broken({ records }) {
        const handedOut = await records<{ orderId: string; quantityDispensed: number }>('dispensings');
        return (await records<{ _id: string; quantity: number }>('orders')).flatMap(({ _id, quantity }) => {
          const own = handedOut.filter(({ orderId }) => orderId === _id);
          const total = sum(own.map(({ quantityDispensed }) => quantityDispensed));
          // Less than prescribed is fine, since an order may be handed out in parts or not
          // finished by the evening.
          return total > quantity ? [`${total} of ${quantity} for order ${_id}`] : [];
        });
      },
    },
    'a ward gets what it has asked for, once': {
      async broken({ records }) {
        const issues = await records<{ requisitionId?: string; items: { quantity: number }[] }>(
          'ward-issues',
        );
        const stock = await records<Batch>('ward-stock');
        const requisitions = await records<Requisition>('ward-requisitions');
        // No act here takes anything out of a ward's stock, so all that was issued must still be
        // there. An act that uses up ward stock would have to be counted in this comparison.
        const issued = sum(issues.flatMap(({ items }) => items.map(({ quantity }) => quantity)));
        const held = sum(stock.map(({ quantity }) => quantity));
        return [
          ...(issued === held ? [] : [`${issued} were issued to wards, which have ${held}`]),
          ...requisitions.flatMap(({ _id, items: [item] }) => {
            const own = issues.filter(({ requisitionId }) => requisitionId === _id);
            const got = sum(own.flatMap(({ items }) => items.map(({ quantity }) => quantity)));
            // Two things can go wrong: more was issued than requested, or the requisition's own
            // count differs from its issues. With 6 requested and two issues of 4, `got` is 8 and
            // the first test reports it, even if the requisition says 8 too.
            return item && (got > item.quantityRequested || got !== item.quantityIssued)
              ? [
                  `${got} of ${item.quantityRequested} for requisition ${_id}, which says ${item.quantityIssued}`,
                ]
              : [];
          }),
        ];
      },
    },
    'what was sold stands on one invoice': {
      broken: async ({ records, deeds, once }) =>
        once(
          deeds('sell'),
          (await records('pharmacy-sales')).map(({ notes }) => notes),
        ),
    },
    'the register of controlled drugs agrees with the safe': {
      async broken({ records }) {
        const book = await records<Entry>('controlled-logs');
        const stock = await records<Batch>('pharmacy-stock');
        return MEDICINES.filter(({ isControlledDrug }) => isControlledDrug).flatMap(({ name, drugCode }) => {
          // `filter` makes a new array, so sorting it leaves `book` as it was. The order matters,
          // because only the last entry holds the current balance.
          const own = book
            .filter(({ medicineId }) => medicineId === drugCode)
            .sort((a, b) => a.sequence - b.sequence);
          const last = own.at(-1);
          // Without an entry there is no balance to compare with, so a medicine nobody has
          // witnessed or logged is passed over.
          if (!last) return [];
          const held = sum(stock.filter(each => each.drugCode === drugCode).map(({ quantity }) => quantity));
          // Witnessed and not handed out yet: it has left the book, and still lies in the safe.
          const isOut = ({ orderId, dispensingId, isVoided, witnessVerified }: Entry) =>
            orderId && witnessVerified && !dispensingId && !isVoided;
          // With 30 in the safe and 4 witnessed, the book says 26, and 26 + 4 = 30 agrees. Once
          // the 4 are handed out, the entry has a `dispensingId` and drops out of this sum, and
          // the safe must hold 26.
          const onItsWay = sum(own.filter(isOut).map(({ quantityDispensed }) => quantityDispensed));
          return last.runningBalance + onItsWay === held
            ? []
            : [`${name}: ${held} in the safe, ${last.runningBalance} and ${onItsWay} in the book`];
        });
      },
    },
  },
} satisfies DayPart;
