import { referralsService } from '#areas/referrals/services/referralsService';
import { withDoctorTitle } from '#core/display/names';
import { asNumber, asText, type Fields, firstOf, isRecord } from '#core/kit/answers';
import { type DateValue, parseMoment, timeNow } from '#core/kit/dates';
import { inCapitals } from '#core/kit/words';
import { vocabulary } from '#ui/badges/vocabulary';

export interface IncomingReferral extends Fields {
  id?: string;
  tag?: string;
  departmentType?: string;
  referringClinician?: { name?: string };
  wardType?: string;
  patient?: { name?: string; mrn?: string };
  lastUpdatedMinutesAgo?: number;
  status?: string;
  /** Who has it by now. */
  assigneeName?: string;
  availableActions?: string[];
}

const referralTag = vocabulary({
  emergency_transfer: ['Emergency Transfer', 'red'],
  infectious_disease: ['Infectious Disease', 'yellow'],
  trauma: ['Trauma', 'red'],
  maternity: ['Maternity', 'blue'],
  routine: ['Routine'],
});

/** The word and colour of a referral's tag; nothing without one. */
export function tagOf({ tag }: IncomingReferral): { label: string; color: string } | undefined {
  const code = asText(tag).toLowerCase();
  if (!code) return undefined;
  return {
    label: referralTag.has(code) ? referralTag.label(code) : inCapitals(code) || 'Other',
    color: referralTag.color(code),
  };
}

export const referredPatient = (referral: IncomingReferral): string =>
  asText(firstOf(referral.patient?.name, referral.patientName)) || 'Unknown patient';

export function originLine(referral: IncomingReferral): string {
  const { referringClinician, wardType, departmentType, pathway } = referral;
  // A department's name alone reads as one of this hospital.
  const place = [pathway !== 'internal' && referral.fromFacilityName, referral.fromDepartmentName];
  const from = asText(firstOf(departmentType, place.filter(Boolean).join(', ')));
  const doctor = asText(isRecord(referringClinician) ? referringClinician.name : undefined);
  return [from && `From ${from}`, withDoctorTitle(doctor), inCapitals(wardType)].filter(Boolean).join(' · ');
}

/** How long ago, as short as it can be said. */
export function minutesAgo(value: unknown): string {
  if (typeof value !== 'number' || !Number.isFinite(value)) return '';
  if (value < 1) return 'just now';
  if (value < 60) return `${Math.round(value)}m ago`;
  const hours = value / 60;
  if (hours < 24) return `${Math.round(hours)}h ago`;
  const days = hours / 24;
  if (days < 7) return `${Math.round(days)}d ago`;
  const weeks = days / 7;
  return weeks < 5 ? `${Math.round(weeks)}w ago` : `${Math.round(days / 30)}mo ago`;
}

export function ageOfReferral(referral: IncomingReferral, now = timeNow().getTime()): string {
  const told = asNumber(referral.lastUpdatedMinutesAgo);
  const moment = parseMoment(firstOf(referral.sentAt, referral.createdAt) as DateValue);
  return minutesAgo(told ?? (moment && Math.max(0, (now - moment.getTime()) / 60_000)));
}

export const isUndecided = ({ status }: IncomingReferral): boolean =>
  status === 'pending' || status === 'sent';

export const loadIncomingReferrals = async (signal?: AbortSignal): Promise<IncomingReferral[]> =>
  (await referralsService.getInbox({ scope: 'facility', status: 'open', page: 1, limit: 20 }, signal)).rows;
