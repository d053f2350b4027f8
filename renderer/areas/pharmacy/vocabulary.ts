import { asText } from '#core/kit/answers';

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
