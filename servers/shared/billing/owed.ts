import type { Call } from '../../kit/routes';
import type { Fields, Row } from '../../kit/table';
import type { Encounter } from '../../sample/encounters';
import { pharmacyOf } from '../pharmacyShelves';
import { openBedDays } from './bedDays';
import { chargesOf } from './charges';
import { currencyOf, invoicesOf, taxRateOf } from './invoices';
import { reckon, sum } from './money';

export interface Owed {
  hospital: number;
  pharmacy: number;
  laboratory: number;
  /** Done, and on no invoice yet, with the tax of that; days in a bed count before anybody has charged them. */
  notBilled: number;
  /** Paid in advance, and not used yet. */
  deposits: number;
  total: number;
}

const NO_BILLS = ['draft', 'cancelled', 'superseded', 'deleted', 'refunded'];

/** Whether an invoice or a sale counts: a draft does not yet, and what was taken back does no more. */
export const isBill = (row: Fields): boolean =>
  !row.deletedAt && !NO_BILLS.includes(String(row.billingStatus ?? row.status).toLowerCase());

/** What a patient owes the hospital, its pharmacy and its laboratory: three registers that know nothing of each other. */
export function amountOwed(call: Call, patientId: unknown): Owed {
  const id = String(patientId);
  const own = invoicesOf(call)
    .by('patientId', id)
    .filter(each => each.facilityId === call.facilityId && isBill(each));
  // The hospital's register may hold an invoice of the others already.
  const taken = new Set(own.map(each => each.sourceInvoiceNumber).filter(Boolean));
  const balance = (rows: readonly Row[]) => sum(rows.filter(isBill).map(each => each.balanceAmount));
  const elsewhere = (table: string, isOurs: (row: Row) => boolean) =>
    call
      .table(table)
      .by('patientId', id)
      .filter(each => !taken.has(String(each.invoiceNumber)) && isOurs(each));
  const hospital = balance(own);
  const pharmacy = balance(elsewhere('ehr:pharmacy-sales', sale => sale.facilityId === pharmacyOf(call)));
  // A laboratory works for many hospitals, who hear nothing of each other's patients.
  const isOrderedHere = (request: unknown) =>
    call.table('lis:requests').get(request)?.requestingFacilityId === call.facilityId;
  const laboratory = balance(
    elsewhere('lis:invoices', ({ requestIds = [] }) => (requestIds as unknown[]).some(isOrderedHere)),
  );
  const charges = chargesOf(call)
    .by('patientId', id)
    .filter(each => each.status === 'posted' && each.facilityId === call.facilityId);
  const bedDays = call
    .table<Encounter>('ehr:encounters')
    .by('patientId', id)
    .filter(stay => stay.facilityId === call.facilityId)
    .flatMap(stay => openBedDays(call, stay).map(({ rate }) => ({ netAmount: rate })));
  const notBilled = reckon([...charges, ...bedDays], 0, taxRateOf(call), currencyOf(call)).totalAmount;
  const deposits = sum(
    call
      .table('ehr:advance-deposits')
      .by('patientId', id)
      .filter(each => each.status === 'collected' && each.facilityId === call.facilityId)
      .flatMap(each => [each.amount, -Number(each.refundedAmount ?? 0)]),
  );
  return {
    hospital,
    pharmacy,
    laboratory,
    notBilled,
    deposits,
    total: sum([hospital, pharmacy, laboratory, notBilled, -deposits]),
  };
}
