/** The periods of the laboratory's lists, in the server's own words. */
export const LAB_PERIODS = [
  { value: 'today', label: 'Today' },
  { value: 'week', label: 'Last 7 days' },
  { value: 'month', label: 'Last 30 days' },
  { value: 'all', label: 'All time' },
];

/** What is sent for a period; "all" narrows nothing. */
export const timeRangeOf = (period: string | undefined): string | undefined =>
  period && period !== 'all' ? period : undefined;
