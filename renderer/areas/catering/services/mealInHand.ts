interface MealTimes {
  meal: string;
  cutoffPassed: boolean;
}

/**
 * What the kitchen works on: the first meal that is not delivered yet, until the orders of a later one are
 * closed. A trolley that nobody has signed for must not keep the kitchen at lunch in the evening.
 */
export function mealInHand(meals: readonly MealTimes[], undelivered: string): string {
  const first = meals.findIndex(({ meal }) => meal === undelivered);
  const closed = meals.findLastIndex(({ cutoffPassed }) => cutoffPassed);
  return meals[Math.max(first, closed)]?.meal ?? undelivered;
}
