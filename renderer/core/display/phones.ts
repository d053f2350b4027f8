import { asText } from '#core/kit/answers';
import { getFacilityCountryCode } from '#core/session/facilityContext';

/** What stands before a number from abroad, by the country's code. */
export const COUNTRY_CALLING_CODES: Readonly<Record<string, string>> = Object.fromEntries(
  [
    'WS+685 AS+1684 FJ+679 TO+676 VU+678 SB+677 PG+675 KI+686 TV+688 NR+674 NU+683 CK+682 TK+690 PF+689',
    'NC+687 MH+692 FM+691 PW+680 GU+1671 MP+1670 TL+670 NZ+64 AU+61 US+1 CA+1 GB+44 IE+353 IN+91 PK+92',
    'BD+880 LK+94 NP+977 PH+63 ID+62 MY+60 SG+65 TH+66 VN+84 CN+86 HK+852 TW+886 JP+81 KR+82 ZA+27 NG+234',
    'KE+254 TZ+255 UG+256 GH+233 AE+971 SA+966 QA+974 KW+965 DE+49 FR+33 IT+39 ES+34 NL+31 SE+46 NO+47',
    'DK+45 FI+358 PT+351 CH+41 AT+43 BE+32 PL+48 BR+55 MX+52 AR+54 CL+56 RU+7 TR+90',
  ]
    .join(' ')
    .split(' ')
    .map(entry => [entry.slice(0, 2), entry.slice(2)]),
);

interface PhoneOptions {
  fallback?: string;
  /** "+675"; null for none. The facility's country decides when left out. */
  dialCode?: string | null;
}

function ownCode(): string | undefined {
  const country = asText(getFacilityCountryCode()).trim().toUpperCase();
  return Object.hasOwn(COUNTRY_CALLING_CODES, country) ? COUNTRY_CALLING_CODES[country] : undefined;
}

/** A telephone number as it is dialled from anywhere: "077 123" in Samoa is "+685 77 123". */
export function formatPhoneForDisplay(
  value: unknown,
  { fallback = '—', dialCode }: PhoneOptions = {},
): string {
  const typed = asText(value).trim();
  if (!typed) return fallback;
  if (typed.startsWith('+')) return typed;
  if (/^00\d/.test(typed)) return `+${typed.slice(2).trim()}`;
  const code = dialCode === undefined ? ownCode() : dialCode;
  if (!code) return typed;
  const hasTrunk = /^0(?!0)/.test(typed);
  const rest = hasTrunk ? typed.slice(1).trim() : typed;
  if (!rest) return typed;
  const digits = rest.replace(/\D/g, '');
  const own = code.slice(1);
  // After a trunk zero the same digits belong to the area.
  if (!hasTrunk && digits.startsWith(own)) return `${code} ${digits.slice(own.length)}`.trim();
  return `${code} ${rest}`;
}
