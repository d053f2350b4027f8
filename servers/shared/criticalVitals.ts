import {
  ageDaysOf,
  contextOf,
  isPresentReading,
  judgeVital,
  type VitalContext,
  type VitalKind,
} from '#core/clinical/vitalLimits';
import type { Call } from '../kit/routes';
import type { Fields } from '../kit/table';
import type { Reading } from '../sample/care';
import type { Patient } from '../sample/patients';
import { comaDanger } from './awareness';
import { bloodLossDanger } from './bloodLoss';
import { fetalHeartDanger } from './fetalHeart';
import { news2, news2Text } from './news2';
import { latestOf, latestWeight, pregnancyNow, presentEncounter, readingsOf } from './patientNow';
import {
  IN_FORM,
  INTENSIVE,
  inUsualUnit,
  LABORATORY,
  READING_KINDS,
  readingsOnMother,
  twinsOf,
  unregisteredOf,
} from './readings';
import { isIntensive } from './units';

export interface CriticalVital {
  /** The reading: taken note of, a newer one alarms anew. */
  id: string;
  kind: VitalKind | 'bp';
  isLow: boolean;
  text: string;
  recordedAt: string;
}

/** What kills first stands first: lists show one of them, and count the others. */
const LABELS: readonly [list: string, kind: VitalKind, label: string, unit: string][] = [
  ['oxygenSaturation', 'spo2', 'SpO₂', '%'],
  ['respiratoryRate', 'respiration', 'Breathing', '/min'],
  ['glucose', 'sugar', 'Blood sugar', 'mg/dL'],
  ['heartRate', 'heartRate', 'Heart rate', 'bpm'],
  ['temperature', 'temp', 'Temperature', '°C'],
];

/** What the early warning score counts, beside the blood pressure. */
const SCORED = ['oxygenSaturation', 'respiratoryRate', 'heartRate', 'temperature'];

/** What was measured last of each, and whether it still speaks of now. */
function presentReadings(call: Call, patient: Patient) {
  const began = presentEncounter(call, patient._id)?.startedAt;
  const latest = latestOf(readingsOf(call, patient._id));
  const isOfNow = (reading: Reading | undefined): reading is Reading =>
    reading !== undefined &&
    // What the laboratory found alarms as a critical result.
    reading.source !== LABORATORY &&
    isPresentReading(reading.recordedAt, began);
  return { latest, isOfNow };
}

const NEWBORN_DAYS = 28;

/** Of newborns the weight: the usual pressure of a small one would be far too low for the others. */
export const newbornWeight = (call: Call, patient: Patient): number | undefined =>
  (ageDaysOf(patient) ?? NEWBORN_DAYS) < NEWBORN_DAYS ? latestWeight(call, patient._id)?.kg : undefined;

/** By what a blood pressure is judged: what the record alone doesn't hold decides as well. */
export const pressureContextOf = (call: Call, patient: Patient, at?: string): VitalContext =>
  contextOf(
    {
      dateOfBirth: patient.dateOfBirth,
      pregnancy: pregnancyNow(call, patient._id),
      weight: newbornWeight(call, patient),
    },
    at,
  );

const aboutReading = ({ _id, recordedAt, source, value }: Reading) => ({
  // There they are corrected in place: whoever took note of 89 has not heard of the 70 that it becomes.
  id: source === INTENSIVE || source === IN_FORM ? `${_id} ${String(value)}` : _id,
  recordedAt,
});

type Label = (typeof LABELS)[number];

function readingText(reading: Reading, [, kind, label, unit]: Label): string {
  const value = inUsualUnit(reading);
  // The newborn unit measures in mmol/L, which leaves decimals that nobody has measured.
  return `${label} ${kind === 'sugar' ? Math.round(value) : value} ${unit}`;
}

const pressureText = ({ value }: Reading): string => `Blood pressure ${String(value)} mmHg`;

function dangerIn(reading: Reading, about: Label, patient: Patient): CriticalVital | undefined {
  const [, kind] = about;
  const judged = judgeVital(kind, inUsualUnit(reading), contextOf(patient, reading.recordedAt));
  if (judged?.level !== 'critical') return undefined;
  return { ...aboutReading(reading), kind, isLow: judged.arrow === '↓', text: readingText(reading, about) };
}

/** What was measured last and is dangerous at the patient's age, in whatever ward; a reading of long ago alarms nobody. */
export function criticalVitalsOf(call: Call, patient: Patient): CriticalVital[] {
  if (patient.isDeceased) return [];
  const { latest, isOfNow } = presentReadings(call, patient);
  const found = LABELS.flatMap(each => {
    const reading = latest[each[0]] as Reading | undefined;
    return (isOfNow(reading) && dangerIn(reading, each, patient)) || [];
  });
  const pressure = latest.bloodPressure as (Reading & Fields) | undefined;
  if (!isOfNow(pressure)) return found;
  const { systolic, diastolic } = pressure as { systolic?: number; diastolic?: number };
  const judged = judgeVital(
    'bp',
    { systolic, diastolic },
    pressureContextOf(call, patient, pressure.recordedAt),
  );
  if (judged?.level !== 'critical') return found;
  const [isLow, text] = [judged.arrow === '↓', pressureText(pressure)];
  const isFever = ({ kind }: CriticalVital) => kind === 'temp';
  return [
    ...found.filter(each => !isFever(each)),
    { ...aboutReading(pressure), kind: 'bp', isLow, text },
    ...found.filter(isFever),
  ];
}

/** Something at the bed that calls for somebody at once, and when it was found. */
export type BedsideAlarm = Pick<CriticalVital, 'id' | 'text' | 'recordedAt'>;
type RankedAlarm = BedsideAlarm & { isOfMinutes: boolean };

/** Too little air, sugar or pressure kills within minutes; most results leave an hour. */
export const isOfMinutes = ({ kind, isLow }: CriticalVital): boolean =>
  kind === 'spo2' || kind === 'respiration' || (isLow && kind !== 'temp');

/**
 * On the sheet of a mother of twins nobody writes which of them was measured, and a child may have no record yet: then hers
 * tells of it. As many lines count as there are children.
 */
export function newbornDanger(call: Call, { _id: motherId }: Patient): RankedAlarm | undefined {
  const children = [...twinsOf(call, motherId), ...unregisteredOf(call, motherId)];
  const readings = readingsOnMother(call, motherId, children);
  const found = LABELS.flatMap(each =>
    readings
      .filter(({ kind }) => READING_KINDS[kind]?.list === each[0])
      .slice(-children.length)
      .filter(({ recordedAt }) => isPresentReading(recordedAt))
      .flatMap(reading => dangerIn(reading, each, children[0]!) ?? []),
  );
  return found.length > 0
    ? {
        id: found.map(({ id }) => id).join(' '),
        text: `${children.length > 1 ? 'One of her newborns' : 'Her newborn'}: ${found.map(({ text }) => text).join(', ')}`,
        recordedAt: found
          .map(({ recordedAt }) => recordedAt)
          .sort()
          .at(-1)!,
        isOfMinutes: found.some(isOfMinutes),
      }
    : undefined;
}

/** The early warning score of now, with the readings that it was reckoned from. */
function scoreNow(call: Call, patient: Patient) {
  const { latest, isOfNow } = presentReadings(call, patient);
  const ofNow = (list: string) => {
    const reading = latest[list] as Reading | undefined;
    return isOfNow(reading) ? reading : undefined;
  };
  const pressure = ofNow('bloodPressure');
  const counted = Object.fromEntries(SCORED.map(list => [list, ofNow(list)]));
  const score = news2(call, { ...counted, systolicBP: pressure && latest.systolicBP }, patient);
  return score && { score, pressure, counted };
}

type ScoreNow = NonNullable<ReturnType<typeof scoreNow>>;

const lastTaken = ({ pressure, counted }: ScoreNow): string[] =>
  [pressure, ...Object.values(counted)].flatMap(each => each?.recordedAt ?? []).sort();

/** "NEWS2 at least 9": no reading is dangerous alone, and together they call for a doctor at once. */
export function earlyWarningOf(call: Call, patient: Patient): BedsideAlarm | undefined {
  if (patient.isDeceased) return undefined;
  const now = scoreNow(call, patient);
  // There nearly everybody would reach it each hour, and alarms for all are heard by nobody.
  const isTreated = isIntensive(call, presentEncounter(call, patient._id)?.wardId);
  const isHigh = isTreated ? now?.score.isHighByReadings : now?.score.riskLevel === 'high';
  if (!now || !isHigh || criticalVitalsOf(call, patient).length > 0) return undefined;
  const recordedAt = [...lastTaken(now), (!isTreated && now.score.notAlertAt) || ''].sort().at(-1)!;
  // Values of one round arrive one by one: they are one alarm.
  return { id: `news2 ${patient._id} ${recordedAt}`, text: news2Text(call, patient, now.score), recordedAt };
}

/**
 * "NEWS2 at least 6", and by which readings: too ill to go home without a question, also where nobody has to come at once. A
 * critical reading is asked about by itself.
 */
export function scoreAgainstLeaving(call: Call, patient: Patient) {
  const now = patient.isDeceased ? undefined : scoreNow(call, patient);
  if (!now || now.score.riskLevel === 'low' || criticalVitalsOf(call, patient).length > 0) return undefined;
  const { score, counted, pressure } = now;
  return {
    text: news2Text(call, patient, score),
    readings: [
      ...LABELS.flatMap(each => {
        const reading = counted[each[0]];
        return reading ? { text: readingText(reading, each), recordedAt: reading.recordedAt } : [];
      }),
      ...(pressure ? [{ text: pressureText(pressure), recordedAt: pressure.recordedAt }] : []),
      ...(score.notAlertAt ? [{ text: 'not alert', recordedAt: score.notAlertAt }] : []),
    ],
  };
}

/** All that whoever looks after somebody has to hear of at once, and what of it leaves minutes. */
export function bedsideAlarmsOf(call: Call, patient: Patient): readonly RankedAlarm[] {
  const vitals = criticalVitalsOf(call, patient);
  const near = [comaDanger, bloodLossDanger, fetalHeartDanger].map(find => find(call, patient));
  const score = earlyWarningOf(call, patient);
  return [
    ...vitals.map(each => ({ ...each, isOfMinutes: isOfMinutes(each) })),
    ...near.flatMap(each => (each ? { ...each, isOfMinutes: true } : [])),
    newbornDanger(call, patient),
    score && { ...score, isOfMinutes: false },
  ].filter(each => each !== undefined);
}

/** A pharmacy's queue asks for the same patients again and again. */
function askedOnce<T>(tell: (call: Call, patient: Patient) => T) {
  const asked = new WeakMap<Call, Map<string, T>>();
  return (call: Call, patient: Patient): T => {
    const known = asked.get(call) ?? new Map<string, T>();
    asked.set(call, known);
    const found = known.get(patient._id) ?? tell(call, patient);
    known.set(patient._id, found);
    return found;
  };
}

const LOW = ['respiration', 'heartRate', 'bp'];

/**
 * Of all that is measured at the bed, this decides over medicines that others are about to give: morphine stops a slow breath,
 * and a beta blocker a slow heart.
 */
export const vitalsAgainstMedicines = askedOnce((call, patient) =>
  criticalVitalsOf(call, patient).filter(
    ({ kind, isLow }) => kind === 'sugar' || (isLow && LOW.includes(kind)),
  ),
);

/** "Blood pressure 84/50 mmHg": it alarms nobody, but a dose that lowers it further is held back. Else empty. */
export const lowPressureOf = askedOnce((call, patient) => {
  const { latest, isOfNow } = presentReadings(call, patient);
  const pressure = latest.bloodPressure as (Reading & { systolic?: number }) | undefined;
  if (patient.isDeceased || !isOfNow(pressure)) return '';
  const context = pressureContextOf(call, patient, pressure.recordedAt);
  const judged = judgeVital('systolic', pressure.systolic, context);
  return judged?.level === 'low' ? pressureText(pressure) : '';
});

/** After a reading was saved: whoever looks after the patient has to hear at once, not when their screen asks next. */
export function tellIfCritical(call: Call, patientId: string): readonly BedsideAlarm[] {
  const patient = call.table<Patient>('patients').get(patientId);
  const found = patient ? bedsideAlarmsOf(call, patient) : [];
  if (found.length > 0) call.announce('/dashboard', 'dashboard:alert', { patientId });
  return found;
}
