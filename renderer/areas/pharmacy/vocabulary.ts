import { asText, firstOf, isRecord } from '#core/kit/answers';
import { vocabulary } from '#ui/badges/vocabulary';

/** How often a medicine is given: the codes that every server knows. */
export const MEDICATION_FREQUENCIES = [
  { value: 'once_daily', label: 'Once Daily' },
  { value: 'twice_daily', label: 'Twice Daily' },
  { value: 'three_times_daily', label: 'Three Times Daily' },
  { value: 'four_times_daily', label: 'Four Times Daily' },
  { value: 'every_4_hours', label: 'Every 4 Hours' },
  { value: 'every_6_hours', label: 'Every 6 Hours' },
  { value: 'every_8_hours', label: 'Every 8 Hours' },
  { value: 'every_12_hours', label: 'Every 12 Hours' },
  { value: 'prn', label: 'As Needed (PRN)' },
  { value: 'stat', label: 'Immediately (STAT)' },
  { value: 'custom', label: 'Custom' },
] as const;

export const MEDICATION_ROUTES = [
  { value: 'oral', label: 'Oral' },
  { value: 'intravenous', label: 'Intravenous (IV)' },
  { value: 'intramuscular', label: 'Intramuscular (IM)' },
  { value: 'subcutaneous', label: 'Subcutaneous' },
  { value: 'topical', label: 'Topical' },
  { value: 'inhalation', label: 'Inhalation' },
  { value: 'rectal', label: 'Rectal' },
  { value: 'sublingual', label: 'Sublingual' },
  { value: 'other', label: 'Other' },
] as const;

/** How soon an order has to be done, the most urgent first. Laboratory and imaging know no "asap". */
export const ORDER_PRIORITY_OPTIONS = [
  { value: 'stat', label: 'Stat — within minutes', short: 'Stat (minutes)' },
  { value: 'asap', label: 'ASAP — within an hour', short: 'ASAP (1 hour)' },
  { value: 'urgent', label: 'Urgent — within 2–5 hours', short: 'Urgent (2–5 h)' },
  { value: 'routine', label: 'Normal — within 24 hours', short: 'Normal (24 h)' },
] as const;

const PRIORITY_NAMES = new Map([
  ['stat', 'Stat'],
  ['asap', 'ASAP'],
  ['urgent', 'Urgent'],
  ['routine', 'Normal'],
]);

/** "Normal" for "routine"; a code that nobody here knows stays. */
export const formatOrderPriority = (code: unknown): string =>
  PRIORITY_NAMES.get(asText(code).toLowerCase()) ?? asText(code);

/** How grave what decision support found in a prescription is. */
export const CDS_SEVERITY_STYLES = vocabulary({
  contraindicated: ['Contraindicated', 'critical'],
  major: ['Major', 'critical'],
  moderate: ['Moderate', 'warning'],
  minor: ['Minor', 'info'],
  none: ['No interaction', 'good'],
});

export type CdsSeverity = (typeof CDS_SEVERITY_STYLES.codes)[number];

/** Whole words, the gravest first: "unknown" holds a "no", and says nothing of the kind. */
const CDS_SEVERITIES: readonly [CdsSeverity, RegExp][] = [
  ['contraindicated', /\bcontra/],
  ['major', /\b(major|severe)\b/],
  ['moderate', /\b(moderate|medium)\b/],
  ['minor', /\b(minor|low)\b/],
  // The whole answer: "no data", "not clear" and "no check possible" say that nobody knows.
  [
    'none',
    /^(none|no|clear|safe|no (known |drug )*(interaction|issue|alert|warning|risk)s?)( (found|detected|known))?$/,
  ],
];

/** The severity in whatever words the server has for it; null when it says none that is known. */
export function normalizeCdsSeverity(value: unknown): CdsSeverity | null {
  const given = isRecord(value) ? firstOf(value.level, value.name, value.value) : value;
  const words = (typeof given === 'string' ? given : '').toLowerCase().replace(/[_-]+/g, ' ').trim();
  return CDS_SEVERITIES.find(([, means]) => means.test(words))?.[0] ?? null;
}

/** Where a prescription stands on its way through the pharmacy. */
const ORDER_STATES: readonly [means: RegExp, label: string, color: string][] = [
  [/\breturn/, 'Returned', 'warning'],
  [/\b(cancel|reject)/, 'Cancelled', 'neutral'],
  [/\b(discontinue|stopped|inactive)/, 'Discontinued', 'neutral'],
  [/\b(stock|unavail|out of)/, 'Stock hold', 'warning'],
  [/\b(hold|held)\b/, 'On hold', 'warning'],
  [/\bready\b/, 'Ready', 'good'],
  [/\bcollect/, 'Collected', 'neutral'],
  [/\b(verif|approv)/, 'Verified', 'info'],
  [/\b(confirm|prepar|dispens|active\b)/, 'Dispensing', 'info'],
  [/\b(complete|finish|done\b)/, 'Completed', 'neutral'],
  [/\b(review|cds)\b/, 'CDS review', 'critical'],
  [/\b(sent|new|received)\b/, 'Awaiting review', 'info'],
];

/** Word and colour of an order's status, in whatever words the server has for it. */
export function pharmacyOrderStatusBadge(status: unknown = ''): { label: string; color: string } {
  const words = asText(status).toLowerCase().replace(/[_-]+/g, ' ');
  const found = ORDER_STATES.find(([means]) => means.test(words));
  return found ? { label: found[1], color: found[2] } : { label: 'Pending', color: 'warning' };
}

const DISPENSING_TONES: Readonly<Record<string, string>> = {
  discontinued: 'neutral',
  cancelled: 'critical',
  canceled: 'critical',
  pending: 'info',
  'on-hold': 'warning',
  on_hold: 'warning',
  held: 'warning',
};

/** The colour of what became of something that was handed out. */
export const dispensingStatusTone = (status: unknown): string => {
  const word = asText(status).toLowerCase();
  return Object.hasOwn(DISPENSING_TONES, word) ? DISPENSING_TONES[word]! : 'good';
};

/** The periods of the pharmacy's figures, as servers know them. */
export const PHARMACY_PERIODS = [
  { value: 'daily', label: 'Daily' },
  { value: 'weekly', label: 'Weekly' },
  { value: 'monthly', label: 'Monthly' },
  { value: 'yearly', label: 'Annually' },
] as const;

export type PharmacyPeriod = (typeof PHARMACY_PERIODS)[number]['value'];

/** Beside a figure of a period: it reaches back from today, and is not that of the calendar's week or year. */
export const PERIOD_IN_WORDS: Readonly<Record<PharmacyPeriod, string>> = {
  daily: 'today',
  weekly: 'in the past week',
  monthly: 'in the past month',
  yearly: 'in the past year',
};
