import { counted } from '#core/display/counts';
import { hasTitle } from '#core/display/names';
import { isUuid } from '#core/http/readPaths';
import { asText, type Fields, firstOf, idOf, inside, isRecord } from '#core/kit/answers';
import {
  type DateValue,
  formatDateTime,
  formatDay,
  hospitalNow,
  onHospitalClock,
  parseMoment,
  timeNow,
  toIsoDay,
} from '#core/kit/dates';
import type { AutopsyOfDeath, DeceasedListRow } from './death';
import { PRE_REVIEW_POSTMORTEM_STATUSES, UNEXAMINED_STATUSES } from './postmortemStatuses';

export { primaryCauseOfDeath, writeCauses } from '#core/clinical/causeOfDeath';

export const MANNERS_OF_DEATH = ['Natural', 'Accident', 'Suicide', 'Homicide', 'Undetermined'] as const;
/** At a registration the police may still be at work. */
export const MANNERS_AT_REGISTRATION = [...MANNERS_OF_DEATH, 'Pending Investigation'] as const;

/** Registers know no "pending": until somebody has found out, the manner is undetermined. */
export const normalizeMannerOfDeath = (manner: string): string =>
  manner === 'Pending Investigation' ? 'Undetermined' : manner;

/** "Undetermined" may be the last word, or that of a day on which the police were still at work. */
export const canEnterManner = ({ manner, isIssued }: Pick<DeceasedListRow, 'manner' | 'isIssued'>): boolean =>
  !isIssued && (!manner || manner === 'Undetermined');

/** "31 Dec 2026, 23:30". Midnight stands for a time that nobody knows. */
export function diedText(diedAt: DateValue): string {
  const at = onHospitalClock(diedAt);
  const isTimeKnown = at !== undefined && at.getHours() + at.getMinutes() > 0;
  return isTimeKnown || !at
    ? formatDateTime(at ?? diedAt, 'short')
    : `${formatDay(at, 'short')}, time not known`;
}

const FIVE_MINUTES = 300_000;
export const toLocalIsoDate = (date = hospitalNow()): string => toIsoDay(date);
export const isDateInFuture = (day: string, now = hospitalNow()): boolean => day > toLocalIsoDate(now);
/** Clocks differ a little: a few minutes ahead are no mistake. */
export function isTimeLaterThanNowToday(day: string, time: string, now = hospitalNow()): boolean {
  if (day !== toLocalIsoDate(now) || !/^\d\d:\d\d$/.test(time)) return false;
  return new Date(`${day}T${time}`).getTime() - now.getTime() > FIVE_MINUTES;
}

const NO_DOCTOR = 'Doctor not recorded';
const nameOf = (person: Fields) =>
  asText(firstOf(person.fullName, person.name)) ||
  [person.firstName, person.lastName].map(asText).filter(Boolean).join(' ');

/** "Dr Daniel Okuk", from an account or a name, and the facility's staff. */
export function formatCertifierName(certifiedBy: unknown, staff: readonly object[] = []): string {
  const { uuid, name } = inside(certifiedBy);
  const known = isRecord(certifiedBy) ? [uuid, idOf(certifiedBy), name] : [certifiedBy];
  const names = known.map(each => asText(each).trim()).filter(Boolean);
  if (names.length === 0) return NO_DOCTOR;
  const person = (staff as Fields[]).find(each =>
    [each.userId, idOf(each.user), idOf(each)].some(id => id && names.includes(asText(id))),
  );
  const found = (person && nameOf(person).trim()) || names.findLast(each => !isUuid(each));
  if (!found) return NO_DOCTOR;
  return hasTitle(found) ? found : `Dr ${found}`;
}

export const autopsyHoldsBody = (autopsy: Pick<AutopsyOfDeath, 'status'> | undefined): boolean =>
  PRE_REVIEW_POSTMORTEM_STATUSES.includes(autopsy?.status ?? '');
export const AUTOPSY_HOLDS_BODY =
  'The body can be released once the autopsy findings are reviewed, or the autopsy is cancelled.';

/** What is to be answered before a body leaves that the police may need: nothing of a natural death, or after an autopsy. */
export function notExamined({ manner, autopsy }: Pick<DeceasedListRow, 'manner' | 'autopsy'>): string {
  if (!manner || /^natural/i.test(manner) || (autopsy && autopsy.status !== 'cancelled')) return '';
  return `Manner: ${manner.toLowerCase()}. ${autopsy ? 'The autopsy was cancelled.' : 'No autopsy was ordered.'}`;
}

export interface CertificateState {
  status: 'Issued' | 'Withheld' | 'Pending';
  label: string;
  detail: string;
  canGenerate: boolean;
  canOrderAutopsy: boolean;
  /** Why no certificate can be issued now. */
  generateBlockedReason?: string;
  /** Why no autopsy can be ordered now. */
  orderBlockedReason?: string;
}

type Certified = Pick<
  DeceasedListRow,
  | 'isIssued'
  | 'certificateNumber'
  | 'isWithheld'
  | 'withheldReason'
  | 'autopsy'
  | 'certifiedBy'
  | 'isReleased'
>;
interface CertificateOptions {
  staff?: readonly object[];
  /** Nurses order no autopsies: what an administrator would do next is no word for them. */
  isNurse?: boolean;
}

/** How far the certificate of a death is, and what may be done about it. The server refuses by itself. */
export function certificateStateOf(
  death: Certified,
  { staff, isNurse = false }: CertificateOptions = {},
): CertificateState {
  const { autopsy, withheldReason } = death;
  const certifier = formatCertifierName(death.certifiedBy, staff);
  if (death.isIssued)
    return {
      status: 'Issued',
      label: 'Issued',
      detail: death.certificateNumber || 'Certificate issued',
      canGenerate: true,
      canOrderAutopsy: false,
      orderBlockedReason: 'Death certificate already issued — void it before ordering an autopsy',
    };
  if (autopsy && UNEXAMINED_STATUSES.includes(autopsy.status))
    return {
      status: 'Withheld',
      label: 'Withheld (Pending autopsy)',
      detail: autopsy.caseNumber || 'Pending autopsy',
      canGenerate: false,
      canOrderAutopsy: false,
      generateBlockedReason: 'Available once the autopsy is completed',
      orderBlockedReason: 'An autopsy is under way',
    };
  const cancelled: CertificateState | undefined =
    autopsy?.status === 'cancelled'
      ? {
          status: 'Pending',
          label: 'Pending (Autopsy cancelled)',
          detail: isNurse ? 'A new autopsy must be ordered' : 'Order a new autopsy',
          canGenerate: false,
          canOrderAutopsy: true,
          generateBlockedReason: isNurse
            ? 'Autopsy cancelled — an admin must order a new autopsy to continue'
            : 'Autopsy cancelled — order a new autopsy to continue',
        }
      : undefined;
  const withheld: CertificateState | undefined = death.isWithheld
    ? {
        status: 'Withheld',
        label: 'Withheld',
        detail: withheldReason || 'Withheld',
        canGenerate: false,
        canOrderAutopsy: !autopsy,
        generateBlockedReason: `Certificate withheld${withheldReason && `: ${withheldReason}`}`,
        orderBlockedReason: autopsy && 'The autopsy has been done',
      }
    : undefined;
  // Of a body that has left there is no new autopsy to wait for, and the family needs the certificate.
  if (cancelled && death.isReleased)
    return (
      withheld ?? {
        status: 'Pending',
        label: 'Pending (Autopsy cancelled)',
        detail: certifier,
        canGenerate: true,
        canOrderAutopsy: false,
        orderBlockedReason: 'The body has been released',
      }
    );
  const held = isNurse ? (withheld ?? cancelled) : (cancelled ?? withheld);
  if (held) return held;
  if (autopsy)
    return {
      status: 'Pending',
      label: 'Pending (Autopsy completed)',
      detail: certifier,
      canGenerate: true,
      canOrderAutopsy: false,
      orderBlockedReason: 'The autopsy has been done',
    };
  return { status: 'Pending', label: 'Pending', detail: certifier, canGenerate: true, canOrderAutopsy: true };
}

export interface BodyCustodyState {
  /** The bay, "Assign Bay" or "Released". */
  status: string;
  /** How long the body has been here, or who took it. */
  detail: string;
  heldDays?: number;
}

type Held = Pick<
  DeceasedListRow,
  'isReleased' | 'releasedTo' | 'nextOfKin' | 'witnessName' | 'morgueBay' | 'diedAt'
>;

const DAY = 86_400_000;
const daysSince = (moment: string, now: Date) => {
  const since = parseMoment(moment as DateValue);
  return since ? Math.max(0, Math.floor((now.getTime() - since.getTime()) / DAY)) : 0;
};

/** Whom the record names as taking the body. */
export function recipientOf({ releasedTo, nextOfKin, witnessName }: Omit<Held, 'isReleased'>): string {
  const kin = nextOfKin[0]?.name ?? '';
  const family = kin && !/family|Family|Svc/.test(kin) ? `${kin} family` : kin;
  return releasedTo || family || witnessName;
}

export function getBodyCustodyState(
  death: Held,
  { now = timeNow(), isNurse = false }: { now?: Date; isNurse?: boolean } = {},
): BodyCustodyState {
  if (death.isReleased) {
    const nobody = isNurse ? 'Recipient not recorded' : 'Released';
    return { status: 'Released', detail: recipientOf(death) || nobody };
  }
  const heldDays = daysSince(death.diedAt, now);
  const held = heldDays < 1 ? '<1 day' : counted(heldDays, 'day');
  return { status: death.morgueBay || 'Assign Bay', detail: `Held ${held}`, heldDays };
}

/** Whether no server knows of the death yet. */
export const isUnregistered = ({ _id }: Pick<DeceasedListRow, '_id'>): boolean => _id.startsWith('local_');
