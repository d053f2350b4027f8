/*
 * Turns a nurse's worry into a notification for one doctor, and turns notifications back into
 * flags for the doctor's page. Building puts the details in `data` and also words some of them in
 * the message and link; parsing prefers `data` and falls back to those words, so both sides must
 * change together. The active list is the parsed flags without the read, the actioned and the
 * dismissed, whose ids are kept per user. Two small formatters supply the age and the pager text.
 */
import { keptItem } from '#core/cache/keptItem';
import { counted } from '#core/display/counts';
import { asText, type Fields, firstOf, isRecord } from '#core/kit/answers';
import { type DateValue, parseMoment, timeNow } from '#core/kit/dates';

const KIND = 'patient_flag';
/**
 * Flags that lack `data.kind` are recognised by this exact title, so rewording it stops such
 * notifications from being parsed.
 */
const TITLE = 'Patient Flagged — Urgent Review';
const REASON_IN_MESSAGE = 200;
const MOST_DISMISSED = 200;

export interface PatientFlagDetails {
  doctorUserId: string;
  patientId?: string | null;
  patientName?: string | null;
  patientMrn?: string | null;
  reason: string;
  flaggedByName?: string | null;
  flaggedByRole?: string | null;
  flaggedAt?: string | null;
  encounterType?: string | null;
}

/** What the server gets: one notification for each doctor. */
export interface PatientFlagNotification extends Fields {
  recipientUserId: string;
  type: 'alert';
  priority: 'high';
  title: string;
  message: string;
  actionUrl: string;
  data: Fields;
}

/** A nurse's worry about a patient, as the doctor's page shows it. */
export interface PatientFlag {
  id: string;
  patientId: string | null;
  patientName: string | null;
  patientMrn: string | null;
  reason: string;
  flaggedByName: string | null;
  flaggedByRole: string | null;
  flaggedAt: string | null;
  encounterType: string | null;
  message: string;
  isRead: boolean;
  isActioned: boolean;
}

export function buildPatientFlagNotification(flag: PatientFlagDetails): PatientFlagNotification {
  const { doctorUserId, patientId = null, patientName = null, flaggedByName = null } = flag;
  // Trimmed before the cut, so leading blanks do not use up the 200 characters of the message;
  // `data` gets the whole reason.
  const reason = flag.reason.trim();
  const whom = `${flaggedByName || 'A nurse'} flagged ${patientName || 'a patient'}`;
  return {
    recipientUserId: doctorUserId,
    type: 'alert',
    priority: 'high',
    title: TITLE,
    message: `${whom}: ${reason.slice(0, REASON_IN_MESSAGE)}`,
    actionUrl: `/patients/${patientId ?? ''}`,
    data: {
      kind: KIND,
      patientId,
      patientName,
      patientMrn: flag.patientMrn ?? null,
      reason,
      flaggedByName,
      flaggedByRole: flag.flaggedByRole ?? null,
      flaggedAt: flag.flaggedAt ?? null,
      encounterType: flag.encounterType ?? null,
    },
  };
}

const isFlag = ({ data, title }: Fields) =>
  (isRecord(data) && asText(data.kind) === KIND) || asText(title).trim() === TITLE;

/** Nothing for any other notification. */
export function parsePatientFlag(notification: unknown): PatientFlag | null {
  if (!isRecord(notification) || !isFlag(notification)) return null;
  // The id is what dismissal works by, so a flag without one is dropped.
  const id = asText(firstOf(notification.id, notification._id));
  if (!id) return null;
  const data: Fields = isRecord(notification.data) ? notification.data : {};
  const message = asText(notification.message);
  // The whole link must match: `/patients/a1-b2/` gives `a1-b2`, while the bare `/patients/` built
  // for an unknown patient gives nothing.
  const address = /^\/patients\/([a-z0-9-]+)\/?$/i.exec(asText(notification.actionUrl).trim());
  // The first colon with a blank ends the names, and later ones stay in the reason: `Ruth Morea
  // flagged Mary Kila: short of breath: worse` gives `short of breath: worse`.
  const colon = message.indexOf(': ');
  const text = (...values: unknown[]) => asText(firstOf(...values)) || null;
  return {
    id,
    patientId: text(data.patientId, address?.[1]),
    patientName: text(data.patientName),
    patientMrn: text(data.patientMrn),
    reason: asText(firstOf(data.reason, colon < 0 ? '' : message.slice(colon + 2).trim())),
    flaggedByName: text(data.flaggedByName, /^(.+?)\s+flagged\s/.exec(message)?.[1]?.trim()),
    flaggedByRole: text(data.flaggedByRole),
    flaggedAt: text(data.flaggedAt, notification.createdAt, notification.created_at),
    encounterType: text(data.encounterType),
    message,
    isRead: Boolean(notification.isRead || notification.read),
    isActioned: Boolean(notification.isActioned),
  };
}

/**
 * A flag without a usable moment counts as -Infinity and sorts last. The sort tests for equal
 * times before it subtracts, because -Infinity minus -Infinity is NaN, which is no order.
 */
const timeOf = ({ flaggedAt }: PatientFlag) => parseMoment(flaggedAt)?.getTime() ?? -Infinity;

/** The flags that nobody has dealt with yet, the newest first. */
export function activePatientFlags(
  notifications: unknown,
  dismissedIds: readonly unknown[] = [],
): PatientFlag[] {
  // Parsed flags carry their ids as text, so a dismissed 9 has to become '9' to match.
  const dismissed = new Set(dismissedIds.map(String));
  return (Array.isArray(notifications) ? notifications : [])
    .map(parsePatientFlag)
    .filter(flag => flag !== null)
    .filter(flag => !flag.isRead && !flag.isActioned && !dismissed.has(flag.id))
    .sort((a, b) => (timeOf(a) === timeOf(b) ? 0 : timeOf(b) - timeOf(a)));
}

// It outlives the sign-out, or what a doctor put off would be back with the next sign-in.
const dismissedBy = (userId: string | null | undefined) =>
  keptItem(`velto_flag_alerts_dismissed_${userId || 'anon'}`, stored =>
    Array.isArray(stored) ? stored.map(String) : [],
  );

export const getDismissedPatientFlagIds = (userId: string | null | undefined): string[] =>
  dismissedBy(userId).read();

/** Puts a flag off on this workstation; the notification stays unread. */
export function dismissPatientFlag(userId: string | null | undefined, flagId: unknown): string[] {
  const item = dismissedBy(userId);
  const known = item.read();
  const id = String(flagId);
  // New ids go to the end, so the cut drops the oldest: with 200 kept, one more pushes out the
  // first, and that flag shows again if it is still unread.
  const ids = (known.includes(id) ? known : [...known, id]).slice(-MOST_DISMISSED);
  item.write(ids);
  return ids;
}

export function formatTimeAgo(time: DateValue, now: DateValue = timeNow()): string | null {
  const at = parseMoment(time)?.getTime();
  if (at === undefined) return null;
  // Rounding down makes a moment that is still ahead negative, and it then reads `just now`.
  const minutes = Math.floor(((parseMoment(now) ?? timeNow()).getTime() - at) / 60_000);
  if (minutes <= 0) return 'just now';
  if (minutes < 60) return counted(minutes, 'minute ago', 'minutes ago');
  const hours = Math.floor(minutes / 60);
  if (hours < 24) return counted(hours, 'hour ago', 'hours ago');
  // Counts spans of 24 hours, not calendar days: 47 hours give 1 and read `yesterday`, 48 give 2.
  const days = Math.floor(hours / 24);
  return days === 1 ? 'yesterday' : `${days} days ago`;
}

/** "2 of 3"; nothing for a single one. */
export const formatPagerPosition = (index: number, total: number): string | null =>
  total > 1 ? `${index + 1} of ${total}` : null;
