/*
 * Turns patients into the small shape that returns count, and counts such lists by sex, age band
 * or kind. None of the counters removes duplicates except uniquePatients, so the caller decides
 * whether a row stands for a person or a visit.
 */
import { ageOf } from '#core/kit/dates';
import type { Call } from '../../kit/routes';
import type { Fields } from '../../kit/table';
import type { Patient } from '../../sample/patients';
import { countsOf, groupsOf, mostFirst } from '../reports/days';

/** Somebody as a return counts them. */
export interface Counted {
  patientId: string;
  sex: 'male' | 'female' | 'other';
  /** On the day of what is counted. */
  years?: number;
}

/**
 * Looks at the first letter only, in either case: "F" and "female" are the same. Null, undefined
 * and anything else become "other".
 */
export function sexOf(gender: unknown): Counted['sex'] {
  const letter = String(gender ?? '')
    .charAt(0)
    .toLowerCase();
  return letter === 'm' ? 'male' : letter === 'f' ? 'female' : 'other';
}

/**
 * A patient who is not in the table still gives an entry, with sex "other", so lists keep their
 * length.
 */
export function personAt(call: Call, patientId: string, moment: unknown): Counted {
  const patient = call.table<Patient>('ehr:patients').get(patientId);
  const years = ageOf(patient?.dateOfBirth, new Date(String(moment)));
  return { patientId, sex: sexOf(patient?.gender), years };
}

/**
 * Must stay in ascending order, since bandOf takes the last band whose start is not above the age:
 * 14 passes 0, 1 and 5 and lands in "5–14 years".
 */
const BANDS: readonly [label: string, from: number][] = [
  ['Under 1 year', 0],
  ['1–4 years', 1],
  ['5–14 years', 5],
  ['15–24 years', 15],
  ['25–44 years', 25],
  ['45–64 years', 45],
  ['65 years and over', 65],
];
const UNKNOWN = 'Age not known';

const bandOf = ({ years }: Counted) =>
  years === undefined ? UNKNOWN : BANDS.findLast(([, from]) => years >= from)![0];

export const bySex = (people: readonly Counted[]) => ({
  male: people.filter(({ sex }) => sex === 'male').length,
  female: people.filter(({ sex }) => sex === 'female').length,
});

/** Every band of the return stands there, also without anybody. */
export function byAge(people: readonly Counted[], from = 0, below = Number.POSITIVE_INFINITY) {
  const own = groupsOf(people, bandOf);
  // The limits choose bands by their first year and do not filter people; whoever falls into a
  // band left out is missing from the result.
  const bands = BANDS.filter(([, first]) => first >= from && first < below).map(([label]) => label);
  return [...bands, ...(own.has(UNKNOWN) ? [UNKNOWN] : [])].map(ageGroup => {
    const group = own.get(ageGroup) ?? [];
    return { ageGroup, ...bySex(group), total: group.length };
  });
}

export const uniquePatients = (people: readonly { patientId: string }[]): number =>
  new Set(people.map(({ patientId }) => patientId)).size;

/** How many there are of each kind, the most frequent first, under the names that a return gives them. */
export const ranked = <Item>(
  items: readonly Item[],
  kindOf: (item: Item) => string,
  name: string,
  counted = 'count',
): Fields[] =>
  mostFirst(countsOf(items, kindOf)).map(([kind, count]) => ({ [name]: kind, [counted]: count }));

const MOST = 20;

/**
 * Visits without a diagnosis text are left out. Grouping goes by the text, and the code shown is
 * that of the group's first visit.
 */
export const topDiagnoses = (visits: readonly { diagnosis: string; icdCode: string }[]): Fields[] =>
  [
    ...groupsOf(
      visits.filter(({ diagnosis }) => diagnosis),
      ({ diagnosis }) => diagnosis,
    ),
  ]
    .map(([diagnosis, own]) => ({ diagnosis, icdCode: own[0]!.icdCode, count: own.length }))
    .sort((a, b) => b.count - a.count)
    .slice(0, MOST);
