export interface BadgeColors {
  bg: string;
  fg: string;
}

const grey: BadgeColors = { bg: '#f1f3f5', fg: '#495057' };

const colors = new Map<unknown, BadgeColors>([
  ['IPD', { bg: '#e7f0fd', fg: '#1554a8' }],
  ['OPD', { bg: '#e6f6ec', fg: '#17693a' }],
  ['ED', { bg: '#fdeaea', fg: '#b42318' }],
]);

/** The colours of an encounter-type badge: inpatient blue, outpatient green, emergency red, others grey. */
export const encounterBadgeColors = (type: unknown): BadgeColors => colors.get(type) ?? grey;
