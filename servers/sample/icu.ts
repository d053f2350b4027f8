import { twoDigits } from '#core/kit/words';
import { type Sample, sampleId } from '../kit/sample';
import type { Fields } from '../kit/table';
import type { Encounter } from './encounters';
import { type Patient, yearsOf } from './patients';
import { wards } from './places';

const ICU_WARDS = wards.filter(({ type }) => type === 'icu' || type === 'hdu');
const isIcuWard = (wardId: unknown): boolean => ICU_WARDS.some(({ _id }) => _id === wardId);

export interface IcuReading {
  _id: string;
  icuAdmissionId: string;
  recordedAt: string;
  createdAt: string;
  recordedBy: string;
  recordedByName: string;
  isCriticalAlert: boolean;
  criticalReason?: string;
  amendmentHistory?: Fields[];
  facilityId: string;
  [more: string]: unknown;
}

interface Limit {
  key: string;
  label: string;
  unit: string;
  below: number;
  above: number;
  /** Children's hearts and lungs are faster: these limits are for adults. */
  adults?: boolean;
}

type Range = readonly [below: number, above: number];
type OfChildren = readonly [heartRate: Range, respiratoryRate: Range, systolicBP: Range];

/** From so many years on; the last row that fits holds. */
const CHILDREN: readonly [years: number, ...OfChildren][] = [
  [0, [98, 161], [23, 50], [70, 135]],
  [1, [88, 149], [21, 46], [72, 133]],
  [2, [76, 142], [18, 38], [74, 135]],
  [3, [70, 136], [17, 33], [76, 137]],
  [4, [65, 131], [17, 29], [80, 138]],
  [6, [60, 123], [16, 27], [84, 141]],
  [8, [60, 115], [14, 25], [88, 145]],
  [10, [60, 115], [14, 25], [90, 149]],
];

function limitsOf({ key, below, above, adults }: Limit, years: number): Range {
  // Also where nobody knows the age.
  if (!adults || !(years < 12)) return [below, above];
  const [, heartRate, respiratoryRate, systolicBP] = CHILDREN.findLast(([from]) => years >= from)!;
  const known: Record<string, Range> = { heartRate, respiratoryRate, systolicBP };
  return known[key] ?? [Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY];
}

const LIMITS: readonly Limit[] = [
  { key: 'heartRate', label: 'Heart rate', unit: 'bpm', below: 40, above: 130, adults: true },
  { key: 'systolicBP', label: 'Systolic BP', unit: 'mmHg', below: 80, above: 180, adults: true },
  { key: 'respiratoryRate', label: 'Resp. rate', unit: '/min', below: 8, above: 30, adults: true },
  { key: 'spo2', label: 'SpO₂', unit: '%', below: 90, above: 100 },
  { key: 'temperature', label: 'Temperature', unit: '°C', below: 35, above: 38.9 },
  { key: 'map', label: 'MAP', unit: 'mmHg', below: 50, above: 140, adults: true },
  { key: 'gcs', label: 'GCS', unit: '/15', below: 9, above: 15 },
];

/** What in a reading is dangerous; nothing where all is well. */
export function criticalReasonOf(reading: Fields, years = 40): string | undefined {
  const found = LIMITS.filter(limit => {
    const value = reading[limit.key];
    const [below, above] = limitsOf(limit, years);
    return typeof value === 'number' && (value < below || value > above);
  });
  return found.map(({ key, label, unit }) => `${label} ${reading[key]} ${unit}`).join(', ') || undefined;
}

const HOURS = 72;
const HOUR = 3_600_000;

/** Where a value lies, and how far it swings over a day. */
const COURSE: Record<string, [middle: number, swing: number, step: number]> = {
  heartRate: [92, 14, 1],
  systolicBP: [112, 12, 1],
  diastolicBP: [66, 8, 1],
  cvp: [6, 2, 1],
  respiratoryRate: [18, 3, 1],
  spo2: [96, 1.6, 1],
  fio2: [35, 5, 1],
  gcs: [14, 1, 1],
  temperature: [37.2, 0.6, 0.1],
  urineOutputMlPerHr: [48, 14, 1],
};

/** Three days of hourly readings for everybody in intensive care; some of them have turned critical. */
export function icuReadings(sample: Sample): IcuReading[] {
  const dice = sample.dice('icu readings');
  const patients = new Map(sample.rows<Patient>('ehr/patients').map(each => [each._id, each]));
  const stays = sample
    .rows<Encounter>('ehr/encounters')
    .filter(stay => stay.type === 'IPD' && stay.status === 'active' && isIcuWard(stay.wardId));
  const now = Date.now();
  return stays.flatMap((stay, index) => {
    const isWorse = index % 5 === 0;
    const patient = patients.get(stay.patientId);
    const years = patient ? yearsOf(patient) : 40;
    /** Between the limits of the age, whoever is well. */
    const middles = new Map(
      LIMITS.filter(({ key }) => /Rate$/.test(key)).map(limit => {
        const [below, above] = limitsOf(limit, years);
        return [limit.key, (below + above) / 2];
      }),
    );
    const phase = dice.int(0, 23);
    return Array.from({ length: HOURS }, (_, back) => {
      const at = now - back * HOUR - dice.int(4, 12) * 60_000;
      const values: Fields = {};
      for (const [key, [middle, swing, step]] of Object.entries(COURSE)) {
        const usual = middles.get(key) ?? middle;
        const course = usual + swing * Math.sin((back + phase) / 4) + dice.int(-2, 2) * step;
        values[key] = Math.round(course / step) / Math.round(1 / step);
      }
      values.spo2 = Math.min(100, Number(values.spo2));
      values.gcs = Math.min(15, Number(values.gcs));
      if (isWorse && back < 3) {
        values.systolicBP = 72 + back * 8;
        values.diastolicBP = 40 + back * 5;
        values.heartRate = 138 - back * 9;
        values.spo2 = 88 + back * 3;
      }
      if (back % 6 === 0) values.lactate = dice.int(8, 26) / 10;
      values.map = Math.round((Number(values.systolicBP) + 2 * Number(values.diastolicBP)) / 3);
      const criticalReason = criticalReasonOf(values, years);
      const recordedAt = new Date(at).toISOString();
      const _id = sampleId('icu reading', `${stay._id} ${back}`);
      return {
        ...values,
        _id,
        id: _id,
        icuAdmissionId: stay._id,
        recordedAt,
        createdAt: recordedAt,
        recordedBy: sampleId('ehr user', 'headnurse'),
        recordedByName: 'Helen Sios',
        isCriticalAlert: criticalReason !== undefined,
        criticalReason,
        facilityId: stay.facilityId,
      };
    });
  });
}

/** Stays in intensive care that ended lately: these people lie in other wards now. */
export function icuEnds(sample: Sample): object[] {
  return sample
    .rows<Encounter>('ehr/encounters')
    .filter(stay => stay.type === 'IPD' && stay.status === 'active' && stay.bedId && !isIcuWard(stay.wardId))
    .slice(0, 4)
    .map((stay, index) => {
      const ward = ICU_WARDS[index % ICU_WARDS.length]!;
      return {
        _id: stay._id,
        patientId: stay.patientId,
        wardId: ward._id,
        wardName: ward.name,
        bedNumber: `${ward.code}-${twoDigits(12 + index)}`,
        admittedAt: stay.startedAt,
        endedAt: sample.time(-1, 10 + index),
        status: 'discharged',
        doctorId: stay.doctorId,
        admissionDiagnosis: stay.diagnosis,
        dischargeDisposition: 'ward_transfer',
        dischargeSummary: 'Weaned from oxygen, circulation stable for 24 hours. Fit for the ward.',
        facilityId: stay.facilityId,
      };
    });
}
