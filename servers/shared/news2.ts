import { ageDaysOf, type MeasuredPerson } from '#core/clinical/vitalLimits';
import type { Call } from '../kit/routes';
import type { Fields } from '../kit/table';
import type { Patient } from '../sample/patients';
import { isPregnant } from './pregnancyNow';
import { inUsualUnit } from './readings';

/** From a value on, how many points it gives; the last row that is reached counts. */
type Bands = readonly (readonly [from: number, points: number])[];

const RESPIRATION: Bands = [
  [0, 3],
  [9, 1],
  [12, 0],
  [21, 2],
  [25, 3],
];
const SATURATION: Bands = [
  [0, 3],
  [92, 2],
  [94, 1],
  [96, 0],
];
const PRESSURE: Bands = [
  [0, 3],
  [91, 2],
  [101, 1],
  [111, 0],
  [220, 3],
];
const PULSE: Bands = [
  [0, 3],
  [41, 1],
  [51, 0],
  [91, 1],
  [111, 2],
  [131, 3],
];
const WARMTH: Bands = [
  [0, 3],
  [35.1, 1],
  [36.1, 0],
  [38.1, 1],
  [39.1, 2],
];

const points = (bands: Bands, value: unknown): number => {
  const number = Number.parseFloat(String(value ?? ''));
  return Number.isNaN(number) ? 0 : (bands.findLast(([from]) => number >= from)?.[1] ?? 0);
};
const inside = (value: unknown): unknown =>
  typeof value === 'object' && value !== null ? (value as Fields).value : value;

/** Some wards measure in Fahrenheit: nobody has 50 °C. */
const celsius = (value: unknown): unknown =>
  Number(value) > 50 ? inUsualUnit({ value: Number(value), unit: 'F' }) : value;

const SIXTEEN_YEARS = 16 * 365.25;

interface EarlyWarning {
  score: number;
  riskLevel: 'low' | 'medium' | 'high';
}

/** The early warning score of an adult's latest readings; none where hardly anything was measured. */
export function news2(latest: Fields, patient: MeasuredPerson): EarlyWarning | undefined {
  const ageDays = ageDaysOf(patient);
  if (ageDays !== undefined && ageDays < SIXTEEN_YEARS) return undefined;
  const values = [latest.respiratoryRate, latest.oxygenSaturation, latest.heartRate, latest.temperature];
  if (values.filter(Boolean).length < 3) return undefined;
  const each = [
    points(RESPIRATION, inside(latest.respiratoryRate)),
    points(SATURATION, inside(latest.oxygenSaturation)),
    points(PRESSURE, latest.systolicBP),
    points(PULSE, inside(latest.heartRate)),
    points(WARMTH, celsius(inside(latest.temperature))),
  ];
  const score = each.reduce((sum, one) => sum + one, 0);
  // One value can be bad enough alone, such as a pressure of 85: whoever takes over has to look soon.
  const isMedium = score >= 5 || each.includes(3);
  return { score, riskLevel: score >= 7 ? 'high' : isMedium ? 'medium' : 'low' };
}

/** The number alone, as boards show it: it was not made for pregnancy, where a low one would calm without reason. */
export const news2Shown = (
  call: Call,
  latest: Fields,
  patient: MeasuredPerson & { _id?: string },
): EarlyWarning | undefined => (isPregnant(call, patient._id) ? undefined : news2(latest, patient));

/** "NEWS2 9", and why that may say too much or too little. */
export function news2Text(call: Call, patient: Patient, { score }: EarlyWarning): string {
  const isOfUnknownAge = ageDaysOf(patient) === undefined;
  const doubt = isPregnant(call, patient._id)
    ? ', not made for pregnancy'
    : isOfUnknownAge
      ? ', if this is an adult'
      : '';
  return `NEWS2 ${score}${doubt}`;
}
