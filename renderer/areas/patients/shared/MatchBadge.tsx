import type { DuplicateCandidate } from '../services/patientRecord';
import { patientMatch } from '../vocabulary';
import { matchKey } from './matchRules';

interface MatchBadgeProps {
  patient: DuplicateCandidate;
  /** Where the record's state is shown elsewhere, only say why it was found. */
  ignoreInactive?: boolean;
}

/** Why a found record may be the person at the desk, or why it cannot be used as it is. */
export function MatchBadge({ patient, ignoreInactive }: MatchBadgeProps) {
  const key = matchKey(patient, { ignoreInactive });
  return patientMatch.has(key) ? <patientMatch.Badge of={key} /> : null;
}
