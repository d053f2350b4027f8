/*
 * Offers a button that opens a list of appointment types with a search field in it. The chosen
 * type belongs to the parent and comes back through `value`; the search text and the open state
 * live here. Picking an option reports it, closes the list, which clears the search, and returns
 * the focus to the button.
 */
import { Combobox, Input, InputBase, useCombobox } from '@mantine/core';
import { useState } from 'react';
import { APPOINTMENT_TYPES, COMMON_TYPES } from '../vocabulary';

interface TypePickerProps {
  value: string;
  onChange: (type: string) => void;
}

/** The kind of appointment, found by typing a part of its name. */
export function TypePicker({ value, onChange }: TypePickerProps) {
  const [search, setSearch] = useState('');
  const store = useCombobox({
    // Without this the next opening would still be narrowed to the last search.
    onDropdownClose: () => {
      store.resetSelectedOption();
      setSearch('');
    },
    onDropdownOpen: () => store.focusSearchInput(),
  });
  // Any part of the label will do, in upper or lower case: 'follow' finds 'Follow-up'. An empty
  // search offers all the common types.
  const offered = COMMON_TYPES.filter(({ label }) =>
    label.toLowerCase().includes(search.trim().toLowerCase()),
  );

  const pick = (type: string) => {
    onChange(type);
    store.closeDropdown();
    // The search field had the focus, and is gone. At once: later it would be taken from the next field.
    store.targetRef.current?.focus();
  };
  return (
    <Combobox store={store} onOptionSubmit={pick}>
      <Combobox.Target targetType="button">
        <InputBase
          component="button"
          type="button"
          pointer
          label="Appointment Type"
          withAsterisk
          rightSection={<Combobox.Chevron />}
          rightSectionPointerEvents="none"
          onClick={() => store.toggleDropdown()}
        >
          {APPOINTMENT_TYPES.label(value) || <Input.Placeholder>Select Appointment</Input.Placeholder>}
        </InputBase>
      </Combobox.Target>
      <Combobox.Dropdown>
        <Combobox.Search
          aria-label="Search appointment types"
          placeholder="Search appointment..."
          value={search}
          onChange={event => {
            setSearch(event.currentTarget.value);
            // The list has just changed, and a position kept from before could stand for another
            // option.
            store.updateSelectedOptionIndex();
          }}
        />
        <Combobox.Options mah={260} style={{ overflowY: 'auto' }} aria-label="Appointment types">
          {offered.map(({ value: type, label }) => (
            <Combobox.Option key={type} value={type} active={type === value}>
              {label}
            </Combobox.Option>
          ))}
          {offered.length === 0 && <Combobox.Empty>No types found</Combobox.Empty>}
        </Combobox.Options>
      </Combobox.Dropdown>
    </Combobox>
  );
}
