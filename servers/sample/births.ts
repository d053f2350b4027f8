/*
 * Builds a birth register for one facility, then derives weighings from such rows. The register is
 * filled in three passes: children who are patients, stillbirths, and older entries that merely
 * name a mother. The passes share one array, and ids, registration numbers and labour details come
 * from its current length, so their order decides what a row gets. The weighings read the register
 * back from ehr/births and depend on that collection.
 */
import { type Sample, sampleId } from '../kit/sample';
import { harbour } from './facilities';
import type { NicuStay } from './nicu';
import { isNewborn, type Patient, yearsOf } from './patients';
import { doctorsOf, type StaffMember } from './staff';
import { FAMILY, FEMALE, MALE } from './words';

/** One birth or stillbirth of the register. */
export interface BirthEntry {
  _id: string;
  recordType: 'birth' | 'stillbirth';
  registrationNumber: string;
  /** The moment; of a stillbirth, `dateOfDelivery`. */
  dateOfBirth?: string;
  dateOfDelivery?: string;
  motherId?: string;
  motherName?: string;
  /**
   * Set for children who have a patient record; without it birthWeighings skips the entry.
   */
  childPatientId?: string;
  birthOrderInSet?: number;
  multipleDeliveryGroupId?: string;
  facilityId: string;
  createdAt: string;
  /**
   * Lets rows carry fields not named here. They read back as unknown, hence the Number() around
   * the birth weight in birthWeighings.
   */
  [more: string]: unknown;
}

const BIRTHS = 800;
const STILLBIRTHS = 20;
/**
 * Repetition is the weighting: 13 of 17 entries are normal, 2 of 17 emergency caesareans.
 */
const MODES = [
  ...Array<string>(13).fill('normal'),
  ...['caesarean_emergency', 'caesarean_emergency', 'caesarean_elective', 'assisted_vacuum'],
];
const PLACES = ['Labour Ward', 'Labour Ward', 'Labour Ward', 'Operating Theatre', 'Home'];
const CAUSES = ['Placental abruption', 'Cord accident', 'Severe pre-eclampsia', 'Not known'];
/**
 * Pads to four digits, 7 becoming 0007; where an hour is wanted, the caller cuts off the first two
 * and keeps 07.
 */
const two = (number: number) => String(number).padStart(4, '0');

/** Three years of births. Of the older ones the book names the mother, and nobody has made the children a record. */
export function births(sample: Sample): BirthEntry[] {
  const dice = sample.dice('births');
  const everybody = sample.rows<Patient>('ehr/patients');
  if (everybody.length === 0) return [];
  const doctors = doctorsOf(sample, harbour._id);
  const nurses = sample
    .rows<StaffMember>('ehr/staff')
    .filter(each => /nurse/i.test(each.role) && each.facilityId === harbour._id);
  // Two passes below index into this list modulo its length, so it must hold at least one woman.
  const mothers = everybody.filter(
    each =>
      each.gender === 'female' && each.facilityId === harbour._id && yearsOf(each) > 18 && yearsOf(each) < 42,
  );
  // Keyed by patient, so of several stays the last one wins.
  const nicu = new Map(sample.rows<NicuStay>('ehr/nicu-admissions').map(stay => [stay.patientId, stay]));

  // The default is drawn anew on each call, and that one draw governs weight, weeks and both Apgar
  // scores, so a child born early is also small.
  const findings = (isEarly = dice.chance(0.1)) => ({
    birthWeightGrams: isEarly ? dice.int(1500, 2450) : dice.int(2600, 4100),
    gestationalAgeWeeks: isEarly ? dice.int(31, 36) : dice.int(37, 41),
    apgarScore1: isEarly ? dice.int(4, 7) : dice.int(7, 9),
    apgarScore5: isEarly ? dice.int(6, 8) : dice.int(8, 10),
    deliveryMode: dice.pick(MODES),
    placeOfBirth: dice.pick(PLACES),
  });
  const team = () => {
    const [doctor, nurse] = [dice.pick(doctors), dice.pick(nurses)];
    return {
      attendingClinicianId: doctor?.userId,
      attendingClinicianName: doctor?.name,
      assignedNurseId: nurse?.userId,
      assignedNurseName: nurse?.name,
    };
  };
  const anna = nurses.find(({ userId }) => userId === sampleId('ehr user', 'nurse'));
  const rows: BirthEntry[] = [];
  // Spreads `fields` last, so what a caller passes replaces the defaults, recordType included.
  // `bornAt` must be an ISO string, as its first four characters become the year in the
  // registration number.
  const add = (bornAt: string, fields: Partial<BirthEntry>) => {
    const isStill = fields.recordType === 'stillbirth';
    // Read before the push: the first row has index 0 and number 0001. The count runs on across
    // years and both record types.
    const _id = sampleId('birth entry', rows.length);
    const number = `${isStill ? 'SB' : 'BR'}-${bornAt.slice(0, 4)}-${two(rows.length + 1)}`;
    rows.push({
      _id,
      id: _id,
      recordType: 'birth',
      registrationNumber: number,
      facilityId: harbour._id,
      ...(isStill ? { dateOfDelivery: bornAt } : { dateOfBirth: bornAt, birthOutcome: 'live_birth' }),
      createdAt: new Date(Math.min(Date.now(), Date.parse(bornAt) + 2 * 3_600_000)).toISOString(),
      ...labour(),
      ...fields,
    });
  };

  /** The record of labour; that of some deliveries lacks a part. */
  const labour = () => {
    // Called while add is still building the row, so this is that row's own index. Row 13 loses
    // 550 + 403 = 953 ml, row 1 loses 150 + 37 = 187 ml. Row 5 fits both tear tests and gets
    // 'third' because that test comes first.
    const at = rows.length;
    return {
      bloodLossMl: at % 13 === 0 ? 550 + ((at * 31) % 600) : 150 + ((at * 37) % 320),
      ...(at % 9 !== 4 && { thirdStage: at % 10 === 7 ? 'expectant' : 'active' }),
      perinealTear: at % 61 === 5 ? 'third' : at % 4 === 1 ? 'second' : 'none',
      labourRecordSigned: at % 29 !== 3,
    };
  };

  for (const [index, child] of everybody
    .filter(each => each.facilityId === harbour._id && yearsOf(each) < 1 && !each.isDeceased)
    .entries()) {
    const stay = nicu.get(child._id);
    // The linked mother counts if she passed the filter above; otherwise the index picks one.
    const mother =
      mothers.find(each => each._id === child.linkedMotherId) ?? mothers[(index * 7) % mothers.length]!;
    const isOne = child.birthOrderInSet === undefined;
    // Undefined without a stay, which spreads to nothing. Otherwise it follows findings() and
    // replaces the drawn values, so the register agrees with the stay.
    const ofStay = stay && {
      birthWeightGrams: stay.birthWeightGrams,
      gestationalAgeWeeks: stay.gestationalAgeWeeks,
      apgarScore1: stay.apgarScore1,
      apgarScore5: stay.apgarScore5,
      deliveryMode: stay.deliveryMode === 'caesarean_section' ? 'caesarean_emergency' : 'normal',
      ...(stay.status === 'active' && {
        nicuAdmissionId: stay._id,
        nicuAdmissionReason: stay.admissionReason,
      }),
    };
    add(
      String(child.bornAt ?? `${child.dateOfBirth.slice(0, 10)}T${two(dice.int(0, 9)).slice(2)}:24:00.000Z`),
      {
        ...findings(),
        ...team(),
        // The nurse with whom people try the application looks after some of them.
        ...(anna && index % 3 === 0 && { assignedNurseId: anna.userId, assignedNurseName: anna.name }),
        ...ofStay,
        childPatientId: child._id,
        childGender: child.gender,
        childFirstName: isNewborn(child) ? undefined : child.firstName || undefined,
        childLastName: child.lastName,
        motherId: mother._id,
        fatherName: dice.chance(0.7) ? `${dice.pick(MALE)} ${child.lastName}` : undefined,
        ...(!isOne && {
          isMultipleBirth: true,
          birthOrderInSet: child.birthOrderInSet as number,
          numberOfBirths: child.numberOfBirths,
          multipleDeliveryGroupId: sampleId('delivery', `${mother._id} ${child.dateOfBirth}`),
        }),
      },
    );
  }
  const ago = (days: number) => sample.time(-days, dice.int(0, 23), dice.int(0, 59));
  for (let index = 0; index < STILLBIRTHS; index++) {
    const mother = mothers[(index * 11 + 4) % mothers.length]!;
    add(ago(4 + index * 47), {
      ...team(),
      recordType: 'stillbirth',
      motherId: mother._id,
      infantGender: dice.pick(['female', 'male']),
      classification: dice.pick(['antepartum', 'intrapartum']),
      gestationalAgeWeeks: dice.int(28, 40),
      birthWeightGrams: dice.int(900, 3300),
      deliveryMode: dice.pick(MODES),
      probableCauseOfDeath: dice.pick(CAUSES),
    });
  }
  // Runs last because it fills the room that is left up to 820 rows. Age grows with the index: row
  // 100 lies 75 + 125 = 200 days back, row 819 lies 1098.
  while (rows.length < BIRTHS + STILLBIRTHS) {
    const lastName = dice.pick(FAMILY);
    const childGender = dice.pick(['female', 'male']);
    add(ago(75 + Math.floor((rows.length * 1000) / BIRTHS)), {
      ...findings(),
      ...team(),
      childGender,
      childFirstName: dice.pick(childGender === 'female' ? FEMALE : MALE),
      childLastName: lastName,
      motherName: `${dice.pick(FEMALE)} ${lastName}`,
    });
  }
  return rows;
}

const DAY = 86_400_000;

interface Weighing {
  _id: string;
  patientId: string;
  /** In kilograms. */
  weight: number;
  recordedAt: string;
  [more: string]: unknown;
}

/** Weighings of the children born here: at birth, and whenever they came since. */
export function birthWeighings(sample: Sample): Weighing[] {
  return sample.rows<BirthEntry>('ehr/births').flatMap(entry => {
    const { childPatientId, dateOfBirth, birthWeightGrams } = entry;
    // Drops stillbirths, which have no dateOfBirth, and the older entries, which have no
    // childPatientId.
    if (!childPatientId || !dateOfBirth || !birthWeightGrams) return [];
    const born = Date.parse(dateOfBirth);
    // Keeps the days already past: a child born ten days ago has weighings for days 0 and 7.
    const days = [0, 7, 42, 70, 98, 180, 270].filter(day => born + day * DAY < Date.now());
    // Days 0 and 7 give the birth weight. A child of 3200 g has about 906 g more on day 42, which
    // rounds to 4.11 kg.
    return days.map(day => ({
      _id: sampleId('weighing', `${childPatientId} ${day}`),
      patientId: childPatientId,
      // Newborns lose some weight first, then gain an ounce a day, and later less.
      weight: Math.round((Number(birthWeightGrams) + (day < 14 ? 0 : 26 * day ** 0.95)) / 10) / 100,
      recordedAt: new Date(born + day * DAY).toISOString(),
      recordedByName: entry.assignedNurseName,
      facilityId: entry.facilityId,
    }));
  });
}
