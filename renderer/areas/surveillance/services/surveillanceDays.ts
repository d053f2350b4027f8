/**
 * The calendar day in Greenwich, by which the surveillance server counts, some days from now. East of it a morning
 * belongs to the day before: screens print the days that their figures have.
 */
export const isoDateFromToday = (days = 0): string =>
  new Date(Date.now() + days * 86_400_000).toISOString().slice(0, 10);
