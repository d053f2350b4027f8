import { type MeasureField, type MeasureTexts, typedMeasure } from '#core/clinical/measureRules';
import { judgeVital, type VitalKind } from '#core/clinical/vitalLimits';
import { waitingWrites } from '#core/http/waitingWrites';
import { asText, idOf } from '#core/kit/answers';
import { parseMoment } from '#core/kit/dates';
import type { NicuAdmission } from '../services/nicuRules';

interface NicuVitalField extends MeasureField {
  kind?: VitalKind;
}

const FIELDS: readonly NicuVitalField[] = [
  { key: 'heartRateBpm', label: 'Heart Rate', unit: 'bpm', hard: [0, 300], kind: 'heartRate' },
  { key: 'oxygenSaturationPercent', label: 'SpO₂', unit: '%', hard: [0, 100], kind: 'spo2' },
  { key: 'respiratoryRateBpm', label: 'Resp. Rate', unit: '/min', hard: [0, 120], kind: 'respiration' },
  { key: 'temperatureCelsius', label: 'Temperature', unit: '°C', step: 0.1, hard: [30, 45], kind: 'temp' },
  { key: 'systolicBp', label: 'Systolic BP', unit: 'mmHg', hard: [0, 300], kind: 'systolic' },
  { key: 'diastolicBp', label: 'Diastolic BP', unit: 'mmHg', hard: [0, 200] },
  { key: 'fio2Percent', label: 'FiO₂', unit: '%', hard: [21, 100] },
  { key: 'bloodGlucoseMmol', label: 'Blood Glucose', unit: 'mmol/L', step: 0.1, hard: [0, 30] },
  { key: 'weightGrams', label: 'Weight', unit: 'g', hard: [200, 8000] },
];

/** What is measured in the newborn unit, under the names in which it is sent, judged by the baby's age. */
export const nicuVitalFields = (ageDays?: number): MeasureField[] =>
  FIELDS.map(({ kind, ...field }) => ({
    ...field,
    ...(kind && { judge: (value: number) => judgeVital(kind, value, { ageDays }) }),
  }));

export function checkNicuVitals(texts: MeasureTexts): Record<string, string> {
  const [upper, lower] = ['systolicBp', 'diastolicBp'].map(key => typedMeasure(texts[key] ?? ''));
  const isSwapped = upper !== undefined && lower !== undefined && lower > upper;
  return isSwapped ? { diastolicBp: 'Above the systolic: were they swapped?' } : {};
}

const readAt = (reading?: { recordedAt?: unknown } | null) =>
  parseMoment(asText(reading?.recordedAt))?.getTime() ?? 0;

/** The stays with the readings that wait on this device: nobody is asked for them a second time. */
export async function withWaitingReadings(stays: readonly NicuAdmission[]): Promise<NicuAdmission[]> {
  const { changes } = await waitingWrites();
  const readings = changes.filter(({ collection, refused }) => collection === 'nicu-vitals' && !refused);
  return stays.map(stay => {
    const last = readings.findLast(({ fields }) => fields.nicuAdmissionId === idOf(stay))?.fields;
    // A colleague may have looked at the baby since.
    const isNewer = last && readAt(last) > readAt(stay.latestVitals);
    return isNewer ? { ...stay, latestVitals: last } : stay;
  });
}
