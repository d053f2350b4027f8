/*
 * Acts out a working day in billing and checks afterwards that the records add up. Most acts read
 * a list through a service, pick a row, pause with `think` and then `press` a named button, so the
 * row may be out of date by the time the button is pressed. The promises read the stored records
 * and compare them with `deeds`, which are looked up by that button name and by the facts handed
 * to `press`. A button or a fact must therefore be renamed in both places. Money is compared in
 * whole cents.
 */
import { chargesService } from '#areas/billing/services/chargesService';
import { depositsService, leftOfDeposit } from '#areas/billing/services/depositsService';
import { invoicingService } from '#areas/billing/services/invoicingService';
import { writeOffsService } from '#areas/billing/services/writeOffsService';
import { inpatientAdmissionsService } from '#areas/inpatient/services/inpatientAdmissionsService';
import { patientService } from '#areas/patients/services/patientService';
import { idOf } from '#core/kit/answers';
import { today } from '#core/kit/dates';
import type { Act, DayPart } from '../dayPart';

/**
 * `lineItems[].id` is matched against a charge's `_id`. The optional amounts count as zero when
 * they are absent, and a set `deletedAt` takes the invoice out of the count of billed services.
 */
interface Invoice {
  _id: string;
  deletedAt?: string;
  lineItems: { id: string; description: string }[];
  writtenOffAmount?: number;
  totalAmount: number;
  paidAmount: number;
  balanceAmount: number;
  forgivenAmount?: number;
}
interface Charge {
  _id: string;
  status: string;
  description: string;
  sourceId?: string;
}
/**
 * `remainderOf` is set on a deposit that was split off from another one. Such a deposit has no
 * incoming payment of its own and was not taken at the desk, so two of the promises treat it
 * differently.
 */
interface Deposit {
  _id: string;
  amount: number;
  refundedAmount?: number;
  remainderOf?: string;
  notes?: string;
}
/**
 * A row is tied to an invoice or to a deposit by whichever id it carries. The checks tell two
 * kinds apart: 'deposit' is money moved over from a deposit, 'collected' is money booked on a
 * deposit itself.
 */
interface Payment {
  invoiceId?: string;
  depositId?: string;
  amount: number;
  kind: string;
}

/**
 * Rounds each amount before adding, so that fractions cannot pile up: 19.99 * 100 is
 * 1998.9999999999998 and becomes 1999. A missing amount makes the total NaN, which equals nothing
 * and lies in no range, so the check that uses it reports a problem.
 */
const cents = (amounts: readonly unknown[]) =>
  amounts.reduce<number>((total, each) => total + Math.round(Number(each) * 100), 0);

/**
 * Builds the same act for two roles, so that cashier and desk can both go for the same open
 * invoice.
 */
const takesMoney = (by: string): Act => ({
  by,
  often: 4,
  async act({ pick, press, think, dice }) {
    const { rows } = await invoicingService.getFiltered({ tab: 'all', limit: 100 });
    // Settled invoices are left out, and a missing balance counts as settled. With nothing open,
    // `invoice` is undefined and the act ends without a press.
    const invoice = pick(rows.filter(({ balanceAmount = 0 }) => balanceAmount > 0));
    if (!invoice) return;
    await think();
    const owed = Number(invoice.balanceAmount);
    // Half of the time the whole balance is paid, otherwise half of it rounded to a cent: 25.50
    // gives 1275 / 100 = 12.75. A balance of 0.01 still gives 0.01, so a payment is never zero.
    const amount = dice.chance(0.5) ? owed : Math.round(owed * 50) / 100;
    const payment = { amount, method: dice.pick(['cash', 'credit_card']) };
    // `invoice` and `amount` are repeated as facts because the promise about invoices adds up the
    // 'pay' deeds by exactly these two keys.
    await press('pay', () => invoicingService.recordPayment(invoice.id, payment, invoice), {
      invoice: invoice.id,
      amount,
    });
  },
});

export default {
  acts: {
    'writes an invoice': {
      by: 'billing',
      often: 3,
      async act({ pick, press, dice }) {
        const patient = pick((await patientService.getAll({ limit: 100 })).rows);
        if (!patient) return;
        const [unitPrice, quantity] = [10 + dice.below(9000) / 100, 1 + dice.below(3)];
        // `press` hands its callback a text that ends up as the description of the first line. The
        // promise 'invoices and deposits are there once' looks for it there, so it must be stored
        // unchanged.
        await press('invoice', description =>
          invoicingService.create({
            patientId: idOf(patient),
            lineItems: [{ description, quantity, unitPrice }],
          }),
        );
      },
    },
    'the cashier takes money': takesMoney('billing'),
    'the desk takes money': takesMoney('frontdesk'),
    'gives money back': {
      by: 'billing',
      async act({ pick, press, think, dice }) {
        const { rows } = await invoicingService.getFiltered({ tab: 'all', limit: 100 });
        // Only an invoice with money on it can give some back. The amount is either all that was
        // paid or 1, which leaves room for several refunds on one invoice.
        const invoice = pick(rows.filter(({ paidAmount = 0 }) => paidAmount > 0));
        if (!invoice) return;
        await think();
        const amount = dice.chance(0.5) ? Number(invoice.paidAmount) : 1;
        await press('refund', reason => invoicingService.refund(invoice.id, { amount, reason }, invoice), {
          invoice: invoice.id,
          amount,
        });
      },
    },
    'takes a deposit': {
      by: 'billing',
      async act({ pick, press, dice }) {
        const patient = pick((await patientService.getAll({ limit: 100 })).rows);
        const amount = 20 + dice.below(5000) / 100;
        if (patient)
          await press('deposit', notes =>
            depositsService.collectDeposit({
              patientId: idOf(patient),
              amount,
              paymentMethod: 'cash',
              notes,
            }),
          );
      },
    },
    'gives back a part of a deposit': {
      by: 'billing',
      async act({ pick, press, think, dice }) {
        const deposit = pick((await depositsService.listDeposits({ status: 'collected', limit: 100 })).rows);
        // Without a deposit `left` is 0, so the next line ends the act both when there is none and
        // when one has been used up.
        const left = deposit ? leftOfDeposit(deposit) : 0;
        if (!deposit || left === 0) return;
        await think();
        const amount = dice.chance(0.5) ? left : 1;
        const facts = { deposit: deposit.id, amount };
        await press(
          'give back',
          reason => depositsService.refundDeposit(deposit.id, { amount, reason }, deposit),
          facts,
        );
      },
    },
    'charges a service': {
      by: 'frontdesk',
      often: 2,
      async act({ pick, press, dice }) {
        const stay = pick(await inpatientAdmissionsService.getActive());
        if (!stay) return;
        const charge = { encounterId: stay._id, patientId: stay.patientId, encounterType: 'inpatient' };
        const price = { quantity: 1 + dice.below(2), unitPrice: 5 + dice.below(5000) / 100 };
        // No facts are passed here. The description alone ties the press to its charge, and `once`
        // compares the two at the end of the day.
        await press('charge', description =>
          chargesService.postCharge({
            ...charge,
            ...price,
            description,
            category: 'procedure',
            payerType: 'patient',
            serviceDate: today(),
          }),
        );
      },
    },
    'bills a stay': {
      by: 'billing',
      async act({ pick, press, think }) {
        const account = pick(await chargesService.listChargeAccounts());
        if (!account) return;
        await think();
        // Pressed without facts, since its outcome is judged from the records alone: each billed
        // charge has to stand on exactly one invoice that is not deleted.
        await press('bill', () => invoicingService.consolidateEncounter(account.encounterId));
      },
    },
    'deletes an invoice': {
      by: 'billing',
      async act({ pick, press, think }) {
        const { rows } = await invoicingService.getFiltered({ tab: 'pending', limit: 100 });
        const invoice = pick(rows);
        if (!invoice) return;
        await think();
        await press('delete invoice', () => invoicingService.delete(invoice.id));
      },
    },
    'asks to give up a part': {
      by: 'frontdesk',
      async act({ pick, press, think }) {
        const { rows } = await invoicingService.getFiltered({ tab: 'all', limit: 100 });
        // The balance must be above 1 because exactly 1 is asked for, so the request stays below
        // what was owed when the list was read.
        const invoice = pick(rows.filter(({ balanceAmount = 0 }) => balanceAmount > 1));
        if (!invoice) return;
        await think();
        const asked = { invoiceId: invoice.id, reason: 'small_balance', amount: 1 };
        await press('write off', reasonDetail => writeOffsService.raiseWriteOff({ ...asked, reasonDetail }));
      },
    },
    'decides on what is given up': {
      by: 'billing',
      async act({ pick, press, think }) {
        const asked = pick((await writeOffsService.list({ limit: 100 })).rows);
        if (!asked) return;
        await think();
        // Both tests look at the row as it was read before the pause. A request approved here is
        // therefore not applied in the same run; a later run has to pick it again. A request in
        // another state is left alone.
        if (asked.status === 'pending_approval')
          await press('approve', mark => writeOffsService.approve(asked.id, mark));
        if (asked.status === 'approved') await press('apply', () => writeOffsService.apply(asked.id));
      },
    },
    'uses a deposit for an invoice': {
      by: 'billing',
      async act({ pick, press, think }) {
        const deposit = pick((await depositsService.listDeposits({ status: 'collected', limit: 100 })).rows);
        const { rows } = await invoicingService.getFiltered({ tab: 'all', limit: 100 });
        // The invoice must belong to the patient who paid the deposit. If no deposit was picked,
        // the comparison runs against undefined, and the test below ends the act whatever was
        // found.
        const invoice = pick(
          rows.filter(each => (each.balanceAmount ?? 0) > 0 && each.patientId === deposit?.patientId),
        );
        if (!deposit || !invoice) return;
        await think();
        await press('use deposit', () => depositsService.applyDepositToInvoice(deposit.id, invoice.id));
      },
    },
  },

  promises: {
    'each invoice agrees with the money that came and went': {
      async broken({ records, deeds }) {
        const payments = await records<Payment>('payments');
        return (await records<Invoice>('invoices')).flatMap(invoice => {
          const { _id, totalAmount, paidAmount, balanceAmount } = invoice;
          const { forgivenAmount = 0, writtenOffAmount = 0 } = invoice;
          // Two sums come from the same rows: `booked` takes them all and must equal `paidAmount`,
          // while `cash` leaves out what came from a deposit, because nobody pressed 'pay' for
          // that.
          const own = payments.filter(({ invoiceId }) => invoiceId === _id);
          const booked = cents(own.map(({ amount }) => amount));
          const cash = cents(own.filter(({ kind }) => kind !== 'deposit').map(({ amount }) => amount));
          const told = (what: string, ...ways: string[]) =>
            cents(
              deeds(what)
                .filter(({ facts, told: how }) => facts.invoice === _id && ways.includes(how))
                .map(({ facts }) => facts.amount),
            );
          // An unclear press may or may not have been written, so it widens the range. With 50
          // paid for certain, 20 unclear and an unclear refund of 1, `least` is 5000 - 100 = 4900
          // cents and `most` is 7000 - 0 = 7000. Refunds have to be booked as negative payments
          // for `cash` to fit.
          const least = told('pay', 'done') - told('refund', 'done', 'unclear');
          const most = told('pay', 'done', 'unclear') - told('refund', 'done');
          // The three checks are independent, so one invoice can give up to three messages. For
          // the balance, a total of 100 with 60 paid, 10 forgiven and 5 written off must leave
          // 10000 - 7500 = 2500 cents.
          return [
            ...(booked === cents([paidAmount]) ? [] : [`${_id} has ${paidAmount} paid, the books ${booked}`]),
            ...(cents([balanceAmount]) ===
            cents([totalAmount]) - cents([paidAmount, forgivenAmount, writtenOffAmount])
              ? []
              : [`${_id} has a balance of ${balanceAmount}`]),
            ...(cash >= least && cash <= most
              ? []
              : [`${_id}: ${cash} cents came, people were told ${least} to ${most}`]),
          ];
        });
      },
    },
    'each service is on one bill, or waits for one': {
      async broken({ records, deeds, once }) {
        const charges = await records<Charge>('charge-items');
        // Deleting an invoice must set its charges free again, so the lines of deleted invoices do
        // not count.
        const invoices = (await records<Invoice>('invoices')).filter(({ deletedAt }) => !deletedAt);
        const lines = invoices.flatMap(({ lineItems }) => lineItems.map(({ id }) => id));
        // Charges without a source are dropped here; otherwise they would all look like repeats of
        // one another.
        const sources = charges.flatMap(({ sourceId }) => sourceId ?? []);
        return [
          ...charges.flatMap(({ _id, status, description }) => {
            const count = lines.filter(id => id === _id).length;
            // A billed charge needs exactly one line, and a charge in any other status needs none.
            // This catches a double bill as well as a charge that was marked as billed without an
            // invoice.
            const isRight = count === (status === 'billed' ? 1 : 0);
            return isRight ? [] : [`${description} is ${status}, and stands on ${count} invoices`];
          }),
          ...sources
            .filter((id, at) => sources.indexOf(id) !== at)
            .map(id => `what was done as ${id} is charged twice`),
          ...once(
            deeds('charge'),
            charges.map(({ description }) => description),
          ),
        ];
      },
    },
    'what is left of a deposit is what came and did not go back': {
      async broken({ records, deeds }) {
        const payments = (await records<Payment>('payments')).filter(({ kind }) => kind === 'collected');
        return (await records<Deposit>('advance-deposits')).flatMap(deposit => {
          const { _id, amount, refundedAmount = 0, remainderOf } = deposit;
          const came = cents(payments.filter(({ depositId }) => depositId === _id).map(each => each.amount));
          // For a deposit of 50 with 10 given back, `left` is 4000 cents, and the collected rows
          // must add up to 5000 - 1000. A remainder has no incoming row, so its rows may only show
          // what was given back: -1000 for the same refund.
          const left = cents([amount]) - cents([refundedAmount]);
          // What an invoice did not need came with the deposit that it was a part of.
          const isRight = remainderOf ? came === -cents([refundedAmount]) : came === left;
          const told = (...ways: string[]) =>
            cents(
              deeds('give back')
                .filter(({ facts, told: how }) => facts.deposit === _id && ways.includes(how))
                .map(({ facts }) => facts.amount),
            );
          // Refunds only add up, so the certain ones are the lower limit and the unclear ones
          // raise the upper limit alone.
          const back = cents([refundedAmount]);
          return [
            ...(isRight ? [] : [`${_id} holds ${left} cents, the books ${came}`]),
            ...(back >= told('done') && back <= told('done', 'unclear')
              ? []
              : [`${_id}: ${back} cents went back, people were told ${told('done')}`]),
          ];
        });
      },
    },
    'invoices and deposits are there once': {
      async broken({ records, deeds, once }) {
        // Deleted invoices stay in this list, unlike in the promise about services, because an
        // invoice that was written and later deleted was still written once.
        const invoices = await records<Invoice>('invoices');
        const deposits = await records<Deposit>('advance-deposits');
        return [
          ...once(
            deeds('invoice'),
            invoices.map(({ lineItems }) => lineItems[0]?.description),
          ),
          // What an invoice did not need stands there as a deposit of its own.
          ...once(
            deeds('deposit'),
            deposits.filter(({ remainderOf }) => !remainderOf).map(({ notes }) => notes),
          ),
        ];
      },
    },
  },
} satisfies DayPart;
