import { lengthText } from '#core/display/lengths';
import { type DateValue, parseMoment, timeNow } from '#core/kit/dates';

/** As long as nobody has decided, the time for an answer runs. */
export const REFERRAL_SLA_STATUSES: readonly string[] = ['sent', 'pending', 'received', 'seen', 'delegated'];

/** From six hours on a few minutes more or less say nothing. */
const durationText = (minutes: number): string =>
  lengthText(minutes < 6 * 60 ? minutes : minutes - (minutes % 60));

/** How long there still is for an answer, or how late it is; empty without a deadline. */
export function formatSlaClock(dueAt: DateValue, now: DateValue = timeNow()): string {
  const [due, moment] = [parseMoment(dueAt), parseMoment(now)];
  if (!due || !moment) return '';
  const minutes = Math.round((due.getTime() - moment.getTime()) / 60_000);
  return minutes >= 0 ? `Answer in ${durationText(minutes)}` : `${durationText(-minutes)} late`;
}
