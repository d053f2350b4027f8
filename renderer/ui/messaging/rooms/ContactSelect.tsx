/*
 * A search field that picks people from a list loaded by its parent. The parent owns the chosen
 * people, and only the typed text is kept here. Mantine's select works with ids, so `byId` turns
 * them back into people for drawing and for `onChange`.
 */
import { MultiSelect } from '@mantine/core';
import { useState } from 'react';
import type { LoadedState } from '../../data/useLoaded';
import { ListMessage } from '../../inputs/ListMessage';
import { PersonCell } from '../../people/PersonCell';
import type { ChatContact } from '../services/chatPeople';
import { suggestContacts } from './roomRules';

interface ContactSelectProps {
  label: string;
  people: LoadedState<ChatContact[]>;
  /** People not to offer. */
  without: readonly string[];
  /**
   * At most one person can be picked.
   */
  one?: boolean;
  chosen: readonly ChatContact[];
  onChange: (chosen: ChatContact[]) => void;
}

/** Finds people by their names. */
export function ContactSelect({ label, people, without, one, chosen, onChange }: ContactSelectProps) {
  const [search, setSearch] = useState('');
  // Empty while loading or after a failure, so the field can be drawn at once.
  const known = people.data ?? [];
  // Applied to the suggestions alone; somebody already chosen is not removed by it.
  const excluded = new Set(without);
  // The chosen are included, so that their names still show when the loaded list lacks them. One
  // entry per id, and on a double the chosen one wins.
  const byId = new Map([...known, ...chosen].map(person => [person.id, person]));
  return (
    <MultiSelect
      label={label}
      placeholder={chosen.length === 0 ? 'Search by name' : undefined}
      description={people.loading ? 'Loading people…' : undefined}
      error={people.error && !people.data ? 'The people could not be loaded.' : undefined}
      searchable
      searchValue={search}
      onSearchChange={setSearch}
      // Only what was typed is answered: an open list would cover the buttons below it.
      dropdownOpened={search.trim() !== ''}
      onDropdownClose={() => setSearch('')}
      hidePickedOptions
      maxValues={one ? 1 : undefined}
      clearable
      comboboxProps={{ zIndex: 1100 }}
      nothingFoundMessage={<ListMessage>Nobody of this name.</ListMessage>}
      data={[...byId.values()].map(({ id, displayName }) => ({ value: id, label: displayName }))}
      filter={() =>
        suggestContacts(known, search, excluded).map(({ id, displayName }) => ({
          value: id,
          label: displayName,
        }))
      }
      renderOption={({ option }) => (
        <PersonCell name={byId.get(option.value)?.displayName ?? ''} detail={byId.get(option.value)?.role} />
      )}
      value={chosen.map(({ id }) => id)}
      onChange={ids => {
        // The list is open only while there is search text, so clearing it also closes the list
        // after a pick.
        setSearch('');
        // An id without a known person is left out instead of passing on undefined.
        onChange(ids.flatMap(id => byId.get(id) ?? []));
      }}
      mb="md"
    />
  );
}
