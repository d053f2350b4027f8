import { askAboutGrowth, askAboutSlip, type FormerMeasure } from '#core/clinical/growth';
import { type MeasureField, type MeasureTexts, typedMeasure } from '#core/clinical/measureRules';
import { beyondMeter } from '#core/clinical/sugarMeters';
import { ageDaysOf, judgeVital, type VitalJudgement, type VitalKind } from '#core/clinical/vitalLimits';
import { waitingWrites } from '#core/http/waitingWrites';
import { asNumber, asText, type Fields } from '#core/kit/answers';
import { parseMoment } from '#core/kit/dates';
import { formatVitalNumber } from '../icu/icuVitals';
import type { NicuAdmission } from '../services/nicuAdmission';
import { nicuVitalsDue } from '../services/nicuRules';

interface NicuVitalField extends MeasureField {
  kind?: VitalKind;
}

/** Limits of blood sugar are kept in mg/dL. */
const MG_PER_MMOL = 18.016;

const FIELDS: readonly NicuVitalField[] = [
  {
    key: 'heartRateBpm',
    label: 'Heart Rate',
    unit: 'bpm',
    placeholder: 'e.g. 140',
    hard: [0, 300],
    kind: 'heartRate',
  },
  {
    key: 'oxygenSaturationPercent',
    label: 'SpO₂',
    unit: '%',
    placeholder: 'e.g. 98',
    hard: [0, 100],
    kind: 'spo2',
  },
  {
    key: 'respiratoryRateBpm',
    label: 'Resp. Rate',
    unit: '/min',
    placeholder: 'e.g. 42',
    hard: [0, 120],
    kind: 'respiration',
  },
  {
    key: 'temperatureCelsius',
    label: 'Temperature',
    unit: '°C',
    placeholder: 'e.g. 36.8',
    step: 0.1,
    hard: [30, 45],
    kind: 'temp',
  },
  { key: 'systolicBp', label: 'Systolic BP', unit: 'mmHg', hard: [0, 300], kind: 'systolic' },
  { key: 'diastolicBp', label: 'Diastolic BP', unit: 'mmHg', hard: [0, 200] },
  { key: 'fio2Percent', label: 'FiO₂', unit: '%', placeholder: 'e.g. 21', hard: [21, 100] },
  {
    key: 'bloodGlucoseMmol',
    label: 'Blood Glucose',
    unit: 'mmol/L',
    placeholder: 'e.g. 3.5',
    step: 0.1,
    hard: [0, 30],
    kind: 'sugar',
    wordValue: text => {
      const beyond = beyondMeter(text);
      return beyond && Math.round((beyond / MG_PER_MMOL) * 10) / 10;
    },
  },
  { key: 'weightGrams', label: 'Weight', unit: 'g', placeholder: 'e.g. 2800', hard: [200, 8000] },
  { key: 'notes', label: 'Notes', unit: '', isText: true, placeholder: 'Optional clinical notes...' },
];

function judgeSugar(mmol: number, ageDays?: number): VitalJudgement | undefined {
  const judged = judgeVital('sugar', mmol * MG_PER_MMOL, { ageDays });
  const inMmol = (mg: string) => (Number(mg) / MG_PER_MMOL).toFixed(1);
  return judged && { ...judged, text: judged.text.replace(/\d+(\.\d+)?/g, inMmol) };
}

/** Doses go by the weight: one that the baby can hardly have by now is asked back. */
const judgeWeight =
  (last: FormerMeasure, ageDays?: number) =>
  (grams: number): VitalJudgement | undefined => {
    if (!askAboutGrowth('weight', grams / 1000, { ageDays, isPremature: true }, last)) return undefined;
    const text = `Is it right? The last was ${Math.round(last.value * 1000)} g`;
    return { level: 'high', word: 'High', tone: 'warning', arrow: '', text };
  };

/**
 * What is measured in the newborn unit, under the names in which it is sent, judged by the baby's age; a weight by the one
 * before it, which is in kilograms.
 */
export const nicuVitalFields = (
  ageDays?: number,
  lastWeight?: FormerMeasure | null,
  weightKg = lastWeight?.value,
): MeasureField[] =>
  FIELDS.map(({ kind, ...field }) => ({
    ...field,
    ...(field.key === 'weightGrams' && {
      judge: lastWeight ? judgeWeight(lastWeight, ageDays) : undefined,
      asks: (grams: number) =>
        askAboutSlip('weight', grams / 1000, { ageDays, isPremature: true }, lastWeight),
    }),
    ...(kind && {
      judge: (value: number) =>
        kind === 'sugar' ? judgeSugar(value, ageDays) : judgeVital(kind, value, { ageDays, weightKg }),
    }),
  }));

export interface NicuValue {
  key: string;
  /** "Heart Rate 60 bpm ↓" */
  text: string;
  isCritical: boolean;
  /** Too low or too high, also where it is not critical. */
  isUnusual: boolean;
}

function valuesIn(reading: Fields, ageDays: number | undefined, knownGrams?: number): NicuValue[] {
  const grams = asNumber(reading.weightGrams) ?? knownGrams;
  const values = nicuVitalFields(ageDays, undefined, grams && grams / 1000).flatMap(field => {
    const value = asNumber(reading[field.key]);
    if (value === undefined) return [];
    const judged = field.judge?.(value);
    const isCritical = judged?.level === 'critical';
    const text = `${field.label} ${formatVitalNumber(value)} ${field.unit} ${judged?.arrow ?? ''}`.trim();
    return [{ key: field.key, text, isCritical, isUnusual: Boolean(judged?.arrow) }];
  });
  const rank = (value: NicuValue) => Number(value.isCritical) + Number(value.isUnusual);
  return values.sort((a, b) => rank(b) - rank(a));
}

/** The newest reading in words, what is critical first, then what is too low or too high. */
export const nicuValues = ({ patient, latestVitals: latest, ...stay }: NicuAdmission): NicuValue[] =>
  valuesIn(
    latest,
    ageDaysOf(patient, asText(latest.recordedAt)),
    stay.admissionWeightGrams ?? stay.birthWeightGrams,
  );

const ALWAYS_SHOWN = ['heartRateBpm', 'oxygenSaturationPercent', 'fio2Percent'];

/** Of the newest reading what a list has room for: all that is not usual, and the heart and the oxygen with how much of it is given. */
export const shownNicuValues = (stay: NicuAdmission): NicuValue[] =>
  nicuValues(stay).filter(({ key, isUnusual }) => isUnusual || ALWAYS_SHOWN.includes(key));

export const criticalNicuValues = (reading: Fields, ageDays?: number, weightKg?: number): string =>
  valuesIn(reading, ageDays, weightKg && weightKg * 1000)
    .filter(({ isCritical }) => isCritical)
    .map(({ text }) => text)
    .join(', ');

const STATES = ['overdue', 'unknown', 'due', 'ok'];

/** Who needs somebody most stands first: whatever is critical, then who has to be looked at soonest. */
export function byNeed(stays: readonly NicuAdmission[], now?: number): NicuAdmission[] {
  const ranked = stays.map(stay => {
    const values = nicuValues(stay).filter(({ isCritical }) => isCritical).length;
    const critical = values + stay.criticalResults.length + Number(stay.judged === 'critical');
    const { state, dueAt = 0 } = nicuVitalsDue(stay, now);
    const waits = STATES.indexOf(state) - (stay.judged === 'warning' ? 0.5 : 0);
    return { stay, rank: critical > 0 ? -critical : waits, dueAt };
  });
  return ranked.sort((a, b) => a.rank - b.rank || a.dueAt - b.dueAt).map(({ stay }) => stay);
}

export function checkNicuVitals(texts: MeasureTexts): Record<string, string> {
  const [upper, lower] = ['systolicBp', 'diastolicBp'].map(key => typedMeasure(texts[key] ?? ''));
  const isSwapped = upper !== undefined && lower !== undefined && lower > upper;
  return isSwapped ? { diastolicBp: 'Above the systolic: were they swapped?' } : {};
}

const readAt = ({ recordedAt }: Fields) => parseMoment(asText(recordedAt))?.getTime() ?? 0;

/** With a note alone nobody has measured the baby: it is as due as before. */
const isMeasured = (reading: Fields) =>
  FIELDS.some(({ key, isText }) => !isText && asNumber(reading[key]) !== undefined);

/** The stays with the readings that wait on this device: nobody is asked for them a second time. */
export async function withWaitingReadings(stays: readonly NicuAdmission[]): Promise<NicuAdmission[]> {
  const { changes } = await waitingWrites();
  const readings = changes.filter(
    ({ collection, refused, fields }) => collection === 'nicu-vitals' && !refused && isMeasured(fields),
  );
  return stays.map(stay => {
    const last = readings.findLast(({ fields }) => fields.nicuAdmissionId === stay._id)?.fields;
    // A colleague may have looked at the baby since.
    const isNewer = last && readAt(last) > readAt(stay.latestVitals);
    if (!isNewer) return stay;
    const weighed = last.weightGrams !== undefined && { weighedAt: last.recordedAt };
    return { ...stay, latestVitals: { ...stay.latestVitals, ...last, ...weighed } };
  });
}
