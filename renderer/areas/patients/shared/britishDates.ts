/*
 * Writes dates in a fixed day-month-year form, in local time.
 */
import { type DateValue, MONTHS, parseMoment } from '#core/kit/dates';

/**
 * Pads to two digits: 5 becomes "05".
 */
const two = (value: number) => String(value).padStart(2, '0');

/** "05 Mar 2026"; what cannot be read is empty. */
export function britishDay(value: DateValue): string {
  const date = parseMoment(value);
  return date ? `${two(date.getDate())} ${MONTHS[date.getMonth()]!.slice(0, 3)} ${date.getFullYear()}` : '';
}

/** "05 Mar 2026 14:05". */
export function britishDateTime(value: DateValue): string {
  const date = parseMoment(value);
  // Checked here too, so an unreadable value leaves no stray time.
  return date ? `${britishDay(date)} ${two(date.getHours())}:${two(date.getMinutes())}` : '';
}
