/** What a typed text means. `unclear` can be read in two ways: the person has to choose. */
export type TypedNumber =
  | { state: 'empty' }
  | { state: 'number'; value: number }
  | { state: 'unclear'; values: readonly [thousands: number, decimal: number]; message: string }
  | { state: 'refused'; message: string };

const PLAIN = /^[+-]?(\d+([.,]\d*)?|[.,]\d+)$/;
/** "1,500,000" and "1,500.50" have one meaning, whoever writes them. */
const GROUPED = /^[+-]?[1-9]\d{0,2}(,\d{3})+(\.\d+)?$/;
const THREE_AFTER_COMMA = /^([+-]?)(\d*),(\d{3})$/;

export const NOT_A_NUMBER = 'Not a number';

/**
 * The one reader of typed numbers. A comma is a decimal point, except where it may part thousands: "1,500" is asked
 * back, since a dose of 1.5 and one of 1500 both exist.
 *
 *     readNumber('38,5')       // 38.5
 *     readNumber('1,500')      // "1500 or 1.5?"
 *     readNumber('0,123')      // refused: nobody parts 0 from thousands, and 123 is meant as often
 *     readNumber('6.8 H')      // refused
 */
export function readNumber(text: string): TypedNumber {
  const typed = text.trim().replace('−', '-');
  if (typed === '') return { state: 'empty' };
  const [, sign = '', whole = '', part = ''] = THREE_AFTER_COMMA.exec(typed) ?? [];
  if (part && Number(whole) === 0)
    return { state: 'refused', message: `Write ${sign}0.${part} with a point` };
  if (part) {
    const values = [Number(`${sign}${whole}${part}`), Number(`${sign}${whole}.${part}`)] as const;
    return { state: 'unclear', values, message: `${values[0]} or ${values[1]}?` };
  }
  if (GROUPED.test(typed)) return { state: 'number', value: Number(typed.replaceAll(',', '')) };
  if (PLAIN.test(typed)) return { state: 'number', value: Number(typed.replace(',', '.')) };
  return { state: 'refused', message: NOT_A_NUMBER };
}

/** The number of a typed text; nothing where it is empty, unclear or none. */
export function typedNumber(text: string): number | undefined {
  const read = readNumber(text);
  return read.state === 'number' ? read.value : undefined;
}
