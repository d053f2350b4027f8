/*
 * Words on-call entries for a list: a person's name, one line of details, the roles to suggest and
 * the message after somebody was called in. Details that are missing drop out of the line together
 * with their separator.
 */
import type { OnCallEntry } from '../services/rosterService';
import { ON_CALL_ROLE_SUGGESTIONS, onCallTier } from '../vocabulary';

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

/**
 * A Set keeps the first place of each value, so roles already in use come before the standard ones
 * and a role in both lists shows once.
 */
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
