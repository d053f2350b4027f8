import { Dice, type Sample } from '#servers/kit/sample';
import type { ReportingFacility } from './facilities';

/** Days from today on which the line of the whole country was down: nobody reported, which is not "no cases". */
const NO_REPORTS = [-9, -10];

const todays = new WeakMap<Sample, number>();

/**
 * A day as Greenwich counts it, by which screens ask, whichever day it is here; `greenwichDay(sample, -3)` three days
 * before the sample was made, which its rows lead to. Today moves on meanwhile.
 */
export function greenwichDay(sample: Sample, offset = 0): string {
  const today = todays.get(sample) ?? Date.now();
  todays.set(sample, today);
  return new Date(today + offset * 86_400_000).toISOString().slice(0, 10);
}

export interface DayFigures {
  opd: number;
  ipd: number;
  ed: number;
  births: number;
  deaths: number;
  discharged: number;
  referrals: number;
  approved: number;
  declined: number;
  /** Of those who came to the outpatients and the emergency department. */
  registered: number;
  triaged: number;
  diagnosed: number;
  newPatients: number;
  appointments: number;
  critical: number;
  /** Beds that people lay in at the end of the day: no sum over several days. */
  inpatients: number;
}

/** Whether a facility has told of that day, as days from that of the sample. */
export const hasReported = (facility: ReportingFacility, day: number): boolean =>
  day <= facility.reportedUntil && !NO_REPORTS.includes(day);

const seedOf = (text: string) => [...text].reduce((sum, letter) => (sum * 31 + letter.charCodeAt(0)) | 0, 7);

const known = new WeakMap<Sample, Map<string, DayFigures>>();

/** What a facility has reported of one day; nothing where it has not. The same each time that it is asked. */
export function figuresOf(sample: Sample, facility: ReportingFacility, day: number): DayFigures | undefined {
  if (!hasReported(facility, day)) return undefined;
  const days = known.get(sample) ?? new Map<string, DayFigures>();
  known.set(sample, days);
  const key = `${facility._id} ${facility.facilityType} ${facility.beds} ${day}`;
  const figures = days.get(key) ?? reckon(facility, greenwichDay(sample, day));
  days.set(key, figures);
  return figures;
}

function reckon(facility: ReportingFacility, date: string): DayFigures {
  const dice = new Dice(seedOf(facility._id + date));
  const weekday = new Date(`${date}T00:00:00Z`).getUTCDay();
  const isWeekend = weekday === 0 || weekday === 6;
  const { facilityType } = facility;
  const size = facilityType === 'hospital' ? 1 : facilityType === 'clinic' ? 0.28 : 0;
  const many = (usual: number) => Math.round(usual * size * (0.7 + dice.next() * 0.6));
  const few = (usual: number) => {
    const expected = usual * size;
    return Math.floor(expected) + (dice.chance(expected % 1) ? 1 : 0);
  };
  const isHospital = facilityType === 'hospital';
  const counts = {
    opd: many(isWeekend ? 34 : 92),
    ipd: isHospital ? many(17) : 0,
    ed: isHospital ? many(28) : 0,
    births: few(isHospital ? 3.4 : 0.6),
    deaths: isHospital ? few(0.55) : 0,
    discharged: isHospital ? many(16) : 0,
    referrals: few(2.1),
  };
  const some = (whole: number, least: number, most: number) =>
    Math.round(whole * (least + dice.next() * (most - least)));
  const registered = some(counts.opd + counts.ed, 0.94, 1);
  const triaged = some(registered, 0.82, 0.97);
  const approved = some(counts.referrals, 0.4, 1);
  const usualUse = 0.58 + (Math.abs(seedOf(facility._id)) % 30) / 100;
  return {
    ...counts,
    registered,
    triaged,
    diagnosed: some(triaged, 0.8, 0.95),
    approved,
    declined: counts.referrals > approved && dice.chance(0.3) ? 1 : 0,
    newPatients: some(counts.opd, 0.24, 0.38),
    appointments: some(counts.opd, 0.36, 0.52),
    critical: some(counts.ed, 0.02, 0.08),
    inpatients: some(facility.beds, usualUse - 0.03, usualUse + 0.03),
  };
}

/** What a laboratory has reported of one day. */
export function testsOf(sample: Sample, laboratory: ReportingFacility, day: number) {
  if (laboratory.facilityType !== 'lab' || !hasReported(laboratory, day)) return undefined;
  const dice = new Dice(seedOf(`tests ${laboratory._id}${greenwichDay(sample, day)}`));
  const totalTests = dice.int(24, 140);
  const appointments = dice.int(10, 60);
  return {
    totalTests,
    // Some of the last day's are still at work.
    completed: totalTests - (day === 0 ? dice.int(5, 23) : dice.int(0, 5)),
    urgent: dice.int(1, 12),
    appointments,
    newPatients: dice.int(1, appointments),
    referrals: dice.int(0, 9),
  };
}

/** How often a pharmacy has handed out medicines on one day. */
export function dispensingsOf(sample: Sample, pharmacy: ReportingFacility, day: number): number | undefined {
  if (pharmacy.facilityType !== 'pharmacy' || !hasReported(pharmacy, day)) return undefined;
  return new Dice(seedOf(`dispensed ${pharmacy._id}${greenwichDay(sample, day)}`)).int(30, 130);
}
