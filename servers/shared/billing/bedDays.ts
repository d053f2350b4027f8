import { dayThere, todayOf } from '#servers/kit/wallClock';
import type { Call } from '../../kit/routes';
import type { Row } from '../../kit/table';
import type { Bed } from '../../sample/beds';
import { ENCOUNTER_TYPES, type Encounter } from '../../sample/encounters';
import type { FormerBed } from '../beds';
import { chargesOf } from './charges';
import { invoicesOf } from './invoices';

interface BedDay {
  day: string;
  bed: Bed;
  rate: number;
}

const addDay = (day: string) => new Date(Date.parse(day) + 86_400_000).toISOString().slice(0, 10);

/** What a bed costs on a day: a new rate counts from the day on which it is set. */
const rateOn = ({ dailyRate = 0, formerRates = [] }: Bed, day: string): number =>
  formerRates.find(({ until }) => day < until)?.rate ?? dailyRate;

/**
 * What is kept of the rate that a bed had. Corrected on the same day, it was a slip; and a first rate also counts for the
 * days before it, which nobody could charge yet.
 */
export function formerRatesOf(call: Call, bed: Bed, rate: unknown): Bed['formerRates'] {
  const { dailyRate = 0, formerRates = [] } = bed;
  const [today, last] = [todayOf(call), formerRates.at(-1)];
  if (Number(rate) === dailyRate || dailyRate <= 0) return formerRates;
  if (last?.until !== today) return [...formerRates, { rate: dailyRate, until: today }];
  return last.rate === Number(rate) ? formerRates.slice(0, -1) : formerRates;
}

/** Where somebody lay, and on which days; a day on which they moved belongs to the later bed. */
function bedsOfStay(call: Call, stay: Encounter) {
  const dayOf = (moment: string) => dayThere(call, moment);
  const former = (stay.formerBeds as FormerBed[] | undefined) ?? [];
  const last = stay.endedAt ? dayOf(stay.endedAt) : todayOf(call);
  const places = former.map(({ bedId, allocatedAt, releasedAt }) => ({
    bedId,
    from: dayOf(allocatedAt),
    to: dayOf(releasedAt),
  }));
  if (stay.bedId)
    places.push({ bedId: stay.bedId, from: dayOf(String(stay.bedSince ?? stay.startedAt)), to: last });
  // An admission may be entered hours after it: the first bed counts from then on.
  const [first] = places;
  if (first) first.from = dayOf(stay.startedAt);
  return places;
}

const VOID = ['voided', 'cancelled', 'superseded', 'deleted'];

/** Nights that somebody charged or billed by hand, from the price list: of which days, nobody has said. */
function nightsByHand(call: Call, encounterId: string): number {
  const charges = chargesOf(call).by('encounterId', encounterId);
  const billed = invoicesOf(call)
    .by('encounterId', encounterId)
    .filter(invoice => !invoice.deletedAt && !VOID.includes(invoice.status))
    .flatMap(({ lineItems }) => lineItems.filter(({ id }) => !chargesOf(call).get(id)));
  return [...charges.filter(({ bedDay, status }) => !bedDay && !VOID.includes(status)), ...billed]
    .filter(({ category }) => category === 'accommodation')
    .reduce((nights, { quantity }) => nights + quantity, 0);
}

function costs(call: Call, bedId: unknown, day: string): boolean {
  const bed = call.table<Bed>('ehr:beds').get(bedId);
  return bed !== undefined && rateOn(bed, day) > 0;
}

/**
 * Admitted there by mistake: every day in a bed was voided, and nobody has paid for this one. Where others were paid, it was
 * voided as a favour, which coming back does not undo.
 */
function wasMistaken(call: Call, stayId: string, day: string): boolean {
  const charges = chargesOf(call)
    .by('encounterId', stayId)
    .filter(({ bedDay }) => bedDay);
  return charges.some(({ bedDay }) => bedDay === day) && charges.every(({ status }) => VOID.includes(status));
}

/** Whoever comes back on the day on which they went home has paid for it already. */
function isOfFormerStay(call: Call, { _id, patientId, facilityId, startedAt }: Encounter, day: string) {
  return call
    .table<Encounter>('ehr:encounters')
    .by('patientId', patientId)
    .some(
      each =>
        each._id !== _id &&
        each.type === 'IPD' &&
        each.facilityId === facilityId &&
        each.startedAt < startedAt &&
        bedsOfStay(call, each).some(({ bedId, to }) => to === day && costs(call, bedId, day)) &&
        !wasMistaken(call, each._id, day),
    );
}

export const hasBedRate = (call: Call, stay: Encounter): boolean =>
  bedsOfStay(call, stay).some(({ bedId, to }) => costs(call, bedId, to));

/** The days in a bed that nobody has charged yet: owed all the same. One that was voided is not owed any more. */
export function openBedDays(call: Call, stay: Encounter, alsoVoided = false): BedDay[] {
  if (stay.type !== 'IPD' || stay.bedDaysBilled) return [];
  const days = new Map<string, BedDay>();
  for (const { bedId, from, to } of bedsOfStay(call, stay)) {
    const bed = call.table<Bed>('ehr:beds').get(bedId);
    if (!bed) continue;
    for (let day = from; day <= to; day = addDay(day)) {
      const rate = rateOn(bed, day);
      if (rate > 0) days.set(day, { day, bed, rate });
    }
  }
  const [first] = days.keys();
  if (first && isOfFormerStay(call, stay, first)) days.delete(first);
  for (const { bedDay, status } of chargesOf(call).by('encounterId', stay._id))
    if (bedDay && !(alsoVoided && status === 'voided')) days.delete(bedDay);
  const open = [...days.values()].sort((a, b) => a.day.localeCompare(b.day));
  return open.length > 0 ? open.slice(nightsByHand(call, stay._id)) : open;
}

/** Answers how many days were charged. */
export function postBedDays(call: Call, stay: Encounter & Row, alsoVoided = false): number {
  const open = openBedDays(call, stay, alsoVoided);
  for (const { day, bed, rate } of open)
    chargesOf(call).add({
      encounterId: stay._id,
      encounterType: ENCOUNTER_TYPES[stay.type],
      patientId: stay.patientId,
      category: 'accommodation',
      description: `${bed.wardName}, bed ${bed.bedNumber}`,
      quantity: 1,
      unitPrice: rate,
      netAmount: rate,
      serviceDate: day,
      bedDay: day,
      payerType: 'patient',
      status: 'posted',
      facilityId: stay.facilityId,
    });
  return open.length;
}

/** Before beds are removed: without them nobody knows any more what somebody owes who has lain there. */
export function postDaysIn(call: Call, bedIds: readonly string[]): void {
  const stays = call.table<Encounter>('ehr:encounters').by('type', 'IPD');
  for (const stay of stays) {
    const former = (stay.formerBeds as FormerBed[] | undefined) ?? [];
    if (stay.facilityId === call.facilityId && former.some(({ bedId }) => bedIds.includes(bedId)))
      postBedDays(call, stay);
  }
}
