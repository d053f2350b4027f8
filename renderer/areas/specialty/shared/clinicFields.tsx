/*
 * Wraps the input controls in one shape for clinic forms: a value and a change handler come from
 * the caller, and a shared wrapper decides whether the field fills the row. None of the fields
 * keeps the answer itself, so what is shown changes only when the caller passes a new value. An
 * emptied number, date or single choice is reported as null, while text fields and the searchable
 * list report an empty string.
 */
import { ActionIcon, Chip, Group, Input, Popover, Select, Textarea, TextInput } from '@mantine/core';
import { IconInfoSmall } from '@tabler/icons-react';
import { type ReactNode, useId } from 'react';
import { SegmentChoice } from '#ui/clinical/SegmentChoice';
import { DateInput } from '#ui/inputs/DateInput';
import { NumberField } from '#ui/inputs/NumberField';
import type { ClinicOption } from './clinicHelpers';
import './clinic-fields.css';

type Value = string | number | boolean;

interface FieldProps {
  label: string;
  disabled?: boolean;
  /** Takes the whole row of the form. */
  wide?: boolean;
}

/** The two columns in which a clinic's fields stand. */
export const ClinicGrid = ({ children }: { children: ReactNode }) => (
  <div className="cl-grid">{children}</div>
);

/**
 * False is turned into undefined so that the attribute is left out. React would write
 * data-wide="false", and a style that asks only for the attribute's presence would match it.
 */
const Place = ({ wide, children }: { wide?: boolean; children: ReactNode }) => (
  <div data-wide={wide || undefined}>{children}</div>
);

interface ClinicFieldProps extends FieldProps {
  hint?: ReactNode;
  /** Any control that has no label of its own; the identifier joins the two. */
  children: (id: string) => ReactNode;
}

/**
 * For controls the other fields do not cover. The function given as children must put the id on
 * its control, or the label points at nothing.
 */
export function ClinicField({ label, wide, hint, children }: ClinicFieldProps) {
  const id = useId();
  return (
    <Place wide={wide}>
      <Input.Wrapper
        id={id}
        label={label}
        description={hint}
        inputWrapperOrder={['label', 'input', 'description']}
      >
        {children(id)}
      </Input.Wrapper>
    </Place>
  );
}

/**
 * Null and undefined both mean unanswered; false and 0 are answers.
 */
interface ChoiceProps<V extends Value> extends FieldProps {
  value: V | null | undefined;
  options: readonly ClinicOption<V>[];
  /** Null once the answer is taken back. */
  onChange: (value: V | null) => void;
}

/**
 * Tells whether the answers are too many or too long for one column. "Yes" and "No" fit; "Normal"
 * and "Not examined" do not, as the second has 12 characters; four short answers do not either.
 */
const needsRow = (options: readonly { label: string }[]) =>
  options.length > 3 || options.some(({ label }) => label.length >= 10);

/** A few short answers side by side; none is chosen before somebody chooses. */
export const ClinicSegmented = <V extends Value>({ wide, ...choice }: ChoiceProps<V>) => (
  <Place wide={wide || needsRow(choice.options)}>
    <SegmentChoice {...choice} />
  </Place>
);

const YES_NO = [
  { value: true, label: 'Yes' },
  { value: false, label: 'No' },
];
/**
 * Two short labels keep it in one column unless the caller asks for the row. "No" is reported as
 * false, which is distinct from the null of an open question.
 */
export const ClinicYesNo = (props: Omit<ChoiceProps<boolean>, 'options'>) => (
  <ClinicSegmented {...props} options={YES_NO} />
);

/** Up to five answers side by side, more in a list; the list answers with texts. */
export function ClinicChoice<V extends string | number>({ onChange, ...choice }: ChoiceProps<V>) {
  const { label, value, options, disabled, wide } = choice;
  // Five answers still stand side by side, on a row of their own since they are more than three; a
  // sixth turns the field into a list. There the value is changed to text because Select works
  // with strings, and only null and undefined count as empty, so an answer of 0 stays visible.
  if (options.length <= 5) return <ClinicSegmented {...choice} onChange={onChange} />;
  return (
    <Place wide={wide}>
      <Select
        label={label}
        placeholder="—"
        data={options.map(option => ({ value: String(option.value), label: option.label }))}
        value={value === null || value === undefined ? null : String(value)}
        onChange={chosen => onChange(chosen as V | null)}
        disabled={disabled}
        clearable
        searchable
      />
    </Place>
  );
}

interface ChipsProps extends FieldProps {
  values: readonly string[];
  options: readonly ClinicOption[];
  /** In the order of the options, whatever was pressed first. */
  onChange: (values: string[]) => void;
}

/**
 * Takes the whole row unless told otherwise, unlike the other fields.
 */
export function ClinicChips({ label, values, options, onChange, disabled, wide = true }: ChipsProps) {
  // Names the group through aria-labelledby: a set of chips has no single control that a label
  // element could point to.
  const id = useId();
  // Filters the options rather than the picked values, which gives the fixed order: with options
  // A, B, C and C already chosen, pressing A reports A, C. A stored value that is no longer among
  // the options falls out with the next change.
  const pick = (picked: readonly string[]) =>
    onChange(options.map(({ value }) => value).filter(value => picked.includes(value)));
  return (
    <Place wide={wide}>
      <Input.Label id={id} component="div">
        {label}
      </Input.Label>
      <Chip.Group multiple value={[...values]} onChange={pick}>
        <Group gap={6} role="group" aria-labelledby={id}>
          {options.map(option => (
            <Chip key={option.value} value={option.value} size="xs" disabled={disabled}>
              {option.label}
            </Chip>
          ))}
        </Group>
      </Chip.Group>
    </Place>
  );
}

interface TextProps extends FieldProps {
  value: string | null | undefined;
  onChange: (text: string) => void;
  /** For whole sentences. */
  area?: boolean;
  placeholder?: string;
  maxLength?: number;
}

/**
 * The limit given by the caller holds for the single line; the larger area has its own of 4000 and
 * takes the whole row.
 */
export function ClinicTextInput({ value, onChange, area, wide, maxLength = 300, ...field }: TextProps) {
  // Null becomes an empty string, because React treats an input without a value as uncontrolled
  // and could leave old text standing in it.
  const typed = { ...field, value: value ?? '' };
  return (
    <Place wide={wide || area}>
      {area ? (
        <Textarea
          {...typed}
          autosize
          minRows={2}
          maxLength={4000}
          onChange={event => onChange(event.currentTarget.value)}
        />
      ) : (
        <TextInput {...typed} maxLength={maxLength} onChange={event => onChange(event.currentTarget.value)} />
      )}
    </Place>
  );
}

interface NumberProps extends FieldProps {
  value: number | null | undefined;
  onChange: (value: number | null) => void;
  min?: number;
  max?: number;
  unit?: string;
  hint?: string;
}

/**
 * Translates between the caller's null and the input's empty string. Only the empty string becomes
 * null, so a typed 0 is reported as 0. The minimum is 0 unless another is given, so a field for
 * negative values must name its own.
 */
export const ClinicNumberInput = ({ value, onChange, min = 0, hint, wide, ...field }: NumberProps) => (
  <Place wide={wide}>
    <NumberField
      {...field}
      min={min}
      description={hint}
      value={value ?? ''}
      onChange={number => onChange(number === '' ? null : number)}
    />
  </Place>
);

interface DateProps extends FieldProps {
  /** "YYYY-MM-DD" */
  value: string | null | undefined;
  /**
   * Null when the date is cleared.
   */
  onChange: (day: string | null) => void;
  min?: string;
  /** Today when left out; "" allows the future. */
  max?: string;
}

/**
 * Passes the limits on untouched, because a missing maximum and an empty one mean different
 * things. The input's empty string becomes null on the way out.
 */
export const ClinicDateInput = ({ value, onChange, wide, ...field }: DateProps) => (
  <Place wide={wide}>
    <DateInput {...field} value={value ?? ''} onChange={event => onChange(event.target.value || null)} />
  </Place>
);

interface InfoLabelProps {
  label: string;
  /** Explains the question; behind a small button beside it. */
  info?: ReactNode;
  /**
   * Marks the label only; whether there is an answer is not checked here.
   */
  required?: boolean;
  /**
   * The label is a plain span that is not tied to the control, so the control needs an accessible
   * name of its own.
   */
  children: ReactNode;
}

/** A field whose question needs more words than fit above it. */
export const InfoLabelField = ({ label, info, required, children }: InfoLabelProps) => (
  <div>
    <Group gap={4} mb={4}>
      <Input.Label required={required} component="span">
        {label}
      </Input.Label>
      {info && (
        <Popover width={280} position="bottom-start" shadow="md" withinPortal>
          <Popover.Target>
            <ActionIcon size={18} radius="xl" variant="light" color="gray" aria-label={`About ${label}`}>
              <IconInfoSmall size={18} />
            </ActionIcon>
          </Popover.Target>
          <Popover.Dropdown fz="sm">{info}</Popover.Dropdown>
        </Popover>
      )}
    </Group>
    {children}
  </div>
);

interface SearchableSelectProps {
  id?: string;
  value: string | number | null | undefined;
  /**
   * Reports text even where the options hold numbers, and an empty string once the choice is taken
   * back.
   */
  onChange: (value: string) => void;
  options: readonly ClinicOption<string | number>[];
  placeholder?: string;
  searchable?: boolean;
  disabled?: boolean;
  'aria-label'?: string;
  /** The choice can be taken back. */
  allowEmpty?: boolean;
  /**
   * Takes the place of the placeholder when the choice may be empty; it is not an entry in the
   * list.
   */
  emptyLabel?: string;
}

/** A long list of answers, each with the code under which people know it. */
export function SearchableSelect(props: SearchableSelectProps) {
  // What remains in the last part, such as the id, the aria-label and whether it can be searched,
  // goes to Select unchanged.
  const { value, onChange, options, placeholder = 'Select…', allowEmpty, emptyLabel = '—', ...field } = props;
  // Code and label are joined into one text, "N · Normal", so a search finds either; without a
  // code the label stands alone. An empty string counts as no choice, while 0 is shown as "0".
  // Deselecting is off by default, because Select would otherwise drop the answer when the chosen
  // entry is pressed again.
  return (
    <Select
      {...field}
      placeholder={allowEmpty ? emptyLabel : placeholder}
      data={options.map(each => ({
        value: String(each.value),
        label: [each.code, each.label].filter(Boolean).join(' · '),
      }))}
      value={value === null || value === undefined || value === '' ? null : String(value)}
      onChange={chosen => onChange(chosen ?? '')}
      allowDeselect={allowEmpty ?? false}
      clearable={allowEmpty}
      nothingFoundMessage="No matches"
    />
  );
}
