import type { MedicationOrder } from '#areas/pharmacy/services/medicationOrder';
import { holdSameSubstance } from '#core/clinical/allergyComparison';
import { isOutside } from '#core/clinical/doseLimits';
import { workAlike } from '#core/clinical/interactions';
import { medicineFactsOf } from '#core/clinical/medicineFacts';

const linesIn = (text: string): string[] =>
  text
    .split('\n')
    .map(line => line.replace(/^[\s•*–-]+/, '').trim())
    .filter(Boolean);

/**
 * Medicines for home that stand in no order as they are written here: nobody has checked them, and the pharmacy hands out what
 * is ordered.
 */
export function notOrdered(written: string, ordered: string): string[] {
  const known = new Set(linesIn(ordered).map(line => line.toLowerCase()));
  return linesIn(written).filter(line => !known.has(line.toLowerCase()));
}

/** Orders that no line names any more, whatever dose it gives: whoever struck them may have meant to end them. */
export function struckFrom(written: string, orders: readonly MedicationOrder[]): MedicationOrder[] {
  const text = written.toLowerCase();
  return orders.filter(order => {
    const { name, brand = '' } = medicineFactsOf(order);
    return ![name, brand].some(each => each !== '' && text.includes(each.toLowerCase()));
  });
}

/**
 * What two lines hold, such as paracetamol at fixed times and as needed, or two that work alike: a ward watches the sum of a day,
 * at home nobody does.
 */
export function writtenTwice(written: string): string[] {
  const found = new Set<string>();
  const names = linesIn(written)
    // A gel beside a tablet is no double.
    .filter(line => !isOutside({ route: line.toLowerCase(), form: line }))
    .map(line => line.split(/ – |,/)[0]!.trim());
  for (const [at, name] of names.entries())
    for (const before of names.slice(0, at))
      if (before.toLowerCase() === name.toLowerCase()) found.add(name);
      else if (holdSameSubstance(before, name) || workAlike(before, name)) found.add(`${before} and ${name}`);
  return [...found];
}
