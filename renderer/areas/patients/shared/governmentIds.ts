import { GOVERNMENT_IDS } from './identityVerification';

export type GovernmentIdType = keyof typeof GOVERNMENT_IDS;

export const GOVERNMENT_ID_OPTIONS = Object.entries(GOVERNMENT_IDS).map(([value, label]) => ({
  value,
  label,
}));

const close = (text: string) => text.replace(/[\s-]+/g, '').toUpperCase();

const NORMALIZE: Record<GovernmentIdType, (text: string) => string> = {
  nationalId: close,
  passportNumber: close,
  // Registrars write these with slashes, hyphens and the year: only the blanks vary.
  birthCertificateNumber: text => text.replace(/\s+/g, ' ').toUpperCase(),
  driverLicenseNumber: close,
  npfNumber: close,
  voterId: close,
};

/** The number as it is stored, so that one card typed in two ways stays one number. */
export const normalizeGovernmentId = (type: GovernmentIdType, typed: string): string =>
  NORMALIZE[type](typed.trim());
