/*
 * Makes the stays in the newborn unit and the hourly readings that belong to them. nicuStays
 * derives present stays from the active encounters of newborns, and past ones from infants under a
 * year old, so the rows of patients and encounters must be obtainable first. nicuReadings calls
 * nicuStays again and keeps the active stays; the two fit together through the stay's _id. The
 * medical details come from a running index, not from dice.
 */
import { type Sample, sampleId } from '../kit/sample';
import type { Encounter } from './encounters';
import { isNewborn, type Patient, yearsOf } from './patients';

const HOUR = 3_600_000;
const REASONS = ['prematurity', 'jaundice', 'respiratory_distress', 'low_birth_weight', 'infection'];
const OF_THE_EARLY = ['prematurity', 'respiratory_distress', 'low_birth_weight'];

export interface NicuStay {
  _id: string;
  encounterId?: string;
  patientId: string;
  status: string;
  admissionDate: string;
  admissionReason: string;
  facilityId: string;
  [more: string]: unknown;
}

/**
 * The index alone decides everything, so the same index gives the same details. Index 7 takes
 * reason 7 % 5 = 2, respiratory distress, which counts as early: 1450 + 7 * 90 = 2080 grams at 31
 * + 3 = 34 weeks. Index 1 is jaundice: 2940 grams at 39 weeks.
 */
function detailsOf(index: number) {
  const admissionReason = REASONS[index % REASONS.length]!;
  const isEarly = OF_THE_EARLY.includes(admissionReason);
  const weight = isEarly ? 1450 + (index % 8) * 90 : 2900 + index * 40;
  return {
    admissionNumber: `NICU-${String(1040 + index)}`,
    admissionReason,
    gestationalAgeWeeks: isEarly ? 31 + (index % 4) : 39,
    birthWeightGrams: weight,
    admissionWeightGrams: weight,
    apgarScore1: isEarly ? 5 : 8,
    apgarScore5: isEarly ? 7 : 9,
    deliveryMode: index % 3 === 0 ? 'caesarean_section' : 'vaginal_delivery',
  };
}

/** Who lies in the newborn unit, and infants who have been there. */
export function nicuStays(sample: Sample): NicuStay[] {
  const everybody = sample.rows<Patient>('ehr/patients');
  const babies = new Map(everybody.filter(isNewborn).map(each => [each._id, each]));
  // The index counts after the filter, so the details go by place among the babies present.
  const present = sample
    .rows<Encounter>('ehr/encounters')
    .filter(stay => stay.status === 'active' && babies.has(stay.patientId))
    .map((stay, index) => ({
      _id: sampleId('nicu stay', stay._id),
      encounterId: stay._id,
      patientId: stay.patientId,
      status: 'active',
      admissionDate: stay.startedAt,
      attendingNeonatologistId: stay.doctorId,
      attendingNeonatologistName: stay.doctorName,
      facilityId: stay.facilityId,
      ...detailsOf(index),
    }));
  // Newborns are left out here, so no patient is both present and former. These stays have no
  // encounterId.
  const former = everybody
    .filter(each => !isNewborn(each) && yearsOf(each) < 1)
    .slice(0, 6)
    .map((each, index) => {
      // A stay is reckoned from birth: admitted two hours after it, discharged after 6 to 11 days,
      // but not later than now. Adding 20 to the index starts the details at another weight than
      // the present babies have.
      const born = Date.parse(each.dateOfBirth);
      return {
        _id: sampleId('former nicu stay', each._id),
        patientId: each._id,
        status: 'discharged',
        admissionDate: new Date(born + 2 * HOUR).toISOString(),
        dischargeDate: new Date(Math.min(Date.now(), born + (6 + index) * 24 * HOUR)).toISOString(),
        lengthOfStayDays: 6 + index,
        dischargeSummary: 'Discharged home with mother / family. Feeds well, gains weight.',
        facilityId: each.facilityId,
        ...detailsOf(index + 20),
      };
    });
  return [...present, ...former];
}

/** Three days of hourly readings of every baby in the unit. */
export function nicuReadings(sample: Sample): object[] {
  const dice = sample.dice('nicu readings');
  return nicuStays(sample)
    .filter(stay => stay.status === 'active')
    .flatMap((stay, baby) => {
      // One reading for each full hour since admission, at most 72. A baby admitted less than an
      // hour ago has none, and a negative length also gives an empty array.
      const hours = Math.min(72, Math.floor((Date.now() - Date.parse(stay.admissionDate)) / HOUR));
      return Array.from({ length: hours }, (_, back) => {
        // Runs backwards from now, newest first. Each baby lags by a multiple of 50 minutes, so
        // the latest reading of baby 1 is 51 minutes old and that of baby 3 is 151.
        const at = new Date(Date.now() - back * HOUR - (baby % 4) * 50 * 60_000 - 60_000).toISOString();
        const _id = sampleId('nicu reading', `${stay._id} ${back}`);
        // The second baby's newest heart rate is raised by 50, to about 188, so one reading stands
        // out from the rest.
        return {
          _id,
          id: _id,
          nicuAdmissionId: stay._id,
          recordedAt: at,
          createdAt: at,
          heartRateBpm: 138 + dice.int(-12, 14) + (baby === 1 && back === 0 ? 50 : 0),
          respiratoryRateBpm: 46 + dice.int(-6, 8),
          systolicBp: 68 + dice.int(-5, 6),
          diastolicBp: 40 + dice.int(-4, 4),
          temperatureCelsius: 36.8 + dice.int(-3, 4) / 10,
          oxygenSaturationPercent: 96 + dice.int(-3, 3),
          facilityId: stay.facilityId,
        };
      });
    });
}
