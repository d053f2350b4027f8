import { addDays, toIsoDay } from '#core/kit/dates';
import type { OnCallEntry, ShiftDefinition } from '../services/rosterService';
import { ON_CALL_ROLE_SUGGESTIONS, onCallTier } from '../vocabulary';

const USUAL_MORNING = '06:00';

/** When the first morning shift begins: it ends the night of those who are on call. */
export const morningOf = (shifts: readonly Pick<ShiftDefinition, 'startTime' | 'isNight'>[]): string =>
  shifts
    .filter(({ startTime, isNight }) => !isNight && startTime >= '04:00' && startTime < '12:00')
    .map(({ startTime }) => startTime)
    .sort()[0] ?? USUAL_MORNING;

/**
 * Whose list holds now. After midnight the calendar already says the day of the coming evening, and whoever is on call
 * from then on was rung in the place of whoever is on call now.
 */
export const onCallDay = (now: Date, morning = USUAL_MORNING): string =>
  addDays(toIsoDay(now), now.toTimeString().slice(0, 5) < morning ? -1 : 0);

export const onCallName = ({ name, staffId }: OnCallEntry): string => name || staffId.slice(0, 8);

export function onCallLine(entry: OnCallEntry, unitNames: ReadonlyMap<string, string>): string {
  return [
    onCallTier(entry.tier),
    entry.role,
    unitNames.get(entry.unitId),
    entry.status === 'called_out' && 'called in',
    entry.status === 'stood_down' && 'stood down',
    entry.fatigueVacatedSlotId && 'next shift freed',
  ]
    .filter(Boolean)
    .join(' · ');
}

export const roleSuggestions = (entries: readonly OnCallEntry[]): string[] => [
  ...new Set([...entries.map(({ role }) => role).filter(Boolean), ...ON_CALL_ROLE_SUGGESTIONS]),
];

interface Callout {
  vacatedSlot?: { shiftCode: string; shiftDate: string };
  shortlisted: number;
}
export const calloutText = ({ vacatedSlot, shortlisted }: Callout): string =>
  vacatedSlot
    ? `Recorded. Their ${vacatedSlot.shiftCode} shift on ${vacatedSlot.shiftDate} has been freed and needs covering (${shortlisted} eligible staff).`
    : 'Recorded. They had no upcoming shift to free.';
