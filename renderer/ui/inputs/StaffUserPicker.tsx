/*
 * Searches the directory while somebody types and hands the picked person to the caller, reduced
 * to user id, name and role. No choice is kept: after a pick the box is empty and ready for the
 * next person. Whether the list is open is worked out from focus and text, so clearing the text is
 * also what closes it.
 */
import { Combobox, Text, TextInput, useCombobox } from '@mantine/core';
import { IconSearch } from '@tabler/icons-react';
import { useState } from 'react';
import { asText, firstOf, isRecord } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { ListMessage } from './ListMessage';
import { searchStaffDirectory, staffDisplayName } from './staffDirectory';
import { useSearch } from './useSearch';

export interface PickedStaffUser {
  userId: string;
  name: string;
  role: string;
}

interface StaffUserPickerProps {
  onPick: (person: PickedStaffUser) => void;
  /** People not to offer, such as those who are members already. */
  excludeUserIds?: readonly string[];
  placeholder?: string;
}

/**
 * A role or department may be plain text or a record; of a record its name or title is taken, so {
 * name: 'Nurse' } reads "Nurse".
 */
const wordOf = (value: unknown) => asText(isRecord(value) ? firstOf(value.name, value.title) : value);

/** Searches the staff directory for people who have a user account. */
export function StaffUserPicker(props: StaffUserPickerProps) {
  const { onPick, excludeUserIds = [], placeholder = 'Search staff by name' } = props;
  const [text, setText] = useState('');
  const [focused, setFocused] = useState(false);
  const found = useSearch(text, searchStaffDirectory);
  // Blanks at the ends don't count: " a " is one character and keeps the list closed.
  const opened = focused && text.trim().length >= 2;
  // The store only reports that it wants to close. Emptying the text answers that, since its
  // length then falls below 2; a wish to open is ignored.
  const store = useCombobox({ opened, onOpenedChange: next => !next && setText(''), loop: false });
  // Whoever has no user id is left out, because `onPick` has to pass one on.
  const offered = found.items.filter(({ userId }) => userId && !excludeUserIds.includes(userId));

  const pick = (userId: string) => {
    // Looked up among those offered, so an excluded person can't be picked.
    const person = offered.find(each => each.userId === userId);
    setText('');
    if (person) onPick({ userId, name: staffDisplayName(person), role: wordOf(person.role) });
  };
  // The last sentence also stands where people were found but each was left out for want of an
  // account or by `excludeUserIds`.
  const message = () => {
    if (found.searching) return 'Searching…';
    if (found.error) return apiErrorMessage(found.error, 'The staff could not be searched.');
    return 'No matching staff with a user account.';
  };

  // While the list is closed, `readOnly` keeps Combobox from acting on keys; the text box itself
  // stays editable.
  return (
    <Combobox store={store} onOptionSubmit={pick} readOnly={!opened} zIndex={1100}>
      <Combobox.Target withExpandedAttribute>
        <TextInput
          aria-label="Search staff"
          placeholder={placeholder}
          leftSection={<IconSearch size={16} />}
          value={text}
          onChange={event => {
            setText(event.currentTarget.value);
            // Otherwise Enter could take a row highlighted for the text before.
            store.resetSelectedOption();
          }}
          onFocus={() => setFocused(true)}
          onBlur={() => setFocused(false)}
        />
      </Combobox.Target>
      <Combobox.Dropdown>
        <Combobox.Options mah={250} style={{ overflowY: 'auto' }} aria-label="Staff">
          {offered.length === 0 && <ListMessage>{message()}</ListMessage>}
          {offered.map(person => (
            <Combobox.Option key={person.userId} value={person.userId!}>
              <Text size="sm" fw={600}>
                {staffDisplayName(person)}
              </Text>
              <Text size="xs" c="dimmed">
                {[wordOf(person.role), wordOf(person.department)].filter(Boolean).join(' · ')}
              </Text>
            </Combobox.Option>
          ))}
        </Combobox.Options>
      </Combobox.Dropdown>
    </Combobox>
  );
}
