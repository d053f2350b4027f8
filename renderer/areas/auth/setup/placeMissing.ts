import { settings } from '#core/config/settings';

/** Without an online map the two numbers have to be typed. */
export const placeMissing = (what: 'facility' | 'laboratory'): string =>
  settings.mapScriptUrl
    ? `Please set the ${what} location on the map.`
    : `Please enter the latitude and longitude of the ${what}.`;
