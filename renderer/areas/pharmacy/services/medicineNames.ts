import { asText } from '#core/kit/answers';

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
