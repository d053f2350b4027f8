import type { Call } from '../../kit/routes';
import type { Row } from '../../kit/table';
import type { Bed } from '../../sample/beds';
import { ENCOUNTER_TYPES, type Encounter } from '../../sample/encounters';
import type { FormerBed } from '../beds';
import { chargesOf } from './charges';
import { todayOf } from './invoices';

interface BedDay {
  day: string;
  bed: Bed;
  rate: number;
}

const addDay = (day: string) => new Date(Date.parse(day) + 86_400_000).toISOString().slice(0, 10);

/** Where somebody lay, and on which days; a day on which they moved belongs to the later bed. */
function bedsOfStay(call: Call, stay: Encounter) {
  const dayOf = (moment: string) => todayOf(call, new Date(moment));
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

/** The days in a bed that nobody has charged yet: owed all the same. One that was voided is not owed any more. */
export function openBedDays(call: Call, stay: Encounter, alsoVoided = false): BedDay[] {
  if (stay.type !== 'IPD' || stay.bedDaysBilled) return [];
  const days = new Map<string, BedDay>();
  for (const { bedId, from, to } of bedsOfStay(call, stay)) {
    const bed = call.table<Bed>('ehr:beds').get(bedId);
    if (!bed?.dailyRate) continue;
    for (let day = from; day <= to; day = addDay(day)) days.set(day, { day, bed, rate: bed.dailyRate });
  }
  for (const { bedDay, status } of chargesOf(call).by('encounterId', stay._id))
    if (bedDay && !(alsoVoided && status === 'voided')) days.delete(bedDay);
  return [...days.values()].sort((a, b) => a.day.localeCompare(b.day));
}

/** Answers how many days were charged. */
export function postBedDays(call: Call, stay: Encounter & Row, alsoVoided = false): number {
  const open = openBedDays(call, stay, alsoVoided);
  for (const { day, bed, rate } of open)
    chargesOf(call).add({
      ...{ encounterId: stay._id, encounterType: ENCOUNTER_TYPES[stay.type], patientId: stay.patientId },
      ...{ category: 'accommodation', description: `${bed.wardName}, bed ${bed.bedNumber}`, quantity: 1 },
      ...{ unitPrice: rate, netAmount: rate, serviceDate: day, bedDay: day },
      ...{ payerType: 'patient', status: 'posted', facilityId: stay.facilityId },
    });
  return open.length;
}
