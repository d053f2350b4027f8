export interface BadgeColors {
  bg: string;
  fg: string;
}

const grey: BadgeColors = { bg: '#f1f3f5', fg: '#495057' };

const blue: BadgeColors = { bg: '#e7f0fd', fg: '#1554a8' };

/** The colours of an encounter-type badge: inpatient blue, others grey. Red stays for who is in danger. */
export const encounterBadgeColors = (type: unknown): BadgeColors => (type === 'IPD' ? blue : grey);
