export const CODE_LENGTH = 6;

const digitsOf = (text: string) => text.replace(/\D/g, '');

export const emptyCode = (): string[] => Array<string>(CODE_LENGTH).fill('');

/** What a box keeps of what was put into it: the last digit, or nothing. */
export const lastDigit = (text: string): string => digitsOf(text).slice(-1);

export const withDigit = (boxes: string[], index: number, digit: string): string[] =>
  boxes.with(index, digit);

/** The boxes after a paste, and the one to go on with; nothing when the text holds no digit. */
export function pastedCode(text: string): { boxes: string[]; focus: number } | undefined {
  const digits = digitsOf(text).slice(0, CODE_LENGTH);
  if (!digits) return undefined;
  const boxes = emptyCode().map((_, index) => digits[index] ?? '');
  return { boxes, focus: Math.min(digits.length, CODE_LENGTH - 1) };
}
