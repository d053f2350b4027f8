const DAY = 86_400_000;
const noon = (day: string) => Date.parse(`${day}T12:00:00Z`);

/** Calendar days, in no time zone. */
export const addDaysIso = (day: string, days: number): string =>
  new Date(noon(day) + days * DAY).toISOString().slice(0, 10);

/** The Monday of a week. */
export const weekStartIso = (day: string): string =>
  addDaysIso(day, -((new Date(noon(day)).getUTCDay() + 6) % 7));

/** "Tue 29 Dec" */
export const dayText = (day: string): string =>
  new Date(noon(day))
    .toLocaleDateString('en-GB', { weekday: 'short', day: 'numeric', month: 'short', timeZone: 'UTC' })
    .replace(',', '');
