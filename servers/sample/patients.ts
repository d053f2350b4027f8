/*
 * Makes the sample's patients, with the allergies and chronic conditions that follow from them.
 * patients dices the grown list, marks those known to both hospitals, then appends newborns,
 * children born here and those who died here, with numbers running on from one group to the next.
 * allergies and conditions read the stored patient rows and look the details up in the word lists.
 * The helpers on lifetimes and stories also serve other modules, so that events fall within a life
 * and each story gets its own patient.
 */
import { type Sample, sampleId } from '../kit/sample';
import { childrenBornHere } from './birthsHere';
import { diedHere } from './diedHere';
import { harbour, hilltop } from './facilities';
import { INCOMING, OBSTETRICS, type Story } from './referralStories';
import { soFar } from './soFar';
import { ALLERGENS, FAMILY, FEMALE, ILLNESSES, MALE, PLACES, WORK } from './words';

export interface Patient {
  _id: string;
  id: string;
  veltoId: string;
  mrn: string;
  firstName: string;
  lastName: string;
  fullName: string;
  gender: string;
  dateOfBirth: string;
  facilityId: string;
  currentFacilityIds: string[];
  isActive: boolean;
  isDeceased: boolean;
  condition: string;
  /** When somebody judged it. */
  conditionAt?: string;
  allergies: string[];
  chronicConditions: string;
  [more: string]: unknown;
}

/**
 * How many patients each size of sample dices. At 0 the later groups are left out as well.
 */
const COUNTS = { none: 0, small: 320, large: 20_000 };

/**
 * One in thirty is critical and one in thirty needs watching.
 */
const CONDITIONS = [...Array<string>(28).fill('stable'), 'critical', 'warning'];
/** So many lie in the wards and are well: of whoever is at home nobody has said how they are. */
const STABLE_IN_WARDS = 130;

/** Ages as in a young country: many children, few over seventy. */
const AGES: [share: number, from: number, to: number][] = [
  [0.06, 0, 0],
  [0.2, 1, 14],
  [0.5, 15, 44],
  [0.18, 45, 69],
  [0.06, 70, 92],
];

/**
 * A fraction, in years of average length, measured against the present moment: somebody near an
 * age limit can cross it from one day to the next.
 */
export const yearsOf = ({ dateOfBirth }: Patient): number =>
  (Date.now() - Date.parse(dateOfBirth)) / 31_556_952_000;

/**
 * Goes by the mark that newborns sets, not by age: other children under a year are 'infant'.
 */
export const isNewborn = ({ patientType }: Patient): boolean => patientType === 'newborn';

interface Life {
  dateOfBirth: string;
  bornAt?: unknown;
  deceasedDate?: unknown;
}
/** A birthday counts where the hospital is, and its hour is known only of those who were born here. */
const lifeOf = ({ dateOfBirth, bornAt, deceasedDate }: Life): [from: string, to: string] => [
  String(bornAt ?? new Date(`${dateOfBirth.slice(0, 10)}T00:00:00`).toISOString()),
  String(deceasedDate ?? '~'),
];

/** Nothing happens to anybody before their birth or after their death: what would, happens then. */
export function withinLife(patient: Life, time: string): string {
  const [from, to] = lifeOf(patient);
  return time < from ? from : time > to ? to : time;
}

/** The one who was drawn, or the next one who lived all that time. */
export function whoLived<T extends Life>(people: readonly T[], drawn: T, from: string, to = from): T {
  // A time that withinLife leaves unchanged lies within the life.
  const lived = (each: T) => withinLife(each, from) === from && withinLife(each, to) === to;
  if (lived(drawn)) return drawn;
  const first = people.indexOf(drawn);
  // Searches from the drawn one to the end and then from the start. If nobody fits, the drawn one
  // is returned all the same, so the caller cannot take the result as proof.
  return [...people.slice(first), ...people.slice(0, first)].find(lived) ?? drawn;
}

/** Born here lately: their mothers' names are all that is known of some. */
function newborns(sample: Sample, first: number): Patient[] {
  const dice = sample.dice('newborns');
  return [1, 2, 4, 6, 9, 13, 20, 34].map((days, index) => {
    const _id = sampleId('newborn', index);
    const number = first + index;
    const [firstName, lastName] = ['Baby', dice.pick(FAMILY)];
    const fullName = `${firstName} ${lastName}`;
    const born = `${sample.day(-days)}T00:00:00.000Z`;
    return {
      _id,
      id: _id,
      patientId: _id,
      firstName,
      lastName,
      fullName,
      name: fullName,
      veltoId: `VEL-${String(100_000 + number)}`,
      mrn: `MRN${String(1 + number).padStart(6, '0')}`,
      nhid: `NH${String(40_000_000 + number * 37)}`,
      gender: index % 2 === 0 ? 'female' : 'male',
      dateOfBirth: born,
      bornInFacility: true,
      village: dice.pick(PLACES),
      allergies: [],
      chronicConditions: '',
      condition: index < 2 ? 'warning' : 'stable',
      conditionAt: soFar(sample.time(0, 7, 40)),
      patientType: 'newborn',
      isActive: true,
      isDeceased: false,
      isUnknownPatient: false,
      facilityId: harbour._id,
      currentFacilityIds: [harbour._id],
      createdAt: born,
      updatedAt: born,
    };
  });
}

/** A grown-up of that hospital for each story; only women of the right age expect a child. */
export function patientsFor(
  stories: readonly Story[],
  all: readonly Patient[],
  { facilityId, skip = 0 }: { facilityId: string; skip?: number },
): (Patient | undefined)[] {
  // A fresh list, so taking people out of it leaves the caller's alone. With skip, a call can pass
  // over people whom an earlier one has used.
  const left = all
    .filter(each => each.facilityId === facilityId && !each.isDeceased && yearsOf(each) > 16)
    .slice(skip);
  const mayBePregnant = (each: Patient) => each.gender === 'female' && yearsOf(each) < 45;
  // The result runs parallel to the stories. Whoever is chosen leaves the list, so nobody gets two
  // stories. When nobody suitable is left the place holds undefined, which callers have to expect.
  return stories.map(([, , , , , department]) => {
    const at = department === OBSTETRICS ? left.findIndex(mayBePregnant) : 0;
    return at < 0 ? undefined : left.splice(at, 1)[0];
  });
}

const SEEN = ['arrived', 'in_care', 'completed', 'closed'];

/** Whoever was sent to the large hospital and seen there has a record at both. */
function withBothHospitals(all: Patient[]): Patient[] {
  const sent = patientsFor(INCOMING, all, { facilityId: hilltop._id });
  // The first part of a story is its status, found through the shared index. The set holds the
  // very objects of all, so the map below must go over the same array.
  const seen = new Set(sent.filter((_, index) => SEEN.includes(INCOMING[index]![0])));
  return all.map(each =>
    seen.has(each) ? { ...each, currentFacilityIds: [hilltop._id, harbour._id] } : each,
  );
}

export function patients(sample: Sample): Patient[] {
  // The draws come from one sequence, and some happen only under a condition. A draw added or
  // removed changes what is drawn after it, for later patients too.
  const dice = sample.dice('patients');
  const count = COUNTS[sample.size];
  let stable = 0;
  const grown = Array.from({ length: count }, (_, index) => {
    let at = dice.next();
    // Takes the shares off the draw until it falls below 0: 0.3 leaves 0.24, then 0.04, then a
    // negative number, so the age is 15 to 44. If rounding leaves no band, the same one is used.
    const band = AGES.find(([share]) => {
      at -= share;
      return at < 0;
    });
    const [, from, to] = band ?? AGES[2]!;
    // Nobody was here before they were born: stays began up to ten days ago.
    const days = Math.max(12, dice.int(from * 365, to * 365 + 364));
    const gender = dice.chance(0.54) ? 'female' : 'male';
    const firstName = dice.pick(gender === 'female' ? FEMALE : MALE);
    const lastName = dice.pick(FAMILY);
    const fullName = `${firstName} ${lastName}`;
    const _id = sampleId('patient', index);
    // Years of 365 days, slightly shorter than those of yearsOf, so the two can disagree close to
    // a birthday.
    const isAdult = days > 16 * 365;
    const chronic =
      days > 40 * 365 && dice.chance(0.45) ? dice.pick(ILLNESSES.filter(each => each.chronic)) : undefined;
    const facilityId = dice.chance(0.92) ? harbour._id : hilltop._id;
    const registered = sample.day(-dice.int(0, 700));
    const village = dice.pick(PLACES);
    const isDeceased = days > 60 * 365 && dice.chance(0.05);
    const dateOfBirth = `${sample.day(-days)}T00:00:00.000Z`;
    // Counts as it goes, so it may run only once for each patient. The hospital is checked first,
    // so patients of the other one do not use up the 130; after those, 'stable' becomes empty.
    // Critical and warning pass unchanged.
    const conditionOf = (drawn: string) =>
      drawn === 'stable' && (facilityId !== harbour._id || ++stable > STABLE_IN_WARDS) ? '' : drawn;
    // Numbers made from the index cannot repeat within this list. The phone number strides by
    // 104,729 and wraps at 9,000,000; the two share no factor, so it comes back to the same number
    // only after 9,000,000 patients.
    const patient = {
      _id,
      id: _id,
      patientId: _id,
      veltoId: `VEL-${String(100_000 + index)}`,
      mrn: `MRN${String(1 + index).padStart(6, '0')}`,
      nhid: `NH${String(40_000_000 + index * 37)}`,
      firstName,
      lastName,
      fullName,
      name: fullName,
      gender,
      dateOfBirth,
      nationalId: isAdult && dice.chance(0.7) ? String(5_000_000_000 + index * 7919) : undefined,
      phoneNumber: String(70_000_000 + ((index * 104_729) % 9_000_000)),
      phoneCountryCode: '+675',
      email: dice.chance(0.3) ? `${firstName}.${lastName}${index}@mail.example`.toLowerCase() : undefined,
      address: `Section ${dice.int(1, 90)}, Lot ${dice.int(1, 40)}`,
      village,
      city: 'Port Moresby',
      province: 'National Capital District',
      country: 'Papua New Guinea',
      nationality: 'Papua New Guinean',
      maritalStatus: isAdult ? dice.pick(['single', 'married', 'married', 'widowed']) : 'single',
      occupation: isAdult ? dice.pick(WORK) : undefined,
      emergencyContactName: `${dice.pick(FEMALE)} ${lastName}`,
      emergencyContactRelationship: isAdult ? 'spouse' : 'mother',
      emergencyContactPhone: String(71_000_000 + index),
      bloodGroup: dice.pick(['O+', 'O+', 'A+', 'B+', 'AB+', 'O-']),
      allergies: dice.chance(0.18) ? [dice.pick(ALLERGENS)[0]] : [],
      chronicConditions: chronic?.name ?? '',
      condition: isDeceased || index > 300 ? '' : conditionOf(dice.pick(CONDITIONS)),
      patientType: days < 365 ? 'infant' : isAdult ? 'adult' : 'child',
      isActive: true,
      isDeceased,
      deceasedDate: isDeceased ? sample.time(-dice.int(1, 60), dice.int(0, 23)) : undefined,
      isUnknownPatient: false,
      facilityId,
      currentFacilityIds: [facilityId],
    };
    // Registration is drawn without regard to age, so it is moved into the life: an infant born 30
    // days ago and registered 400 days ago gets a record from birth.
    const createdAt = withinLife(patient, soFar(`${registered}T02:00:00.000Z`));
    // An empty condition spreads to nothing, so patients whom nobody has judged have no
    // conditionAt.
    const conditionAt = patient.condition && { conditionAt: soFar(sample.time(0, 7, 40)) };
    return { ...patient, ...conditionAt, createdAt, updatedAt: createdAt };
  });
  const all = withBothHospitals(grown);
  if (count === 0) return all;
  // Each group starts counting where the last one ended: with 320 grown patients the eight
  // newborns take 320 to 327 and the next children begin at 328. An overlap would give two people
  // the same record number.
  const inUnit = newborns(sample, count);
  const atHome = childrenBornHere(sample, grown, { first: count + inUnit.length, years: yearsOf });
  return [...all, ...inUnit, ...atHome, ...diedHere(sample, count + inUnit.length + atHome.length)];
}

export function allergies(sample: Sample): object[] {
  return sample.rows<Patient>('ehr/patients').flatMap(patient =>
    patient.allergies.map(name => {
      // A name on a patient must stand in ALLERGENS; an unknown one would throw here.
      const [, type, reaction, severity] = ALLERGENS.find(([known]) => known === name)!;
      const _id = sampleId('allergy', `${patient._id} ${name}`);
      return {
        _id,
        id: _id,
        patientId: patient._id,
        allergen: name,
        name,
        type,
        reaction,
        severity,
        status: 'active',
        facilityId: patient.facilityId,
        createdAt: patient.createdAt,
      };
    }),
  );
}

export function conditions(sample: Sample): object[] {
  return sample.rows<Patient>('ehr/patients').flatMap(patient => {
    // Compares the whole text, so chronicConditions has to hold a single illness by its exact
    // name. Patients without a match yield no row.
    const illness = ILLNESSES.find(each => each.name === patient.chronicConditions);
    if (!illness) return [];
    const _id = sampleId('condition', patient._id);
    return {
      _id,
      id: _id,
      patientId: patient._id,
      condition: illness.name,
      name: illness.name,
      icdCode: illness.code,
      type: 'chronic',
      status: 'active',
      facilityId: patient.facilityId,
      createdAt: patient.createdAt,
    };
  });
}
