import { todayOf } from '#servers/kit/wallClock';
import type { Call } from '../../kit/routes';
import type { Fields, Row } from '../../kit/table';
import { ENCOUNTER_TYPES, type Encounter } from '../../sample/encounters';
import type { PricedService } from '../../sample/prices';
import { notify, peopleWith } from '../notifications';
import { presentEncounter } from '../patientNow';
import { examinationOf } from './examinations';
import { cents, money } from './money';

export interface Charge {
  encounterId: string;
  encounterType: string;
  patientId: string;
  category: string;
  description: string;
  quantity: number;
  unitPrice: number;
  netAmount: number;
  serviceDate: string;
  /** posted, then billed; or voided. */
  status: string;
  /** The night that it is for. */
  bedDay?: string;
  /** Nobody has said what it costs: it waits for the billing office. */
  lacksPrice?: boolean;
  /** The service that was given, where the server posted it by itself. */
  sourceId?: string;
  facilityId: string;
  [more: string]: unknown;
}

export const chargesOf = (call: Call) => call.table<Charge>('ehr:charge-items');
/** What is known of a visit's account besides its charges: "ready" or "closed". */
export const chargeAccountsOf = (call: Call) =>
  call.table<{ status: string; facilityId: string }>('ehr:charge-accounts');

interface Service {
  /** Names what was done, such as a dispensing: sent or amended again, it is charged once. */
  sourceId: string;
  patientId: unknown;
  /** Where it was ordered; the present stay or visit where nobody knows. */
  encounterId?: unknown;
  /** The hospital; who works in its laboratory or pharmacy is somewhere else. */
  facilityId: string;
  category: string;
  description: string;
  /** What was pictured, as it was ordered: price lists word it in their own way. */
  examination?: Fields;
  quantity?: number;
  /** What counts where the hospital's price list has no such service. */
  unitPrice?: number;
  /** Somebody has said what this one costs: the price list is not asked. */
  isAgreed?: boolean;
}

const plain = (text: unknown) => String(text).trim().toLowerCase();

const dayIn = (value: unknown) => String(value ?? '').slice(0, 10);
const isOfDay = ({ effectiveFrom, effectiveTo }: PricedService, day: string) =>
  dayIn(effectiveFrom) <= day && (!effectiveTo || dayIn(effectiveTo) >= day);

/** The hospital's prices of one kind that hold today. */
export function pricesIn(call: Call, facilityId: string, category: string): PricedService[] {
  const today = todayOf(call);
  return call
    .table<PricedService>('ehr:fee-schedule')
    .by('category', category)
    .filter(item => item.isActive && item.facilityId === facilityId && isOfDay(item, today));
}

function priceIn(call: Call, service: Service): PricedService | undefined {
  const { facilityId, category, description, examination } = service;
  const items = pricesIn(call, facilityId, category);
  const named = items.find(item => plain(item.description) === plain(description));
  const wanted = examination && examinationOf(examination);
  if (named || !wanted) return named;
  const same = items.filter(item => examinationOf({ studyDescription: item.description }) === wanted);
  return same.length === 1 ? same[0] : undefined;
}

export function tellBilling(
  call: Call,
  { patientId, facilityId }: Pick<Service, 'patientId' | 'facilityId'>,
  title: string,
  message: string,
): void {
  for (const person of peopleWith(call, 'billing officer', facilityId))
    notify(call, person, { title, message, type: 'billing', patientId, facilityId });
}

/** Charges what was done for a patient to their visit, once and at the price of the hospital's list. */
export function postCharge(call: Call, service: Service): (Charge & Row) | undefined {
  const { sourceId, patientId, facilityId, category, description, quantity = 1 } = service;
  const known = chargesOf(call).by('sourceId', sourceId);
  if (known.length > 0) return known[0];
  const stays = call.table<Encounter>('ehr:encounters');
  const stay =
    stays.get(service.encounterId) ??
    presentEncounter(call, patientId, facilityId) ??
    stays
      .by('patientId', String(patientId))
      .filter(each => each.facilityId === facilityId)
      .sort((a, b) => b.startedAt.localeCompare(a.startedAt))[0];
  // Who never came to the hospital pays where the work was done.
  if (!stay) return undefined;
  const listed = service.isAgreed ? undefined : priceIn(call, service);
  const unitPrice = listed?.standardPrice ?? service.unitPrice ?? 0;
  const lacksPrice = !listed && service.unitPrice === undefined;
  // Charged at nothing, it would be given away without anybody knowing.
  if (lacksPrice)
    tellBilling(
      call,
      service,
      'Charge without a price',
      `${description} is not in the price list. Post it with its price and void the charge without one; the visit can't be billed before.`,
    );
  const accounts = chargeAccountsOf(call);
  const account = accounts.get(stay._id);
  // A result can come after the bill was written: it opens the account again, or nobody would ever see it.
  if (account && (lacksPrice || account.status === 'closed')) accounts.remove(stay._id);
  const about: Fields = listed ? { serviceCode: listed.serviceCode } : lacksPrice ? { lacksPrice } : {};
  return chargesOf(call).add({
    ...about,
    sourceId,
    category,
    description,
    quantity,
    unitPrice,
    netAmount: money(cents(quantity * unitPrice)),
    encounterId: stay._id,
    encounterType: ENCOUNTER_TYPES[stay.type],
    patientId: stay.patientId,
    serviceDate: todayOf(call),
    payerType: 'patient',
    status: 'posted',
    facilityId,
  });
}
