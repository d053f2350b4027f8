/*
 * Makes one triage record for each active emergency visit that has a priority, and computes the
 * early warning score that goes with it. The priority selects a row of typical signs, which dice
 * and the patient's age then vary. The finished vitals go through the same scoring function that
 * is exported for other callers, so score and signs agree.
 */
import { type Sample, sampleId } from '../kit/sample';
import type { Fields } from '../kit/table';
import type { Encounter } from './encounters';
import { type Patient, yearsOf } from './patients';

export interface EmergencyTriage {
  _id: string;
  emergencyVisitId: string;
  patientId: string;
  recordedAt: string;
  vitals: Fields;
  /**
   * Left undefined when a scored sign is missing, which differs from a score of 0.
   */
  mewsScore?: number;
  recordedBy: { id?: string; name: string };
  priority?: string;
  triageAssessment?: Fields;
  notes?: string;
  facilityId: string;
  [more: string]: unknown;
}

/** Points beside the lowest value that gets them, highest first. */
const BANDS: Record<string, readonly (readonly [from: number, points: number])[]> = {
  respiratoryRate: [
    [30, 3],
    [21, 2],
    [15, 1],
    [9, 0],
    [0, 2],
  ],
  heartRate: [
    [130, 3],
    [111, 2],
    [101, 1],
    [51, 0],
    [41, 1],
    [0, 2],
  ],
  bloodPressureSystolic: [
    [200, 2],
    [101, 0],
    [81, 1],
    [71, 2],
    [0, 3],
  ],
  temperature: [
    [38.5, 2],
    [35, 0],
    [0, 2],
  ],
};
/**
 * A level that isn't listed here gives undefined, and with it no score at all.
 */
const AWAKE: Record<string, number> = { alert: 0, voice: 1, pain: 2, unresponsive: 3 };

/** The modified early warning score; a score of half the signs would calm wrongly, so there is none then. */
export function warningScore(vitals: Fields): number | undefined {
  // The first band whose lower bound the value reaches wins, so the order from high to low
  // matters: a heart rate of 118 misses 130, reaches 111 and gets 2 points.
  const points = Object.entries(BANDS).map(([sign, bands]) => {
    const value = vitals[sign];
    // Numbers held as text are not converted; they count as missing. A negative number reaches no
    // band and has the same effect.
    return typeof value === 'number' ? bands.find(([from]) => value >= from)?.[1] : undefined;
  });
  points.push(AWAKE[String(vitals.consciousnessLevel)]);
  // The test is against undefined because 0 is a valid number of points. Breaths 26, pulse 118,
  // systolic 92, temperature 37 and alert give 2 + 2 + 1 + 0 + 0 = 5.
  return points.some(each => each === undefined)
    ? undefined
    : points.reduce<number>((sum, each) => sum + each!, 0);
}

/**
 * Rows are found by position, level minus one, so they must stay in order of urgency.
 */
const SIGNS: [category: string, heartRate: number, breaths: number, systolic: number, spo2: number][] = [
  ['cat1', 138, 34, 76, 86],
  ['cat2', 118, 26, 92, 92],
  ['cat3', 104, 21, 112, 95],
  ['cat4', 88, 17, 122, 98],
  ['cat5', 76, 15, 126, 99],
];

/** What triage found of everybody who was seen by a nurse since they came. */
export function emergencyTriages(sample: Sample): EmergencyTriage[] {
  const dice = sample.dice('triages');
  const patients = new Map(sample.rows<Patient>('ehr/patients').map(each => [each._id, each]));
  return sample
    .rows<Encounter>('ehr/encounters')
    .filter(visit => visit.type === 'ED' && visit.status === 'active' && visit.priority)
    .map(visit => {
      // The last character is the level: "cat2" gives 2. Text without a final digit, or a final 0,
      // falls back to 3. Other digits must lie within the five rows of SIGNS.
      const level = Number(String(visit.priority).at(-1)) || 3;
      const [triageCategory, heartRate, respiratoryRate, systolic, oxygenSaturation] = SIGNS[level - 1]!;
      const patient = patients.get(visit.patientId);
      const isSmall = patient !== undefined && yearsOf(patient) < 5;
      // Children under five get fixed shifts instead of dice: at level 3 the systolic pressure is
      // 112 - 18 = 94, the pulse 104 + 24 = 128 and the breaths 21 + 8 = 29. The diastolic value
      // comes from the unshifted systolic one.
      const vitals = {
        temperature: 36 + dice.int(2, 32) / 10,
        bloodPressureSystolic: systolic - (isSmall ? 18 : dice.int(0, 6)),
        bloodPressureDiastolic: Math.round(systolic * 0.62),
        heartRate: heartRate + (isSmall ? 24 : dice.int(0, 8)),
        respiratoryRate: respiratoryRate + (isSmall ? 8 : 0),
        oxygenSaturation,
        painScore: dice.int(0, 9),
        consciousnessLevel: level === 1 ? 'pain' : 'alert',
      };
      // The id follows from the visit, so a visit has one triage. The recorded time is capped at
      // the present, or a visit that began a minute ago would be triaged in the future.
      return {
        _id: sampleId('triage', visit._id),
        emergencyVisitId: visit._id,
        patientId: visit.patientId,
        recordedAt: new Date(
          Math.min(Date.now(), Date.parse(visit.startedAt) + dice.int(3, 14) * 60_000),
        ).toISOString(),
        vitals,
        mewsScore: warningScore(vitals),
        recordedBy: { name: 'Anna Wari' },
        priority: String(visit.priority),
        triageAssessment: {
          triageCategory,
          avpu: vitals.consciousnessLevel,
          presentingComplaint: visit.reasonForVisit,
        },
        facilityId: visit.facilityId,
      };
    });
}
