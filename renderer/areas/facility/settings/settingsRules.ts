import { timeNow } from '#core/kit/dates';
import { readNumber } from '#core/kit/typedNumber';

export const COMMON_TIMEZONES: readonly string[] = [
  'Pacific/Port_Moresby',
  'Asia/Karachi',
  'Asia/Kolkata',
  'Pacific/Apia',
  'Pacific/Fiji',
  'Pacific/Auckland',
  'UTC',
];

/** Every other zone that this computer knows. */
export function otherTimezones(): string[] {
  const all = typeof Intl.supportedValuesOf === 'function' ? Intl.supportedValuesOf('timeZone') : [];
  return all.filter(zone => !COMMON_TIMEZONES.includes(zone));
}

/** "Thu 31 Dec, 08:42" on the clocks of that zone; empty for a zone that nobody knows. */
export function formatZoneNow(zone: string, moment = timeNow()): string {
  if (!zone) return '';
  try {
    const parts = new Intl.DateTimeFormat('en-GB', {
      timeZone: zone,
      weekday: 'short',
      day: 'numeric',
      month: 'short',
      hour: '2-digit',
      minute: '2-digit',
      hourCycle: 'h23',
    }).formatToParts(moment);
    const part = (type: string) => parts.find(each => each.type === type)?.value ?? '';
    return `${part('weekday')} ${part('day')} ${part('month')}, ${part('hour')}:${part('minute')}`;
  } catch {
    return '';
  }
}

/** Where a setting comes from, and what holds without one. */
type Sources = Readonly<Record<string, string>>;
export const TIMEZONE_SOURCES: Sources = {
  facility: 'Set for this facility.',
  system: 'Not set for this facility — using the system-wide setting.',
  default: 'Not set — the server falls back to its own clock, which is usually UTC.',
};
export const AUTO_ASSIGN_SOURCES: Sources = {
  ...TIMEZONE_SOURCES,
  default: 'Not set — the generator falls back to manual-only (every slot is OPEN until an admin fills it).',
};

/** A typed share of a hundred, with or without its sign: `null` where nothing is typed, nothing where it is none. */
export function percentOf(typed: string): number | null | undefined {
  const read = readNumber(typed.trim().replace(/\s*%$/, ''));
  if (read.state === 'empty') return typed.trim() === '' ? null : undefined;
  return read.state === 'number' && read.value >= 0 && read.value <= 100 ? read.value : undefined;
}

interface Returned {
  returned?: number;
  total?: number;
}

/** Said behind whatever became of the link: these prescriptions are back in any case. */
export const returnedText = ({ returned, total }: Returned, movable: number): string =>
  ` — ${returned ?? 0} of ${total ?? movable} waiting prescription(s) returned to their prescribers`;
