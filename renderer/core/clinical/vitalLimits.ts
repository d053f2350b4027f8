import { asNumber, asText } from '#core/kit/answers';
import {
  type DateValue,
  dateOnly,
  formatDay,
  hospitalNow,
  momentText,
  parseDay,
  parseMoment,
  timeNow,
  toIsoDay,
} from '#core/kit/dates';
import { SEVERE_PRESSURE } from './pregnancy';

/** Critical below the first, low below the second, high above the third, critical above the fourth. */
export type VitalLimits = readonly [
  criticalBelow: number,
  lowBelow: number,
  highAbove: number,
  criticalAbove: number,
];

interface AgeBand {
  label: string;
  /** The age in days at which the next band begins. */
  until: number;
  heartRate: VitalLimits;
  respiration: VitalLimits;
  systolic: VitalLimits;
}

/**
 * Heart and breathing rates: Fleming, Lancet 2011 (centiles 1, 10, 90, 99; joined ages take the stricter, newborns
 * the wider). A low heart rate is critical below that of a sleeping child, under 12 years below 60. Low pressure: Pediatric Advanced Life Support; high: the
 * 95th centile and 30 above it (newborns: the 99th). Fever: NICE. A hospital's physician must confirm these limits
 * before use.
 */
export const VITAL_LIMITS_BY_AGE: readonly AgeBand[] = [
  {
    label: 'Newborns',
    until: 28,
    heartRate: [90, 107, 164, 181],
    respiration: [25, 34, 57, 66],
    systolic: [60, 60, 105, 110],
  },
  {
    label: 'Up to 3 months',
    until: 90,
    heartRate: [90, 123, 164, 181],
    respiration: [25, 34, 57, 66],
    systolic: [70, 70, 105, 135],
  },
  {
    label: 'Up to 6 months',
    until: 180,
    heartRate: [90, 120, 159, 175],
    respiration: [24, 33, 55, 64],
    systolic: [70, 70, 105, 135],
  },
  {
    label: 'Up to 1 year',
    until: 365,
    heartRate: [90, 114, 145, 161],
    respiration: [23, 31, 50, 58],
    systolic: [70, 70, 105, 135],
  },
  {
    label: '1 year',
    until: 731,
    heartRate: [80, 103, 135, 149],
    respiration: [21, 28, 40, 46],
    systolic: [72, 72, 103, 133],
  },
  {
    label: '2 years',
    until: 1096,
    heartRate: [80, 92, 128, 142],
    respiration: [18, 22, 34, 38],
    systolic: [74, 74, 105, 135],
  },
  {
    label: '3 years',
    until: 1461,
    heartRate: [65, 86, 123, 136],
    respiration: [17, 21, 29, 33],
    systolic: [76, 76, 107, 137],
  },
  {
    label: '4 to 5 years',
    until: 2192,
    heartRate: [65, 81, 117, 131],
    respiration: [17, 20, 27, 29],
    systolic: [80, 80, 108, 138],
  },
  {
    label: '6 to 7 years',
    until: 2922,
    heartRate: [60, 74, 111, 123],
    respiration: [16, 18, 24, 27],
    systolic: [84, 84, 111, 141],
  },
  {
    label: '8 to 9 years',
    until: 3653,
    heartRate: [60, 67, 103, 115],
    respiration: [14, 16, 22, 25],
    systolic: [88, 88, 115, 145],
  },
  {
    label: '10 to 11 years',
    until: 4383,
    heartRate: [60, 67, 103, 115],
    respiration: [14, 16, 22, 25],
    systolic: [90, 90, 119, 149],
  },
  {
    label: '12 to 17 years',
    until: 6575,
    heartRate: [40, 60, 100, 130],
    respiration: [8, 12, 20, 30],
    systolic: [90, 90, 130, 180],
  },
  {
    label: 'Adults',
    until: Infinity,
    heartRate: [40, 60, 100, 130],
    respiration: [8, 12, 20, 30],
    systolic: [80, 90, 140, 180],
  },
];

/** The same at every age. */
const TEMPERATURE: VitalLimits = [35, 36, 37.5, 39];
const SATURATION: VitalLimits = [90, 94, Infinity, Infinity];
const SUGAR: VitalLimits = [54, 70, 140, 250];
/** From 12 years on. */
const DIASTOLIC: VitalLimits = [-Infinity, 60, 90, 120];
const UNJUDGED: VitalLimits = [-Infinity, -Infinity, Infinity, Infinity];

const TWELVE_YEARS = 4383;
const FEVER_OF_BABIES = { untilDays: 90, from: 38 };
/** Small babies cool out: under these ages a lower temperature is low, or critical. */
const COLD_BABIES = { lowUntilDays: 28, low: 36.5, criticalUntilDays: 60, critical: 35.5 };
/** From so many breaths on a small child may have pneumonia. Source: WHO, management of childhood illness. */
const FAST_BREATHING = [
  { fromDays: 60, untilDays: 365, breaths: 50 },
  { fromDays: 365, untilDays: 1826, breaths: 40 },
];
/** Of the first three days. Source: British Association of Perinatal Medicine. */
const NEWBORN_SUGAR = { untilDays: 3, limits: [18, 36, 150, 250] as const };
/** Up to 1 kg babies have 39 to 59, from 3 kg on the pressure of newborns. Source: Pediatric Advanced Life Support. */
const SMALL_BABY = { untilDays: 28, fromKg: 1, toKg: 3, systolic: [39, 39, 59, 110] as const };

export type VitalKind = 'sugar' | 'heartRate' | 'systolic' | 'diastolic' | 'temp' | 'spo2' | 'respiration';

/** A reading at 39.0 °C or 250 mg/dL is critical itself; the other limits must be passed. */
const isInclusive = (kind: VitalKind, { isPregnant }: VitalContext) =>
  kind === 'temp' || kind === 'sugar' || (isPregnant === true && kind in SEVERE_PRESSURE);

export interface VitalContext {
  /** On the day of the reading. Without it adult limits hold, and the screen has to say so: `limitsNote`. */
  ageDays?: number;
  /** How blood sugar was measured: before a meal less is high than after it. */
  testType?: string;
  /** Of premature babies, whose blood pressure is lower. */
  weightKg?: number;
  /** Or gave birth less than six weeks ago. */
  isPregnant?: boolean;
}

const ADULT = VITAL_LIMITS_BY_AGE.at(-1)!;

const ageBandOf = (ageDays?: number): AgeBand =>
  VITAL_LIMITS_BY_AGE.find(band => ageDays !== undefined && ageDays < band.until) ?? ADULT;

/** "Age not known, so adult limits hold", or "Limits for 4 to 5 years". */
export const limitsNote = (ageDays?: number): string =>
  ageDays === undefined
    ? 'Age not known, so adult limits hold'
    : `Limits for ${ageBandOf(ageDays).label.toLowerCase()}`;

function highSugar(testType = ''): number {
  const type = testType.toLowerCase();
  if (type.includes('fast')) return 99;
  return type.includes('before') || type.includes('pre') ? 130 : SUGAR[2];
}

function temperatureLimits(ageDays = Infinity): VitalLimits {
  const { lowUntilDays, low, criticalUntilDays, critical } = COLD_BABIES;
  return [
    ageDays < criticalUntilDays ? critical : TEMPERATURE[0],
    ageDays < lowUntilDays ? low : TEMPERATURE[1],
    TEMPERATURE[2],
    ageDays < FEVER_OF_BABIES.untilDays ? FEVER_OF_BABIES.from : TEMPERATURE[3],
  ];
}

function breathLimits(ageDays?: number): VitalLimits {
  const [criticalBelow, low, high, criticalAbove] = ageBandOf(ageDays).respiration;
  const fast = FAST_BREATHING.find(
    ({ fromDays, untilDays }) => ageDays !== undefined && ageDays >= fromDays && ageDays < untilDays,
  );
  return [criticalBelow, low, Math.min(high, (fast?.breaths ?? Infinity) - 1), criticalAbove];
}

/** Between the weights that the sources name, the limits rise with each gram. */
function systolicLimits(ageDays = Infinity, weightKg = Infinity): VitalLimits {
  const usual = ageBandOf(ageDays).systolic;
  const { untilDays, fromKg, toKg, systolic } = SMALL_BABY;
  if (ageDays >= untilDays) return usual;
  const part = Math.min(1, Math.max(0, (weightKg - fromKg) / (toKg - fromKg)));
  const at = (place: 0 | 1 | 2 | 3) => Math.round(systolic[place] + (usual[place] - systolic[place]) * part);
  return [at(0), at(1), at(2), at(3)];
}

/** What is normal for a person of this age. Also what a chart shades: from the second number to the third. */
export function vitalLimits(kind: VitalKind, context: VitalContext = {}): VitalLimits {
  const limits = limitsByAge(kind, context);
  if (!context.isPregnant || (kind !== 'systolic' && kind !== 'diastolic')) return limits;
  const [criticalBelow, low, high, criticalAbove] = limits;
  return [criticalBelow, low, high, Math.min(criticalAbove, SEVERE_PRESSURE[kind])];
}

function limitsByAge(kind: VitalKind, { ageDays, testType, weightKg }: VitalContext): VitalLimits {
  switch (kind) {
    case 'heartRate':
      return ageBandOf(ageDays).heartRate;
    case 'respiration':
      return breathLimits(ageDays);
    case 'systolic':
      return systolicLimits(ageDays, weightKg);
    case 'diastolic':
      return ageDays !== undefined && ageDays < TWELVE_YEARS ? UNJUDGED : DIASTOLIC;
    case 'temp':
      return temperatureLimits(ageDays);
    case 'spo2':
      return SATURATION;
    case 'sugar':
      return ageDays !== undefined && ageDays < NEWBORN_SUGAR.untilDays
        ? NEWBORN_SUGAR.limits
        : [SUGAR[0], SUGAR[1], highSugar(testType), SUGAR[3]];
  }
}

/**
 * The mean arterial pressure below which it is low, in mmHg; of premature babies the weeks of pregnancy at birth.
 * Sources: Haque 2007, Surviving Sepsis 2021.
 */
export function lowMeanPressure(ageDays = Infinity, weeksAtBirth?: number): number {
  if (ageDays < 28) return weeksAtBirth && weeksAtBirth < 37 ? weeksAtBirth : 40;
  return ageDays < ADULT_FROM_DAYS ? Math.round(40 + 1.5 * Math.floor(ageDays / 365.25)) : 65;
}

const DANGEROUS_MEAN_PRESSURE = { below: 50, above: 140, fromDays: TWELVE_YEARS };

/** Whether a mean arterial pressure is critical; of small children none is judged so. */
export function isDangerousMeanPressure(mmHg: number, ageDays = Infinity): boolean {
  const { below, above, fromDays } = DANGEROUS_MEAN_PRESSURE;
  return ageDays >= fromDays && (mmHg < below || mmHg > above);
}

const ADULT_FROM_DAYS = 6575;
const DIASTOLIC_BY_AGE: readonly [untilDays: number, least: number, most: number][] = [
  [28, 35, 53],
  [365, 37, 56],
  [1096, 42, 63],
  [2192, 46, 72],
  [3653, 57, 76],
  [4383, 61, 80],
  [ADULT_FROM_DAYS, 64, 83],
];

/** The usual diastolic pressure, in mmHg: to ask back, not to judge. Source: Pediatric Advanced Life Support. */
export const usualDiastolic = (ageDays = Infinity): readonly [least: number, most: number] => {
  const [, least, most] = DIASTOLIC_BY_AGE.find(([until]) => ageDays < until) ?? [0, 60, 90];
  return [least, most];
};

export interface VitalJudgement {
  level: 'critical' | 'low' | 'normal' | 'high';
  word: 'Critical' | 'Low' | 'Normal' | 'High';
  /** A colour of the theme. */
  tone: 'critical' | 'warning' | 'good';
  arrow: '↓' | '↑' | '';
  /** Beside a field: "↑ critical, over 130"; empty when normal. */
  text: string;
}

const NORMAL: VitalJudgement = { level: 'normal', word: 'Normal', tone: 'good', arrow: '', text: '' };

function beyond(arrow: '↓' | '↑', isCritical: boolean, limit: string): VitalJudgement {
  const level = isCritical ? 'critical' : arrow === '↓' ? 'low' : 'high';
  const word = isCritical ? 'Critical' : arrow === '↓' ? 'Low' : 'High';
  const tone = isCritical ? 'critical' : 'warning';
  return { level, word, tone, arrow, text: `${arrow} ${level}, ${limit}` };
}

/** Of a blood pressure either half may be missing: only the systolic can be felt without a stethoscope. */
export interface PressureValue {
  systolic?: number | null;
  diastolic?: number | null;
}

const WEIGHT = { critical: 2, low: 1, high: 1, normal: 0 };

/**
 * How a measured value is to be judged; nothing where there is no value. A measured 0 is one.
 *
 *     judgeVital('heartRate', 148, { ageDays: 2 })?.word                  // "Normal"
 *     judgeVital('bp', { systolic: 118, diastolic: 128 })?.word           // "Critical": the worse half decides
 */
export function judgeVital(
  kind: VitalKind,
  value: number | null | undefined,
  context?: VitalContext,
): VitalJudgement | undefined;
export function judgeVital(
  kind: 'bp',
  value: PressureValue | null | undefined,
  context?: VitalContext,
): VitalJudgement | undefined;
export function judgeVital(
  kind: VitalKind | 'bp',
  value: number | PressureValue | null | undefined,
  context: VitalContext = {},
): VitalJudgement | undefined {
  if (value === null || value === undefined) return undefined;
  if (kind === 'bp') {
    const { systolic, diastolic } = value as PressureValue;
    const upper = judgeVital('systolic', systolic, context);
    const lower = judgeVital('diastolic', diastolic, context);
    return upper && lower && WEIGHT[lower.level] > WEIGHT[upper.level] ? lower : (upper ?? lower);
  }
  const number = value as number;
  if (!Number.isFinite(number)) return undefined;
  const [criticalBelow, low, high, criticalAbove] = vitalLimits(kind, context);
  if (number < criticalBelow) return beyond('↓', true, `under ${criticalBelow}`);
  if (isInclusive(kind, context) && number >= criticalAbove)
    return beyond('↑', true, `${criticalAbove} or more`);
  if (number > criticalAbove) return beyond('↑', true, `over ${criticalAbove}`);
  if (number < low) return beyond('↓', false, `under ${low}`);
  return number > high ? beyond('↑', false, `over ${high}`) : NORMAL;
}

const DAYS: Record<string, number> = { d: 1, w: 7, m: 30.44, y: 365.25 };

/** The age in days on the day of a reading, or now; `undefined` when the record has neither birth date nor age. */
export function ageDaysOf(
  patient: { dateOfBirth?: unknown; dob?: unknown; age?: unknown } | null | undefined,
  on?: DateValue,
): number | undefined {
  const born = parseDay(dateOnly((patient?.dateOfBirth || patient?.dob) as DateValue));
  const day = parseDay(on) ?? parseDay(hospitalNow())!;
  // A change of the clock makes a day longer or shorter.
  if (born && born <= day) return Math.round((day.getTime() - born.getTime()) / 86_400_000);
  const years = asNumber(patient?.age);
  // "0 years" can be any day of the first year: the stricter limits of a small baby hold.
  if (years !== undefined && years >= 0) return years === 0 ? 28 : Math.round(years * DAYS.y!);
  const written = /^(\d+)\s*(d|w|m|y)/i.exec(asText(patient?.age).trim());
  return written ? Math.round(Number(written[1]) * DAYS[written[2]!.toLowerCase()]!) : undefined;
}

/** Whose readings they are, as far as a record or a row tells. */
export interface MeasuredPerson {
  dateOfBirth?: unknown;
  dob?: unknown;
  age?: unknown;
  /** As servers send it with the patient. */
  pregnancy?: unknown;
  /** In kilograms: only of newborns it changes anything. */
  weight?: unknown;
}

/** By what a reading of somebody is judged. */
export const contextOf = (
  person: MeasuredPerson | null | undefined,
  on?: DateValue,
  testType?: string,
): VitalContext => ({
  ageDays: ageDaysOf(person, on),
  testType,
  weightKg: asNumber(person?.weight),
  isPregnant: Boolean(person?.pregnancy),
});

/** "118/76"; the half that was not measured is a dash: "60/–". Empty without either. */
export function pressureText({ systolic, diastolic }: PressureValue): string {
  const isMissing = (value?: number | null) => value === null || value === undefined;
  return isMissing(systolic) && isMissing(diastolic) ? '' : `${systolic ?? '–'}/${diastolic ?? '–'}`;
}

const DAY = 86_400_000;

/**
 * Whether a reading still speaks of now: taken in the last 24 hours or during the present stay. An older one raises no
 * alert and is never red. One without a time may be of now, and hiding it would be worse than a false alarm.
 */
export function isPresentReading(at: DateValue, stayBegan?: DateValue, now = timeNow()): boolean {
  const time = parseMoment(at)?.getTime() ?? now.getTime();
  return time >= Math.min(now.getTime() - DAY, parseMoment(stayBegan)?.getTime() ?? Infinity);
}

/**
 * What has to stand beside a reading which is not of today, else empty: "23:44" soon after midnight, "yesterday 09:10",
 * and of one that is older than a week its day.
 */
export function readingDay(at: DateValue, now = timeNow()): string {
  const time = parseMoment(at);
  if (!time || toIsoDay(time) === toIsoDay(now)) return '';
  return now.getTime() - time.getTime() < 7 * DAY ? momentText(at, now) : formatDay(time, 'short');
}

/** When something was measured. Five minutes or twenty hours ago is no small difference, also at night. */
export const readingWhen = (at: DateValue, now = timeNow()): string =>
  readingDay(at, now) || (typeof at === 'string' && at.length <= 10 ? '' : momentText(at, now));
