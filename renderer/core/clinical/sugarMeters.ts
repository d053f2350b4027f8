/**
 * What meters show in place of a sugar beyond their range, commonly 0.6 to 33.3 mmol/L, and the mg/dL that stand for it in the
 * record: they alarm at every age.
 */
const BEYOND: Readonly<Record<string, number>> = { HI: 600, HIGH: 600, LO: 10, LOW: 10 };

/** In mg/dL; nothing for any other text. */
export const beyondMeter = (text: string): number | undefined => {
  const shown = text.trim().toUpperCase();
  return Object.hasOwn(BEYOND, shown) ? BEYOND[shown] : undefined;
};
