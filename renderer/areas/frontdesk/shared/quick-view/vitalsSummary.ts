import { toCelsius, toFiniteNumber, toMgPerDl } from '#areas/patients/shared/vitals/vitalNumbers';
import { asText, type Fields, firstOf, isRecord } from '#core/kit/answers';

interface Reading {
  value: number;
  unit?: unknown;
}

function readingOf(value: unknown, unit?: unknown): Reading | undefined {
  if (isRecord(value)) {
    const { level, rate, saturation, temperature } = value;
    return readingOf(firstOf(value.value, level, rate, saturation, temperature), value.unit ?? unit);
  }
  const number = toFiniteNumber(value);
  return number === null ? undefined : { value: number, unit };
}

const timeOf = (row: Fields) => Date.parse(asText(firstOf(row.recordedAt, row.createdAt))) || 0;

/** The newest entry of a history list. */
const latestOf = (rows: unknown): Fields =>
  (Array.isArray(rows) ? rows.filter(isRecord) : []).reduce<Fields>(
    (latest, row) => (timeOf(row) >= timeOf(latest) ? row : latest),
    {},
  );

const first = (...readings: (Reading | undefined)[]) => readings.find(Boolean);

/**
 * A patient's last vital signs in one line, such as "BP 120/80 · HR 72 · Temp 37.2°C · SpO₂ 98%". Each sign
 * comes from the newest entry of the history, and where that has none from the snapshot.
 */
export function formatVitalsSummary(snapshot: unknown, history: unknown): string | undefined {
  if (!snapshot && !history) return undefined;
  if (typeof snapshot === 'string' && snapshot) return snapshot;
  const now = isRecord(snapshot) ? snapshot : {};
  const lists = isRecord(history) ? history : {};
  const entry = (list: string, field: string) => {
    const latest = latestOf(lists[list]);
    return readingOf(firstOf(latest.value, latest[field]), latest.unit);
  };
  const pressureNow = isRecord(now.bloodPressure) ? now.bloodPressure : {};
  // Both numbers from one reading: a pair joined from two is a pressure that nobody measured.
  const pair = (systolic: unknown, diastolic: unknown) => {
    const [high, low] = [readingOf(systolic)?.value, readingOf(diastolic)?.value];
    return high === undefined || low === undefined ? undefined : `${high}/${low}`;
  };
  const latestPressure = latestOf(lists.bloodPressure);
  const pressure =
    pair(latestPressure.systolic, latestPressure.diastolic) ??
    pair(now.systolicBP, now.diastolicBP) ??
    pair(pressureNow.systolic, pressureNow.diastolic);

  const sugar = first(
    entry('glucose', 'level'),
    readingOf(now.glucose, now.glucoseUnit),
    readingOf(now.bloodSugar, now.glucoseUnit),
  );
  const heartRate = first(entry('heartRate', 'rate'), readingOf(now.heartRate), readingOf(now.pulse));
  const temperature = first(
    entry('temperature', 'temperature'),
    readingOf(now.temperature, now.temperatureUnit),
  );
  const oxygen = first(
    entry('oxygenSaturation', 'saturation'),
    readingOf(now.oxygenSaturation),
    readingOf(now.spo2),
  );
  const breaths = first(entry('respiratoryRate', 'rate'), readingOf(now.respiratoryRate));

  return [
    sugar && `Sugar ${toMgPerDl(sugar.value, sugar.unit)} mg/dL`,
    `BP ${pressure ?? 'N/A'}`,
    `HR ${heartRate?.value ?? 'N/A'}`,
    `Temp ${temperature ? toCelsius(temperature.value, temperature.unit) : 'N/A'}°C`,
    `SpO₂ ${oxygen?.value ?? 'N/A'}%`,
    breaths && `RR ${breaths.value} bpm`,
  ]
    .filter(Boolean)
    .join(' · ');
}
