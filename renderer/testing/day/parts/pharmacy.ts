import { pharmacyService } from '#areas/pharmacy/services/pharmacyService';
import { SAMPLE_PASSWORD } from '#servers/sample/people';
import type { Act, DayPart, Evening } from '../dayPart';
import { MEDICINES, ON_THE_SHELF } from '../medicines';

interface Batch {
  drugCode: string;
  batchNumber: string;
  quantity: number;
}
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

const handsOut = (by: string): Act => ({
  by,
  often: 5,
  async act({ pick, press, think, dice, colleague }) {
    const { rows } = await pharmacyService.getPendingDispensing({ limit: 100 });
    const line = pick(rows.filter(({ status }) => status === 'confirmed').flatMap(({ lines }) => lines));
    if (!line) return;
    await think();
    const left = (line.prescribed ?? 0) - line.dispensed;
    const quantity = dice.chance(0.7) ? left : 1 + dice.below(left);
    const facts = { order: line.orderId, drugCode: line.drugCode, quantity };
    if (line.isControlled) {
      const second = colleague(by === 'pharmacist' ? 'seniorpharmacist' : 'pharmacist').username;
      const isWitnessed = await press('witness', async () => {
        const { witnessToken } = await pharmacyService.witnessVerify(second, SAMPLE_PASSWORD);
        const entry = { medicineId: line.drugCode, orderId: line.orderId, quantityDispensed: quantity };
        return pharmacyService.createControlledLog({ ...entry, witnessToken });
      });
      if (!isWitnessed) return;
      await think();
    }
    const record = {
      ...{ orderId: line.orderId, drugCode: line.drugCode, drugName: line.name, unit: line.unit },
      ...{ quantityOrdered: line.prescribed ?? 0, quantityDispensed: quantity, dispensedBy: '' },
    };
    await press('dispense', () => pharmacyService.dispense(record, { dispensed: line.dispensed }), facts);
  },
});

/** What was surely written and what may have been, of the deeds about one medicine. */
function between(evening: Evening, what: string, drugCode: string): { least: number; most: number } {
  const own = evening.deeds(what).filter(({ facts }) => facts.drugCode === drugCode);
  const total = (...told: string[]) =>
    sum(own.filter(deed => told.includes(deed.told)).map(({ facts }) => Number(facts.quantity)));
  return { least: total('done'), most: total('done', 'unclear') };
}

export default {
  morning: ({ people }) => {
    const { facilityId } = people.pharmacist!;
    const shelf = MEDICINES.map(({ name, strength, drugCode, isControlledDrug }, at) => {
      const _id = `5b1f1a52-0000-4000-b000-00000000000${at}`;
      const product = { medicineId: drugCode, medicineName: name, drugCode, strength, isControlledDrug };
      return {
        ...{ _id, id: _id, ...product, dosageForm: 'tablet', unit: 'tablet', category: 'tablets' },
        ...{ batchNumber: 'FIRST', expiryDate: '2099-01-31', quantity: ON_THE_SHELF, reorderLevel: 5 },
        ...{ isActive: true, facilityId },
      };
    });
    return { 'pharmacy-stock': shelf };
  },

  acts: {
    'approves a prescription': {
      by: 'pharmacist',
      often: 6,
      async act({ pick, press }) {
        const { rows } = await pharmacyService.getPendingPrescriptions({ limit: 100 });
        const line = pick(rows.flatMap(({ lines }) => lines));
        if (line) await press('approve', () => pharmacyService.approvePrescription(line.orderId));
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
        await press(
          'receive',
          batchNumber =>
            pharmacyService.addStock({
              ...{ ...item, batchNumber, expiryDate: '2099-06-30', unit: 'tablet', category: 'tablets' },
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
        await press('count', () => pharmacyService.updateStock(id, { quantity: before - 2 }, counted), {
          drugCode: batch.drugCode,
          quantity: 2,
        });
      },
    },
    'writes something off': {
      by: 'seniorpharmacist',
      async act({ press, dice }) {
        const { drugCode } = dice.pick(MEDICINES.filter(({ isControlledDrug }) => !isControlledDrug));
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
          const came = between(evening, 'receive', drugCode);
          const gone = ['dispense', 'write off', 'count'].map(what => between(evening, what, drugCode));
          const [least, most] = [
            ON_THE_SHELF + came.least - sum(gone.map(each => each.most)),
            ON_THE_SHELF + came.most - sum(gone.map(each => each.least)),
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
          return total > quantity ? [`${total} of ${quantity} for order ${_id}`] : [];
        });
      },
    },
    'the register of controlled drugs agrees with the safe': {
      async broken({ records }) {
        const book = await records<Entry>('controlled-logs');
        const stock = await records<Batch>('pharmacy-stock');
        return MEDICINES.filter(({ isControlledDrug }) => isControlledDrug).flatMap(({ name, drugCode }) => {
          const own = book
            .filter(({ medicineId }) => medicineId === drugCode)
            .sort((a, b) => a.sequence - b.sequence);
          const last = own.at(-1);
          if (!last) return [];
          const held = sum(stock.filter(each => each.drugCode === drugCode).map(({ quantity }) => quantity));
          // Witnessed and not handed out yet: it has left the book, and still lies in the safe.
          const isOut = ({ orderId, dispensingId, isVoided, witnessVerified }: Entry) =>
            orderId && witnessVerified && !dispensingId && !isVoided;
          const onItsWay = sum(own.filter(isOut).map(({ quantityDispensed }) => quantityDispensed));
          return last.runningBalance + onItsWay === held
            ? []
            : [`${name}: ${held} in the safe, ${last.runningBalance} and ${onItsWay} in the book`];
        });
      },
    },
  },
} satisfies DayPart;
