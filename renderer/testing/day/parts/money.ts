import { depositsService } from '#areas/billing/services/depositsService';
import { invoicingService } from '#areas/billing/services/invoicingService';
import { patientService } from '#areas/patients/services/patientService';
import { idOf } from '#core/kit/answers';
import type { Act, DayPart } from '../dayPart';

interface Invoice {
  _id: string;
  totalAmount: number;
  paidAmount: number;
  balanceAmount: number;
  forgivenAmount?: number;
}
interface Payment {
  invoiceId?: string;
  depositId?: string;
  amount: number;
  kind: string;
}

const cents = (amounts: readonly unknown[]) =>
  amounts.reduce<number>((total, each) => total + Math.round(Number(each) * 100), 0);

const takesMoney = (by: string): Act => ({
  by,
  often: 4,
  async act({ pick, press, think, dice }) {
    const { rows } = await invoicingService.getFiltered({ tab: 'all', limit: 100 });
    const invoice = pick(rows.filter(({ balanceAmount = 0 }) => balanceAmount > 0));
    if (!invoice) return;
    await think();
    const owed = Number(invoice.balanceAmount);
    const amount = dice.chance(0.5) ? owed : Math.round(owed * 50) / 100;
    await press('pay', () => invoicingService.recordPayment(invoice.id, { amount, method: 'cash' }), {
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
        const invoice = pick(rows.filter(({ paidAmount = 0 }) => paidAmount > 0));
        if (!invoice) return;
        await think();
        const amount = dice.chance(0.5) ? Number(invoice.paidAmount) : 1;
        await press('refund', reason => invoicingService.refund(invoice.id, { amount, reason }), {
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
    'uses a deposit for an invoice': {
      by: 'billing',
      async act({ pick, press, think }) {
        const deposit = pick((await depositsService.listDeposits({ status: 'collected', limit: 100 })).rows);
        const { rows } = await invoicingService.getFiltered({ tab: 'all', limit: 100 });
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
          const { _id, totalAmount, paidAmount, balanceAmount, forgivenAmount = 0 } = invoice;
          const own = payments.filter(({ invoiceId }) => invoiceId === _id);
          const booked = cents(own.map(({ amount }) => amount));
          const cash = cents(own.filter(({ kind }) => kind !== 'deposit').map(({ amount }) => amount));
          const told = (what: string, ...ways: string[]) =>
            cents(
              deeds(what)
                .filter(({ facts, told: how }) => facts.invoice === _id && ways.includes(how))
                .map(({ facts }) => facts.amount),
            );
          const least = told('pay', 'done') - told('refund', 'done', 'unclear');
          const most = told('pay', 'done', 'unclear') - told('refund', 'done');
          return [
            ...(booked === cents([paidAmount]) ? [] : [`${_id} has ${paidAmount} paid, the books ${booked}`]),
            ...(cents([balanceAmount]) === cents([totalAmount]) - cents([paidAmount, forgivenAmount])
              ? []
              : [`${_id} has a balance of ${balanceAmount}`]),
            ...(cash >= least && cash <= most
              ? []
              : [`${_id}: ${cash} cents came, people were told ${least} to ${most}`]),
          ];
        });
      },
    },
    'invoices and deposits are there once': {
      async broken({ records, deeds, once }) {
        const invoices = await records<{ lineItems: { description: string }[] }>('invoices');
        const deposits = await records('advance-deposits');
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
