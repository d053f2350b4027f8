import { isGovernmentId, normalizeGovernmentId } from '../services/patientRecord';
import { GOVERNMENT_IDS } from './identityVerification';

export const GOVERNMENT_ID_OPTIONS = Object.entries(GOVERNMENT_IDS).map(([value, label]) => ({
  value,
  label,
}));

/** Any text of a patient's record as it is stored. */
export const storedText = (field: string, typed: string): string =>
  isGovernmentId(field) ? normalizeGovernmentId(field, typed) : typed.trim();
