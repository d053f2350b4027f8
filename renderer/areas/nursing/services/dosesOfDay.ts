import type { MedicationOrder } from '#areas/pharmacy/services/medicationOrder';
import { holdSameSubstance } from '#core/clinical/allergyComparison';
import {
  type DayTotal,
  type DosedPatient,
  type DoseHad,
  dayTotalIn,
  type TooMuchInDay,
  tooMuchInDay,
} from '#core/clinical/doseLimits';
import { orderedDose } from '#core/clinical/medicineChecks';
import { isOneOf } from '#core/clinical/medicineClasses';
import { medicineFactsOf, wordedRoute } from '#core/clinical/medicineFacts';
import { idOf } from '#core/kit/answers';
import { parseMoment } from '#core/kit/dates';

/** At least its name; of what was given in theatre little more is known. */
type Ordered = Pick<MedicationOrder, 'medicationName'> & Partial<MedicationOrder>;

/** A dose that somebody was given, as its order says it. */
export interface GivenDose {
  order: Ordered;
  at: number;
  /** What was agreed to as it was given. */
  agreed?: DayTotal;
}

/** What was given in theatre, where no order tells of it. */
export const orderedInTheatre = (dose: { name: string; dose: string; at: string }): GivenDose => ({
  order: { medicationName: dose.name, dosage: dose.dose, frequency: 'stat' },
  at: parseMoment(dose.at)?.getTime() ?? 0,
});

/** Against anaphylaxis, an overdose of opioids or a low sugar the next dose follows within minutes. */
const AGAIN_AT_ONCE = 'adrenaline, naloxone, atropine, glucose';

/** Inhaled or under the tongue, a medicine is given again after minutes, too. */
export const isGivenAgainAtOnce = ({ medicationName, route }: Ordered): boolean =>
  isOneOf(AGAIN_AT_ONCE, { name: medicationName }) || /inhal|nebuli|tongue/.test(wordedRoute(route));

const MINUTE = 60_000;
/** An hour less than a day: nobody gives a dose of every morning to the minute. */
const DAY = 23 * 60 * MINUTE;

type Had = DoseHad & { name: string; at: number };

/** What a dose makes too much of in a day, with all that was given before on whichever orders. */
export function dayTotalWith(
  order: Ordered,
  given: readonly GivenDose[],
  patient: DosedPatient,
  now: number,
): TooMuchInDay<Had> | undefined {
  const before = given.filter(
    ({ at, order: other }) =>
      // The clock of a list moves each minute: what was given since counts, too.
      at < now + MINUTE && now - at < DAY && holdSameSubstance(other.medicationName, order.medicationName),
  );
  if (before.length === 0 || isGivenAgainAtOnce(order)) return undefined;
  const next = orderedDose(order);
  const had = before.flatMap(({ order: other, at, agreed }): Had[] => {
    const dose = orderedDose(other);
    const { name, dose: amount } = medicineFactsOf(other);
    const isOfSameOrder = idOf(other) !== '' && idOf(other) === idOf(order);
    return dose
      ? [{ ...dose, name: [name, amount].filter(Boolean).join(' '), at, agreed, isOfSameOrder }]
      : [];
  });
  return next && tooMuchInDay(next, had, patient);
}

/** "With this dose 5000 mg of paracetamol in 24 hours, usually 4000 mg at most. Given: paracetamol 1 g (18:00, 06:05)." */
export function dayTotalText({ text, had }: TooMuchInDay<Had>, timeOf: (moment: number) => string): string {
  const sorted = had.toSorted((a, b) => a.at - b.at);
  const told = [...new Set(sorted.map(({ name }) => name))].map(name => {
    const times = sorted.filter(each => each.name === name).map(({ at }) => timeOf(at));
    return `${name} (${times.join(', ')})`;
  });
  return `With this dose ${text}. Given: ${told.join(' and ')}.`;
}

const AGREED_TO = 'Agreed to ';

/**
 * What the notes of a dose say where its nurse was asked about the total of the day, with the total that she read: "Agreed to
 * 5000 mg of paracetamol in 24 hours". Empty where the question names none.
 */
export function agreementTo(question: string): string {
  const asked = dayTotalIn(question);
  return asked ? `${AGREED_TO}${asked.said}` : '';
}

/** The total that the notes of a dose agree to. */
export function agreedIn(notes: string): DayTotal | undefined {
  const at = notes.indexOf(AGREED_TO);
  const agreed = at < 0 ? undefined : dayTotalIn(notes.slice(at));
  return agreed && { substance: agreed.substance, total: agreed.total };
}
