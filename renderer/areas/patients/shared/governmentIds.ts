import { GOVERNMENT_IDS } from './identityVerification';

export const GOVERNMENT_ID_OPTIONS = Object.entries(GOVERNMENT_IDS).map(([value, label]) => ({
  value,
  label,
}));
