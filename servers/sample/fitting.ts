import type { Dice } from '../kit/sample';
import { type Patient, yearsOf } from './patients';

type Person = Pick<Patient, 'gender'> & { years: number };
const woman =
  (from: number, to = 150) =>
  (person: Person) =>
    person.gender === 'female' && person.years >= from && person.years < to;
const man = (from: number) => (person: Person) => person.gender === 'male' && person.years >= from;

/** Words for what happens only to some people, and to whom. */
const ONLY: readonly [words: RegExp, happensTo: (person: Person) => boolean][] = [
  [
    /antenatal|obstetric|pregnan|\bdelivery|baby kit|caesar|curettage|miscarr|\bhcg|tubal|intrauterine|anti-d /i,
    woman(15, 50),
  ],
  [
    /hyster|ovar(y|ian)|vagin|uter(us|ine)|cervical (smear|cancer)|medroxyprog|mastect|mammo|breast/i,
    woman(15),
  ],
  [/prostat/i, man(40)],
  [/hydrocele|circumcision/i, man(0)],
  [/child (health|vacc)|nappies/i, ({ years }) => years < 6],
  [/\b(hip|knee) |cataract|leg, amput|amputation/i, ({ years }) => years >= 16],
  [
    /blood pressure review|diabetes follow|metformin|amlodipine|lisinopril|aspirin|doxycycline|gliclazide|glibenclamide|atorvastatin|simvastatin|enalapril|codeine|tramadol/i,
    ({ years }) => years >= 14,
  ],
];

type Rule = (person: Person) => boolean;
/** The same few words are asked about thousands of times, whenever a hospital is made. */
const known = new Map<string, readonly Rule[]>();
function rulesOf(words: string): readonly Rule[] {
  const found =
    known.get(words) ?? ONLY.flatMap(([only, happensTo]) => (only.test(words) ? [happensTo] : []));
  known.set(words, found);
  return found;
}

/** Whether something can be said of somebody: nobody of the sample is treated for what their body can't have. */
function canHave(patient: Patient, words: string): boolean {
  const rules = rulesOf(words);
  if (rules.length === 0) return true;
  const person = { gender: patient.gender, years: yearsOf(patient) };
  return rules.every(happensTo => happensTo(person));
}

/** Draws something that can happen to this patient. */
export const pickFor = <Item>(
  dice: Dice,
  patient: Patient,
  items: readonly Item[],
  wordsOf: (item: Item) => string = String,
): Item => dice.pick(items.filter(item => canHave(patient, wordsOf(item))));
