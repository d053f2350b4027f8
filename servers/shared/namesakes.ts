import {
  closedNumber,
  GOVERNMENT_ID_FIELDS,
  normalizeGovernmentId,
} from '#areas/patients/services/patientRecord';
import { gravestAllergy, isEndedAllergy, isSameAllergen, namesNoAllergy } from '#core/clinical/allergyState';
import { HIDDEN_ALLERGY, UNNAMED_ALLERGY } from '#core/clinical/allergyWords';
import type { Call } from '../kit/routes';
import { isSameName, searchForm } from '../kit/searchText';
import { compareKeys, type Fields, type Row } from '../kit/table';
import type { Encounter } from '../sample/encounters';
import type { Patient } from '../sample/patients';
import { allergiesInForms, isAllergyUnnamed } from './allergiesInForms';
import { allergenOf, allergyEntriesOf, type KnownAllergy, sinceWhen } from './patientNow';

const sexOf = ({ gender }: Fields) => /^(fe)?male$/.exec(String(gender).toLowerCase())?.[0];

/** Of whoever was registered in haste nobody may have said it. */
function mayBeOfOneSex(one: Fields, other: Fields): boolean {
  const [first, second] = [one, other].map(sexOf);
  return !first || !second || first === second;
}

const namesIn = ({ firstName, middleName, lastName }: Fields): string[] =>
  searchForm([firstName, middleName, lastName].join(' ')).split(/\s+/).filter(Boolean);

/** One desk writes the family name first, another one leaves out the second name. */
export function isNamesake(one: Fields, other: Fields): boolean {
  // Newborn twins have nothing but their mother's name.
  if (!one.firstName && !other.firstName) return false;
  const [few, many] = [namesIn(one), namesIn(other)].sort((a, b) => a.length - b.length) as [
    string[],
    string[],
  ];
  return few.length > 1 && few.every(name => many.includes(name));
}

/** By so much the age of somebody who knows no date of birth may be wrong. */
const GUESSED_YEARS = 3;

export const birthDayOf = ({ dateOfBirth }: Fields): string => String(dateOfBirth ?? '').slice(0, 10);
const yearOf = (person: Fields) => Number(birthDayOf(person).slice(0, 4) || Number.NaN);

export const isAsOld = (one: Fields, other: Fields): boolean =>
  Math.abs(yearOf(one) - yearOf(other)) <= GUESSED_YEARS;

export const isAgeGuessed = ({ dateOfBirthEstimated }: Fields): boolean =>
  String(dateOfBirthEstimated) === 'true';

/** Lists ask for each of their patients: letters are compared that the table has prepared. */
function namedLike(call: Call, lastName: unknown): (Patient & Row)[] {
  const table = call.table<Patient>('ehr:patients');
  const wanted = searchForm(String(lastName ?? '')).trim();
  return table.all().filter(each => table.text(each, ['lastName']).trim() === wanted);
}

/**
 * Of one name, birth date and sex, or about as old where one of the two was only guessed: one person with two records, or two
 * whom everybody will mix up.
 */
export function bornAlike(call: Call, patient: Patient): (Patient & Row)[] {
  const born = birthDayOf(patient);
  if (!born) return [];
  const table = call.table<Patient>('ehr:patients');
  const sameDay = [born, `${born}T00:00:00.000Z`].flatMap(day => table.by('dateOfBirth', day));
  const guessed = isAgeGuessed(patient)
    ? namedLike(call, patient.lastName)
    : table.by('dateOfBirthEstimated', true);
  return [...new Set([...sameDay, ...guessed.filter(each => isAsOld(each, patient))])].filter(
    each =>
      each._id !== patient._id &&
      // A death may stand in the wrong one of two records, and the allergies too.
      (!each.isDeceased || birthDayOf(each) === born) &&
      isNamesake(each, patient) &&
      mayBeOfOneSex(each, patient),
  );
}

/** Those on the hospital's own cards and papers. */
export const OWN_NUMBERS = ['veltoId', 'mrn', 'nhid', 'hospitalNumber'] as const;
export const CARD_NUMBERS = [...GOVERNMENT_ID_FIELDS, ...OWN_NUMBERS];

/** The bare number of a card, however it was typed. Empty for a dash, "N/A" or zeros in its place: they are nobody's. */
export const cardNumber = (held: unknown): string =>
  /[1-9]/.test(String(held ?? '')) ? closedNumber(String(held)) : '';

/** One card was typed in several ways over the years: records are found by the bare number, and by whose it is. */
const numbersIn = (patient: Fields): string[] =>
  CARD_NUMBERS.flatMap(name => (cardNumber(patient[name]) ? `${name} ${cardNumber(patient[name])}` : []));

/** Whose number it is, however it is typed now, or was on the paper from which the record was made. */
export function holdersOf(
  call: Call,
  number: unknown,
  fields: readonly string[] = GOVERNMENT_ID_FIELDS,
): (Patient & Row)[] {
  const table = call.table<Patient>('ehr:patients');
  return [...new Set(fields.flatMap(name => table.found(numbersIn, `${name} ${cardNumber(number)}`)))];
}

/** Nobody is a mother before 12; an age that somebody guessed at a bed may be more than that beside the truth. */
export const isOfOtherAge = (one: Fields, other: Fields): boolean =>
  Math.abs(yearOf(one) - yearOf(other)) >= ([one, other].some(isAgeGuessed) ? 20 : 12);

const CHILD_MS = 18 * 366 * 86_400_000;
const isChild = (each: Fields) => !isAgeGuessed(each) && Date.now() - Date.parse(birthDayOf(each)) < CHILD_MS;

/** Two children of whom the names and the days of birth differ, or whom one mother has given birth to. */
const areSiblings = (one: Patient, other: Patient): boolean =>
  [one, other].every(isChild) &&
  ((Boolean(one.linkedMotherId) && one.linkedMotherId === other.linkedMotherId) ||
    (birthDayOf(one) !== birthDayOf(other) && !isSameName(one.firstName, other.firstName)));

/**
 * Other records with a number that the state gives to one person alone: theirs, whatever name somebody has heard. The records
 * of children may all hold their mother's; a birth certificate is the child's own.
 */
export function recordsOfSameNumber(call: Call, patient: Patient): (Patient & Row)[] {
  const found = GOVERNMENT_ID_FIELDS.flatMap(name => {
    const numberOf = (each: Fields) => normalizeGovernmentId(name, String(each[name]));
    const isOwn = (each: Patient) => name === 'birthCertificateNumber' || !areSiblings(each, patient);
    return holdersOf(call, patient[name], [name]).filter(
      each => numberOf(each) === numberOf(patient) && isOwn(each),
    );
  });
  return [...new Set(found)].filter(
    each => each._id !== patient._id && mayBeOfOneSex(each, patient) && !isOfOtherAge(each, patient),
  );
}

/**
 * Of the allergies in other records those that nobody has ended here since, as disproved or entered in error: nobody ends them
 * there as well.
 */
export function notEndedHere(call: Call, patient: Patient, others: readonly KnownAllergy[]): KnownAllergy[] {
  if (others.length === 0) return [];
  const entries = call.table('ehr:allergies').by('patientId', patient._id);
  const isOver = (known: KnownAllergy) => {
    const own = entries.filter(each => isSameAllergen(allergenOf(each), known.allergen));
    // Written anew as "Penicillin: rash", the former name has ended, and not the allergy.
    return (
      own.every(isEndedAllergy) &&
      own.some(each => String(each.endedAt ?? each.updatedAt ?? '') >= sinceWhen(known))
    );
  };
  return others.filter(each => !namesNoAllergy(each.allergen) && !isOver(each));
}

/**
 * Allergies that are not on the patient's own list: whoever came without a name may have an older record in which they stand,
 * and many are written into a form alone. Only `withHidden` names those of forms that this person may not read.
 */
export function allergiesBesideList(call: Call, patient: Patient, withHidden = false): KnownAllergy[] {
  const { named, hidden } = allergiesInForms(call, patient);
  return [
    ...notEndedHere(
      call,
      patient,
      recordsOfSameNumber(call, patient).flatMap(each => allergyEntriesOf(call, each)),
    ),
    ...named,
    ...(withHidden ? hidden : hidden.slice(0, 1).map(() => ({ allergen: HIDDEN_ALLERGY }))),
    ...(isAllergyUnnamed(call, patient) ? [{ allergen: UNNAMED_ALLERGY }] : []),
  ];
}

/** With those beside the list: whatever could harm somebody, a medicine or a meal, is compared with all of them. */
export function everyAllergyOf(call: Call, patient: Patient, withHidden = false): KnownAllergy[] {
  const own = allergyEntriesOf(call, patient);
  const older = allergiesBesideList(call, patient, withHidden);
  if (older.length === 0) return own;
  const known = new Map<string, KnownAllergy>();
  for (const each of [...own, ...older]) {
    const name = each.allergen.toLowerCase();
    const before = known.get(name);
    // The name alone tells nothing new.
    if (namesNoAllergy(name) || (before && !each.reaction && !each.severity)) continue;
    known.set(name, (before && gravestAllergy([{ ...each }, { ...before }])) ?? each);
  }
  return [...known.values()];
}

const hasNoName = ({ firstName }: Fields) =>
  !firstName || /^(baby|infant|newborn)\b/i.test(String(firstName));
const BABY_MS = 2 * 366 * 86_400_000;

/** Babies are treated before they have a name: any of this family name who was born on that day may be the one. */
export function babiesAlike(call: Call, wanted: Fields): (Patient & Row)[] {
  const born = birthDayOf(wanted);
  if (!wanted.lastName || !(Date.now() - Date.parse(born) < BABY_MS)) return [];
  return namedLike(call, wanted.lastName).filter(
    each =>
      birthDayOf(each) === born && (hasNoName(each) || hasNoName(wanted)) && mayBeOfOneSex(each, wanted),
  );
}

const MOST_NAMESAKES = 20;

/** Where one of both has no date of birth, name and sex are all there is to go by; who came last stands first. */
export function namesakesOfAnyAge(
  call: Call,
  wanted: Fields,
  isMeant: (patient: Patient) => boolean = () => true,
): (Patient & Row)[] {
  const visits = call.table<Encounter>('ehr:encounters');
  const lastSeen = ({ _id }: Patient) =>
    visits
      .by('patientId', _id)
      .map(({ startedAt }) => startedAt)
      .sort()
      .at(-1) ?? '';
  return namedLike(call, wanted.lastName)
    .filter(
      each =>
        (!wanted.dateOfBirth || !each.dateOfBirth) &&
        !each.isDeceased &&
        isSameName(each.firstName, wanted.firstName) &&
        mayBeOfOneSex(each, wanted) &&
        isMeant(each),
    )
    .map(each => ({ each, seen: lastSeen(each) }))
    .sort((a, b) => compareKeys(b.seen, a.seen))
    .slice(0, MOST_NAMESAKES)
    .map(({ each }) => each);
}

type Likeness = 'identifier' | 'demographic' | 'phone_dob_gender' | 'name_age' | 'newborn' | 'name' | 'phone';

/** Who this might be, and why: the strongest reason counts. A name alone keeps nobody from being registered. */
export function peopleLike(
  call: Call,
  wanted: Fields,
  { byNameAlone = false } = {},
): Map<Patient & Row, Likeness> {
  const table = call.table<Patient>('ehr:patients');
  const phone = String(wanted.phone ?? wanted.phoneNumber ?? '').replace(/\D/g, '');
  const numbers = [wanted.identifier, ...GOVERNMENT_ID_FIELDS.map(name => wanted[name])].filter(Boolean);
  const found = new Map<Patient & Row, Likeness>();
  const add = (likeness: Likeness, rows: readonly (Patient & Row)[]) => {
    for (const row of rows) if (!found.has(row)) found.set(row, likeness);
  };
  for (const number of numbers) add('identifier', holdersOf(call, number, CARD_NUMBERS));
  const isOfOneDay = (each: Patient) => birthDayOf(each) === birthDayOf(wanted);
  const isOfOneSex = (each: Patient) => isSameName(each.gender, wanted.gender);
  const namesakes = table.all().filter(each => isAsOld(each, wanted) && isNamesake(each, wanted));
  add('demographic', namesakes.filter(isOfOneDay));
  const calledBy = phone ? table.by('phoneNumber', phone) : [];
  add(
    'phone_dob_gender',
    calledBy.filter(each => isOfOneDay(each) && isOfOneSex(each)),
  );
  add(
    'name_age',
    namesakes.filter(each => (isAgeGuessed(wanted) || isAgeGuessed(each)) && isOfOneSex(each)),
  );
  if (byNameAlone) {
    add('newborn', babiesAlike(call, wanted));
    add('name', namesakesOfAnyAge(call, wanted));
  }
  // A baby comes with its mother's phone. Of one first name, the year may have been typed wrong.
  add(
    'phone',
    calledBy.filter(each => !isOfOtherAge(each, wanted) || isSameName(each.firstName, wanted.firstName)),
  );
  return found;
}
