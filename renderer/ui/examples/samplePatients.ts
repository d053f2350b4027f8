/**
 * Makes up patients from their position alone, with no randomness, so a given count yields equal
 * data on each call. Short lists are walked round and round: position 9 is Grace again, but the
 * surname index moves on by one more, giving Wari. The second patient is p2, aged 51, in Ward 2,
 * Bed 2; OPD patients have an empty ward.
 */
export interface SamplePatient {
  id: string;
  firstName: string;
  lastName: string;
  veltoId: string;
  age: number;
  type: 'IPD' | 'OPD' | 'ED';
  ward: string;
  vitals: string[];
  condition: string;
  note: string;
}

const first = [
  'Grace',
  'Peter',
  'Miriam',
  'Josephine',
  'Daniel',
  'Rose',
  'Samuel',
  'Anna',
  'Maximilian Alexander',
];
const last = ['Tamba', 'Kaupa', 'Aihi', 'Wari', 'Oala', 'Kila', 'Namaliu'];
const types = ['IPD', 'ED', 'OPD', 'IPD'] as const;
const conditions = ['stable', 'critical', 'waiting', 'stable', 'moderate', 'urgent', 'recovering'];
const notes = [
  '',
  'Fasting since midnight',
  'Allergic to penicillin; asked for an interpreter before the round',
  '',
];

/**
 * Wraps past the end of the list, which must not be empty, or the result is undefined despite its
 * type.
 */
const pick = <T>(list: readonly T[], at: number) => list[at % list.length]!;

/** Always the same patients, for examples and measurements. */
export function samplePatients(count: number): SamplePatient[] {
  return Array.from({ length: count }, (_, at) => ({
    id: `p${at + 1}`,
    firstName: pick(first, at),
    lastName: pick(last, at + Math.floor(at / first.length)),
    veltoId: `VEL-${204800 - at * 7}`,
    age: (at * 17 + 34) % 96,
    type: pick(types, at),
    ward: pick(types, at) === 'OPD' ? '' : `Ward ${(at % 5) + 1} · Bed ${(at % 24) + 1}`,
    vitals: [`${110 + (at % 40)}/${70 + (at % 20)}`, `${64 + (at % 50)} bpm`],
    condition: pick(conditions, at),
    note: pick(notes, at),
  }));
}
