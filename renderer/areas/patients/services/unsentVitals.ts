import { noteDeviceAnswer } from '#core/http/deviceAnswers';
import { asNumber, asText, type Fields, isRecord } from '#core/kit/answers';
import { db, isRefused, promptly } from '#core/offline/database';
import { idsOf } from './patientReads';

/** A reading that waits on this device, in the shape of the server's. */
export interface UnsentReading extends Fields {
  _id: string;
  kind: string;
  recordedAt: string;
  _isLocal: true;
}

const readingValue = (body: Fields): unknown =>
  body.systolic === undefined
    ? (body.level ??
      body.rate ??
      body.temperature ??
      body.saturation ??
      body.score ??
      body.weight ??
      body.height)
    : `${body.systolic}/${body.diastolic ?? '?'}`;

/** The newborn unit sends all values of one look together, under names and in units of its own. */
const OF_NEWBORNS: readonly [name: string, kind: string, field: string, unit: string, factor?: number][] = [
  ['heartRateBpm', 'heart-rate', 'rate', 'bpm'],
  ['respiratoryRateBpm', 'respiratory-rate', 'rate', 'breaths/min'],
  ['oxygenSaturationPercent', 'oxygen-saturation', 'saturation', '%'],
  ['temperatureCelsius', 'temperature', 'temperature', 'C'],
  ['bloodGlucoseMmol', 'glucose', 'level', 'mg/dL', 18.016],
  ['weightGrams', 'weight', 'weight', 'kg', 0.001],
];

function singleReadings(body: Fields): (Fields & { kind: string })[] {
  const { systolicBp: systolic, diastolicBp: diastolic, notes } = body;
  const values = OF_NEWBORNS.flatMap(([name, kind, field, unit, factor = 1]) => {
    const value = asNumber(body[name]);
    return value === undefined
      ? []
      : [{ kind, [field]: Math.round(value * factor * 100) / 100, unit, notes } as Fields & { kind: string }];
  });
  const hasPressure = systolic !== undefined || diastolic !== undefined;
  return hasPressure ? [...values, { kind: 'blood-pressure', systolic, diastolic, notes }] : values;
}

const NEWBORN_READING = /^\/nicu\/admissions\/[^/]+\/vitals$/;

/** What was measured while the server was out of reach, oldest first: staff must see it, or they measure again. */
export async function unsentVitals(patientId: string): Promise<UnsentReading[]> {
  const ids = await idsOf(patientId);
  const starts = ids.map(id => `/patient-vitals/${encodeURIComponent(id)}/`);
  const found = db.syncQueue
    .orderBy('timestamp')
    .filter(
      row =>
        row.source === 'ehr' &&
        !isRefused(row) &&
        (starts.some(start => row.endpoint.startsWith(start)) ||
          (NEWBORN_READING.test(row.endpoint) && ids.includes(asText(row.localOnlyFields?.patientId)))),
    )
    .toArray();
  const rows = await promptly(found, 8_000).catch(() => {
    // Something may wait that nobody can see: what is shown then is no more than a copy.
    noteDeviceAnswer({});
    return [];
  });
  return rows.flatMap(row => {
    const body = isRecord(row.data) ? row.data : {};
    const readings = NEWBORN_READING.test(row.endpoint)
      ? singleReadings(body)
      : [{ ...body, kind: row.endpoint.split('/')[3] ?? '' }];
    return readings.map(reading => ({
      ...reading,
      _id: `unsent_${row.id}${readings.length > 1 ? `_${reading.kind}` : ''}`,
      value: readingValue(reading),
      patientId,
      recordedAt: String(body.recordedAt ?? new Date(row.timestamp).toISOString()),
      _isLocal: true as const,
    }));
  });
}
