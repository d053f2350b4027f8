/** "+" and digits, the two letters of the country, its name; where most facilities are comes first. */
const LIST = `
+685 WS Samoa
+1684 AS American Samoa
+679 FJ Fiji
+676 TO Tonga
+678 VU Vanuatu
+677 SB Solomon Islands
+675 PG Papua New Guinea
+686 KI Kiribati
+64 NZ New Zealand
+61 AU Australia
+1 US United States
+44 GB United Kingdom
+91 IN India
+63 PH Philippines
+86 CN China
+81 JP Japan
+82 KR South Korea
+65 SG Singapore
+60 MY Malaysia
+66 TH Thailand
+62 ID Indonesia
+49 DE Germany
+33 FR France
+39 IT Italy
+34 ES Spain
+971 AE UAE
+966 SA Saudi Arabia
+27 ZA South Africa
+234 NG Nigeria
+254 KE Kenya
+55 BR Brazil
+52 MX Mexico
+7 RU Russia
`;

/** A flag is the two letters of its country, written with the letters made for it. */
const flagOf = (country: string) =>
  String.fromCodePoint(...[...country].map(letter => 0x1f1a5 + letter.charCodeAt(0)));

export const PHONE_DIAL_CODES = LIST.trim()
  .split('\n')
  .map(line => {
    const [code = '', country = '', ...name] = line.split(' ');
    return { code, flag: flagOf(country), name: name.join(' ') };
  });

export const USUAL_DIAL_CODE = '+685';
