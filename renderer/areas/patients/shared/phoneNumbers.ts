export interface Country {
  /** "+" and digits. */
  dialCode: string;
  iso: string;
  name: string;
  /** How many digits a number has there at most, a leading zero included. */
  digits: number;
}

const TEXT = `
+685 WS 7 Samoa
+1684 AS 7 American Samoa
+679 FJ 7 Fiji
+676 TO 7 Tonga
+678 VU 7 Vanuatu
+677 SB 7 Solomon Islands
+675 PG 8 Papua New Guinea
+686 KI 8 Kiribati
+674 NR 7 Nauru
+688 TV 6 Tuvalu
+682 CK 5 Cook Islands
+683 NU 7 Niue
+690 TK 5 Tokelau
+691 FM 7 Micronesia
+692 MH 7 Marshall Islands
+680 PW 7 Palau
+670 TL 8 Timor-Leste
+64 NZ 11 New Zealand
+61 AU 10 Australia
+1 US 10 United States
+44 GB 11 United Kingdom
+91 IN 11 India
+63 PH 11 Philippines
+86 CN 12 China
+81 JP 11 Japan
+82 KR 11 South Korea
+65 SG 8 Singapore
+60 MY 11 Malaysia
+66 TH 10 Thailand
+62 ID 13 Indonesia
+49 DE 13 Germany
+33 FR 10 France
`;

export const COUNTRIES: readonly Country[] = TEXT.trim()
  .split('\n')
  .map(line => {
    const [dialCode = '', iso = '', digits, ...name] = line.split(' ');
    return { dialCode, iso, digits: Number(digits), name: name.join(' ') };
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
