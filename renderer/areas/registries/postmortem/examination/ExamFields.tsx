/*
 * The controls from which the sections of an examination are built. They keep no state: each reads
 * its value at `path` with `getAtPath`, brings it into the type that its input needs, and reports
 * a change as path and new value. Rows and plain lists share `Entries`, which works on the whole
 * list, so their `onChange` carries the complete new array and not a single entry.
 */
import { ActionIcon, Button, Select, Text, Textarea, TextInput } from '@mantine/core';
import { IconX } from '@tabler/icons-react';
import type { ReactNode } from 'react';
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
  /**
   * May hold anything at a path, or nothing, so every control converts what it reads before
   * showing it.
   */
  data: Fields;
  path: string;
  label: string;
  /**
   * The value replaces what stands at the path. Emptied numbers arrive as null, emptied texts as
   * ''.
   */
  onChange: (path: string, value: unknown) => void;
  readOnly?: boolean;
  required?: boolean;
  /** The words above the field, where its box says the rest. */
  shownLabel?: string;
}

/**
 * With a `shownLabel` the eye sees the short words, while the full label stays as the accessible
 * name for screen readers.
 */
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

/**
 * Read only it starts with one line, so that a short answer leaves no empty box; it still grows
 * with its text.
 */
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
  /**
   * Both ends still count as usual.
   */
  usual?: readonly [least: number, most: number];
}

/**
 * An unusual value is questioned but stored all the same, since a rare finding may be true. The
 * input reports an emptied field as '', which is written as null so that it is not taken for 0.
 */
export function ExamNumberField(props: NumberProps) {
  const { data, path, onChange, readOnly, unit, min = 0, usual } = props;
  const value = asNumber(getAtPath(data, path));
  // With a usual range of 10 to 20, the values 10 and 20 pass, and 9 and 21 are questioned. A
  // missing value or a missing range never is.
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

/**
 * Asks back when the value lies before the death, but writes it anyway. The two are compared as
 * texts, which gives the order of time only while both are written alike with the year first.
 * Without `died` the comparison is with '', and no text sorts before that, so a field that is
 * given no date of death shows no question.
 */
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
/**
 * A plain text serves as both value and label; only the label goes through `capital`, so the
 * stored code stays as it is.
 */
const optionOf = (option: Option) =>
  typeof option === 'string' ? { value: option, label: capital(option) } : option;

export function ExamSelectField(props: ExamFieldProps & { options?: readonly Option[] }) {
  const { data, path, onChange, readOnly, options = [] } = props;
  // An empty text becomes null, which is how the select knows that nothing is chosen.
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

/**
 * Only a real true or false counts as an answer. Everything else is shown as not answered, so an
 * open question does not look like a 'No'.
 */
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

/**
 * A path with nothing, or with something other than a list, gives an empty list, so the callers
 * can map over it without asking.
 */
const listAt = (data: Fields, path: string): unknown[] => {
  const value = getAtPath(data, path);
  return Array.isArray(value) ? value : [];
};

interface RowsProps extends ExamFieldProps {
  columns?: readonly RowColumn[];
  addLabel?: string;
  emptyText?: string;
}

/**
 * A table whose rows are records and whose columns are its fields. A row that is not a record is
 * shown as an empty one. Writing a cell copies the row and replaces one key, so values under keys
 * without a column are kept.
 */
export function ExamRowsField(props: RowsProps) {
  const { data, path, label, onChange, readOnly, columns = [] } = props;
  const { addLabel = 'Add row', emptyText = 'None recorded.' } = props;
  return (
    <Entries<Fields>
      label={label}
      entries={listAt(data, path).map(row => (isRecord(row) ? row : {}))}
      blank={{}}
      addLabel={addLabel}
      removeLabel="Remove row"
      empty={emptyText}
      readOnly={readOnly}
      onChange={rows => onChange(path, rows)}
    >
      {(row, _, put) =>
        columns.map(({ key, label: name, type, placeholder }) =>
          type === 'number' ? (
            <NumberField
              key={key}
              aria-label={name}
              placeholder={placeholder ?? name}
              readOnly={readOnly}
              value={asNumber(row[key]) ?? null}
              onChange={number => put({ ...row, [key]: number === '' ? null : number })}
            />
          ) : (
            <TextInput
              key={key}
              aria-label={name}
              placeholder={placeholder ?? name}
              readOnly={readOnly}
              value={asText(row[key])}
              onChange={event => put({ ...row, [key]: event.currentTarget.value })}
            />
          ),
        )
      }
    </Entries>
  );
}

/**
 * Holds for entries of any type, records and texts alike; how one looks is left to `children`.
 */
interface EntriesProps<Entry> {
  label: string;
  entries: readonly Entry[];
  /** What a new one begins as. */
  blank: Entry;
  addLabel: string;
  removeLabel?: string;
  /** Stands there while there is none. */
  empty?: string | false;
  readOnly?: boolean;
  onChange: (entries: Entry[]) => void;
  /** The fields of one entry; `put` writes it. */
  children: (entry: Entry, at: number, put: (entry: Entry) => void) => ReactNode;
}

/** A list that grows and shrinks while it is written. */
export function Entries<Entry>(props: EntriesProps<Entry>) {
  // Every change builds a new array and leaves `entries` untouched. Entries are told apart by
  // position and not by content: removing the last of 'a', 'b', 'a' leaves 'a', 'b'. As the
  // position is also the React key, the fields must take their value from the entry, or the text
  // of a removed row would stay in its neighbour. All new entries start from the same `blank`, so
  // `put` has to get a copy and never a changed original.
  const { label, entries, blank, addLabel, removeLabel = 'Remove', empty, readOnly, onChange } = props;
  return (
    <fieldset className="pm-list">
      <legend>{label}</legend>
      {entries.length === 0 && empty && (
        <Text size="sm" c="gray.7">
          {empty}
        </Text>
      )}
      {entries.map((entry, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: an entry has no name of its own
        <div key={at} className="pm-row">
          {props.children(entry, at, changed => onChange(entries.with(at, changed)))}
          {!readOnly && (
            <ActionIcon
              aria-label={removeLabel}
              onClick={() => onChange(entries.filter((_, each) => each !== at))}
            >
              <IconX size={16} />
            </ActionIcon>
          )}
        </div>
      ))}
      {!readOnly && (
        <Button variant="subtle" size="compact-sm" onClick={() => onChange([...entries, blank])}>
          + {addLabel}
        </Button>
      )}
    </fieldset>
  );
}

interface ListProps extends ExamFieldProps {
  placeholder?: string;
  addLabel?: string;
}

/**
 * A list of plain texts, one input for each. The inputs have no label of their own, so their
 * accessible name is the label with the position counted from 1, such as 'Findings 2'. The dash
 * for an empty list appears only when read only; an editor sees the add button instead.
 */
export function ExamListField({
  data,
  path,
  label,
  onChange,
  readOnly,
  placeholder,
  addLabel = 'Add',
}: ListProps) {
  return (
    <Entries
      label={label}
      entries={listAt(data, path).map(asText)}
      blank=""
      addLabel={addLabel}
      empty={readOnly && '—'}
      readOnly={readOnly}
      onChange={items => onChange(path, items)}
    >
      {(item, at, put) => (
        <TextInput
          aria-label={`${label} ${at + 1}`}
          placeholder={placeholder}
          readOnly={readOnly}
          value={item}
          onChange={event => put(event.currentTarget.value)}
        />
      )}
    </Entries>
  );
}
