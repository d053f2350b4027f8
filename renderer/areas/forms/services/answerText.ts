import { readableUnits } from '#core/display/measures';
import { asText, isEmptyValue, isRecord } from '#core/kit/answers';
import { asTyped, byHospitalClock, type DateValue, formatDateTime, formatDay } from '#core/kit/dates';
import { inWords } from '#core/kit/words';
import type { FormAnswers, FormField } from './formDefinition';
import { answerOf, isComputedField, isDisplayField } from './formRules';

const optionLabel = ({ options = [] }: FormField, value: unknown): string =>
  options.find(option => option.value === value)?.label ?? asText(value);

/** What stands where a value is worked out only by the server, or not yet. */
export const NOT_WORKED_OUT = 'Worked out when saved';

/** When an entry was recorded, signed or corrected, by the same clock as the times in its answers. */
export const entryTime = (at: DateValue): string => formatDateTime(byHospitalClock(at), 'short', '');

/** A number and its unit are never parted by a line break. */
const withUnit = (text: string, { unit }: FormField) =>
  text && unit ? `${text}\u00a0${readableUnits(unit)}` : text;

/** An answer in words, for reading and for paper; an empty text where there is none. */
export function answerText(field: FormField, answer: unknown): string {
  if (isComputedField(field)) return isEmptyValue(answer) ? NOT_WORKED_OUT : withUnit(String(answer), field);
  if (isEmptyValue(answer)) return '';
  if (typeof answer === 'boolean') return answer ? 'Yes' : 'No';
  if (isRecord(answer)) return [answer.code, answer.display].map(asText).filter(Boolean).join(' ');
  if (Array.isArray(answer)) return answer.map(each => optionLabel(field, each)).join(', ');
  switch (field.type) {
    case 'date':
      return formatDay(asText(answer), 'short');
    case 'datetime':
      return formatDateTime(asTyped(asText(answer)), 'short');
    case 'number':
      return withUnit(asText(answer), field);
    default:
      // The record names the kind of visit by a code.
      return field.code === 'std_encounter_type' ? inWords(answer) : optionLabel(field, answer);
  }
}

/** The rows of a table, where there is no room to draw one. */
const rowsText = (columns: readonly FormField[], rows: readonly FormAnswers[]): string[] =>
  rows.map(row =>
    columns
      .filter(column => !isDisplayField(column))
      .map(column => `${column.label}: ${answerText(column, answerOf(row, column.code)) || '—'}`)
      .join(', '),
  );

interface Saved {
  /** The words for a score. */
  band?: unknown;
  /** Who signed the entry, and when. */
  signature?: string;
}

/** What a saved entry says to a question, on screen, on paper and in files; an empty text where nobody answered. */
export function savedAnswerText(field: FormField, value: unknown, { band, signature }: Saved = {}): string {
  if (field.type === 'signature') return signature || 'Not signed yet';
  if (field.type === 'attachment') return 'Not kept here';
  if (isEmptyValue(value)) return '';
  if (field.type === 'grid') return rowsText(field.columns ?? [], value as FormAnswers[]).join('; ');
  return [answerText(field, value), band].filter(Boolean).join(' · ');
}
