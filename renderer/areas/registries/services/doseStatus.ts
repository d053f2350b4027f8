import { counted } from '#core/display/counts';
import { asNumber } from '#core/kit/answers';
import { type DateValue, dateOnly, dayAndMonth, parseDay, parseMoment, timeNow } from '#core/kit/dates';
import type { PlannedDose } from './plannedDose';

const DAY_MS = 86_400_000;

export const DOSE_STATUS_KEYS = [
  'given',
  'missed',
  'deferred',
  'defaulter',
  'overdue',
  'due',
  'scheduled',
] as const;
export type DoseStatusKey = (typeof DOSE_STATUS_KEYS)[number];

export interface DoseStatus {
  key: DoseStatusKey;
  label: string;
  detail?: string;
}

/** "5 Mar", with its year only when that is another one than now. */
export function formatShortDate(value: DateValue, now: Date = timeNow()): string {
  const date = parseMoment(value);
  if (!date) return '—';
  const text = dayAndMonth(date);
  return date.getFullYear() === now.getFullYear() ? text : `${text} ${date.getFullYear()}`;
}

const daysUntil = (day: string, now: Date): number => {
  const due = parseDay(dateOnly(day));
  // A change of the clock makes a day longer or shorter.
  return due ? Math.round((due.getTime() - parseDay(now)!.getTime()) / DAY_MS) : Number.NaN;
};

const days = (count: number) => `${count} ${count === 1 ? 'day' : 'days'}`;

type DoseFacts = Pick<
  PlannedDose,
  | 'status'
  | 'dueDate'
  | 'windowClosed'
  | 'windowEndsAt'
  | 'isDefaulter'
  | 'deferredReason'
  | 'immunizationRecordId'
  | 'administeredAt'
>;

/** Without its day nobody can say how late a dose is. */
function undatedStatus({ status, isDefaulter, deferredReason }: DoseFacts): DoseStatus {
  if (status === 'deferred')
    return { key: 'deferred', label: 'Deferred', detail: deferredReason || undefined };
  if (isDefaulter) return { key: 'defaulter', label: 'Overdue', detail: 'Needs follow-up' };
  if (status === 'overdue') return { key: 'overdue', label: 'Overdue' };
  return { key: status === 'due' ? 'due' : 'scheduled', label: 'Due' };
}

/** In which state a planned dose is, in words. */
export function getDoseStatus(dose: DoseFacts, now: Date = timeNow()): DoseStatus {
  const on = (value: DateValue) => formatShortDate(value, now);
  if (dose.status === 'complete' || dose.immunizationRecordId)
    return { key: 'given', label: dose.administeredAt ? `Given ${on(dose.administeredAt)}` : 'Given' };
  if (dose.windowClosed) {
    const detail = dose.windowEndsAt && `Could be given until ${on(dateOnly(dose.windowEndsAt))}`;
    return { key: 'missed', label: 'Missed', detail: detail || undefined };
  }
  const until = daysUntil(dose.dueDate, now);
  if (Number.isNaN(until)) return undatedStatus(dose);
  if (dose.status === 'deferred')
    return {
      key: 'deferred',
      label: `Deferred to ${on(dose.dueDate)}`,
      detail: dose.deferredReason || undefined,
    };
  if (dose.isDefaulter)
    return { key: 'defaulter', label: `${days(Math.max(-until, 0))} overdue`, detail: 'Needs follow-up' };
  if (dose.status === 'overdue' || until < 0)
    return { key: 'overdue', label: `Overdue · ${days(Math.max(-until, 0))}` };
  if (until === 0) return { key: 'due', label: 'Due today' };
  if (dose.status === 'due')
    return { key: 'due', label: until === 1 ? 'Due tomorrow' : `Due in ${days(until)}` };
  return { key: 'scheduled', label: `Due ${on(dose.dueDate)}` };
}

type OpenFacts = Pick<PlannedDose, 'status' | 'windowClosed' | 'immunizationRecordId'>;

/** It can still be given or deferred. */
export const isDoseOpen = ({ status, windowClosed, immunizationRecordId }: OpenFacts): boolean =>
  !immunizationRecordId && status !== 'complete' && !windowClosed;

export const isDoseDueNow = (dose: OpenFacts): boolean =>
  isDoseOpen(dose) && (dose.status === 'due' || dose.status === 'overdue');

/** What the counts of a plan narrow it to. */
export const PLAN_STATUS_FILTERS = {
  overdue: (dose: OpenFacts) => dose.status === 'overdue' && !dose.windowClosed,
  due: (dose: OpenFacts) => dose.status === 'due' && !dose.windowClosed,
  missed: (dose: OpenFacts) => dose.windowClosed && !dose.immunizationRecordId,
} as const;

/** The age at which a dose is due: "At birth", "6 weeks", "9 months", "2 years". */
export function formatAgeInDays(value: unknown): string {
  const age = asNumber(value);
  if (age === undefined || age < 0) return '—';
  if (age === 0) return 'At birth';
  if (age < 14) return counted(age, 'day');
  if (age < 120) return `${Math.round(age / 7)} weeks`;
  if (age < 730) return counted(Math.round(age / 30.44), 'month');
  return counted(Math.round((age / 365.25) * 10) / 10, 'year');
}

/** "6 weeks old"; empty where nobody knows. */
export function formatChildAge(value: unknown): string {
  const age = asNumber(value);
  if (age === undefined) return '';
  return `${age < 14 ? counted(age, 'day') : formatAgeInDays(age)} old`;
}

export interface AgeGroup<Item> {
  ageInDays: number;
  label: string;
  items: Item[];
}

/** What is due at the same age in words belongs together; the youngest age comes first. */
export function groupByAgeLabel<Item>(
  items: readonly Item[],
  ageIn: (item: Item) => unknown = item => (item as { ageInDays?: unknown }).ageInDays,
): AgeGroup<Item>[] {
  const groups = new Map<string, AgeGroup<Item>>();
  for (const item of items) {
    const ageInDays = asNumber(ageIn(item)) ?? 0;
    const label = formatAgeInDays(ageInDays);
    const group = groups.get(label);
    if (!group) groups.set(label, { ageInDays, label, items: [item] });
    else {
      group.items.push(item);
      group.ageInDays = Math.min(group.ageInDays, ageInDays);
    }
  }
  return [...groups.values()].sort((a, b) => a.ageInDays - b.ageInDays);
}

/** A chosen day of the calendar, as the server takes it. */
export const dayToSend = (day: string): string => `${day}T00:00:00.000Z`;

/** "by Anna Wari (nurse)"; empty without a name. */
export const givenByText = (name: string, role = ''): string =>
  name && `by ${name}${role ? ` (${role})` : ''}`;
