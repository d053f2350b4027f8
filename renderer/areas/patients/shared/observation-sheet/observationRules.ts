import { asText, type Fields, firstOf, isEmptyValue, isRecord } from '#core/kit/answers';
import { asTyped, type DateValue, formatDay, formatTime, parseMoment, toIsoDay } from '#core/kit/dates';
import type { ClinicalForms, SheetDefinition, SheetField } from './clinicalForms';

export const repeatingSection = ({ sections = [] }: SheetDefinition) =>
  sections.find(section => section.repeating);

/** The columns of the grid: what is observed, without warnings and what the record fills in. */
export function sheetColumns(definition: SheetDefinition, forms: ClinicalForms): SheetField[] {
  const section = repeatingSection(definition);
  if (!section) return [];
  return forms
    .fieldsOfSection(definition, section.key)
    .filter(({ code, type }) => type !== 'safety_note' && !forms.DERIVED_FIELD_CODES.includes(code));
}

/** A recorded value as the chart shows it. */
export function cellText(field: SheetField, value: unknown): string {
  if (isEmptyValue(value)) return '—';
  if (field.type === 'boolean') return value === true ? 'Yes' : value === false ? 'No' : asText(value);
  const moment = parseMoment(asTyped(value as DateValue));
  if (field.type === 'date' && moment) return formatDay(value as DateValue);
  // A chart spans days, not years.
  if (field.type === 'datetime' && moment)
    return `${formatDay(moment, 'numeric').slice(0, 5)} ${formatTime(moment)}`;
  const labelOf = (each: unknown) =>
    field.options?.find(option => option.value === each)?.label ?? asText(each);
  return Array.isArray(value) ? value.map(labelOf).join(', ') : labelOf(value);
}

/** A server keeps an observation in the columns that its fields are bound to, under other names than their codes. */
export function recordedValue({ code, binding }: SheetField, row: Fields): unknown {
  if (!isEmptyValue(row[code]) || !isRecord(binding)) return row[code];
  const group = row[asText(binding.group)];
  return (isRecord(group) ? group : row)[asText(binding.column)];
}

export function recorderText({ recordedByName, recordedByDesignation }: Fields): string {
  const designation = asText(recordedByDesignation);
  return `${asText(firstOf(recordedByName)) || '—'}${designation && `, ${designation}`}`;
}

/** The first fields of a line, which say when it was taken; "Time of birth" is that of an event. */
export function whenTaken(columns: readonly SheetField[]): readonly SheetField[] {
  const isWhen = ({ required, label, type }: SheetField) =>
    required === true &&
    ['date', 'time', 'datetime'].includes(type) &&
    /^(date|time|date (and|&) time)$/i.test(label.trim());
  const other = columns.findIndex(field => !isWhen(field));
  return other < 0 ? columns : columns.slice(0, other);
}

/** A line begins with what the hospital's clock shows now, so that nobody types twelve digits every half hour. */
export function newLine(columns: readonly SheetField[], now: Date): Fields {
  const day = toIsoDay(now);
  const values: Record<string, string> = {
    date: day,
    time: formatTime(now),
    datetime: `${day}T${formatTime(now)}`,
  };
  return Object.fromEntries(whenTaken(columns).map(({ code, type }) => [code, values[type]]));
}
