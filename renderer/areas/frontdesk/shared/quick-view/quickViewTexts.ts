import { splitPhone } from '#areas/patients/shared/phoneNumbers';
import { asText, type Fields, firstOf, isRecord } from '#core/kit/answers';

const NAMING = ['name', 'allergen', 'condition', 'medicationName', 'substance', 'label', 'description'];

const namedBy = (record: Fields, keys: readonly string[]) =>
  firstOf(...keys.map(key => record[key]), record.text, record.value);

/** A value of any shape in one line: servers send the same field as a text, a list or a record. */
export function formatDisplayText(value: unknown, fallback = 'N/A'): string {
  if (value === null || value === undefined) return fallback;
  if (Array.isArray(value)) {
    const texts = value.map(each =>
      isRecord(each) ? formatDisplayText(namedBy(each, NAMING), '') : formatDisplayText(each, ''),
    );
    return texts.filter(text => text.trim()).join(', ') || fallback;
  }
  if (!isRecord(value)) return asText(value) || fallback;
  const named = namedBy(value, ['name', 'label', 'description']);
  return named === undefined ? JSON.stringify(value) : formatDisplayText(named, fallback);
}

const GENDERS: Record<string, string> = { m: 'Male', male: 'Male', f: 'Female', female: 'Female' };

export function formatGenderLabel(value: unknown): string {
  const text = asText(value).trim();
  const word = text.toLowerCase();
  if (['', 'unknown', 'null', '--'].includes(word)) return 'Unknown';
  return GENDERS[word] ?? `${text.charAt(0).toUpperCase()}${word.slice(1)}`;
}

/** "+675 70001234", also where the number already begins with its country code. */
export function formatPhoneWithCountryCode(phone: unknown, countryCode: unknown): string {
  const text = formatDisplayText(phone, '').trim();
  const code = asText(countryCode);
  if (!text || text === 'N/A') return '';
  if (!/\d/.test(code)) return text;
  const { phoneCountryCode, phoneNumber } = splitPhone(text, code);
  return `${phoneCountryCode} ${phoneNumber}`;
}
