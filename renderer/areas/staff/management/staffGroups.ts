import { counted } from '#core/display/counts';
import { serverNow } from '#core/http/serverTime';
import { dateOnly, parseDay } from '#core/kit/dates';
import type { StaffMember } from '../services/staffMember';

/** The groups in which the staff are listed, in their order. */
export const STAFF_CATEGORIES = {
  doctors: 'Doctors',
  nurses: 'Nurses',
  pharmacists: 'Pharmacists',
  radiologists: 'Radiologists',
  laboratory: 'Laboratory',
  receptionists: 'Receptionists',
  department_admins: 'Department admins',
  support_staff: 'Support staff',
} as const;
export type StaffCategory = keyof typeof STAFF_CATEGORIES;

const WORDS: readonly [RegExp, StaffCategory][] = [
  [/^department admin$/, 'department_admins'],
  [/doctor|physician|dr/, 'doctors'],
  [/nurse/, 'nurses'],
  [/pharmacist|pharmacy/, 'pharmacists'],
  [/radiolog/, 'radiologists'],
  [/lab|patholog|phlebotom/, 'laboratory'],
  [/reception|front/, 'receptionists'],
];

/** By the first word that fits: a head nurse is a nurse, and whoever fits nowhere is support staff. */
export const staffCategoryOf = ({ role }: Pick<StaffMember, 'role'>): StaffCategory =>
  WORDS.find(([word]) => word.test(role.trim().toLowerCase()))?.[1] ?? 'support_staff';

const DAY = 86_400_000;
const SOON = 30;

export interface Licence {
  expiryDate: Date;
  daysLeft: number;
  expired: boolean;
}

/**
 * A licence that has run out, or will within 30 days: it is valid through its last day. One that nobody can read is no reason
 * to worry anybody.
 */
export function licenceOf(
  person: Pick<StaffMember, 'licenseExpiryDate' | 'isActive'>,
  now = serverNow(),
): Licence | undefined {
  const expiryDate = person.isActive ? parseDay(dateOnly(person.licenseExpiryDate)) : undefined;
  if (!expiryDate) return undefined;
  const daysLeft = Math.round((expiryDate.getTime() - parseDay(now)!.getTime()) / DAY);
  return daysLeft > SOON ? undefined : { expiryDate, daysLeft, expired: daysLeft < 0 };
}

export interface LicenseExpiryEntry extends Licence {
  person: StaffMember;
}

/** Whose licence somebody has to ask about: those that have run out first, and within both the earliest. */
export function licenceEntries(staff: readonly StaffMember[], now = serverNow()): LicenseExpiryEntry[] {
  return staff
    .flatMap(person => {
      const licence = licenceOf(person, now);
      return licence ? [{ ...licence, person }] : [];
    })
    .sort((a, b) => Number(b.expired) - Number(a.expired) || a.expiryDate.getTime() - b.expiryDate.getTime());
}

/** "1 license expired · 3 expiring soon — renew to stay compliant", in its two parts. */
export function licenceSummary(entries: readonly LicenseExpiryEntry[]): [expired: string, soon: string] {
  const expired = entries.filter(entry => entry.expired).length;
  const soon = entries.length - expired;
  return [
    expired > 0 ? `${counted(expired, 'license')} expired` : '',
    soon > 0 ? `${soon} expiring soon` : '',
  ];
}
