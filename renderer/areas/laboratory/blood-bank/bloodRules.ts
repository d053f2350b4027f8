import { patientOf } from '#areas/patients/services/patient';
import { goesWith, isBloodGroup } from '#core/clinical/bloodGroups';
import { nameWithMark } from '#core/display/babies';
import { serverNow } from '#core/http/serverTime';
import { asNumber, asText, firstOf, idOf, inside, isRecord } from '#core/kit/answers';
import {
  addDays,
  ageOf,
  type DateValue,
  dateOnly,
  formatDateTime,
  formatDay,
  parseMoment,
  timeNow,
} from '#core/kit/dates';
import { patientAge, patientNumber } from '#ui/people/patientFacts';
import type { IdentifiedPatient } from '#ui/people/patientIdentity';
import type {
  BloodDonor,
  BloodInventorySummary,
  BloodIssueRecord,
  BloodUnit,
  TransfusionRequest,
} from '../services/bloodBankService';
import { isPastUse, isTooLate, keepsUntil, restAfterDonation } from '../services/bloodKeeping';
import { priorityOf } from '../shared/requests/turnaround';
import { fromBloodGroupCode, toBloodComponentCode } from '../vocabulary';

/** A calendar day as the server keeps it; `dateOnly` reads it back in every time zone. */
export const asServerDay = (day: string): string => `${day}T00:00:00.000Z`;

export const unitName = (unit: BloodUnit): string => unit.unitNumber || idOf(unit);
export const unitStatus = ({ status }: BloodUnit): string => asText(status).toLowerCase() || 'available';

/** Stock and donors are long lists, and the server alone decides who gets a unit. */
export const LOOK_AGAIN_MS = 5 * 60_000;

const SOON = 7;
const GONE = ['issued', 'discarded'];
export const isGone = (unit: BloodUnit) => GONE.includes(unitStatus(unit));

/** What has to be used first; bags that have left come last. */
export const byExpiry = (a: BloodUnit, b: BloodUnit): number =>
  Number(isGone(a)) - Number(isGone(b)) || asText(a.expiryDate).localeCompare(asText(b.expiryDate));

/** How a unit stands with its last day; blood keeps until that day is over. */
export function freshness(
  { expiryDate }: BloodUnit,
  today: string,
): 'expired' | 'soon' | 'fresh' | 'unknown' {
  const last = dateOnly(expiryDate);
  if (!last) return 'unknown';
  if (last < today) return 'expired';
  return last <= addDays(today, SOON) ? 'soon' : 'fresh';
}

/** Blood whose last day is over is for nobody, whatever its record still says. */
export const stateFor = (unit: BloodUnit, today: string): string =>
  !isGone(unit) && freshness(unit, today) === 'expired' ? 'expired' : unitStatus(unit);

const CROSSMATCH_HOLDS_MS = 3 * 86_400_000;

/** Who had blood or a child lately may have formed antibodies since. */
export const isCrossmatchOld = ({ crossmatchedAt }: BloodUnit, now = serverNow()): boolean =>
  now.getTime() - (parseMoment(crossmatchedAt)?.getTime() ?? now.getTime()) > CROSSMATCH_HOLDS_MS;

interface StockFigures {
  total: number;
  available: number;
  expiringSoon: number;
  expired: number;
  /** Nothing where the server does not tell them apart. */
  groups?: number;
}

/** The server's own figures; what it leaves out is counted in the list. */
export function stockFigures(
  summary: BloodInventorySummary,
  units: readonly BloodUnit[],
  today: string,
): StockFigures {
  const stock = units.filter(unit => !isGone(unit));
  const count = (state: string) => stock.filter(unit => freshness(unit, today) === state).length;
  const groups = firstOf(summary.byBloodGroup, summary.groups);
  return {
    total: asNumber(firstOf(summary.totalUnits, summary.total)) ?? units.length,
    available: asNumber(summary.available) ?? units.filter(unit => unitStatus(unit) === 'available').length,
    expiringSoon: asNumber(summary.expiringSoon) ?? count('soon'),
    expired: asNumber(summary.expired) ?? count('expired'),
    ...(isRecord(groups) && Object.keys(groups).length > 0 && { groups: Object.keys(groups).length }),
  };
}

/** A part of a bag, as it is typed. */
export interface OutputDraft {
  component: string;
  volumeMl: number | '';
  /** "YYYY-MM-DD", or empty where the server reckons it. */
  expiryDate: string;
}

export const volumeOf = (outputs: readonly OutputDraft[]): number =>
  outputs.reduce((sum, { volumeMl }) => sum + (volumeMl || 0), 0);

export function splitProblem(
  outputs: readonly OutputDraft[],
  sourceMl: number,
  today: string,
): string | undefined {
  const expired = outputs.find(output => isPastUse(output, today));
  if (expired) return `${expired.component}: it has expired already.`;
  if (outputs.some(({ component, volumeMl }) => !component || !(Number(volumeMl) >= 1)))
    return 'Every output needs a component and a volume of at least 1 mL.';
  const sum = volumeOf(outputs);
  return sum > sourceMl
    ? `Output volumes (${sum} mL) exceed the source unit's volume (${sourceMl} mL).`
    : undefined;
}

/** Asked before a bag is kept longer than its component keeps; nothing where its last day is as usual. */
export function keepingQuestion(
  unit: { component: string; expiryDate: string },
  collectionDate: unknown,
): { title: string; message: string; confirmLabel: string; cancelLabel: string; danger: true } | undefined {
  const known = {
    component: toBloodComponentCode(unit.component),
    collectionDate,
    expiryDate: unit.expiryDate,
  };
  if (!isTooLate(known)) return undefined;
  return {
    title: `${unit.component} until ${formatDay(unit.expiryDate)}?`,
    message: `Taken on ${formatDay(dateOnly(collectionDate as DateValue))}, it usually keeps until ${formatDay(keepsUntil(known))}. After that it can harm whoever gets it.`,
    confirmLabel: 'Keep it that long',
    cancelLabel: 'Correct the date',
    danger: true,
  };
}

/** What happened to a bag that is in the blood bank: why it came back, and whom it or its donation has made ill. */
export interface UnitHistory {
  returned: string;
  reaction: string;
  /** Another bag of the same donation. */
  sibling: string;
}

export function historiesOf(
  units: readonly BloodUnit[],
  records: readonly BloodIssueRecord[],
): ReadonlyMap<string, UnitHistory> {
  const reactionOf = new Map<string, string>();
  const returnOf = new Map<string, string>();
  for (const record of [...records].sort((a, b) => asText(a.issuedAt).localeCompare(asText(b.issuedAt)))) {
    const number = asText(record.bloodUnit?.unitNumber);
    const reaction = asText(record.adverseReactionNotes).trim();
    const reason = asText(record.returnReason).trim();
    const at = formatDateTime(asText(firstOf(record.returnedAt, record.updatedAt)), 'short', '');
    if (reaction) reactionOf.set(number, reaction);
    if (reason) returnOf.set(number, [reason, at].filter(Boolean).join(', '));
  }
  const donationOf = ({ donorId, collectionDate }: BloodUnit) =>
    donorId && collectionDate ? `${donorId} ${dateOnly(collectionDate)}` : '';
  const ill = new Map(
    units
      .filter(unit => reactionOf.has(unitName(unit)) && donationOf(unit))
      .map(unit => [donationOf(unit), unit]),
  );
  return new Map(
    units.flatMap(unit => {
      const number = unitName(unit);
      const other = ill.get(donationOf(unit));
      const found = {
        returned: returnOf.get(number) ?? '',
        reaction: reactionOf.get(number) ?? '',
        sibling: other && other !== unit ? unitName(other) : '',
      };
      return Object.values(found).some(Boolean) ? [[number, found] as const] : [];
    }),
  );
}

export const donorName = (donor: BloodDonor): string =>
  asText(donor.name) || [donor.firstName, donor.lastName].map(asText).filter(Boolean).join(' ');
export const donorPhone = (donor: BloodDonor): string => asText(firstOf(donor.phone, donor.phoneNumber));
/** "D-1034 Linda Gande, B+, gave on 27 Nov 2026" */
export function donorInWords(donor: BloodDonor): string {
  const last = lastDonation(donor);
  return [
    `${donor.donorNumber ?? ''} ${donorName(donor)}`.trim(),
    asText(fromBloodGroupCode(donor.bloodGroup)),
    last && `gave on ${formatDay(dateOnly(last))}`,
  ]
    .filter(Boolean)
    .join(', ');
}
export const lastDonation = (donor: BloodDonor): string | undefined =>
  firstOf(donor.lastDonationDate, donor.lastDonation);

const YOUNGEST = 18;

/** Asked before blood is taken of somebody who is too young to give it. */
export function donationQuestion(donor: BloodDonor, now = timeNow()) {
  const age = ageOf(donor.dateOfBirth, now);
  if (age === undefined || age >= YOUNGEST) return undefined;
  return {
    title: 'Record this donation anyway?',
    message: `${donorName(donor)} is ${age} years old.`,
    confirmLabel: 'Record it',
    cancelLabel: 'Go back',
    danger: true as const,
  };
}

const plainText = (value: unknown) => asText(value).trim().toLowerCase().replace(/\s+/g, ' ');
const lastDigits = (value: unknown) => asText(value).replace(/\D/g, '').slice(-7);

/** Who among these donors may be the one who is being added: the same document, or name with telephone or birth date. */
export const sameDonor = (donors: readonly BloodDonor[], typed: BloodDonor): BloodDonor | undefined =>
  donors.find(donor => {
    if (plainText(typed.nationalId) && plainText(donor.nationalId) === plainText(typed.nationalId))
      return true;
    const hasName = plainText(donorName(donor)) === plainText(donorName(typed));
    const phone = lastDigits(donorPhone(typed));
    const born = dateOnly(typed.dateOfBirth);
    return (
      hasName &&
      ((phone !== '' && phone === lastDigits(donorPhone(donor))) ||
        (born !== '' && born === dateOnly(donor.dateOfBirth)))
    );
  });

const DAY = 86_400_000;

/** In how many days somebody may give blood again; 0 for at once. */
export function restDays(donor: BloodDonor, now = timeNow().getTime()): number {
  const last = parseMoment(lastDonation(donor) as DateValue);
  if (!last) return 0;
  return Math.max(0, restAfterDonation(donor.gender) - Math.floor((now - last.getTime()) / DAY));
}

/** Whole blood keeps so many days. */
const KEEPS = 35;
export const expiryOf = (collected: string, today: string): string => addDays(collected || today, KEEPS);

const URGENCY = ['stat', 'urgent', 'routine'];
export const askedAt = ({ createdAt, requestedAt }: TransfusionRequest): string | undefined =>
  firstOf(createdAt, requestedAt);
export const requestStatus = ({ status }: TransfusionRequest): string =>
  asText(status).toLowerCase() || 'pending';

export const groupAsked = ({ bloodGroup, bloodGroupRequired }: TransfusionRequest): unknown =>
  firstOf(bloodGroup, bloodGroupRequired);

/** The group that the patient's record holds, where the server tells it. */
export const groupOnRecord = ({ patient }: TransfusionRequest): string =>
  isRecord(patient) && isBloodGroup(patient.bloodGroup) ? asText(fromBloodGroupCode(patient.bloodGroup)) : '';

/** Asked for is another group than the record's: one of the two is wrong, and nobody here knows which. */
export const isGroupInDoubt = (request: TransfusionRequest): boolean =>
  groupOnRecord(request) !== '' && groupOnRecord(request) !== fromBloodGroupCode(groupAsked(request));

/** A computer compares two groups: what was asked for is not what was measured. */
export const computerResult = (request: TransfusionRequest, unit: BloodUnit | undefined): string => {
  const measured = groupOnRecord(request);
  return unit && measured && goesWith(unit, measured) ? 'compatible' : '';
};

export const componentAsked = ({ component, componentRequired }: TransfusionRequest): unknown =>
  firstOf(component, componentRequired);

/** Nothing more is matched or given out. */
export const isFinal = (request: TransfusionRequest): boolean =>
  ['issued', 'completed', 'cancelled', 'rejected'].includes(requestStatus(request));
export const isClosed = (request: TransfusionRequest): boolean =>
  ['cancelled', 'rejected'].includes(requestStatus(request));
export const isCancellable = (request: TransfusionRequest): boolean =>
  ['pending', 'ready'].includes(requestStatus(request));

/** Who gets the blood: the name that was written down, and what tells them from others of that name. */
export const requestedFor = (request: TransfusionRequest): IdentifiedPatient => ({
  ...(isRecord(request.patient) && request.patient),
  name: requestPatient(request),
});

/** "Ruth Pok, MRN000256, 20 y" */
export function patientInWords(request: TransfusionRequest): string {
  const patient = requestedFor(request);
  return [nameWithMark(requestPatient(request), patient), patientNumber(patient), patientAge(patient)]
    .filter(Boolean)
    .join(', ');
}

/** What is open first, the most urgent and then the oldest of it; below it the newest. */
export function byNeed(a: TransfusionRequest, b: TransfusionRequest): number {
  const [aOpen, bOpen] = [isCancellable(a), isCancellable(b)];
  if (aOpen !== bOpen) return aOpen ? -1 : 1;
  const later = asText(askedAt(a)).localeCompare(asText(askedAt(b)));
  return aOpen ? URGENCY.indexOf(priorityOf(a)) - URGENCY.indexOf(priorityOf(b)) || later : -later;
}

/** The name in the record goes before the one that was written down: somebody may have put it right since. */
export const requestPatient = ({ patientNameSnapshot, patientName, patient }: TransfusionRequest): string =>
  patientOf(inside(patient)).name || asText(firstOf(patientName, patientNameSnapshot)) || '—';
