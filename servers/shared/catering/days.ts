/**
 * Formats an ISO day as short English text, pinned to UTC throughout.
 */
const noon = (day: string) => Date.parse(`${day}T12:00:00Z`);

/** "Tue 29 Dec" */
export const dayText = (day: string): string =>
  new Date(noon(day))
    .toLocaleDateString('en-GB', { weekday: 'short', day: 'numeric', month: 'short', timeZone: 'UTC' })
    .replace(',', '');
