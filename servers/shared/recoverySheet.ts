import { isRecord } from '#core/kit/answers';
import type { Call } from '../kit/routes';
import type { Fields } from '../kit/table';
import type { Reading } from '../sample/care';
import { READING_KINDS } from './readings';

/** Under which names the sheet holds what is measured in recovery. */
const NAMES: Readonly<Record<string, readonly string[]>> = {
  'blood-pressure': ['systolicBP', 'diastolicBP'],
  'heart-rate': ['heartRate'],
  'oxygen-saturation': ['spO2'],
  temperature: ['temperature'],
};

const vitalsOf = ({ vitalSigns }: Fields): Fields => (isRecord(vitalSigns) ? vitalSigns : {});

/** An observation as the single readings that wards record. */
export function measuredIn(observation: Fields): (Fields & Pick<Reading, 'kind' | 'value'>)[] {
  const vitals = vitalsOf(observation);
  const numberOf = (name: string) => {
    const value = Number(vitals[name]);
    return vitals[name] === '' || vitals[name] === undefined || Number.isNaN(value) ? undefined : value;
  };
  const [systolic, diastolic] = [numberOf('systolicBP'), numberOf('diastolicBP')];
  const hasPressure = systolic !== undefined || diastolic !== undefined;
  const pain = observation.painScore;
  return [
    // Of somebody in shock there is often only the first.
    ...(hasPressure
      ? [{ kind: 'blood-pressure', value: `${systolic ?? '?'}/${diastolic ?? '?'}`, systolic, diastolic }]
      : []),
    ...['heart-rate', 'oxygen-saturation', 'temperature'].flatMap(kind => {
      const value = numberOf(NAMES[kind]![0]!);
      return value === undefined ? [] : [{ kind, value, [READING_KINDS[kind]!.field]: value }];
    }),
    ...(typeof pain === 'number' ? [{ kind: 'pain-score', value: pain, score: pain }] : []),
  ];
}

function without(observation: Fields, kind: string): Fields {
  const vitals = Object.entries(vitalsOf(observation)).filter(([name]) => !NAMES[kind]?.includes(name));
  const others = Object.entries(observation).filter(
    ([name]) => kind !== 'pain-score' || name !== 'painScore',
  );
  return Object.fromEntries([...others, ['vitalSigns', Object.fromEntries(vitals)]]);
}

/** A reading that was taken back stands on the sheet of recovery no longer: whoever discharges by it would go by a slip. */
export function takeOffSheet(call: Call, { patientId, kind, value, recordedAt }: Reading): void {
  const recoveries = call.table('ehr:theatre-recoveries');
  const isMeant = (observation: Fields) =>
    observation.recordedAt === recordedAt &&
    measuredIn(observation).some(each => each.kind === kind && each.value === value);
  for (const { _id, bookingId, observations } of recoveries.by('patientId' as '_id', patientId)) {
    const seen = observations as Fields[];
    if (!seen.some(isMeant)) continue;
    recoveries.update(_id, {
      observations: seen.map(each => (isMeant(each) ? without(each, kind) : each)),
    });
    call.announce('/theatre-board', 'booking-update', { bookingId });
  }
}
