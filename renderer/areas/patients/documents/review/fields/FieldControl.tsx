/*
 * Renders the input for one value of a document under review and picks the control by the type of
 * the field: a tall text box, a pair of boxes for date and time, a list, or a plain text box for
 * the rest. The value is a string that belongs to the caller; edits go out through onWrite and
 * come back as the next value. Only the date and time pair keeps state of its own, for halves that
 * are still being typed.
 */
import { Group, NativeSelect, Textarea, TextInput, type TextInputProps } from '@mantine/core';
import { useState } from 'react';
import type { TemplateField } from '../../../services/documentReviewRecord';
import { joinDateTime, parsePaperBoolean, splitDateTime } from '../../../services/paperValues';
import { matchOption } from '../../../services/templateRules';

interface FieldControlProps {
  id: string;
  field: TemplateField;
  value: string;
  readOnly: boolean;
  hasProblem: boolean;
  describedBy?: string;
  onWrite: (value: string) => void;
}

/**
 * Marks the list entry for a text that fits no option. It is no value of the field, so the list's
 * onChange drops it instead of writing it.
 */
const AS_WRITTEN = '__as-written__';
const NONE = { value: '', label: '—' };

/** A list whose first entries are "nothing" and, where it is no option, what stands on the paper. */
function optionsWith(
  options: readonly { value: string; label: string }[],
  written: string,
  chosen: string | undefined,
  hint: string,
) {
  // A blank text is not strange; it selects the "nothing" entry. With written "maybe" and chosen
  // undefined the list is —, “maybe” (as written), Yes, No, and the second entry is selected, so
  // the reader sees what was on the paper.
  const isStrange = written.trim() !== '' && chosen === undefined;
  const asWritten = isStrange ? [{ value: AS_WRITTEN, label: `“${written}” (as written${hint})` }] : [];
  return { data: [NONE, ...asWritten, ...options], value: isStrange ? AS_WRITTEN : (chosen ?? '') };
}

const YES_NO = [
  { value: 'yes', label: 'Yes' },
  { value: 'no', label: 'No' },
];

/** The input for one value, in the form that its type asks for. */
export function FieldControl(props: FieldControlProps) {
  const { id, field, value, readOnly, hasProblem, describedBy, onWrite } = props;
  const common = { id, size: 'sm', error: hasProblem, 'aria-describedby': describedBy } as const;
  const text = { ...common, readOnly, autoComplete: 'off', required: field.required, withAsterisk: false };

  if (field.type === 'longtext') {
    return (
      <Textarea {...text} rows={3} value={value} onChange={event => onWrite(event.currentTarget.value)} />
    );
  }
  if (field.type === 'datetime')
    return <DateTimeBoxes {...text} field={field} value={value} onWrite={onWrite} />;
  const isYesNo = field.type === 'boolean';
  // A choice field with an optionsSource, or without options of its own, is not caught here and
  // ends as free text below.
  if (isYesNo || (field.type === 'choice' && !field.optionsSource && field.options?.length)) {
    const meant = parsePaperBoolean(value);
    const list = isYesNo
      ? optionsWith(YES_NO, value, meant === undefined ? undefined : meant ? 'yes' : 'no', '')
      : optionsWith(field.options ?? [], value, matchOption(field, value), ' — pick one');
    const chosen = list.data.find(each => each.value === list.value);
    // A select has no read-only state in HTML, so a locked value is shown as the label of its
    // entry in a text box.
    if (readOnly) return <TextInput {...text} value={chosen?.label ?? ''} />;
    return (
      <NativeSelect
        {...common}
        {...list}
        onChange={event => event.currentTarget.value !== AS_WRITTEN && onWrite(event.currentTarget.value)}
      />
    );
  }
  // Sets only the keyboard hint; letters can still be typed and are written as they are. The space
  // for a unit grows with its text: 16 plus 8 for each character, so four characters get 48.
  const isNumber = field.type === 'integer' || field.type === 'number';
  return (
    <TextInput
      {...text}
      inputMode={isNumber ? 'decimal' : undefined}
      placeholder={{ date: 'dd/mm/yyyy', time: 'hh:mm' }[field.type]}
      rightSection={field.unit && <span className="rv-unit">{field.unit}</span>}
      rightSectionWidth={field.unit ? 16 + field.unit.length * 8 : undefined}
      rightSectionPointerEvents="none"
      value={value}
      onChange={event => onWrite(event.currentTarget.value)}
    />
  );
}

interface DateTimeBoxesProps extends Pick<TextInputProps, 'id' | 'size' | 'error' | 'readOnly' | 'required'> {
  field: TemplateField;
  value: string;
  onWrite: (value: string) => void;
}

/**
 * The id is taken out of the rest so that only the date box carries it and the outer label points
 * there. The time box gets its name from aria-label.
 */
function DateTimeBoxes({ field, value, onWrite, id, ...input }: DateTimeBoxesProps) {
  // These halves count only while they join to the current value. When the value changes from
  // elsewhere, they no longer match and the split value is shown instead.
  const [typed, setTyped] = useState({ date: '', time: '' });
  // Half a date may look like a date and a time: while it is typed it stays in its box.
  const parts = joinDateTime(typed) === value ? typed : splitDateTime(value);
  const write = (change: Partial<typeof parts>) => {
    // Starts from what is shown, not from typed, which is still empty for a loaded value. Changing
    // only the time therefore keeps the date.
    const next = { ...parts, ...change };
    setTyped(next);
    onWrite(joinDateTime(next));
  };
  return (
    <Group gap="xs" wrap="nowrap">
      <TextInput
        {...input}
        id={id}
        flex={3}
        placeholder="dd/mm/yyyy"
        value={parts.date}
        onChange={event => write({ date: event.currentTarget.value })}
      />
      <TextInput
        {...input}
        flex={2}
        aria-label={`${field.label} time`}
        placeholder="hh:mm"
        value={parts.time}
        onChange={event => write({ time: event.currentTarget.value })}
      />
    </Group>
  );
}
