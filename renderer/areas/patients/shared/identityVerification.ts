import { asText, type Fields, isRecord } from '#core/kit/answers';
import type { GOVERNMENT_ID_FIELDS } from '../services/patientRecord';
import { identityStatus } from '../vocabulary';

export const IDENTITY_VERIFICATION_STATUS = {
  VERIFIED: 'verified',
  PARTIAL: 'partially_verified',
  NOT_VERIFIED: 'not_verified',
} as const;

type Status = (typeof IDENTITY_VERIFICATION_STATUS)[keyof typeof IDENTITY_VERIFICATION_STATUS];

/** How certain it is who the patient is, and which fields of the record say so. */
export interface IdentityVerification {
  status: string;
  label: string;
  verified: boolean;
  basis: string[];
}

export const GOVERNMENT_IDS = {
  nationalId: 'National ID',
  passportNumber: 'Passport',
  birthCertificateNumber: 'Birth certificate',
  driverLicenseNumber: "Driver's licence",
  npfNumber: 'NPF number',
  voterId: 'Voter ID',
} as const satisfies Record<(typeof GOVERNMENT_ID_FIELDS)[number], string>;

const CONTACTS = {
  phone: 'Phone number',
  phoneNumber: 'Phone number',
  alternatePhone: 'Alternate phone',
  email: 'Email',
} as const;

const LABELS: Record<string, string> = { ...GOVERNMENT_IDS, ...CONTACTS };

const isGiven = (value: unknown) =>
  typeof value === 'string' ? value.trim() !== '' : value !== null && value !== undefined;

const verdict = (status: Status, basis: string[] = []): IdentityVerification => ({
  status,
  label: identityStatus.label(status),
  verified: status === 'verified',
  basis,
});

export function getIdentityVerification(of: object | null | undefined): IdentityVerification {
  const patient = (of ?? {}) as Fields;
  if (!of || patient.isUnknownPatient === true) return verdict('not_verified');
  const given = (fields: object) => Object.keys(fields).filter(field => isGiven(patient[field]));
  const identifiers = given(GOVERNMENT_IDS);
  if (identifiers.length > 0) return verdict('verified', identifiers);
  const contacts = given(CONTACTS);
  if (contacts.length > 0) return verdict('partially_verified', contacts);
  // List rows carry the server's verdict without the numbers behind it.
  const stored = patient.identityVerification;
  if (isRecord(stored) && stored.status) {
    const status = asText(stored.status);
    return {
      label: identityStatus.label(status),
      verified: status === 'verified',
      basis: [],
      ...stored,
      status,
    };
  }
  return verdict('not_verified');
}

/** The verdict in one sentence, for a tooltip. */
export function describeIdentityBasis({ status, basis }: IdentityVerification): string {
  const labels = basis.map(field => LABELS[field] ?? field).join(', ');
  if (status === 'not_verified') return 'No government ID or contact details on file';
  if (status === 'partially_verified') return `Contact details only (${labels}) — no government ID on file`;
  return labels ? `Government ID on file: ${labels}` : 'Government ID on file';
}
