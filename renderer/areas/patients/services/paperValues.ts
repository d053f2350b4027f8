import { timeNow } from '#core/kit/dates';
import { readNumber, type TypedNumber } from '#core/kit/typedNumber';
import { twoDigits } from '#core/kit/words';
import { isGovernmentId, normalizeGovernmentId } from './patientRecord';

function calendarDay(year: number, month: number, day: number): string | undefined {
  const date = new Date(2000, 0, 1);
  date.setFullYear(year, month - 1, day);
  const exists = date.getFullYear() === year && date.getMonth() === month - 1 && date.getDate() === day;
  return exists ? `${String(year).padStart(4, '0')}-${twoDigits(month)}-${twoDigits(day)}` : undefined;
}

/** A date as people write it on paper, day first, as "YYYY-MM-DD". */
export function parsePaperDate(text: string, now = timeNow()): string | undefined {
  const written = text.trim();
  const dayFirst = /^(\d{1,2})[/.\- ](\d{1,2})[/.\- ](\d{4}|\d{2})$/.exec(written);
  if (dayFirst) {
    const [, day, month, year] = dayFirst;
    // Papers are about the past; next year's dates are appointments.
    const century = Number(year) > (now.getFullYear() % 100) + 1 ? 1900 : 2000;
    return calendarDay(
      year!.length === 4 ? Number(year) : century + Number(year),
      Number(month),
      Number(day),
    );
  }
  const yearFirst = /^(\d{4})-(\d{1,2})-(\d{1,2})$/.exec(written);
  return yearFirst
    ? calendarDay(Number(yearFirst[1]), Number(yearFirst[2]), Number(yearFirst[3]))
    : undefined;
}

/** A time as people write it (2pm, 14.05, 0930), as "HH:MM". */
export function parsePaperTime(text: string): string | undefined {
  const written = text.toLowerCase().replace(/\s/g, '');
  const match =
    /^(\d{1,2})[:.](\d{2})(am|pm)?$/.exec(written) ??
    /^(\d{2})(\d{2})$/.exec(written) ??
    /^(\d{1,2})()(am|pm)$/.exec(written);
  if (!match) return undefined;
  const [, hours, minutes = '', half] = match;
  let hour = Number(hours);
  if (half) {
    if (hour < 1 || hour > 12) return undefined;
    hour = (hour % 12) + (half === 'pm' ? 12 : 0);
  }
  return hour < 24 && Number(minutes) < 60 ? `${twoDigits(hour)}:${twoDigits(Number(minutes))}` : undefined;
}

const DATE_AND_TIME = /^(.*?)[\s,Tt]+(\d{1,2}[:.]?\d{0,2}\s*(?:am|pm)?)$/i;

/** The two parts of a written moment; without a time at its end all of it is the date. */
export function splitDateTime(text: string): { date: string; time: string } {
  const written = text.trim();
  const match = DATE_AND_TIME.exec(written);
  // Of "5 3 2024" the last part is the year.
  if (!match?.[1] || parsePaperDate(written)) return { date: written, time: '' };
  return { date: match[1], time: match[2]!.trim() };
}

export const joinDateTime = ({ date, time }: { date: string; time: string }): string =>
  [date, time].filter(Boolean).join(' ');

/**
 * The one number in a text such as "72 kg" or "1,5", by the reader of all typed numbers. Digits that other signs keep apart
 * ("120/80") are several numbers, and "<110" is none: joining or cutting them would make a false one.
 */
export function readPaperNumber(text: string): TypedNumber {
  // Thousands are written apart: "150 000".
  const written = text
    .trim()
    .replace(/(?<=^|\D)(\d{1,3})((?: \d{3})+)(?=\D|$)/, group => group.replaceAll(' ', ''));
  const match = /^[^\d.,<>≤≥~+-]*(-?[\d.,]*\d)[^\d<>+-]*$/.exec(written);
  return readNumber(match?.[1] ?? written);
}

export function parsePaperNumber(text: string): number | undefined {
  const read = readPaperNumber(text);
  return read.state === 'number' ? read.value : undefined;
}

const YES = ['yes', 'y', 'true', '1', 'on', 'o2', 'on o2'];
const NO = ['no', 'n', 'false', '0', 'off', 'ra', 'room air', 'nil', 'none'];

/** A written yes or no; some answer the question about oxygen with "O2" or "room air". */
export function parsePaperBoolean(text: string): boolean | undefined {
  const written = text.trim().toLowerCase();
  if (YES.includes(written)) return true;
  return NO.includes(written) ? false : undefined;
}

const isPhoneLike = (text: string) => /^[\d\s+()-]+$/.test(text);
const digitsOf = (text: string) => text.replace(/\D/g, '');
const oneSpaced = (text: string) => text.toLowerCase().replace(/\s+/g, ' ');

/** Whether a value read from paper says what the record says. */
export function sameAsRecord(recordValue: unknown, paperValue: unknown): boolean {
  const [record, paper] = [recordValue, paperValue].map(value => String(value ?? '').trim()) as [
    string,
    string,
  ];
  if (!record || !paper) return false;
  const [recordDate, paperDate] = [parsePaperDate(record), parsePaperDate(paper)];
  if (recordDate && paperDate) return recordDate === paperDate;
  if (oneSpaced(record) === oneSpaced(paper)) return true;
  if (!isPhoneLike(record) || !isPhoneLike(paper)) return false;
  return digitsOf(record).length >= 6 && digitsOf(record) === digitsOf(paper);
}

/** The same of one of the patient's details: the gaps and dashes of a card's number are the printer's. */
export const isSameDetail = (field: string, record: string, paper: string): boolean =>
  isGovernmentId(field)
    ? normalizeGovernmentId(field, record) === normalizeGovernmentId(field, paper)
    : sameAsRecord(record, paper);
