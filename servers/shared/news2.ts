import { scoreText } from '#core/clinical/earlyWarning';
import { ageDaysOf, type MeasuredPerson } from '#core/clinical/vitalLimits';
import type { Call } from '../kit/routes';
import type { Fields } from '../kit/table';
import type { Patient } from '../sample/patients';
import { presentAwareness } from './awareness';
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

const MEASURED = ['respiratoryRate', 'oxygenSaturation', 'bloodPressure', 'heartRate', 'temperature'];
const takenAt = (reading: unknown): string[] => {
  const { recordedAt } = (reading ?? {}) as Fields;
  return typeof recordedAt === 'string' ? [recordedAt] : [];
};

const inside = (value: unknown): unknown =>
  typeof value === 'object' && value !== null ? (value as Fields).value : value;

/** Nothing of what nobody has measured. */
function points(bands: Bands, measured: unknown): number | undefined {
  const number = Number.parseFloat(String(inside(measured) ?? ''));
  return Number.isNaN(number) ? undefined : bands.findLast(([from]) => number >= from)?.[1];
}

/** Some wards measure in Fahrenheit: nobody has 50 °C. */
const celsius = (measured: unknown): unknown => {
  const value = inside(measured);
  return Number(value) > 50 ? inUsualUnit({ value: Number(value), unit: 'F' }) : value;
};

const ON_AIR = /\b(room air|on air|(no|off|without|not on) (o2\b|o₂|oxygen))/gi;
const ON_OXYGEN =
  /\b(on|with|by|via)\b[^.,;]*(\boxygen|\bo2\b|\bo₂|\bmask|prongs|cannula)|\d ?l(itres?|iters?)?\b|\bcpap|\bbipap|ventilat/i;
const ROOM_AIR = 21;

/** Whether the saturation was measured with oxygen, as its note or the sheet of intensive care says; else nobody knows. */
export function isOnOxygen(saturation: Fields | undefined): boolean | undefined {
  const { fio2, notes = '' } = saturation ?? {};
  if (typeof fio2 === 'number') return fio2 > ROOM_AIR;
  const told = String(notes);
  const others = told.replaceAll(ON_AIR, '');
  const isGiven = ON_OXYGEN.test(others);
  // "88 on air, 95 on 2 L" leaves open of which of them this is the reading.
  return isGiven === (others !== told) ? undefined : isGiven;
}

const SIXTEEN_YEARS = 16 * 365.25;

interface EarlyWarning {
  score: number;
  /** Parts of it are not known: on wards commonly oxygen, and how awake somebody is. */
  isLeast: boolean;
  /** When the oldest of its readings was taken. */
  measuredAt?: string;
  riskLevel: 'low' | 'medium' | 'high';
  /** Without what is given and wanted in intensive care: oxygen, and sleep. */
  isHighByReadings: boolean;
  /** Since when somebody is found drowsy or confused: that is news, also where nothing was measured since. */
  notAlertAt?: string;
}

const HIGH = 7;
const sumOf = (parts: readonly (number | undefined)[]) =>
  parts.reduce<number>((sum, one = 0) => sum + one, 0);

type Person = MeasuredPerson & { _id?: string };

/** The early warning score of an adult's latest readings; none where hardly anything was measured. */
export function news2(call: Call, latest: Fields, patient: Person): EarlyWarning | undefined {
  const ageDays = ageDaysOf(patient);
  if (ageDays !== undefined && ageDays < SIXTEEN_YEARS) return undefined;
  const values = [latest.respiratoryRate, latest.oxygenSaturation, latest.heartRate, latest.temperature];
  if (values.filter(Boolean).length < 3) return undefined;
  const { since, isAlert, isAfterOperation } = (patient._id && presentAwareness(call, patient._id)) || {};
  // Of whoever left recovery asleep nobody knows it an hour later.
  const isAwake = isAfterOperation && !isAlert ? undefined : isAlert;
  const hasOxygen = isOnOxygen(latest.oxygenSaturation as Fields | undefined);
  const measured = [
    points(RESPIRATION, latest.respiratoryRate),
    points(SATURATION, latest.oxygenSaturation),
    points(PRESSURE, latest.systolicBP),
    points(PULSE, latest.heartRate),
    points(WARMTH, celsius(latest.temperature)),
  ];
  const each = [
    ...measured,
    hasOxygen === undefined ? undefined : hasOxygen ? 2 : 0,
    isAwake === undefined ? undefined : isAwake ? 0 : 3,
  ];
  const score = sumOf(each);
  // One value can be bad enough alone, such as a pressure of 85: whoever takes over has to look soon.
  const isMedium = score >= 5 || each.includes(3);
  return {
    score,
    isLeast: each.includes(undefined),
    measuredAt: MEASURED.flatMap(list => takenAt(latest[list])).sort()[0],
    riskLevel: score >= HIGH ? 'high' : isMedium ? 'medium' : 'low',
    isHighByReadings: sumOf(measured) >= HIGH,
    ...(isAwake === false && { notAlertAt: since }),
  };
}

/** The number alone, as boards show it: it was not made for pregnancy, where a low one would calm without reason. */
export const news2Shown = (call: Call, latest: Fields, patient: Person): EarlyWarning | undefined =>
  isPregnant(call, patient._id) ? undefined : news2(call, latest, patient);

/** "NEWS2 at least 9", and why that may say too much or too little. */
export function news2Text(call: Call, patient: Patient, warning: EarlyWarning): string {
  const isOfUnknownAge = ageDaysOf(patient) === undefined;
  const doubt = isPregnant(call, patient._id)
    ? ', not made for pregnancy'
    : isOfUnknownAge
      ? ', if this is an adult'
      : '';
  return `NEWS2 ${scoreText(warning)}${doubt}`;
}
