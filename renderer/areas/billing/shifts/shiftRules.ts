import { asNumber } from '#core/kit/answers';
import { minusMoney } from '#core/kit/cents';
import { formatTime, parseMoment, SHORT_MONTHS } from '#core/kit/dates';
import { twoDigits } from '#core/kit/words';

/** What was counted less what should be there, in whole cents: 150.01 is one cent more than 150. */
export const varianceOf = (counted: number | '', expected: number): number | undefined =>
  counted === '' ? undefined : minusMoney(counted, expected);

export interface DrawerCount {
  counted: number | '';
  notes: string;
}

/** `always` where a reason is asked whatever was found, as for a colleague's drawer. */
export function checkDrawer({ counted, notes }: DrawerCount, expected: number, always = false) {
  const amount = asNumber(counted);
  if (amount === undefined || amount < 0)
    return {
      counted: always ? 'Enter the counted cash amount (0 or more).' : 'Enter the counted cash amount.',
    };
  if (notes.trim() || (!always && varianceOf(amount, expected) === 0)) return {};
  return {
    notes: always
      ? 'Enter a reason for force-closing this shift.'
      : 'The drawer doesn’t balance — enter a reason for the variance before closing.',
  };
}

/** "05 Mar, 14:30". */
export function shiftTime(value: string): string {
  const moment = parseMoment(value);
  if (!moment) return '—';
  const day = twoDigits(moment.getDate());
  return `${day} ${SHORT_MONTHS[moment.getMonth()]}, ${formatTime(value)}`;
}
