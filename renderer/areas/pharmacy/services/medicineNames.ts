import { withBlanks } from '#core/display/measures';
import { asText, type Fields, firstOf } from '#core/kit/answers';

/** For comparing names and strengths: "500 mg" is "500MG". */
export const plainStrength = (value: unknown): string => asText(value).toLowerCase().replace(/\s+/g, '');

/** "Amoxicillin (500 mg)" in its parts. */
export function splitDrugStrength(text: string): { name: string; strength: string } {
  const parts = /^(.*)\(([^()]*)\)\s*$/s.exec(text);
  return parts ? { name: parts[1]!.trim(), strength: parts[2]!.trim() } : { name: text.trim(), strength: '' };
}

/** "Amoxicillin 250mg" for a dose, else "Amoxicillin 500 mg" for a strength. */
export function formatMedicineName(text: string, dose: unknown, unit: unknown): string {
  const { name, strength } = splitDrugStrength(text);
  const amount = asText(dose).trim();
  if (amount) return `${name} ${amount}${asText(unit)}`;
  return strength ? `${name} ${strength}` : name;
}

/** Names in brackets would be read as a remark: "Amoxicillin 500 mg" for "Amoxicillin (500 mg)". */
export const withoutBrackets = (text: string): string => text.replace(/[()]/g, '').trim();

/**
 * What stands on a pack: "Morphine 30 mg tablet, MS CONTIN". Two forms or brands of one strength may not be taken
 * for each other. A name that says its strength is whole already.
 */
export function packName(item: Fields): string {
  const name = asText(firstOf(item.medicineName, item.productName, item.drugName, item.name));
  const strength = asText(item.strength);
  if (!strength || plainStrength(name).includes(plainStrength(strength))) return withBlanks(name);
  const whole = [name, withBlanks(strength), asText(item.dosageForm)].filter(Boolean).join(' ');
  const brand = asText(item.brandName).toUpperCase();
  return brand && brand !== name.toUpperCase() ? `${whole}, ${brand}` : whole;
}
