import type { MealTotals } from '#areas/catering/services/cateringRecords';
import { mealOfDay } from '#areas/catering/services/cateringRoutes';
import { CATERING_MEALS } from '#areas/catering/services/cateringWords';
import type { Call } from '#servers/kit/routes';

/** What each patient of a ward gets at each meal, in words. */
export type Told = Record<string, { bedLabel: string; patientName: string; meals: Record<string, string> }>;

export interface StoredCount {
  date: string;
  meal: string;
  approvedAt: string;
  approvedByName: string;
  totals: MealTotals;
  /**
   * Wards that had not signed by then: how many trays were approved for them, and what each bed gets, as the kitchen has been
   * told last.
   */
  unsigned?: Record<string, { trays: number; beds: Told }>;
  facilityId: string;
}

export const countsOf = (call: Call) => call.table<StoredCount>('ehr:meal-counts');
export const countFor = (call: Call, date: string, meal: string) =>
  countsOf(call).get(`${call.facilityId}.${mealOfDay(date, meal)}`);

/** The meals of a day that were approved without the list of a ward. */
export const approvedWithout = (call: Call, wardId: string, date: string): string[] =>
  CATERING_MEALS.filter(meal => countFor(call, date, meal)?.unsigned?.[wardId]);

/** What the kitchen knows of the beds of a ward that has not signed: those of the counts that were approved without it. */
export function toldOfApproved(call: Call, wardId: string, date: string): Told {
  const told: Told = {};
  for (const meal of approvedWithout(call, wardId, date))
    for (const [patientId, bed] of Object.entries(countFor(call, date, meal)!.unsigned![wardId]!.beds)) {
      const { bedLabel, patientName, meals } = bed;
      told[patientId] = { bedLabel, patientName, meals: { ...told[patientId]?.meals, ...meals } };
    }
  return told;
}

/** Each count keeps what concerns its own meal. */
export function keepToldOfApproved(call: Call, wardId: string, date: string, told: Told): void {
  for (const meal of approvedWithout(call, wardId, date)) {
    const count = countFor(call, date, meal)!;
    const beds = Object.entries(told).flatMap(([patientId, { bedLabel, patientName, meals }]) => {
      const tray = meals[meal];
      return tray === undefined ? [] : [[patientId, { bedLabel, patientName, meals: { [meal]: tray } }]];
    });
    const { trays } = count.unsigned![wardId]!;
    const unsigned = { ...count.unsigned, [wardId]: { trays, beds: Object.fromEntries(beds) } };
    countsOf(call).update(count._id, { unsigned });
  }
}
