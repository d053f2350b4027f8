import { momentAt } from '#core/display/facilityTime';
import { serverNow } from '#core/http/serverTime';
import type { WaitingChange } from '#core/http/waitingChanges';
import { waitingWrites } from '#core/http/waitingWrites';
import { asText } from '#core/kit/answers';
import { checkOf, eatenAt, fastsAt } from './bedMeal';
import { NO_DELIVERY, type PatientDiet, patientDiet, type WardMealsView } from './cateringRecords';
import { cateringService } from './cateringService';

/** Diets that were changed on this device and that the server does not have yet. */
export const unsentDiets = async (): Promise<WaitingChange[]> =>
  (await waitingWrites()).changes.filter(
    ({ collection, refused, fields }) => collection === 'catering-ward' && !refused && 'diet' in fields,
  );

function changedDiet<Known extends PatientDiet>(known: Known, { fields }: WaitingChange): Known {
  const fasting = fields.fasting === true;
  return {
    ...known,
    diet: asText(fields.diet) || 'normal',
    specialDiet: asText(fields.specialDiet),
    recommendedBy: asText(fields.recommendedBy),
    note: asText(fields.dietNote),
    dietConfirmed: fields.confirmed !== false,
    fasting,
    fastingFrom: fasting ? asText(fields.fastingFrom) : '',
    fastingUntil: fasting ? asText(fields.fastingUntil) : '',
    fastingUntilMode: fasting ? asText(fields.fastingUntilMode) : '',
    fastingReason: fasting ? asText(fields.fastingReason) : '',
    isUnsent: true,
  };
}

/** What somebody eats and whether they fast, with what waits on this device. */
export async function dietKnownHere(patientId: string, signal?: AbortSignal): Promise<PatientDiet> {
  // Before the answer: what is sent meanwhile must not be missing from both.
  const change = (await unsentDiets()).findLast(({ id }) => id === patientId);
  const known = (await cateringService.dietOf(patientId, signal)) ?? patientDiet({ _id: patientId });
  return change ? changedDiet(known, change) : known;
}

/**
 * A copy of an earlier day, read without a connection after midnight. Who lies there and what they eat still tells; what
 * was served, compared and signed on that day tells nothing of this one.
 */
const onNextDay = (view: WardMealsView, date: string, now: number, zone?: string): WardMealsView => ({
  ...view,
  date,
  statement: undefined,
  amendments: [],
  meals: view.meals.map(slot => ({
    ...slot,
    dishes: [],
    delivery: NO_DELIVERY,
    cutoffPassed: Date.parse(momentAt(date, slot.cutoffAt, zone)) <= now,
  })),
  lines: view.lines.map(line => ({ ...line, checks: [] })),
});

/**
 * A ward's meals as they are known here: what waits on this device is laid over the server's answer, which else would
 * bring back the old diet within a second, and every line says for every meal whether it is served. `today` is the
 * facility's day.
 */
export function settledMeals(
  answer: WardMealsView,
  changes: readonly WaitingChange[],
  zone?: string,
  today = answer.date,
): WardMealsView {
  const now = serverNow().getTime();
  const view = answer.date && answer.date < today ? onNextDay(answer, today, now, zone) : answer;
  const lines = view.lines.map(line => {
    const change = changes.findLast(({ id }) => id === line.patientId);
    const changed = change ? changedDiet(line, change) : line;
    const known = {
      ...changed,
      theatreNeedsFasting: line.theatreNeedsFasting && !changed.fasting,
      isHardlyAwake: line.isHardlyAwake && !changed.fasting,
    };
    const checks = view.meals.map((slot, index) => {
      const servedAt = Date.parse(momentAt(view.date, slot.serveAt, zone));
      const later = view.meals.slice(index + 1).map(({ delivery }) => delivery);
      const moment = eatenAt(servedAt, slot.delivery, now, later);
      const check = checkOf(known, slot, moment);
      // What has been served stays as it was.
      return change && !slot.delivery.receivedAt ? { ...check, fasting: fastsAt(known, moment) } : check;
    });
    return { ...known, checks };
  });
  return { ...view, lines, unconfirmed: lines.filter(({ dietConfirmed }) => !dietConfirmed).length };
}
