/*
 * Judges a minimum dosing interval typed by hand and offers common ones to pick.
 */
import { asNumber } from '#core/kit/answers';

/** What is wrong with a shortest time between two doses, in minutes. */
export function intervalProblem(entered: string | number): string | undefined {
  const minutes = asNumber(entered);
  // Must come before the range check, so that empty, unreadable or zero input asks for a positive
  // number, while 4 or 90.5 gets the range sentence.
  if (minutes === undefined || minutes <= 0) return 'Enter a positive number of minutes.';
  if (!Number.isInteger(minutes) || minutes < 5 || minutes > 1440)
    return 'Minimum interval must be between 5 minutes and 24 hours.';
  return undefined;
}

export const INTERVAL_PRESETS = [
  { label: '4h', hint: '4 hours', minutes: 240 },
  { label: '6h', hint: '6 hours', minutes: 360 },
  { label: '8h', hint: '8 hours', minutes: 480 },
] as const;
