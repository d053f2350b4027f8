import { accountName } from '../../kit/accounts';
import { refuse } from '../../kit/answers';
import type { Call } from '../../kit/routes';
import type { Fields, Read, Row } from '../../kit/table';
import { type BookingRow, theatresOf } from '../theatre';
import { chargesOf, postCharge, pricesIn, tellBilling } from './charges';
import { currencyOf, invoicesOf } from './invoices';
import { cents, money } from './money';

export interface OperationCharge {
  bookingId: string;
  patientId: string;
  facilityId: string;
  /** draft, then finalized. */
  status: string;
  /** What the price list says of the operation; absent where nobody knows what it costs. */
  tariffAmount?: number;
  theatreTimeMinutes?: number;
  costItems?: readonly Fields[];
  totalAmount?: number;
}

const MINUTE = 60_000;

export const operationChargesOf = (call: Call) => call.table<OperationCharge>('ehr:theatre-charges');

/** An hour after the planned end somebody has forgotten to press "Complete": nobody pays for that. */
function minutesIn(booking: BookingRow): number {
  const { durationMinutes, inTheatreTime, actualStartTime, outOfTheatreTime, actualEndTime } = booking;
  const begun = Date.parse(String(inTheatreTime ?? actualStartTime));
  const minutes = Math.ceil((Date.parse(String(outOfTheatreTime ?? actualEndTime)) - begun) / MINUTE);
  const isKnown = minutes > 0 && (outOfTheatreTime || minutes <= durationMinutes + 60);
  return isKnown ? minutes : durationMinutes;
}

const nameOf = ({ procedureNameSnapshot }: BookingRow): string => procedureNameSnapshot || 'Operation';

/**
 * The nearest name counts: "Hernia repair, left" costs what "Hernia repair" does, unless it has a price of its own. What was
 * given up is not paid for as if it had been done.
 */
function tariffOf(call: Call, booking: BookingRow): number | undefined {
  if (booking.outcome === 'abandoned') return 0;
  const name = nameOf(booking).toLowerCase();
  const named = pricesIn(call, booking.facilityId, 'surgery')
    .filter(each => name.startsWith(each.description.toLowerCase()))
    .sort((a, b) => b.description.length - a.description.length);
  return named[0]?.standardPrice;
}

export const priceOf = ({ quantity, unitCost }: Fields): number => cents(Number(quantity) * Number(unitCost));

interface Line {
  description: string;
  quantity: number;
  /** Absent where the billing office has to say it. */
  unitPrice?: number;
}

function linesOf({ tariffAmount, costItems = [] }: OperationCharge, operation: string): Line[] {
  const items = costItems.flatMap((item, index): Line | [] => {
    // Struck out by its number: on an invoice, a line of nothing could not be saved again.
    if (!Number(item.quantity)) return [];
    const description = String(item.description || `Item ${index + 1}`);
    const isAgreed = item.total !== undefined && cents(item.total) !== priceOf(item);
    return isAgreed
      ? { description, quantity: 1, unitPrice: Number(item.total) }
      : { description, quantity: Number(item.quantity), unitPrice: Number(item.unitCost) };
  });
  const isUnpriced = tariffAmount === undefined && items.length === 0;
  if (!isUnpriced && !Number(tariffAmount)) return items;
  return [{ description: operation, quantity: 1, unitPrice: tariffAmount }, ...items];
}

const chargeNamed: Read = ({ sourceId }) => [String(sourceId).split(' ')[0]!];

/**
 * Brings the account of the patient's visit to what the charge says. Each line stands there once, under its own words and
 * numbers; what was billed stays as it is, and what the cashier has voided stays voided. Answers whether there is an account.
 */
export function putOnAccount(call: Call, charge: OperationCharge & Row, booking: BookingRow): boolean {
  const known = new Set<string>();
  const lines = linesOf(charge, nameOf(booking)).map(line => {
    const words = `${charge._id} ${line.quantity} × ${line.unitPrice} ${line.description}`;
    let sourceId = words;
    for (let next = 2; known.has(sourceId); next++) sourceId = `${words} (${next})`;
    known.add(sourceId);
    return { ...line, sourceId };
  });
  for (const old of chargesOf(call).found(chargeNamed, charge._id)) {
    if (known.has(String(old.sourceId))) continue;
    const number = invoicesOf(call).get(old.invoiceId)?.invoiceNumber;
    if (old.status === 'billed')
      refuse(
        409,
        `“${old.description}” is on invoice ${number} already and has to stay as it was. The billing office can correct the invoice.`,
        { code: 'ALREADY_BILLED' },
      );
    const voidReason = old.voidReason ?? 'Changed by the theatre';
    chargesOf(call).update(old._id, { status: 'voided', voidReason, sourceId: undefined });
  }
  const { patientId, encounterId, facilityId } = booking;
  const about = { patientId, encounterId, facilityId, category: 'surgery' };
  return lines.map(line => postCharge(call, { ...about, ...line, isAgreed: true })).every(Boolean);
}

/** The charge of a finished operation: made once, and on the patient's account from then on. */
export function chargeOperation(call: Call, booking: BookingRow): OperationCharge & Row {
  const made = operationChargesOf(call).first('bookingId', booking._id);
  if (made) return made;
  const theatreTimeMinutes = minutesIn(booking);
  const hourly = Number(theatresOf(call).get(booking.theatreId)?.hourlyRate ?? 0);
  const time = money(cents((theatreTimeMinutes / 60) * hourly));
  const listed = tariffOf(call, booking);
  const tariffAmount = listed ?? (hourly ? 0 : undefined);
  const timeItem = { category: 'theatre_time', description: 'Theatre time', quantity: 1 };
  const charge = operationChargesOf(call).add({
    bookingId: booking._id,
    patientId: booking.patientId,
    facilityId: booking.facilityId,
    status: 'draft',
    currency: currencyOf(call),
    theatreTimeMinutes,
    tariffAmount,
    costItems: hourly ? [{ ...timeItem, unitCost: time, total: time }] : [],
    totalAmount: money(cents(tariffAmount) + cents(time)),
    createdBy: call.user._id,
    createdByName: accountName(call.user),
  });
  const name = nameOf(booking);
  if (!putOnAccount(call, charge, booking))
    tellBilling(
      call,
      booking,
      'Operation without a visit',
      `${name} is on no account: the patient has no visit here. Register one, then finalize the charge of the operation.`,
    );
  // Where a hospital has prices for operations, the time alone is a part of what this one costs.
  if (listed === undefined && hourly && pricesIn(call, booking.facilityId, 'surgery').length > 0)
    tellBilling(
      call,
      booking,
      'Operation without a price',
      `${name} is not in the price list: only the time in theatre is charged. Post what it costs besides.`,
    );
  return charge;
}
