import { wallTimeOf } from '#core/display/facilityTime';
import { formatDateTime } from '#core/kit/dates';
import type { Referral } from '../services/referral';

/** When the patient has to be there, by the clock of that place: who sent them may live by another one. */
export function appointmentText({
  scheduledAt,
  scheduledZone,
}: Pick<Referral, 'scheduledAt' | 'scheduledZone'>): string {
  const here = wallTimeOf(scheduledAt);
  if (!here) return '';
  const there = wallTimeOf(scheduledAt, scheduledZone);
  if (!there) return `${formatDateTime(scheduledAt)} by this computer's clock`;
  const text = formatDateTime(`${there.day}T${there.time}`);
  return here.day === there.day && here.time === there.time ? text : `${text}, local time there`;
}
