import { Select } from '@mantine/core';

export interface PickedPerson {
  id: string;
  name: string;
}

interface PersonPickerProps {
  label: string;
  placeholder: string;
  value: string;
  onChange: (id: string) => void;
  doctorsList?: readonly PickedPerson[];
  /** How the record names the chosen person, where the list does not know them. */
  chosenName?: string;
  emptyText?: string;
  hint?: string;
}

/** Chooses one of a few people by searching in their names. */
export function PersonPicker(props: PersonPickerProps) {
  const { label, placeholder, value, onChange, doctorsList = [], chosenName } = props;
  const { emptyText = 'No matches found', hint } = props;
  const isKnown = !value || doctorsList.some(({ id }) => id === value);
  const people = isKnown
    ? doctorsList
    : [{ id: value, name: chosenName || 'Unknown person' }, ...doctorsList];
  return (
    <Select
      label={label}
      description={hint}
      placeholder={placeholder}
      data={people.map(({ id, name }) => ({ value: id, label: name }))}
      value={value || null}
      onChange={id => onChange(id ?? '')}
      nothingFoundMessage={emptyText}
      searchable
      clearable
    />
  );
}
