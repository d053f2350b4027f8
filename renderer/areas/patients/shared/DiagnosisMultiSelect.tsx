/*
 * Edits a list of diagnoses that the parent owns: each change is handed up as a new list, and only
 * the text being typed is kept here. That text drives the search, and a submitted option goes
 * through `toggle`, which adds or removes it. With `freeText`, Enter or leaving the field adds the
 * text itself. The same field serves coded picks alone or, as `CodedDiagnosisListInput`, both
 * kinds of entry.
 */
import { Combobox, Group, Pill, PillsInput, Text, UnstyledButton, useCombobox } from '@mantine/core';
import { IconCheck } from '@tabler/icons-react';
import { type KeyboardEvent, type ReactNode, useState } from 'react';
import { ListMessage } from '#ui/inputs/ListMessage';
import { DiagnosisLine, OfflineNote } from './DiagnosisCombobox';
import type { DiagnosisOption } from './diagnosis/diagnosisOption';
import {
  holds,
  type ListedDiagnosis,
  listedFromOption,
  withDiagnosis,
  withoutDiagnosis,
} from './diagnosis/listedDiagnosis';
import { OFFLINE_NOTE } from './diagnosis/searchDiagnoses';
import { useDiagnosisSearch } from './diagnosis/useDiagnosisSearch';

interface DiagnosisMultiSelectProps {
  label?: ReactNode;
  description?: ReactNode;
  value: readonly ListedDiagnosis[];
  onChange: (list: ListedDiagnosis[]) => void;
  placeholder?: string;
  disabled?: boolean;
  /** Enter takes a text that is in no list as it stands. */
  freeText?: boolean;
}

/** Several diagnoses, each an entry of its own, whatever commas its name holds. */
export function DiagnosisMultiSelect(props: DiagnosisMultiSelectProps) {
  const { label, description, value, onChange, disabled, freeText = false } = props;
  // Also names the field for screen readers when the label isn't a plain string, even while
  // entries hide the placeholder.
  const { placeholder = 'Search diagnosis or ICD-10 code...' } = props;
  const [typed, setTyped] = useState('');
  // Closing drops the highlight, so a later Enter takes the typed text instead of an option that
  // is no longer in view.
  const list = useCombobox({ onDropdownClose: () => list.resetSelectedOption(), loop: false });
  const found = useDiagnosisSearch(typed, 8);
  const text = typed.trim();

  // Picking an entry that stands there without its code adds the code.
  const isChosen = ({ label: name, icdCode }: DiagnosisOption) =>
    holds(value, name, icdCode ? { coded: true } : undefined);
  // Runs for a click and for Enter on a highlighted option. An id that is no longer among the
  // results changes nothing and leaves the typed text standing. Removal goes by name, as it does
  // for the button on a pill.
  const toggle = (id: string) => {
    const option = found.items.find(each => each.id === id);
    if (!option) return;
    const entry = listedFromOption(option);
    onChange(isChosen(option) ? withoutDiagnosis(value, entry.name) : withDiagnosis(value, entry));
    setTyped('');
  };
  // Runs on blur. Typed text becomes an entry with `freeText` and is dropped without it; after a
  // pick `typed` is already empty, so nothing is added twice. "Clear all" prevents the default of
  // its mouse press to keep the focus here, or this would run before the list is emptied.
  const leave = () => {
    if (freeText && text) onChange(withDiagnosis(value, { name: text }));
    setTyped('');
    list.closeDropdown();
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // Looks at the untrimmed text: with a single space typed, Backspace deletes the space and not
    // the last diagnosis.
    if (event.key === 'Backspace' && typed === '' && value.length > 0) onChange(value.slice(0, -1));
    if (event.key !== 'Enter') return;
    // Enter belongs to this field as long as something is typed in it, not to the form around it.
    if (text) event.preventDefault();
    // A highlighted option is submitted by the combobox itself on Enter. Adding the text as well
    // would make two changes from the same `value`, and the later one would overwrite the earlier.
    if (freeText && text && list.getSelectedOptionIndex() < 0) {
      onChange(withDiagnosis(value, { name: text }));
      setTyped('');
    }
  };

  // Shown only when there are no results, and the order matters: a running search is named before
  // "no match" can be claimed, and so is being offline, where an empty result proves less. When
  // offline results do exist, the footer carries the note instead.
  const message = () => {
    if (text.length < 2) return 'Type at least 2 letters to search — by name or ICD-10 code';
    if (found.searching) return 'Searching…';
    if (found.offline) return OFFLINE_NOTE;
    return `No diagnosis matches “${text}”${freeText ? '. Press Enter to add it as typed.' : ''}`;
  };

  // The dropdown is anchored to the whole box of pills, while keys are heard on the text field
  // inside it.
  return (
    <Combobox store={list} onOptionSubmit={toggle} disabled={disabled}>
      <Combobox.DropdownTarget>
        <PillsInput
          label={label}
          description={description}
          disabled={disabled}
          onClick={() => list.openDropdown()}
        >
          <Pill.Group>
            {value.map(each => (
              <Pill
                key={each.id ?? each.name}
                withRemoveButton={!disabled}
                removeButtonProps={{ 'aria-label': `Remove ${each.name}` }}
                onRemove={() => onChange(withoutDiagnosis(value, each.name))}
                title={each.name}
                maw="100%"
              >
                {each.name}
                {each.code && (
                  <Text span inherit c="dimmed">
                    {` ${each.code}`}
                  </Text>
                )}
              </Pill>
            ))}
            <Combobox.EventsTarget withExpandedAttribute>
              <PillsInput.Field
                value={typed}
                disabled={disabled}
                placeholder={value.length === 0 ? placeholder : ''}
                aria-label={typeof label === 'string' ? label : placeholder}
                onChange={event => {
                  setTyped(event.currentTarget.value);
                  list.openDropdown();
                  // New text brings new results, so the old highlight has to go; otherwise Enter
                  // would toggle an option instead of taking the text.
                  list.resetSelectedOption();
                }}
                onKeyDown={onKeyDown}
                onFocus={() => list.openDropdown()}
                onBlur={leave}
              />
            </Combobox.EventsTarget>
          </Pill.Group>
        </PillsInput>
      </Combobox.DropdownTarget>
      <Combobox.Dropdown>
        {value.length > 0 && (
          <Combobox.Header>
            <UnstyledButton
              fz="xs"
              c="blue.7"
              onMouseDown={event => event.preventDefault()}
              onClick={() => onChange([])}
            >
              Clear all ({value.length})
            </UnstyledButton>
          </Combobox.Header>
        )}
        <Combobox.Options mah={240} style={{ overflowY: 'auto' }} aria-label="Diagnoses">
          {found.items.map(option => (
            <Combobox.Option key={option.id} value={option.id} active={isChosen(option)}>
              <Group justify="space-between" wrap="nowrap">
                <div>
                  <DiagnosisLine option={option} />
                </div>
                {isChosen(option) && <IconCheck size={16} aria-label="Chosen" />}
              </Group>
            </Combobox.Option>
          ))}
          {found.items.length === 0 && <ListMessage>{message()}</ListMessage>}
        </Combobox.Options>
        {found.offline && found.items.length > 0 && (
          <Combobox.Footer>
            <OfflineNote />
          </Combobox.Footer>
        )}
      </Combobox.Dropdown>
    </Combobox>
  );
}

/** The conditions of a patient record: picked ones carry their code, others stand as typed. */
export const CodedDiagnosisListInput = (props: Omit<DiagnosisMultiSelectProps, 'freeText'>) => (
  <DiagnosisMultiSelect placeholder="Type to search the diagnosis list, or enter text" {...props} freeText />
);
