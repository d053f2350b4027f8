import { checkDose } from '#core/clinical/doseLimits';
import { wordedDose, wordedNumber } from '#core/clinical/medicineFacts';
import { typedNumber } from '#core/kit/typedNumber';
import type { PrescriptionDraft } from './prescriptionDraft';

/** Amounts of substance in micrograms. Units of a hormone or a toxin are an amount of their own. */
const MICROGRAMS: Record<string, number> = {
  g: 1_000_000,
  mg: 1_000,
  mcg: 1,
  µg: 1,
  μg: 1,
  ug: 1,
  microgram: 1,
  micrograms: 1,
};
const STRENGTH = /(\d[\d.,/]*)\s*(mg|mcg|µg|μg|ug|micrograms?|g|units?|iu)\b(?:\s*\/\s*(\d*\.?\d*)\s*ml)?/i;

interface Amount {
  amount: number;
  kind: 'mass' | 'units';
}

function amountOf(number: number, unit: string): Amount | undefined {
  const word = unit.toLowerCase();
  if (/^(units?|iu)$/.test(word)) return { amount: number, kind: 'units' };
  const factor = MICROGRAMS[word];
  return factor === undefined ? undefined : { amount: number * factor, kind: 'mass' };
}

/** What one tablet, one vial or one mL holds. Of several substances in one the largest counts. */
function strengthOf(drug: string): (Amount & { perMl: boolean }) | undefined {
  const [, numbers = '', unit = '', ml] = STRENGTH.exec(drug) ?? [];
  const largest = Math.max(...numbers.replaceAll(',', '').split('/').map(Number));
  const held = amountOf(largest, unit);
  if (!held || !(held.amount > 0)) return undefined;
  return { ...held, amount: held.amount / (Number(ml) || 1), perMl: ml !== undefined };
}

const COUNTED = /^(tab(let)?s?|cap(sule)?s?|puffs?|sachets?|suppositor(y|ies)|vials?|ampoules?)$/i;
const SOLID = /tablet|capsule|suppository|pessary/;
const INFUSED = /infusion/;
const INJECTED = /injection/;

/** Beyond these nobody is given a medicine at once; the largest rare doses stay possible. */
const MOST_PIECES = 30;
const MOST_ML = { drunk: 200, infused: 3_000, injected: 50 };
const MOST_OF_UNKNOWN: Amount = { amount: 100 * 1_000_000, kind: 'mass' };
/** Tablets are dissolved for small children, but not into more parts than this. */
const SMALLEST_PART = 1 / 20;

const CHECK = 'Check number and unit.';

/** Why a dose cannot be meant, beside what one piece of the medicine holds; empty when it can. */
export function impossibleDose(
  draft: Pick<PrescriptionDraft, 'drug' | 'dosageForm' | 'dose' | 'doseUnit'>,
): string {
  const { drug, doseUnit } = draft;
  const dose = typedNumber(draft.dose) ?? 0;
  if (dose <= 0) return '';
  const form = draft.dosageForm.toLowerCase() || (SOLID.exec(drug.toLowerCase())?.[0] ?? '');
  const written = wordedDose(draft.dose, doseUnit);
  const { refused } = checkDose({ drug, form }, dose, doseUnit);
  if (refused) return refused;
  if (doseUnit === '%') return 'A percentage is not a dose: enter what is given, such as mL or drops';
  const mostMl = INFUSED.test(form)
    ? MOST_ML.infused
    : INJECTED.test(form)
      ? MOST_ML.injected
      : MOST_ML.drunk;
  if (COUNTED.test(doseUnit)) return dose > MOST_PIECES ? `${written} at once? ${CHECK}` : '';
  if (/^ml$/i.test(doseUnit)) return dose > mostMl ? `${written} at once? ${CHECK}` : '';
  const wanted = amountOf(dose, doseUnit);
  if (!wanted) return '';
  const held = strengthOf(drug);
  if (held && held.kind !== wanted.kind)
    return held.kind === 'units'
      ? `Its strength is in units: enter the dose in units`
      : `Its strength is a weight: enter the dose in mg or micrograms`;
  if (!held)
    return wanted.kind === 'mass' && wanted.amount > MOST_OF_UNKNOWN.amount
      ? `${written} at once? ${CHECK}`
      : '';
  const pieces = wanted.amount / held.amount;
  const piece = SOLID.exec(form)?.[0] ?? 'piece';
  const count = wordedNumber(Number(pieces.toPrecision(3)));
  if (held.perMl) return pieces > mostMl ? `${written} is ${count}\u00A0mL at once. ${CHECK}` : '';
  if (pieces > MOST_PIECES)
    return `${written} is ${count}\u00A0${piece.replace(/y$/, 'ie')}s at once. ${CHECK}`;
  if (SOLID.test(form) && pieces < SMALLEST_PART)
    return `${written} is less than a twentieth of one ${piece}. ${CHECK}`;
  return '';
}
