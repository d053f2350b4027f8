import { ActionIcon, Button, Select, Text, Textarea, TextInput } from '@mantine/core';
import { IconX } from '@tabler/icons-react';
import { asNumber, asText, type Fields, isRecord } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { capital } from '#core/kit/words';
import { YesNoChoice } from '#ui/clinical/SegmentChoice';
import { DateInput } from '#ui/inputs/DateInput';
import { NumberField } from '#ui/inputs/NumberField';
import { TimeInput } from '#ui/inputs/TimeInput';
import { getAtPath } from './examinationForm';
import type { RowColumn } from './examinationTables';

/** What every control of an examination gets: it shows what stands at `path` in `data`. */
export interface ExamFieldProps {
  data: Fields;
  path: string;
  label: string;
  onChange: (path: string, value: unknown) => void;
  readOnly?: boolean;
  required?: boolean;
  /** The words above the field, where its box says the rest. */
  shownLabel?: string;
}

const labels = ({ label, shownLabel, required }: ExamFieldProps) => ({
  label: shownLabel ?? label,
  ...(shownLabel && { 'aria-label': label }),
  withAsterisk: required,
});

export function ExamTextField(props: ExamFieldProps & { placeholder?: string }) {
  const { data, path, onChange, readOnly, placeholder } = props;
  return (
    <Textarea
      {...labels(props)}
      autosize
      minRows={1}
      placeholder={readOnly ? undefined : placeholder}
      readOnly={readOnly}
      value={asText(getAtPath(data, path))}
      onChange={event => onChange(path, event.currentTarget.value)}
    />
  );
}

export function ExamTextArea(props: ExamFieldProps & { placeholder?: string; minRows?: number }) {
  const { data, path, onChange, readOnly, placeholder, minRows = 2 } = props;
  return (
    <Textarea
      {...labels(props)}
      autosize
      minRows={readOnly ? 1 : minRows}
      placeholder={readOnly ? undefined : placeholder}
      readOnly={readOnly}
      value={asText(getAtPath(data, path))}
      onChange={event => onChange(path, event.currentTarget.value)}
    />
  );
}

interface NumberProps extends ExamFieldProps {
  unit?: string;
  min?: number;
  usual?: readonly [least: number, most: number];
}

export function ExamNumberField(props: NumberProps) {
  const { data, path, onChange, readOnly, unit, min = 0, usual } = props;
  const value = asNumber(getAtPath(data, path));
  const isRare = value !== undefined && usual !== undefined && (value < usual[0] || value > usual[1]);
  return (
    <div>
      <NumberField
        {...labels(props)}
        unit={unit}
        min={min}
        readOnly={readOnly}
        value={value ?? null}
        onChange={number => onChange(path, number === '' ? null : number)}
      />
      {isRare && !readOnly && (
        <Text size="xs" c="orange.9" role="status" mt={2}>
          Is {value} {unit} right? Usual for an adult: {usual[0]} to {usual[1]} {unit}
        </Text>
      )}
    </div>
  );
}

interface DateProps extends ExamFieldProps {
  type?: 'date' | 'time';
  /** Nobody is examined before that. */
  died?: string;
}

export function ExamDateField(props: DateProps) {
  const { data, path, onChange, readOnly, type = 'date', died = '' } = props;
  const Input = type === 'time' ? TimeInput : DateInput;
  const value = asText(getAtPath(data, path));
  return (
    <div>
      <Input
        {...labels(props)}
        readOnly={readOnly}
        value={value}
        onChange={event => onChange(path, event.target.value)}
      />
      {!readOnly && value !== '' && value < died && (
        <Text size="xs" c="orange.9" role="status" mt={2}>
          Is {formatDay(value)} right? The death record says {formatDay(died)}
        </Text>
      )}
    </div>
  );
}

type Option = string | { value: string; label: string };
const optionOf = (option: Option) =>
  typeof option === 'string' ? { value: option, label: capital(option) } : option;

export function ExamSelectField(props: ExamFieldProps & { options?: readonly Option[] }) {
  const { data, path, onChange, readOnly, options = [] } = props;
  const value = asText(getAtPath(data, path)) || null;
  const known = options.map(optionOf);
  // A code that a newer server has stored is shown as it came.
  const all = !value || known.some(each => each.value === value) ? known : [...known, optionOf(value)];
  return (
    <Select
      {...labels(props)}
      placeholder={readOnly ? '—' : 'Select…'}
      clearable={!readOnly}
      readOnly={readOnly}
      data={all}
      value={value}
      onChange={code => onChange(path, code)}
    />
  );
}

export function ExamYesNoField({ data, path, label, onChange, readOnly, required }: ExamFieldProps) {
  const value = getAtPath(data, path);
  return (
    <YesNoChoice
      label={label}
      required={required}
      disabled={readOnly}
      value={typeof value === 'boolean' ? value : null}
      onChange={answer => onChange(path, answer)}
    />
  );
}

const listAt = (data: Fields, path: string): unknown[] => {
  const value = getAtPath(data, path);
  return Array.isArray(value) ? value : [];
};

interface RowsProps extends ExamFieldProps {
  columns?: readonly RowColumn[];
  addLabel?: string;
  emptyText?: string;
}

export function ExamRowsField(props: RowsProps) {
  const { data, path, label, onChange, readOnly, columns = [] } = props;
  const { addLabel = 'Add row', emptyText = 'None recorded.' } = props;
  const rows = listAt(data, path).map(row => (isRecord(row) ? row : {}));
  const change = (index: number, key: string, value: unknown) =>
    onChange(path, rows.with(index, { ...rows[index], [key]: value }));
  return (
    <fieldset className="pm-list">
      <legend>{label}</legend>
      {rows.length === 0 && (
        <Text size="sm" c="gray.7">
          {emptyText}
        </Text>
      )}
      {rows.map((row, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a row has no name of its own
        <div key={index} className="pm-row">
          {columns.map(({ key, label: name, type, placeholder }) =>
            type === 'number' ? (
              <NumberField
                key={key}
                aria-label={name}
                placeholder={placeholder ?? name}
                readOnly={readOnly}
                value={asNumber(row[key]) ?? null}
                onChange={number => change(index, key, number === '' ? null : number)}
              />
            ) : (
              <TextInput
                key={key}
                aria-label={name}
                placeholder={placeholder ?? name}
                readOnly={readOnly}
                value={asText(row[key])}
                onChange={event => change(index, key, event.currentTarget.value)}
              />
            ),
          )}
          {!readOnly && (
            <ActionIcon
              aria-label="Remove row"
              onClick={() =>
                onChange(
                  path,
                  rows.filter((_, at) => at !== index),
                )
              }
            >
              <IconX size={16} />
            </ActionIcon>
          )}
        </div>
      ))}
      {!readOnly && <AddButton label={addLabel} onClick={() => onChange(path, [...rows, {}])} />}
    </fieldset>
  );
}

export const AddButton = ({ label, onClick }: { label: string; onClick: () => void }) => (
  <Button variant="subtle" size="compact-sm" onClick={onClick}>
    + {label}
  </Button>
);

interface ListProps extends ExamFieldProps {
  placeholder?: string;
  addLabel?: string;
}

export function ExamListField({
  data,
  path,
  label,
  onChange,
  readOnly,
  placeholder,
  addLabel = 'Add',
}: ListProps) {
  const items = listAt(data, path).map(asText);
  return (
    <fieldset className="pm-list">
      <legend>{label}</legend>
      {readOnly && items.length === 0 && <Text size="sm">—</Text>}
      {items.map((item, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: an entry has no name of its own
        <div key={index} className="pm-row">
          <TextInput
            aria-label={`${label} ${index + 1}`}
            placeholder={placeholder}
            readOnly={readOnly}
            value={item}
            onChange={event => onChange(path, items.with(index, event.currentTarget.value))}
          />
          {!readOnly && (
            <ActionIcon
              aria-label="Remove"
              onClick={() =>
                onChange(
                  path,
                  items.filter((_, at) => at !== index),
                )
              }
            >
              <IconX size={16} />
            </ActionIcon>
          )}
        </div>
      ))}
      {!readOnly && <AddButton label={addLabel} onClick={() => onChange(path, [...items, ''])} />}
    </fieldset>
  );
}
