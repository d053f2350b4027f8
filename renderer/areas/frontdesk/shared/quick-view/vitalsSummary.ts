import { latestVitals } from '#areas/patients/shared/vitals/latestVitals';
import { pressureText, readingDay } from '#core/clinical/vitalLimits';
import { formatGlucose, formatTemperature } from '#core/display/measures';

/**
 * A patient's last vital signs in one line, such as "BP 120/80 · HR 72 · Temp 37.2 °C · SpO₂ 98%". Each sign
 * comes from the newest entry of the history, and where that has none from the snapshot; one of another day
 * names it.
 */
export function formatVitalsSummary(snapshot: unknown, history: unknown): string | undefined {
  if (!snapshot && !history) return undefined;
  if (typeof snapshot === 'string' && snapshot) return snapshot;
  const vitals = latestVitals(snapshot, history) ?? {};
  const {
    measuredAt: times = {},
    glucose,
    heartRate,
    temperature,
    oxygenSaturation,
    respiratoryRate,
  } = vitals;
  const dated = (text: string, at?: string) => {
    const day = readingDay(at);
    return day ? `${text} (${day})` : text;
  };
  const pressure = pressureText({ systolic: vitals.systolicBP, diastolic: vitals.diastolicBP });
  return [
    glucose !== undefined && dated(`Sugar ${formatGlucose(glucose)}`, times.sugar),
    dated(`BP ${pressure || '—'}`, times.bp),
    dated(`HR ${heartRate ?? '—'}`, times.heartRate),
    dated(`Temp ${formatTemperature(temperature, '—')}`, times.temp),
    dated(`SpO₂ ${oxygenSaturation === undefined ? '—' : `${oxygenSaturation}%`}`, times.spo2),
    respiratoryRate !== undefined && dated(`RR ${respiratoryRate} bpm`, times.respiration),
  ]
    .filter(Boolean)
    .join(' · ');
}
