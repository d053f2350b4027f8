import { countryName } from '#core/display/countries';
import { COUNTRY_CALLING_CODES } from '#core/display/phones';

/** Where most facilities are comes first. */
const COUNTRIES =
  'WS AS FJ TO VU SB PG KI NZ AU US GB IN PH CN JP KR SG MY TH ID DE FR IT ES AE SA ZA NG KE BR MX RU';

/** A flag is the two letters of its country, written with the letters made for it. */
const flagOf = (country: string) =>
  String.fromCodePoint(...[...country].map(letter => 0x1f1a5 + letter.charCodeAt(0)));

export const PHONE_DIAL_CODES = COUNTRIES.split(' ').map(country => ({
  code: COUNTRY_CALLING_CODES[country] ?? '',
  flag: flagOf(country),
  name: country === 'AE' ? 'UAE' : countryName(country),
}));

export const USUAL_DIAL_CODE = '+685';
