import { type DateValue, parseMoment } from '#core/kit/dates';

/** As long as nobody has decided, the time for an answer runs. */
export const REFERRAL_SLA_STATUSES: readonly string[] = ['sent', 'pending', 'received', 'seen', 'delegated'];

const HOUR = 60;
const DAY = 24 * HOUR;

/** From here on a few minutes more or less say nothing. */
const LONG = 6 * HOUR;

/** "45 min", "2 h 5 min", "21 h", "3 d 4 h" */
function durationText(minutes: number): string {
  if (minutes < HOUR) return `${minutes} min`;
  const [whole, rest, big, small] =
    minutes < DAY
      ? [Math.floor(minutes / HOUR), minutes < LONG ? minutes % HOUR : 0, 'h', 'min']
      : [Math.floor(minutes / DAY), Math.floor((minutes % DAY) / HOUR), 'd', 'h'];
  return rest > 0 ? `${whole} ${big} ${rest} ${small}` : `${whole} ${big}`;
}

/** How long there still is for an answer, or how late it is; empty without a deadline. */
export function formatSlaClock(dueAt: DateValue, now: DateValue = new Date()): string {
  const [due, moment] = [parseMoment(dueAt), parseMoment(now)];
  if (!due || !moment) return '';
  const minutes = Math.round((due.getTime() - moment.getTime()) / 60_000);
  return minutes >= 0 ? `Answer in ${durationText(minutes)}` : `${durationText(-minutes)} late`;
}
