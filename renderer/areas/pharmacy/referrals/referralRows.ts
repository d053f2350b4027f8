/*
 * Flattens the loosely shaped orders and summaries of the referral calls into rows and figures
 * that need no further checks. `referralRowOf` reads an order as one side sees it, so the same
 * order gives another facility, status and MRN for each direction. The day texts, the sorting and
 * the search then work on finished rows, not on orders. `referralFigures` does the same for the
 * totals and keeps "not told" apart from zero where the tiles need it. Everything here is computed
 * from its arguments, with the clock as a default for `now`.
 */
import { medicineFactsOf, medicineParts } from '#core/clinical/medicineFacts';
import { counted } from '#core/display/counts';
import { asNumber, asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import { type DateValue, formatDay, parseMoment, timeNow, toIsoDay } from '#core/kit/dates';
import { holdsTyped } from '#core/kit/searchText';
import { countedIn, countText } from '../services/countedUnits';
import { firstItemOf, getOrderPatientName } from '../services/orderNames';
import { personIn } from '../services/personIn';

/**
 * Seen from this pharmacy: an inbound referral was sent here by another facility, an outbound one
 * left here for another pharmacy.
 */
export type ReferralDirection = 'inbound' | 'outbound';

/** A prescription on its way between two pharmacies, seen from one of them. */
export interface PharmacyReferralRow {
  id: string;
  direction: ReferralDirection;
  /**
   * In lower case, since the steps and the sorting compare it with 'pending'. An order without a
   * status gets 'pending' when inbound and 'sent' when outbound.
   */
  status: string;
  orderNumber: string;
  referralNumber: string;
  /** The other side. */
  facility: string;
  facilityLocation: string;
  patientName: string;
  /**
   * What `personIn` gathers, with the MRN picked for this direction put over it; the search reads
   * the MRN from here.
   */
  person: Fields;
  medication: string;
  medicationMeta: string;
  prescriber: string;
  /**
   * The first moment found among referred, sent, prescribed and created, still as raw text;
   * `referralDay` formats it.
   */
  date: string;
  decidedBy: string;
  decidedAt: string;
  /** Why it was refused. */
  reason: string;
  referralReason: string;
  referralReasonNote: string;
  referralUrgency: string;
  referralPickup: string;
  referralNote: string;
  /**
   * True only if the order holds exactly `true`; a missing flag or a text such as "true" counts as
   * no. The next two flags follow the same rule.
   */
  sharedAllergies: boolean;
  sharedNotes: boolean;
  patientNotified: boolean;
  /**
   * Empty until receipt is confirmed, and the Acknowledge step depends on that.
   */
  acknowledgedAt: string;
  ackTargetMinutes?: number;
  /**
   * The server's own flag, but dropped as soon as the order has an acknowledgement time.
   */
  isOverdueForAck: boolean;
  _isLocal?: unknown;
}

/**
 * Gives an empty record when the field is missing or isn't a record, so callers can read on
 * without a check of their own.
 */
const within = (holder: Fields, name: string): Fields => (isRecord(holder[name]) ? holder[name] : {});

/** The line of the medicine behind its name. */
function howTaken(order: Fields): string {
  // The first part of `made` is skipped because the row shows the name by itself. Given parts of
  // kind 'missing' are dropped, so gaps in the data don't show up in the line.
  const { made, given } = medicineParts(medicineFactsOf(order));
  const known = given.filter(({ kind }) => kind !== 'missing');
  return [...made.slice(1), ...known]
    .map(({ text, kind }) => (kind === 'dose' ? `DOSE ${text}` : text))
    .join(' – ');
}

/** "15 tablets" */
function amountIn({ quantityUnit, dosageForm, form, route }: Fields, quantity: unknown): string {
  // Only a quantity that gives no number leads to an empty text, which the caller filters out; a
  // count of 0 still gets its unit.
  const count = asNumber(quantity);
  if (count === undefined) return '';
  return countText(count, countedIn(quantityUnit, firstOf(dosageForm, form), route));
}

export function referralRowOf(order: Fields, direction: ReferralDirection): PharmacyReferralRow {
  const isInbound = direction === 'inbound';
  // Takes candidates in order of preference and turns the first one that `firstOf` picks into
  // text, so the order of arguments below decides which field wins.
  const text = (...values: unknown[]) => asText(firstOf(...values));
  const named = (name: string) => within(order, name).name;
  const [id, patient, item] = [idOf(order), within(order, 'patient'), firstItemOf(order)];
  // The other side of the referral: who sent it when inbound, who should fill it when outbound.
  // The fallback words keep the column from being blank.
  const facility = isInbound
    ? text(order.referringFacilityName, named('facility'), order.facilityName) || 'Unknown facility'
    : text(order.targetPharmacyName, named('targetPharmacy'), order.referredToFacilityName) ||
      'Receiving pharmacy';
  const place = within(order, isInbound ? 'facility' : 'targetPharmacy');
  // The quantity of the first item goes before that of the order, whose field name depends on the
  // direction.
  const quantity = firstOf(item.quantity, isInbound ? order.quantity : order.totalQuantity);
  const name = getOrderPatientName(order);
  // Inbound orders try the veltoId first and outbound ones the MRN, so one patient can show
  // different numbers on the two sides.
  const mrn = text(
    ...(isInbound
      ? [patient.veltoId, patient.patientNumber, patient.mrn, order.patientVeltoId]
      : [patient.mrn, order.patientMrn, patient.veltoId]),
  );
  const by = firstOf(order.decidedByName, order.decidedBy, named('reviewedBy'), order.acceptedByName);
  // Fields of the order win over those of its first item where both are merged for the medicine
  // line. Without an order number the last six characters of the id stand in: 'order-000777'
  // becomes 'ORD-000777', and without an id it is 'N/A'. The MRN is written after the spread of
  // `personIn`, so it replaces any that came with it.
  return {
    id,
    direction,
    status: text(order.referralStatus).toLowerCase() || (isInbound ? 'pending' : 'sent'),
    orderNumber: text(order.orderNumber) || (id ? `ORD-${id.slice(-6)}` : 'N/A'),
    referralNumber: text(order.referralNumber),
    facility,
    facilityLocation: text(
      order.referringFacilityLocation,
      place.location,
      place.district,
      place.city,
      place.address,
    ),
    patientName: name === 'Unknown Patient' ? 'Unknown' : name,
    person: { ...personIn(patient, order, name), mrn },
    medication: text(order.medicationName, item.medicineName) || 'N/A',
    medicationMeta: [howTaken({ ...item, ...order }), amountIn({ ...item, ...order }, quantity)]
      .filter(Boolean)
      .join(' · '),
    prescriber: text(
      order.prescriberName,
      named('prescribingDoctor'),
      order.prescribingDoctorName,
      order.doctorName,
    ),
    date: text(order.referredAt, order.sentAt, order.prescribedAt, order.createdAt),
    decidedBy: asText(by),
    decidedAt: text(order.decidedAt, order.reviewedAt),
    reason: text(order.decisionReason, order.rejectionReason),
    referralReason: text(order.referralReason),
    referralReasonNote: text(order.referralReasonNote),
    referralUrgency: text(order.referralUrgency),
    referralPickup: text(order.referralPickupPreference),
    referralNote: text(order.referralNote),
    sharedAllergies: order.referralSharedAllergiesAndMeds === true,
    sharedNotes: order.referralSharedClinicalNotes === true,
    patientNotified: order.referralPatientNotified === true,
    acknowledgedAt: text(order.acknowledgedAt),
    ackTargetMinutes: asNumber(order.acknowledgementTargetMinutes),
    isOverdueForAck: order.isOverdueForAcknowledgement === true && !order.acknowledgedAt,
    _isLocal: order._isLocal,
  };
}

/** "Today", "Yesterday", "12 days ago", "2 months ago", by calendar days. */
export function daysAgoText(moment: DateValue, now = timeNow()): string {
  // A moment that can't be parsed gives an empty text instead of a wrong age.
  const then = parseMoment(moment);
  if (!then) return '';
  // Both moments are cut down to their day first, so the time of day has no say: 23:50 yesterday
  // and 08:00 today are one day apart, though only some eight hours lie between them.
  const days = Math.round((Date.parse(toIsoDay(now)) - Date.parse(toIsoDay(then))) / 86_400_000);
  // Future days land here too, so a clock that runs slightly behind doesn't give negative ages.
  if (days <= 0) return 'Today';
  if (days === 1) return 'Yesterday';
  if (days < 30) return `${days} days ago`;
  // A month is a flat 30 days, rounded down: from 6 March to 10 May is 65 days, hence 2 months.
  // There is no step for years, so 400 days read as 13 months.
  const months = Math.floor(days / 30);
  return counted(months, 'month ago', 'months ago');
}

export const referralDay = (row: PharmacyReferralRow): string => formatDay(row.date, 'short', 'N/A');

/** Pending ones first; both groups keep their order. */
export const pendingFirst = (rows: readonly PharmacyReferralRow[]): PharmacyReferralRow[] => [
  ...rows.filter(row => row.status === 'pending'),
  ...rows.filter(row => row.status !== 'pending'),
];

/**
 * Matches against the joined texts of the row; the status, the referral number and the notes are
 * not searched.
 */
export const holdsText = (row: PharmacyReferralRow, search: string): boolean => {
  const { facility, patientName, person, medication, orderNumber, prescriber } = row;
  const texts = [facility, patientName, person.mrn, medication, orderNumber, prescriber];
  return holdsTyped(texts.join(' '), search);
};

export interface ReferralFigures {
  total: number;
  /** Undefined where the server does not tell. */
  received?: number;
  actionRequired: number;
  sent?: number;
  /** Of the last 30 days only. */
  isSentLately: boolean;
  overdue: number;
}

/**
 * Each figure tries the summary's own fields first and falls back to `counts` last, where it has
 * such a fallback. Total, action required and overdue become 0 if nothing is found, while received
 * and sent stay undefined so that the tiles can say so.
 */
export function referralFigures(
  summary: Fields,
  counts: Readonly<Record<string, number>> = {},
): ReferralFigures {
  const [inbound, outbound] = [within(summary, 'inbound'), within(summary, 'outbound')];
  const first = (...values: unknown[]) => asNumber(firstOf(...values));
  // The 30-day figure is used only if the summary has no overall one. `isSentLately` records that
  // choice, because the tile has to word the number differently.
  const { referralsSentLast30Days: lately, outboundReferrals } = summary;
  return {
    total: first(summary.totalReferrals, summary.total, inbound.total, inbound.all, counts.all) ?? 0,
    received: first(summary.inboundReferrals, inbound.total, inbound.all),
    actionRequired: first(summary.actionRequired, inbound.pending, counts.pending) ?? 0,
    sent: first(outboundReferrals, lately, outbound.total, outbound.all, summary.sent, counts.sent),
    isSentLately: outboundReferrals === undefined && lately !== undefined,
    overdue: first(summary.overdueForAcknowledgement) ?? 0,
  };
}
