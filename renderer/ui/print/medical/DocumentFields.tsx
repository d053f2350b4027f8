import { Checkbox, Select, SimpleGrid, TagsInput, Textarea, TextInput, Title } from '@mantine/core';
import { DateInput } from '../../inputs/DateInput';
import { DateTimeInput } from '../../inputs/DateTimeInput';
import { TimeInput } from '../../inputs/TimeInput';
import { BillLines } from './BillLines';
import {
  type DocumentField,
  type DocumentSection,
  type FormValue,
  type FormValues,
  isBillLine,
} from './medicalDocument';

interface DocumentFieldsProps {
  sections: readonly DocumentSection[];
  values: FormValues;
  onChange: (fields: FormValues) => void;
}

const TYPED: Partial<Record<DocumentField['kind'], typeof DateInput | typeof DateTimeInput>> = {
  day: DateInput,
  moment: DateTimeInput,
  time: TimeInput,
};

/** The inputs of a medical document, in the order in which they stand on paper. */
export const DocumentFields = ({ sections, values, onChange }: DocumentFieldsProps) =>
  sections.map(({ title, fields }, place) => (
    <section key={title} className="md-section">
      <Title order={3}>{title}</Title>
      <SimpleGrid cols={{ base: 1, '560px': 2 }} type="container" spacing="md">
        {fields.map((field, at) => (
          <Field
            key={field.name}
            isFirst={place + at === 0}
            field={field}
            value={values[field.name]}
            onChange={value => onChange({ [field.name]: value })}
          />
        ))}
      </SimpleGrid>
    </section>
  ));

interface FieldProps {
  /** It has the focus when the document opens. */
  isFirst: boolean;
  field: DocumentField;
  value: FormValue | undefined;
  onChange: (value: FormValue) => void;
}

function Field({ isFirst, field, value, onChange }: FieldProps) {
  const { kind, label, options = [], unit } = field;
  if (kind === 'check') {
    return (
      <Checkbox
        label={label}
        className="md-check"
        checked={value === true}
        onChange={event => onChange(event.currentTarget.checked)}
      />
    );
  }
  if (kind === 'bill') {
    const lines = Array.isArray(value) ? value.filter(isBillLine) : [];
    return <BillLines label={label} lines={lines} onChange={onChange} />;
  }
  if (kind === 'list') {
    return (
      <TagsInput
        label={label}
        data={[...options]}
        value={Array.isArray(value) ? value.filter(each => typeof each === 'string') : []}
        onChange={onChange}
      />
    );
  }
  const text = typeof value === 'string' ? value : '';
  if (kind === 'choice') {
    // What another screen filled in stays, though the list lacks it.
    const data = text && !options.includes(text) ? [text, ...options] : [...options];
    return (
      <Select
        label={label}
        data={data}
        value={text || null}
        clearable
        onChange={next => onChange(next ?? '')}
      />
    );
  }
  if (kind === 'long') {
    return (
      <Textarea
        label={label}
        className="md-wide"
        autosize
        minRows={2}
        value={text}
        onChange={event => onChange(event.currentTarget.value)}
      />
    );
  }
  const Typed = TYPED[kind];
  if (Typed) {
    return (
      <Typed
        label={label}
        max=""
        data-autofocus={isFirst || undefined}
        value={text}
        onChange={event => onChange(event.target.value)}
      />
    );
  }
  return (
    <TextInput
      label={label}
      readOnly={kind === 'sum'}
      variant={kind === 'sum' ? 'filled' : undefined}
      data-autofocus={isFirst || undefined}
      value={text}
      rightSection={unit}
      rightSectionWidth={unit ? 44 : undefined}
      onChange={event => onChange(event.currentTarget.value)}
    />
  );
}
