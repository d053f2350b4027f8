import { countryName } from '#core/display/countries';
import { COUNTRY_CALLING_CODES } from '#core/display/phones';

export interface Country {
  /** "+" and digits. */
  dialCode: string;
  iso: string;
  name: string;
  /** How many digits a number has there at most, a leading zero included. */
  digits: number;
}

const DIGITS = `
  WS7 AS7 FJ7 TO7 VU7 SB7 PG8 KI8 NR7 TV6 CK5 NU7 TK5 FM7 MH7 PW7 TL8 NZ11 AU10 US10 GB11 IN11 PH11
  CN12 JP11 KR11 SG8 MY11 TH10 ID13 DE13 FR10
`;

export const COUNTRIES: readonly Country[] = DIGITS.trim()
  .split(/\s+/)
  .map(entry => {
    const iso = entry.slice(0, 2);
    const digits = Number(entry.slice(2));
    return { dialCode: COUNTRY_CALLING_CODES[iso] ?? '', iso, name: countryName(iso), digits };
  });

export const dialCodeOf = (countryCode: string | null | undefined): string =>
  COUNTRIES.find(({ iso }) => iso === countryCode?.trim().toUpperCase())?.dialCode ?? '+675';

export const digitsOf = (text: string): string => text.replace(/\D/g, '');

/**
 * A typed number as the record keeps it: the digits without the dial code, and the dial code. A number that
 * merely begins with the same digits keeps them; one typed for another country takes that country's code.
 */
export function splitPhone(
  typed: string,
  dialCode: string,
): { phoneNumber: string; phoneCountryCode: string } {
  const text = typed.trim();
  const chosen = digitsOf(dialCode);
  const isInternational = /^(\+|00)/.test(text);
  const digits = digitsOf(text.replace(/^00/, ''));
  const keep = { phoneNumber: digits, phoneCountryCode: `+${chosen}` };
  const without = (code: string) => ({
    phoneNumber: digits.slice(code.length),
    phoneCountryCode: `+${code}`,
  });
  if (isInternational) {
    const codes = [...COUNTRIES.map(country => digitsOf(country.dialCode)), chosen];
    const code = codes.filter(each => digits.startsWith(each)).sort((a, b) => b.length - a.length)[0];
    return digits.startsWith(chosen) ? without(chosen) : code ? without(code) : keep;
  }
  const most = COUNTRIES.find(country => digitsOf(country.dialCode) === chosen)?.digits ?? 11;
  return digits.startsWith(chosen) && digits.length > most ? without(chosen) : keep;
}
