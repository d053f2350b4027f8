import { formatOpsDay, formatOpsTime } from '#core/display/facilityTime';
import { serverNow } from '#core/http/serverTime';
import { inSentence } from '#core/kit/words';
import { fastsAt, isFastOn } from './bedMeal';
import type { FastingBed, PatientDiet } from './cateringRecords';
import type { DietBody } from './cateringService';

type Fast = Pick<FastingBed, 'fastingFrom' | 'fastingUntil' | 'fastingUntilMode' | 'fastingReason'>;

/** "Fasting since 06:00, theatre 14:00": a day is named where it is not the same. */
export function fastInWords(
  { fastingFrom, fastingUntil, fastingUntilMode, fastingReason, theatreAt }: Fast & { theatreAt: string },
  zone: string | undefined,
  today: string,
  now = serverNow().getTime(),
): string {
  const moment = (text: string) => {
    const time = formatOpsTime(text, zone);
    const day = formatOpsDay(text, zone);
    return day === formatOpsDay(`${today}T12:00:00Z`, 'UTC') ? time : `${day} ${time}`;
  };
  const begins = fastingFrom && (Date.parse(fastingFrom) > now ? 'from' : 'since');
  const parts = [begins ? `Fasting ${begins} ${moment(fastingFrom)}` : 'Fasting'];
  if (theatreAt && fastingUntilMode !== 'open' && !fastingUntil) parts.push(`theatre ${moment(theatreAt)}`);
  else if (fastingUntil) parts.push(`until ${moment(fastingUntil)}`);
  else if (fastingReason) parts.push(inSentence(fastingReason));
  if (!fastingUntil && fastingUntilMode === 'open') parts.push('until a nurse restarts the diet');
  return parts.join(', ');
}

/** Whoever fasts now or is going to: an end that has passed is one. */
export const fastsOn = (diet: Pick<PatientDiet, 'fasting' | 'fastingUntil'>): boolean =>
  isFastOn(diet, serverNow().getTime());

type Times = Pick<PatientDiet, 'fasting' | 'fastingFrom' | 'fastingUntil'>;

/** Whether a fast holds until an operation: one for a test may end hours before, and meals come between the two. */
export function holdsUntil(fast: Times, operationAt: string, now = serverNow().getTime()): boolean {
  const moment = Math.max(Date.parse(operationAt) || 0, now);
  return isFastOn(fast, now) && fastsAt(fast, moment - 1);
}

/** A fast that holds now ends at once where its beginning is moved to a later time: the next tray comes. */
export const pausesFast = (known: Times, from: string, now = serverNow().getTime()): boolean =>
  fastsAt(known, now) && Date.parse(from) > now;

/** A fast for an operation. What the patient eats otherwise, and whether anybody has confirmed it, stays. */
export const fastForTheatre = (
  known: PatientDiet | undefined,
  { from, bookingId }: { from: string; bookingId: string },
): DietBody => ({
  diet: known?.diet ?? 'normal',
  specialDiet: known?.specialDiet || null,
  note: known?.note || null,
  recommendedBy: known?.recommendedBy || null,
  confirmed: known?.dietConfirmed ?? false,
  fasting: true,
  fastingFrom: from,
  fastingUntil: null,
  fastingUntilMode: 'after_theatre',
  fastingReason: 'Before theatre',
  theatreBookingId: bookingId,
});
