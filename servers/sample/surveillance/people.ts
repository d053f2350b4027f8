/*
 * Makes the lists of patients, births and deaths, each with its own dice and with the place of the
 * facility copied onto each row. Patients and births have a fixed length, while deaths follow the
 * daily figures of each facility, so that the list and the totals agree. Within a list the order
 * of the draws matters: one more draw in a row changes all rows after it.
 */
import { accountName } from '#servers/kit/accounts';
import { type Dice, type Sample, sampleId } from '#servers/kit/sample';
import { soFar } from '../soFar';
import { FAMILY, FEMALE, MALE } from '../words';
import { figuresOf, greenwichDay } from './days';
import { facilities, type ReportingFacility } from './facilities';

/** Where a record belongs, as far as anybody may see it. */
const placeOf = ({ _id, name, facilityType, countryCode, regionCode, districtCode }: ReportingFacility) => ({
  facilityId: _id,
  facilityName: name,
  facilityType,
  countryCode,
  regionCode,
  districtCode,
});
/**
 * Taken from what placeOf returns, so a field added there appears in all three kinds of row.
 */
type Place = ReturnType<typeof placeOf>;

export interface SurveillancePatient extends Place {
  _id: string;
  patientId: string;
  veltoId: string;
  mrn: string;
  firstName: string;
  lastName: string;
  patientName: string;
  gender: string;
  dateOfBirth: string;
  type: 'IPD' | 'OPD' | 'ED';
  doctorName: string;
  status: string;
  admittedAt: string;
  ward?: string;
  isDeceased?: boolean;
}

/**
 * The child's first name may be "Baby of" a woman's name, and that name is drawn apart from the
 * mother's own.
 */
export interface BirthRow extends Place {
  _id: string;
  registrationNumber: string;
  childFirstName: string;
  childLastName: string;
  childGender: string;
  dateOfBirth: string;
  attendingClinicianName: string;
  birthWeightGrams: number;
  apgarScore1: number;
  apgarScore5?: number;
  /** None where the hospital has not opened a record for the child. */
  childPatient?: { id: string; mrn: string };
  mother: { firstName: string; lastName: string };
  nicu?: {
    admittedAt: string;
    ward: string;
    bedNumber: number;
    status?: string;
    latestVitals: { heartRate: number; temperature: number };
  };
}

/**
 * The age in hours is given for newborns only; for others it follows from the two dates.
 */
export interface DeathRow extends Place {
  _id: string;
  registrationNumber: string;
  type: 'IPD' | 'ED' | 'NICU';
  isNeonatal: boolean;
  ageAtDeathHours?: number;
  dateOfDeath: string;
  causeOfDeath: string;
  placeOfDeath: string;
  bodyStatus: string;
  certifiedBy: string;
  deceased: {
    id: string;
    mrn: string;
    firstName: string;
    lastName: string;
    gender: string;
    dateOfBirth: string;
    patientType: string;
    bloodGroup?: string;
  };
}

const WARDS = ['Medical ward', 'Surgical ward'];
/** Who lies where depends on their age, and a woman's may be the maternity ward. */
function wardsFor(age: number, gender: string): string[] {
  // Age goes first, so a girl under 14 is never put in the maternity ward. A woman of 30 may lie
  // in any of three wards, one of 45 in two.
  if (age < 14) return ['Children’s ward'];
  return gender === 'female' && age < 45 ? [...WARDS, 'Maternity ward'] : WARDS;
}
/**
 * Keyed by the type of the patient, so that a drawn status fits: nobody in the outpatients is
 * admitted.
 */
const STATES = {
  IPD: ['admitted', 'under_observation'],
  OPD: ['in_treatment', 'waiting'],
  ED: ['triaged', 'in_treatment'],
};
const CAUSES = [
  'Pneumonia',
  'Heart failure',
  'Stroke',
  'Tuberculosis',
  'Diabetes complications',
  'Malaria',
  'Dengue',
];
const DAY = 86_400_000;

/**
 * Also used for doctors and midwives, whose gender is drawn but not shown.
 */
function person(dice: Dice) {
  const isFemale = dice.chance(0.52);
  return {
    firstName: dice.pick(isFemale ? FEMALE : MALE),
    lastName: dice.pick(FAMILY),
    gender: isFemale ? 'female' : 'male',
  };
}

/**
 * A hospital stands in the list five times and a clinic once. With 17 hospitals and 70 clinics, 85
 * of 155 entries are hospitals, so about 55 % of the patients go there.
 */
const treating = (sample: Sample) => {
  const all = facilities(sample).filter(each => ['hospital', 'clinic'].includes(each.facilityType));
  // Most people go to the hospitals.
  return [
    ...all,
    ...all.filter(each => each.facilityType === 'hospital').flatMap(each => [each, each, each, each]),
  ];
};

/**
 * At least one day back, so nobody is born today; 12 years means up to 4,380 days.
 */
const bornBefore = (sample: Sample, dice: Dice, years: number) =>
  greenwichDay(sample, -dice.int(1, Math.max(1, Math.round(years * 365))));

export function patients(sample: Sample): SurveillancePatient[] {
  const dice = sample.dice('surveillance patients');
  const places = treating(sample);
  return Array.from({ length: 420 }, (_, at) => {
    const facility = dice.pick(places);
    const { firstName, lastName, gender } = person(dice);
    // Clinics have outpatients only; the three types are equally likely in a hospital.
    const type = facility.facilityType === 'hospital' ? dice.pick(['IPD', 'OPD', 'ED'] as const) : 'OPD';
    const id = sampleId('surveillance patient', at);
    const doctor = person(dice);
    // A quarter are surely children up to 12; the rest are of any age up to 78, children among
    // them.
    const dateOfBirth = bornBefore(sample, dice, dice.chance(0.25) ? 12 : 78);
    // In years with a fraction, and needed just for the choice of the ward.
    const age = (sample.today.getTime() - Date.parse(dateOfBirth)) / (365.25 * DAY);
    // Inpatients came up to 12 days ago, the others today or yesterday. A ward is drawn for
    // inpatients alone.
    return {
      _id: id,
      patientId: id,
      veltoId: `VEL-${String(204_000 + at * 7)}`,
      mrn: `MRN-${String(10_400 + at)}`,
      firstName,
      lastName,
      patientName: `${firstName} ${lastName}`,
      gender,
      dateOfBirth,
      type,
      doctorName: `Dr ${accountName(doctor)}`,
      status: dice.pick(STATES[type]),
      admittedAt: soFar(sample.time(-dice.int(0, type === 'IPD' ? 12 : 1), dice.int(0, 8), dice.int(0, 59))),
      ...(type === 'IPD' && { ward: dice.pick(wardsFor(age, gender)) }),
      ...placeOf(facility),
    };
  });
}

export function births(sample: Sample): BirthRow[] {
  const dice = sample.dice('surveillance births');
  // Each hospital is still in here five times, which leaves their chances equal.
  const hospitals = treating(sample).filter(each => each.facilityType === 'hospital');
  return Array.from({ length: 96 }, (_, at) => {
    const facility = dice.pick(hospitals);
    const { firstName, lastName, gender } = person(dice);
    // Each birth has its own span of seven hours: the first 3 to 9, the second 10 to 16. The list
    // thus runs from the newest to the oldest without a sort, over about four weeks.
    const hoursAgo = 3 + at * 7 + dice.int(0, 6);
    // The hours are counted back from eight hours after the sample's today, so the first birth
    // falls between five hours after it and one hour before it.
    const born = soFar(new Date(sample.today.getTime() + (8 - hoursAgo) * 3_600_000).toISOString());
    // Places 2, 11, 20 and so on, 11 of the 96; these alone get a low weight, a lower score and a
    // bed in the newborn unit.
    const isSmall = at % 9 === 2;
    const score = isSmall ? dice.int(2, 7) : dice.int(8, 10);
    const midwife = person(dice);
    // Registration numbers fall with the place, so the newest birth has the highest. The first
    // score is two below the second but at least 1. The remainders leave out fields in turn: the
    // child at place 2 has neither a second score nor a record, though it lies in the unit.
    return {
      _id: sampleId('surveillance birth', at),
      registrationNumber: `BR-${sample.today.getFullYear()}-${String(3_000 - at)}`,
      childFirstName: at % 11 === 4 ? `Baby of ${dice.pick(FEMALE)}` : firstName,
      childLastName: lastName,
      childGender: gender,
      dateOfBirth: born,
      attendingClinicianName: accountName(midwife),
      birthWeightGrams: isSmall ? dice.int(980, 2_300) : dice.int(2_600, 3_900),
      apgarScore1: Math.max(1, score - 2),
      ...(at % 13 !== 2 && { apgarScore5: score }),
      ...(at % 6 !== 2 && {
        childPatient: { id: sampleId('surveillance newborn', at), mrn: `MRN-${String(90_100 + at)}` },
      }),
      mother: { firstName: dice.pick(FEMALE), lastName },
      ...(isSmall && {
        nicu: {
          latestVitals: { heartRate: 128 + ((at * 7) % 30), temperature: 36.5 + (at % 9) / 10 },
          admittedAt: new Date(Date.parse(born) + 3_600_000).toISOString(),
          ward: 'Newborn unit',
          bedNumber: dice.int(1, 12),
          ...(at % 2 === 0 && { status: dice.pick(['stable', 'warning', 'critical']) }),
        },
      }),
      ...placeOf(facility),
    };
  });
}

export function deaths(sample: Sample): DeathRow[] {
  const dice = sample.dice('surveillance deaths');
  // As many as the hospitals have told of each day.
  const dead = Array.from({ length: 32 }, (_, day) =>
    facilities(sample).flatMap(facility =>
      Array.from({ length: figuresOf(sample, facility, -day)?.deaths ?? 0 }, () => ({ facility, day })),
    ),
  ).flat();
  // The newest day comes first, so the falling registration numbers give later days the higher
  // ones.
  return dead.map(({ facility, day }, at) => {
    // Every eighth death from the fourth on, whatever the number of births at that facility.
    const isNeonatal = at % 8 === 3;
    const { firstName, lastName, gender } = person(dice);
    const type = isNeonatal ? 'NICU' : dice.pick(['IPD', 'IPD', 'ED'] as const);
    // A minute of that day; today just its first hour is used, and the next line caps the time at
    // the present.
    const moment = Date.parse(greenwichDay(sample, -day)) + dice.int(0, day === 0 ? 59 : 1_439) * 60_000;
    const died = new Date(Math.min(moment, Date.now())).toISOString();
    const ageAtDeathHours = isNeonatal ? dice.int(2, 190) : undefined;
    const doctor = person(dice);
    // A newborn's birth is reckoned back from the death by the drawn hours, so both times and the
    // age agree. Others were 22 to 88 years old, and their birth is a date without a time.
    return {
      _id: sampleId('surveillance death', at),
      registrationNumber: `DR-${sample.today.getFullYear()}-${String(1_400 - at)}`,
      type,
      isNeonatal,
      ...(isNeonatal && { ageAtDeathHours }),
      dateOfDeath: died,
      causeOfDeath: isNeonatal ? 'Prematurity' : dice.pick(CAUSES),
      placeOfDeath:
        type === 'ED' ? 'Emergency department' : type === 'NICU' ? 'Newborn unit' : dice.pick(WARDS),
      bodyStatus: dice.pick(['in_morgue', 'released', 'awaiting_autopsy']),
      certifiedBy: `Dr ${accountName(doctor)}`,
      deceased: {
        id: sampleId('surveillance deceased', at),
        mrn: `MRN-${String(70_200 + at)}`,
        firstName,
        lastName,
        gender,
        dateOfBirth: isNeonatal
          ? new Date(Date.parse(died) - ageAtDeathHours! * 3_600_000).toISOString()
          : new Date(Date.parse(died) - dice.int(22, 88) * 365.25 * DAY).toISOString().slice(0, 10),
        patientType: isNeonatal ? 'Neonatal' : type,
      },
      ...placeOf(facility),
    };
  });
}
