import { momentAt } from '#core/display/facilityTime';
import type { WaitingChange } from '#core/http/waitingChanges';
import { waitingWrites } from '#core/http/waitingWrites';
import { asText } from '#core/kit/answers';
import { checkOf, fastsAt } from './bedMeal';
import type { WardBedLine, WardMealsView } from './cateringRecords';

/** Diets that were changed on this device and that the server does not have yet. */
export const unsentDiets = async (): Promise<WaitingChange[]> =>
  (await waitingWrites()).changes.filter(
    ({ collection, refused, fields }) => collection === 'catering-ward' && !refused && 'diet' in fields,
  );

function changedLine(line: WardBedLine, { fields }: WaitingChange): WardBedLine {
  const fasting = fields.fasting === true;
  return {
    ...line,
    diet: asText(fields.diet) || 'normal',
    specialDiet: asText(fields.specialDiet),
    recommendedBy: asText(fields.recommendedBy),
    note: asText(fields.dietNote),
    dietConfirmed: true,
    fasting,
    fastingFrom: fasting ? asText(fields.fastingFrom) : '',
    fastingUntil: fasting ? asText(fields.fastingUntil) : '',
    fastingUntilMode: fasting ? asText(fields.fastingUntilMode) : '',
    fastingReason: fasting ? asText(fields.fastingReason) : '',
  };
}

/**
 * A ward's meals as they are known here: what waits on this device is laid over the server's answer, which else would
 * bring back the old diet within a second, and every line says for every meal whether it is served.
 */
export function settledMeals(
  view: WardMealsView,
  changes: readonly WaitingChange[],
  zone?: string,
): WardMealsView {
  const momentOf = (serveAt: string) => Date.parse(momentAt(view.date, serveAt, zone));
  const lines = view.lines.map(line => {
    const change = changes.findLast(({ id }) => id === line.patientId);
    const known = change ? changedLine(line, change) : line;
    const checks = view.meals.map(slot => {
      const servedAt = momentOf(slot.serveAt);
      const check = checkOf(known, slot, servedAt);
      // What has been served stays as it was.
      return change && !slot.delivery.receivedAt ? { ...check, fasting: fastsAt(known, servedAt) } : check;
    });
    return { ...known, checks };
  });
  return { ...view, lines, unconfirmed: lines.filter(({ dietConfirmed }) => !dietConfirmed).length };
}
