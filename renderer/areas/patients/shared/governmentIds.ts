import { closedNumber } from '../services/patientRecord';
import { GOVERNMENT_IDS } from './identityVerification';

export type GovernmentIdType = keyof typeof GOVERNMENT_IDS;

export const GOVERNMENT_ID_OPTIONS = Object.entries(GOVERNMENT_IDS).map(([value, label]) => ({
  value,
  label,
}));

const NORMALIZE: Record<GovernmentIdType, (text: string) => string> = {
  nationalId: closedNumber,
  passportNumber: closedNumber,
  // Registrars write these with slashes, hyphens and the year: only the blanks vary.
  birthCertificateNumber: text => text.replace(/\s+/g, ' ').toUpperCase(),
  driverLicenseNumber: closedNumber,
  npfNumber: closedNumber,
  voterId: closedNumber,
};

/** The number as it is stored, so that one card typed in two ways stays one number. */
export const normalizeGovernmentId = (type: GovernmentIdType, typed: string): string =>
  NORMALIZE[type](typed.trim());

/** Any text of a patient's record as it is stored. */
export const storedText = (field: string, typed: string): string =>
  field in NORMALIZE ? normalizeGovernmentId(field as GovernmentIdType, typed) : typed.trim();
