/*
 * Lets somebody write a diagnosis or pick a coded one, while the parent owns both the text and the
 * picked item. Typing reports the raw text without an item and also feeds `typed`, which drives
 * the search. Submitting an option goes through `pick`, which reports the new choice and empties
 * `typed`, and that closes the list.
 */
import { Combobox, Text, TextInput, type TextInputProps, useCombobox } from '@mantine/core';
import { useState } from 'react';
import { type DiagnosisOption, formatDiagnosisCodes } from './diagnosis/diagnosisOption';
import { OFFLINE_NOTE } from './diagnosis/searchDiagnoses';
import { useDiagnosisSearch } from './diagnosis/useDiagnosisSearch';

type FieldProps = Pick<
  TextInputProps,
  'label' | 'description' | 'error' | 'required' | 'disabled' | 'id' | 'autoFocus' | 'w' | 'mb'
>;

/**
 * Stands as the value of the last option. `pick` looks it up among the found ids, finds nothing
 * and so takes the free text; it must therefore differ from every diagnosis id.
 */
const AS_WRITTEN = 'as written';

interface DiagnosisComboboxProps extends FieldProps {
  /** What stands in the field: the words of the picked diagnosis, or free text. */
  value: string;
  /** The picked diagnosis, or nothing while the text is free. */
  item?: DiagnosisOption | null;
  /**
   * Called at each keystroke with null as the item, so editing a picked diagnosis drops its code
   * at once.
   */
  onChange: (text: string, item: DiagnosisOption | null) => void;
  placeholder?: string;
  className?: string;
}

export function DiagnosisLine({ option }: { option: DiagnosisOption }) {
  const codes = formatDiagnosisCodes(option);
  return (
    <>
      {option.label}
      {codes && (
        <Text size="xs" c="dimmed">
          {codes}
        </Text>
      )}
    </>
  );
}

export const OfflineNote = () => (
  <Text size="xs" c="yellow.8" mt={4} role="status">
    {OFFLINE_NOTE}
  </Text>
);

/** One diagnosis, coded where it is picked from the list; what is typed stands too. Works without the server. */
export function DiagnosisCombobox(props: DiagnosisComboboxProps) {
  const { value, item, onChange, placeholder, className = 'dc-input', ...field } = props;
  // Only what is typed is searched for: a text that was there before needs no list.
  const [typed, setTyped] = useState('');
  // Says only that the list may open: focus sets it even when nothing has been typed, and
  // `hasList` decides the rest.
  const [open, setOpen] = useState(false);
  const found = useDiagnosisSearch(typed);
  const written = typed.trim();
  // Counted after trimming: "a " is one character and opens nothing. A finished search without
  // results still opens the list, because the option to keep the text as written is there.
  const hasList = written.length >= 2 && !found.searching;
  const list = useCombobox({ opened: open && hasList, onOpenedChange: setOpen, loop: false });
  const codes = formatDiagnosisCodes(item);

  const type = (text: string) => {
    onChange(text, null);
    setTyped(text);
    setOpen(true);
    // The highlight belonged to the results of the earlier text; kept, Enter could submit an
    // option nobody chose for the new one.
    list.resetSelectedOption();
  };
  const pick = (id: string) => {
    const option = found.items.find(each => each.id === id);
    if (option) onChange(option.label, option);
    else onChange(written, null);
    // With `typed` empty, `hasList` is false, so focusing the field again doesn't reopen the list
    // for the text just picked.
    setTyped('');
    setOpen(false);
  };

  return (
    <div>
      <Combobox store={list} onOptionSubmit={pick} readOnly={!open || !hasList}>
        <Combobox.Target withExpandedAttribute>
          <TextInput
            {...field}
            className={className}
            value={value}
            placeholder={placeholder}
            aria-label={field.label ? undefined : (placeholder ?? 'Diagnosis')}
            onChange={event => type(event.currentTarget.value)}
            onFocus={() => setOpen(true)}
            onBlur={() => setOpen(false)}
          />
        </Combobox.Target>
        <Combobox.Dropdown>
          <Combobox.Options mah={280} style={{ overflowY: 'auto' }} aria-label="Diagnoses">
            {found.items.map(option => (
              <Combobox.Option key={option.id} value={option.id} active={option.id === item?.id}>
                <DiagnosisLine option={option} />
              </Combobox.Option>
            ))}
            <Combobox.Option value={AS_WRITTEN}>Use “{written}” as written (no ICD code)</Combobox.Option>
          </Combobox.Options>
          {found.offline && (
            <Combobox.Footer>
              <OfflineNote />
            </Combobox.Footer>
          )}
        </Combobox.Dropdown>
      </Combobox>
      {codes && (
        <Text size="xs" c="dimmed" mt={4}>
          Coded: {codes}
        </Text>
      )}
      {found.offline && !(open && hasList) && <OfflineNote />}
    </div>
  );
}
