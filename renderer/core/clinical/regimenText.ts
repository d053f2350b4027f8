import { isKnownMedicine } from './allergyComparison';
import { COMBINATIONS } from './allergyFamilies';

const BETWEEN = /\s*(?:[,;+]|\/(?!\s*m[2²])|\b(?:and|with|plus|then|followed by)\b)\s*/i;
/** How much and how often is no name. */
const BESIDE =
  /\s+(?:\d|weekly|daily|monthly|every|once|twice|per|for|x\s?\d|cycles?\b|days?\b|low|high|dose).*$/i;

/**
 * The medicines of a regimen that somebody wrote as a text, and what in it names none that is known here. They are parted
 * where people part them: "Doxorubicin with cyclophosphamide", "cisplatin weekly".
 */
export function medicinesIn(regimen: string): { known: string[]; unknown: string[] } {
  const names = regimen
    .split(BETWEEN)
    .map(part => part.replace(BESIDE, '').trim())
    .filter(Boolean);
  return {
    // "CHOP" is read as what it stands for.
    known: names
      .filter(isKnownMedicine)
      .flatMap(name => (/^[A-Z]+$/.test(name) ? (COMBINATIONS[name] ?? [name]) : [name])),
    unknown: names.filter(name => !isKnownMedicine(name)),
  };
}
