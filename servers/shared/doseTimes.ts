import { wallTime } from '../kit/query';
import { hourOf, OWN_ZONE } from '../kit/wallClock';

const HOUR = 3_600_000;

const dayIn = (moment: number, zone: string) => wallTime(moment, zone).slice(0, 10);

/** The hours of the day at which a medicine is given. */
const HOURS: Record<string, readonly number[]> = {
  once_daily: [10],
  twice_daily: [8, 20],
  three_times_daily: [8, 14, 20],
  four_times_daily: [6, 12, 18, 22],
  every_4_hours: [2, 6, 10, 14, 18, 22],
  every_6_hours: [0, 6, 12, 18],
  every_8_hours: [6, 14, 22],
  every_12_hours: [8, 20],
};
const WORDS: Record<string, string> = {
  'once a day': 'once_daily',
  daily: 'once_daily',
  'twice a day': 'twice_daily',
  'three times a day': 'three_times_daily',
  'four times a day': 'four_times_daily',
};

interface Planned {
  _id: string;
  frequency?: unknown;
  /** When a ward plans its own moments. */
  doseTimes?: unknown;
  startDate?: unknown;
  createdAt?: unknown;
}

export interface DoseTime {
  slotId: string;
  at: number;
}

/** The planned doses of an order between two moments; none for what is given as needed. */
export function doseTimes(order: Planned, from: number, to: number, zone = OWN_ZONE): DoseTime[] {
  const frequency = String(order.frequency ?? '').toLowerCase();
  // A start is often only a day: no dose was due before the medicine was prescribed.
  const began = [order.startDate, order.createdAt].map(time => Date.parse(String(time ?? '')));
  const first = Math.max(from, ...began.filter(time => !Number.isNaN(time)));
  const planned: number[] = [];
  if (Array.isArray(order.doseTimes)) {
    planned.push(...order.doseTimes.map(time => Date.parse(String(time))));
  } else {
    const hours = HOURS[WORDS[frequency] ?? frequency] ?? [];
    for (let noon = hourOf(dayIn(from, zone), 12, zone); noon - 12 * HOUR <= to; noon += 24 * HOUR)
      for (const hour of hours) planned.push(hourOf(dayIn(noon, zone), hour, zone));
  }
  return planned
    .filter(at => at >= (Array.isArray(order.doseTimes) ? from : first) && at <= to)
    .map(at => ({ slotId: `${order._id}.${Math.round(at / 60_000)}`, at }));
}

/** The shift in which a moment lies: from 6, 14 or 22 o'clock for eight hours. */
export function shiftAround(moment: number, zone = OWN_ZONE): { from: number; to: number } {
  const day = dayIn(moment, zone);
  const begins = [30, 22, 14, 6, -2].map(hour => hourOf(day, hour, zone));
  const at = begins.findIndex(begin => begin <= moment);
  return { from: begins[at]!, to: begins[at - 1]! };
}
