import type { Duplicate, Patient } from '../services/patient';
import { patientMatch } from '../vocabulary';
import { matchKey } from './matchRules';

/** Somebody whom a lookup found; one found by their card has no reason. */
export type FoundPatient = Patient & Partial<Pick<Duplicate, 'matchType' | 'atCurrentFacility'>>;

interface MatchBadgeProps {
  patient: FoundPatient;
  /** Where the record's state is shown elsewhere, only say why it was found. */
  ignoreInactive?: boolean;
}

/** Why a found record may be the person at the desk, or why it cannot be used as it is. */
export function MatchBadge({ patient, ignoreInactive }: MatchBadgeProps) {
  const key = matchKey(patient, { ignoreInactive });
  return patientMatch.has(key) ? <patientMatch.Badge of={key} /> : null;
}
