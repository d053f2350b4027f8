/*
 * Turns maintenance settings into values that inputs can hold, and turns an edited form back into
 * the parts that are to be saved. A form from setupForm serves as the saved state, problemOf tells
 * whether an edited one may be saved, and changedSettings compares the two. The rest are helpers
 * for targets, which are kept in minutes and shown in larger units, and for the prefixes of record
 * numbers. Nothing here keeps state.
 */
import type { Fields } from '#core/kit/answers';
import { looksLikeEmail, typedList } from '#core/kit/words';
import { changedFields } from '#ui/settings/useEdits';
import type { MaintenanceSettings, PriorityTarget } from '../services/maintenanceRecords';

/**
 * An empty string stands for a number that is not filled in, which keeps it apart from a real 0.
 */
export interface SetupForm {
  approvalLimit: number | '';
  approverIds: string[];
  quotesAbove: number | '';
  quotesCount: string;
  priorities: PriorityTarget[];
  /** Addresses as somebody types them, with commas. */
  monthly: string;
  reminder: string;
  copyTo: string;
  autoCloseDays: number | '';
  currency: string;
}

/**
 * Used only where the limit is null or undefined; a saved limit of 0 stays 0.
 */
const USUAL_LIMIT = 500;

export const setupForm = (settings: MaintenanceSettings): SetupForm => ({
  approvalLimit: settings.approvalLimit ?? USUAL_LIMIT,
  approverIds: settings.approverIds,
  quotesAbove: settings.quotes.above ?? '',
  quotesCount: settings.quotes.count ? String(settings.quotes.count) : '',
  priorities: settings.priorities,
  monthly: settings.emails.monthly.join(', '),
  reminder: settings.emails.reminder.join(', '),
  copyTo: settings.emails.copyTo,
  autoCloseDays: settings.autoCloseDays,
  currency: settings.currency,
});

/** The sections that somebody has changed, and which steps of the set-up that completes. */
export function changedSettings(form: SetupForm, saved: SetupForm): Fields {
  // Both sides are forms, so a value is compared as it is typed and not as it is stored.
  const changed = new Set<keyof SetupForm>(changedFields(saved, form));
  const is = (...names: (keyof SetupForm)[]) => names.some(name => changed.has(name));
  // A change to any of these four also completes the approvals step; the priorities step is marked
  // with each save.
  const decides = is('approvalLimit', 'approverIds', 'quotesAbove', 'quotesCount');
  // A section without changes spreads false, which adds no key. Quotes and emails go as whole
  // groups, so one changed field brings its unchanged neighbours along.
  return {
    ...(is('approvalLimit') && { approvalLimit: Number(form.approvalLimit) }),
    ...(is('approverIds') && { approverIds: form.approverIds }),
    ...(is('quotesAbove', 'quotesCount') && {
      quotes: {
        above: form.quotesAbove === '' ? null : form.quotesAbove,
        count: form.quotesCount ? Number(form.quotesCount) : null,
      },
    }),
    ...(is('priorities') && { priorities: form.priorities }),
    ...(is('monthly', 'reminder', 'copyTo') && {
      emails: {
        monthly: typedList(form.monthly),
        reminder: typedList(form.reminder),
        copyTo: form.copyTo.trim(),
      },
    }),
    ...(is('autoCloseDays') && { autoCloseDays: Number(form.autoCloseDays) }),
    ...(is('currency') && { currency: form.currency.trim() }),
    markDone: ['priorities', ...(decides ? ['approvals'] : [])],
  };
}

/** What keeps the form from being saved, in a sentence. */
export function problemOf(form: SetupForm): string {
  // The first bad address in the order monthly, reminder, copy is the one that is named.
  const wrong = [...typedList(form.monthly), ...typedList(form.reminder), ...typedList(form.copyTo)].find(
    address => !looksLikeEmail(address),
  );
  if (wrong) return `"${wrong}" is not an email address.`;
  if (form.approvalLimit === '') return 'Up to which amount does the supervisor approve alone?';
  // An empty field becomes 0 here and fails the lower bound, so it needs no check of its own.
  if (!(Number(form.autoCloseDays) >= 1 && Number(form.autoCloseDays) <= 30))
    return 'Unanswered jobs close after 1 to 30 days.';
  // A target of 0 counts as missing, just as durationOf shows it as empty.
  const open = form.priorities.find(({ inspectMins, completeMins }) => !inspectMins || !completeMins);
  return open ? 'Each priority needs both of its targets.' : '';
}

/**
 * Largest first, because durationOf takes the first unit that divides evenly. 2880 stops at days,
 * as 2; 240 is not whole in days and stops at hours, as 4.
 */
const UNITS = [
  ['days', 1440],
  ['hours', 60],
  ['minutes', 1],
] as const;
export type DurationUnit = (typeof UNITS)[number][0];
/**
 * Smallest first for display; map has made a new array, so reverse leaves UNITS in its order.
 */
export const DURATION_UNITS = UNITS.map(([unit]) => unit).reverse();

/** 2880 as 2 days: the largest unit that it is whole in. */
export function durationOf(minutes: number | undefined): { amount: number | ''; unit: DurationUnit } {
  if (!minutes) return { amount: '', unit: 'hours' };
  // Each whole number divides by 1, so a unit is found as long as the minutes are whole. A
  // fraction would find none and throw.
  const [unit, size] = UNITS.find(([, each]) => minutes % each === 0)!;
  return { amount: minutes / size, unit };
}

/**
 * Rounding keeps the result in whole minutes, which durationOf relies on: 1.5 hours give 90.
 */
export const minutesIn = (amount: number | '', unit: DurationUnit): number | undefined =>
  amount === '' ? undefined : Math.round(amount * UNITS.find(([name]) => name === unit)![1]);

/** The prefix that two registers would share: one number would then name two records. */
export function sharedPrefix(
  prefixes: Readonly<Record<string, string>>,
  registers: readonly { key: string }[],
): string | undefined {
  // An empty prefix counts as the register's key, so a typed prefix can also clash with the key of
  // another register.
  const used = registers.map(({ key }) => prefixes[key] || key);
  // A prefix whose first position is not its own has occurred before. For W, W the second one is
  // at 1 but first found at 0, so W is returned.
  return used.find((prefix, at) => used.indexOf(prefix) !== at);
}

/** "WR 26-0412" with another prefix; the register's own where there is none. */
export const numberWith = (next: string | undefined, prefix: string, register: string): string =>
  next?.replace(/\S+/, prefix || register) ?? '';
