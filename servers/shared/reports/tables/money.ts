/*
 * Turns a facility's invoices, payments and pharmacy sales into the rows of the finance reports.
 * Tables over a period draw on two filters, one by the date on the invoice and one by the moment a
 * payment was recorded, so billed and received money are dated apart. The ageing table instead
 * takes what is open up to the period's end and measures it against today. The map at the end ties
 * a report's key to the function that builds its rows.
 */
import { SHORT_MONTHS } from '#core/kit/dates';
import { inWords } from '#core/kit/words';
import { isBill } from '#servers/shared/billing/owed';
import type { Call } from '../../../kit/routes';
import type { Fields } from '../../../kit/table';
import type { Sale } from '../../../sample/pharmacySales';
import { AGES, invoicesOf, isVoid, revenueOf } from '../../billing/invoices';
import { OWED, sum } from '../../billing/money';
import { pharmacyOf } from '../../pharmacyShelves';
import { eachDay, groupsOf, type ReportDays, share } from '../days';
import { daysBetween, newest, type ReportTable, rowsIn } from './people';

/**
 * Void invoices and drafts drop out here, before dates are looked at, so a table built on this
 * needs no check of its own.
 */
const invoicesHere = (call: Call) =>
  invoicesOf(call)
    .by('facilityId', call.facilityId)
    .filter(invoice => !isVoid(invoice) && invoice.status !== 'draft');

/**
 * An invoice dated in December and paid in January is billed in December and revenue in January,
 * since payments go by their own createdAt.
 */
const written = (call: Call, { isIn }: ReportDays) =>
  invoicesHere(call).filter(({ invoiceDate }) => isIn(invoiceDate));
const received = (call: Call, { isIn }: ReportDays) =>
  revenueOf(call).filter(({ createdAt }) => isIn(createdAt));

/** Billed and received, by day or by month. */
function byTime(call: Call, days: ReportDays, timeOf: (moment: unknown) => string) {
  // Grouping is done once, and the function returned only looks a time up. timeOf must therefore
  // give the same text that the caller later asks with.
  const bills = groupsOf(written(call, days), ({ invoiceDate }) => timeOf(invoiceDate));
  const money = groupsOf(received(call, days), ({ createdAt }) => timeOf(createdAt));
  return (time: string): Fields => {
    // A time with no invoices or payments gets empty lists, so its row shows counts of 0 and isn't
    // left out.
    const [own, paid] = [bills.get(time) ?? [], money.get(time) ?? []];
    return {
      invoices: own.length,
      billed: sum(own.map(({ totalAmount }) => totalAmount)),
      payments: paid.length,
      revenue: sum(paid.map(({ amount }) => amount)),
    };
  };
}

const daily: ReportTable = (call, days) => {
  const of = byTime(call, days, days.dayOf);
  // Rows come from the calendar, not from the money, so a quiet day still has its line.
  return eachDay(days)
    .reverse()
    .map(date => ({ date, ...of(date) }));
};

/** "2026-12" as "Dec 2026". */
const nameOfMonth = (month: string) => `${SHORT_MONTHS[Number(month.slice(5)) - 1]} ${month.slice(0, 4)}`;

const monthly: ReportTable = (call, days) => {
  // "2026-12-30" is cut to "2026-12", the same key that the months below are cut to. Were the two
  // cut differently, the lookups would find nothing.
  const of = byTime(call, days, moment => days.dayOf(moment).slice(0, 7));
  // The Set folds the days of one month into one key. A period that starts on the 20th gives that
  // month a row with only the money from the 20th on.
  const months = [...new Set(eachDay(days).map(day => day.slice(0, 7)))];
  return months.reverse().map(month => ({ month: nameOfMonth(month), ...of(month) }));
};

const nameOnInvoice = (call: Call, invoiceId: unknown) => {
  // Looked up among the unfiltered invoices, so a payment keeps its number and patient even if the
  // invoice was voided later. If none is found, both fields stay undefined.
  const invoice = invoicesOf(call).get(invoiceId);
  return { invoice: invoice?.invoiceNumber, patient: invoice?.patientName };
};

const collections: ReportTable = (call, days) =>
  newest(
    received(call, days).map(({ createdAt, invoiceId, method, payer, amount }) => ({
      ...nameOnInvoice(call, invoiceId),
      date: createdAt,
      method: inWords(method),
      payer: payer ?? 'Patient',
      amount,
    })),
  );

/** What is still owed of the invoices up to the end of the period, by its age of now: nobody keeps that of another day. */
const owed: ReportTable = (call, { to, today }) =>
  invoicesHere(call)
    .filter(
      each => OWED.includes(each.status) && each.balanceAmount > 0 && each.invoiceDate.slice(0, 10) <= to,
    )
    .map(each => {
      // An invoice on a plan counts as 0 days late whatever its due date, and daysBetween gives 0
      // for one not yet due. Due on 2026-12-01 with today 2026-12-31 makes 30, which falls in the
      // first age whose limit is at least 30; so AGES must rise and end with a limit that takes in
      // any number.
      const days = each.status === 'on_plan' ? 0 : daysBetween(each.dueDate, today);
      return {
        due: each.dueDate,
        invoice: each.invoiceNumber,
        patient: each.patientName,
        days,
        age: AGES.find(([, most]) => days <= most)![0],
        balance: each.balanceAmount,
      };
    })
    .sort((a, b) => b.days - a.days);

const payers: ReportTable = (call, days) => {
  const all = received(call, days);
  const whole = sum(all.map(({ amount }) => amount));
  return [...groupsOf(all, ({ payer = 'Patient', method }) => `${payer}\n${inWords(method)}`)]
    .map(([key, own]) => {
      // Payer and method were joined by a line break to group by both at once, and are parted
      // again here. Neither may contain one itself.
      const [payer, method] = key.split('\n');
      const amount = sum(own.map(each => each.amount));
      return { payer, method, payments: own.length, amount, share: share(amount, whole) };
    })
    .sort((a, b) => b.amount - a.amount);
};

const dispatch: ReportTable = (call, days) =>
  newest(
    written(call, days).map(each => ({
      date: each.invoiceDate,
      invoice: each.invoiceNumber,
      patient: each.patientName,
      department: each.departmentName,
      status: inWords(each.status),
      total: each.totalAmount,
      balance: each.balanceAmount,
    })),
  );

const medicines: ReportTable = (call, { isIn }) =>
  newest(
    rowsIn<Sale>(call, 'pharmacy-sales', pharmacyOf(call))
      .filter(each => isIn(each.createdAt) && isBill(each))
      .map(each => ({
        date: each.createdAt,
        invoice: each.invoiceNumber,
        patient: each.patientName,
        lines: each.lineItems.length,
        total: each.totalAmount,
        paid: each.paidAmount,
        status: inWords(each.billingStatus),
      })),
  );

export const moneyTables: Readonly<Record<string, ReportTable>> = {
  'revenue-trend': monthly,
  'revenue-daily': daily,
  'revenue-collections': collections,
  'ar-aging': owed,
  'payer-mix': payers,
  'billing-dispatch': dispatch,
  'medication-revenue': medicines,
};
