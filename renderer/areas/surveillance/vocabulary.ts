import { vocabulary } from '#ui/badges/vocabulary';

interface Choice {
  value: string;
  label: string;
}

/** The lines of patient activity, in the order in which they are drawn. */
export const PATIENT_ACTIVITY_SERIES = [
  { key: 'opd', label: 'OPD', color: '#10B981' },
  { key: 'ipd', label: 'IPD', color: '#3B82F6' },
  { key: 'ed', label: 'ED', color: '#8B5CF6' },
  { key: 'births', label: 'Births', color: '#F97316' },
  { key: 'deaths', label: 'Deaths', color: '#EF4444' },
] as const;

export const FACILITY_TYPE_FILTERS: readonly Choice[] = [
  { value: '', label: 'All Facilities' },
  { value: 'hospital', label: 'Hospitals' },
  { value: 'clinic', label: 'Clinics' },
  { value: 'lab', label: 'Labs' },
  { value: 'pharmacy', label: 'Pharmacies' },
];

/** Here "all" is a value of its own, and stands last. */
export const DAILY_AVERAGE_FACILITY_TYPES: readonly Choice[] = [
  ...FACILITY_TYPE_FILTERS.slice(1),
  { value: 'all', label: 'All Facilities' },
];

export const SURVEILLANCE_PERIODS: readonly Choice[] = [
  { value: 'this_week', label: 'This Week' },
  { value: 'this_month', label: 'This Month' },
  { value: 'this_quarter', label: 'This Quarter' },
  { value: 'last_30_days', label: 'Last 30 Days' },
  { value: 'last_90_days', label: 'Last 90 Days' },
];

export const PREDICTIVE_RISK_PERIODS: readonly Choice[] = [
  { value: 'last_7_days', label: 'Last 7 days' },
  { value: 'last_30_days', label: 'This Month' },
  { value: 'last_90_days', label: 'Last 90 days' },
];

/** The first that a score reaches. */
export const PREDICTIVE_RISK_LEVELS = [
  { from: 75, label: 'Critical', color: '#EF4444', background: '#FEF2F2' },
  { from: 50, label: 'High', color: '#F97316', background: '#FFF7ED' },
  { from: 25, label: 'Elevated', color: '#EAB308', background: '#FEFCE8' },
  { from: -Infinity, label: 'Low', color: '#22C55E', background: '#F0FDF4' },
] as const;
export const predictiveRiskLevel = (score: number) =>
  PREDICTIVE_RISK_LEVELS.find(({ from }) => score >= from) ?? PREDICTIVE_RISK_LEVELS[3];

/** The colour of a level, dark enough to be read on its tint. */
export const readable = (color: string) => `color-mix(in srgb, ${color} 55%, #000)`;

export const SCENARIO_MODES: Readonly<Record<string, string>> = {
  'Base Case': 'base',
  'Dengue Outbreak': 'outbreak',
  'Demand Surge': 'surge',
};
export const scenarioMode = (tab: string): string =>
  Object.hasOwn(SCENARIO_MODES, tab) ? SCENARIO_MODES[tab]! : 'base';

export const INSIGHT_LEVELS = {
  red: { label: 'Critical', color: '#EF4444', background: '#FEF2F2' },
  orange: { label: 'Alert', color: '#F97316', background: '#FFF7ED' },
  blue: { label: 'Info', color: '#3B82F6', background: '#EFF6FF' },
} as const;
export type InsightLevel = keyof typeof INSIGHT_LEVELS;

/** How recently a facility has reported. The server decides which of them holds. */
export const facilityFreshness = vocabulary({
  fresh: ['Fresh', 'good'],
  stale: ['Stale', 'warning'],
  offline: ['Offline', 'critical'],
});
export type Freshness = (typeof facilityFreshness.codes)[number];

export const alertSeverity = vocabulary({
  critical: ['Critical', 'critical'],
  high: ['High', 'urgent'],
  warning: ['Warning', 'warning'],
  watch: ['Watch', 'warning'],
  info: ['Info', 'info'],
});

/** How grave an alert is: servers have more words for it than there are steps. */
export function severityTone(severity: string): 'critical' | 'high' | 'watch' | 'info' {
  const word = severity.toLowerCase();
  if (word === 'critical') return 'critical';
  if (word === 'alert' || word === 'high') return 'high';
  return ['watch', 'warning', 'medium'].includes(word) ? 'watch' : 'info';
}

export const alertStatus = vocabulary({
  new: ['New'],
  acknowledged: ['Acknowledged'],
  investigating: ['Investigating', 'info'],
  resolved: ['Resolved'],
});
