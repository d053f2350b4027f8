import { serverNow } from '#core/http/serverTime';
import { localMoment } from '#core/kit/dates';
import type { WardBedLine } from '../services/cateringRecords';
import type { DietBody } from '../services/cateringService';
import { FASTING_REASONS } from '../services/cateringWords';
import { fastsOn } from '../services/fasting';

export interface DietForm {
  diet: string;
  specialDiet: string;
  note: string;
  recommendedBy: string;
  fasting: boolean;
  /** Local, "YYYY-MM-DDTHH:MM"; empty begins now. */
  from: string;
  reason: string;
  /** "after_theatre", "time" or "open" */
  until: string;
  untilTime: string;
}

const isoOf = (local: string) => (local ? new Date(local).toISOString() : null);

/**
 * The form as it begins. Fasting is ticked beforehand only for whoever came to set it: who only confirms a diet must not
 * take somebody's meals away. What restarts a diet ends the fast.
 */
export function dietForm(
  line: WardBedLine,
  specialDiets: readonly string[],
  action?: 'Set fasting' | 'Confirm diet' | 'Restart the diet',
): DietForm {
  const hasTheatre = Boolean(line.theatre && !line.theatre.endedAt);
  // The times of a fast that has ended would begin the next one in the past.
  const fast = fastsOn(line) ? line : undefined;
  return {
    diet: line.diet,
    specialDiet: line.specialDiet || specialDiets[0] || '',
    note: line.note,
    recommendedBy: line.recommendedBy,
    fasting: action === 'Restart the diet' ? false : Boolean(fast) || action === 'Set fasting',
    from: localMoment(fast?.fastingFrom ?? ''),
    reason: fast?.fastingReason || (hasTheatre ? 'Before theatre' : FASTING_REASONS[0]!),
    until: fast?.fastingUntil ? 'time' : fast?.fastingUntilMode || (hasTheatre ? 'after_theatre' : 'open'),
    untilTime: localMoment(fast?.fastingUntil ?? ''),
  };
}

export function checkDiet(form: DietForm, hasSpecialDiets: boolean) {
  const { diet, specialDiet, recommendedBy, fasting, from, until, untilTime } = form;
  return {
    ...(diet !== 'normal' &&
      !recommendedBy.trim() && {
        recommendedBy: `A ${diet} diet is given only when a doctor recommends it. Enter the doctor who recommended it.`,
      }),
    ...(diet === 'special' && hasSpecialDiets && !specialDiet && { specialDiet: 'Which one?' }),
    // An operation may be tomorrow: begun now, the fast would take a day's meals.
    ...(fasting &&
      until === 'after_theatre' &&
      !from && { from: 'From when? The operation may be hours away.' }),
    // Without its end it would be a fast that nobody ends.
    ...(fasting && until === 'time' && !untilTime && { untilTime: 'Until when?' }),
    ...(fasting &&
      until === 'time' &&
      untilTime &&
      from &&
      untilTime <= from && { untilTime: 'This is before it begins' }),
  };
}

export function dietBody(form: DietForm, line: WardBedLine): DietBody {
  const { diet, specialDiet, note, recommendedBy, fasting, from, reason, until, untilTime } = form;
  return {
    diet,
    specialDiet: diet === 'special' ? specialDiet : null,
    note: note.trim() || null,
    confirmed: true,
    recommendedBy: diet === 'normal' ? null : recommendedBy.trim(),
    fasting,
    // Without a beginning it begins now, which the server may hear of in the evening.
    fastingFrom: fasting ? (isoOf(from) ?? serverNow().toISOString()) : null,
    fastingUntilMode: fasting ? until : null,
    fastingUntil: fasting && until === 'time' ? isoOf(untilTime) : null,
    fastingReason: fasting ? reason : null,
    theatreBookingId: fasting ? (line.theatre?.id ?? null) : null,
  };
}
