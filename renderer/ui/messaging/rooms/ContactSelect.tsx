import { MultiSelect } from '@mantine/core';
import type { LoadedState } from '../../data/useLoaded';
import { PersonCell } from '../../people/PersonCell';
import type { ChatContact } from '../services/chatPeople';
import { suggestContacts } from './roomRules';

interface ContactSelectProps {
  label: string;
  people: LoadedState<ChatContact[]>;
  /** People not to offer. */
  without: readonly string[];
  one?: boolean;
  chosen: readonly ChatContact[];
  onChange: (chosen: ChatContact[]) => void;
}

/** Finds people by their names. */
export function ContactSelect({ label, people, without, one, chosen, onChange }: ContactSelectProps) {
  const known = people.data ?? [];
  const excluded = new Set(without);
  const byId = new Map([...known, ...chosen].map(person => [person.id, person]));
  return (
    <MultiSelect
      label={label}
      placeholder={chosen.length === 0 ? 'Search by name' : undefined}
      description={people.loading ? 'Loading people…' : undefined}
      error={people.error && !people.data ? 'The people could not be loaded.' : undefined}
      searchable
      hidePickedOptions
      maxValues={one ? 1 : undefined}
      clearable
      comboboxProps={{ zIndex: 1100 }}
      nothingFoundMessage="Nobody of this name."
      data={[...byId.values()].map(({ id, displayName }) => ({ value: id, label: displayName }))}
      filter={({ search }) =>
        suggestContacts(known, search, excluded).map(({ id, displayName }) => ({
          value: id,
          label: displayName,
        }))
      }
      renderOption={({ option }) => (
        <PersonCell name={byId.get(option.value)?.displayName ?? ''} detail={byId.get(option.value)?.role} />
      )}
      value={chosen.map(({ id }) => id)}
      onChange={ids => onChange(ids.flatMap(id => byId.get(id) ?? []))}
      mb="md"
    />
  );
}
