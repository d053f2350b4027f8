import { holdsTyped } from '#core/kit/searchText';
import type { RosterViolation, SlotCandidate } from '../services/rosterService';
import { isBroken } from '../vocabulary';

export const candidateName = ({ fullName, email }: Pick<SlotCandidate, 'fullName' | 'email'>): string =>
  fullName || email || 'Unnamed staff member';

export const isOfOtherRole = ({ violations }: SlotCandidate) =>
  violations.some(({ code }) => code === 'ROLE_MISMATCH');

/** Kept with the shift, for whoever asks later why somebody else's work is done there. */
export const otherRoleReason = ({ roles }: SlotCandidate): string =>
  `Different role: ${roles[0] ?? 'different role'}`;

export interface CandidateGroups {
  free: SlotCandidate[];
  otherRole: SlotCandidate[];
  notAvailable: SlotCandidate[];
  /** Before any search: so many can be chosen from. */
  count: number;
  isAnybodyFree: boolean;
}

/** A warning that nothing forbids: has asked for the day off, works too much, has beds on another ward. */
const hasDoubts = ({ violations }: SlotCandidate): boolean =>
  violations.some(({ code }) => code !== 'ROLE_MISMATCH');

/**
 * Who can work a shift, who could in another role, and who can't. Whoever has it already is left out. Somebody with a warning
 * comes after all without one, unless they want the shift.
 */
export function groupCandidates(
  candidates: readonly SlotCandidate[],
  present: string,
  search: string,
): CandidateGroups {
  const others = candidates.filter(({ nurseId }) => nurseId !== present);
  const matching = search.trim()
    ? others.filter(({ fullName, email }) => holdsTyped(`${fullName} ${email}`, search))
    : others;
  const isLast = (each: SlotCandidate) => Number(hasDoubts(each) && !each.volunteered);
  const able = matching.filter(({ eligible }) => eligible).toSorted((a, b) => isLast(a) - isLast(b));
  return {
    free: able.filter(each => !isOfOtherRole(each)),
    otherRole: able.filter(isOfOtherRole),
    notAvailable: matching.filter(({ eligible }) => !eligible),
    count: others.length,
    isAnybodyFree: others.some(each => each.eligible && !isOfOtherRole(each)),
  };
}

export const brokenOf = ({ violations }: SlotCandidate): RosterViolation[] => violations.filter(isBroken);
/** A rule can be overruled with a reason; that somebody is elsewhere can't. */
export const mayBeOverruled = (candidate: SlotCandidate): boolean =>
  !candidate.violations.some(({ severity }) => severity === 'blocking');
