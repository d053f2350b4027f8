import { asText, isRecord } from '#core/kit/answers';
import { dateOnly, formatDay } from '#core/kit/dates';
import { capital } from '#core/kit/words';
import type { Patient } from '../services/patient';

/** What the server prints on a card. */
export interface HealthIdCardData {
  nhid?: string;
  fullName?: string;
  dateOfBirth?: string;
  dateOfBirthEstimated?: boolean;
  gender?: string;
  nationality?: string;
  /** The name of the facility that issues it. */
  facility?: string;
  validUntil?: string;
  profilePhoto?: string;
  /** The text of the QR code. */
  qrPayload?: string;
}

/** What identifies the card in a scanned text: cards carry it bare, in an address, or in JSON. */
export function extractHealthIdToken(scanned: string | null | undefined): string {
  const text = scanned?.trim() ?? '';
  try {
    const parsed: unknown = JSON.parse(text);
    if (isRecord(parsed) && parsed.token) return String(parsed.token);
  } catch {
    // No JSON then.
  }
  const query = URL.canParse(text) ? new URL(text).searchParams : undefined;
  return query?.get('token') || query?.get('t') || text;
}

export const qrTextOf = (card: HealthIdCardData): string => card.qrPayload || card.nhid || '';

export const cardFileName = ({ fullName }: HealthIdCardData): string =>
  `${(fullName?.trim() || 'Patient').replace(/\s+/g, '_')}_Health_ID.pdf`;

export const cardInitials = (fullName: string | undefined): string => {
  const words = (fullName ?? '').trim().split(/\s+/).filter(Boolean);
  const letters = words.slice(0, 2).map(word => [...word][0]);
  return letters.join('').toUpperCase() || 'NA';
};

/** Dates on a card are days, whatever time they were sent with. */
export const cardDate = (value: string | undefined): string =>
  formatDay(dateOnly(value) || value, 'short', 'N/A');

export const capitalized = (value: unknown): string => capital(asText(value));

export const isRegisteredAt = (
  { facilityIds }: Pick<Patient, 'facilityIds'>,
  facilityId: string | null | undefined,
): boolean => facilityIds.includes(facilityId || '-');
