/*
 * Makes up hourly readings for the active inpatients of intensive care, and finished intensive
 * care stays for a few who lie elsewhere. Each reading follows a daily wave around values usual
 * for the patient's age, and every fifth stay is made to worsen in its last three hours. The
 * finished values then go through criticalReasonOf, whose answer sets both the alert flag and its
 * text, so the two cannot disagree. Which wards count as intensive care is settled once and used
 * by both lists, which therefore never share a stay.
 */
import { COMA_SCORE } from '#core/clinical/consciousness';
import {
  contextOf,
  isDangerousMeanPressure,
  judgeVital,
  pressureText,
  usualDiastolic,
  type VitalContext,
  type VitalKind,
  vitalLimits,
} from '#core/clinical/vitalLimits';
import { asNumber } from '#core/kit/answers';
import { twoDigits } from '#core/kit/words';
import { type Sample, sampleId } from '../kit/sample';
import type { Fields } from '../kit/table';
import type { Encounter } from './encounters';
import type { Patient } from './patients';
import { wards } from './places';

/**
 * Both types count alike. At least one such ward must exist, because icuEnds picks from this list
 * by remainder.
 */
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
  /**
   * Present exactly when isCriticalAlert is true in the readings made here.
   */
  criticalReason?: string;
  amendmentHistory?: Fields[];
  facilityId: string;
  [more: string]: unknown;
}

/** What wards measure as well is dangerous by the same limits. */
const JUDGED: readonly [key: string, kind: VitalKind, label: string, unit: string][] = [
  ['heartRate', 'heartRate', 'Heart rate', 'bpm'],
  ['respiratoryRate', 'respiration', 'Resp. rate', '/min'],
  ['spo2', 'spo2', 'SpO₂', '%'],
  ['temperature', 'temp', 'Temperature', '°C'],
];

/** What in a reading is dangerous for this person; nothing where all is well. */
export function criticalReasonOf(reading: Fields, context: VitalContext): string | undefined {
  // Judged as a pair, so it stands apart from the single values in JUDGED.
  const pressure = { systolic: asNumber(reading.systolicBP), diastolic: asNumber(reading.diastolicBP) };
  // Only 'critical' is reported; milder levels and values that get no judgement are passed over.
  const found = JUDGED.filter(
    ([key, kind]) => judgeVital(kind, asNumber(reading[key]), context)?.level === 'critical',
  ).map(([key, , label, unit]) => `${label} ${reading[key]} ${unit}`);
  // Put in front, so that blood pressure leads the text although it is judged after the others.
  if (judgeVital('bp', pressure, context)?.level === 'critical')
    found.unshift(`Blood pressure ${pressureText(pressure)} mmHg`);
  // Either may be missing from a reading; a missing one is skipped instead of being taken for a
  // low value.
  const [map, gcs] = [asNumber(reading.map), asNumber(reading.gcs)];
  if (map !== undefined && isDangerousMeanPressure(map, context.ageDays)) found.push(`MAP ${map} mmHg`);
  if (gcs !== undefined && gcs < COMA_SCORE.coma) found.push(`GCS ${gcs} /15`);
  // An empty text becomes undefined, which is what callers test to see whether all is well.
  return found.join(', ') || undefined;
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
  // Read once, so that the readings of all patients count back from the same moment.
  const now = Date.now();
  return stays.flatMap((stay, index) => {
    const isWorse = index % 5 === 0;
    const patient = patients.get(stay.patientId);
    const context = contextOf(patient);
    /** Whoever is well lies in the middle of what is usual at the age. */
    const usual = (kind: VitalKind) => {
      // Only the inner pair of limits is used; the first element is passed over.
      const [, low, high] = vitalLimits(kind, context);
      return (low + high) / 2;
    };
    const [least, most] = usualDiastolic(context.ageDays);
    // These take the place of the middles in COURSE, which are adult values; swing and step still
    // come from there.
    const middles: Fields = {
      heartRate: usual('heartRate'),
      respiratoryRate: usual('respiration'),
      systolicBP: usual('systolic'),
      diastolicBP: (least + most) / 2,
    };
    // Shifts the wave for each stay, so that patients do not rise and fall together.
    const phase = dice.int(0, 23);
    // Counts hours backwards: 0 is the newest reading and 71 the oldest, so each stay's list runs
    // from new to old.
    return Array.from({ length: HOURS }, (_, back) => {
      // The extra minutes keep the times off an even grid and even the newest reading in the past.
      const at = now - back * HOUR - dice.int(4, 12) * 60_000;
      const values: Fields = {};
      for (const [key, [middle, swing, step]] of Object.entries(COURSE)) {
        // Dividing by 4 makes one wave last about 25 hours (2π × 4). Up to two steps of noise
        // either way come on top.
        const course =
          Number(middles[key] ?? middle) + swing * Math.sin((back + phase) / 4) + dice.int(-2, 2) * step;
        // Rounds to the step: a temperature of 37.26 becomes 373 tenths, then 37.3. Dividing by 10
        // avoids the stray digits that multiplying by 0.1 can leave.
        values[key] = Math.round(course / step) / Math.round(1 / step);
      }
      values.spo2 = Math.min(100, Number(values.spo2));
      // The middle of 14 and the swing of 1 already reach 15, the top of the scale, so noise could
      // go beyond it.
      values.gcs = Math.min(15, Number(values.gcs));
      // Read from back 2 to back 0 the patient declines: pressure 88/50, 80/45, 72/40, heart rate
      // 120, 129, 138 and SpO₂ 94, 91, 88. This must come before the mean pressure and the
      // judgement, which are worked out from these values.
      if (isWorse && back < 3) {
        values.systolicBP = 72 + back * 8;
        values.diastolicBP = 40 + back * 5;
        values.heartRate = 138 - back * 9;
        values.spo2 = 88 + back * 3;
      }
      // Measured at every sixth reading only, twelve times in the three days; the others have no
      // such key.
      if (back % 6 === 0) values.lactate = dice.int(8, 26) / 10;
      // Diastolic counts twice: 72/40 gives (72 + 80) / 3, rounded to 51.
      values.map = Math.round((Number(values.systolicBP) + 2 * Number(values.diastolicBP)) / 3);
      const criticalReason = criticalReasonOf(values, context);
      const recordedAt = new Date(at).toISOString();
      // Built from the hours back and not from the clock time, so the newest reading of a stay has
      // the same key whenever this runs.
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
  // Takes the first four active inpatients who have a bed outside intensive care. Fewer matches
  // simply give a shorter list.
  return sample
    .rows<Encounter>('ehr/encounters')
    .filter(stay => stay.type === 'IPD' && stay.status === 'active' && stay.bedId && !isIcuWard(stay.wardId))
    .slice(0, 4)
    .map((stay, index) => {
      // Goes round the wards in turn, so that four stays are spread over however many there are.
      const ward = ICU_WARDS[index % ICU_WARDS.length]!;
      // Shares its _id with the hospital stay it is made from, and its admission time is the start
      // of that whole stay. Beds are numbered from 12 to 15 after the ward's code.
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
