import { Select, UnstyledButton } from '@mantine/core';
import type { LoadedState } from '#ui/data/useLoaded';

export interface PickedPerson {
  id: string;
  name: string;
}

export type LoadedList = Pick<LoadedState<unknown>, 'data' | 'error' | 'reload'>;

interface PersonPickerProps {
  label: string;
  placeholder: string;
  value: string;
  onChange: (id: string) => void;
  doctorsList?: readonly PickedPerson[];
  /** How far the list was loaded: one that could not be is not empty. */
  from?: LoadedList;
  /** How the record names the chosen person, where the list does not know them. */
  chosenName?: string;
  emptyText?: string;
  hint?: string;
}

/** Chooses one of a few people by searching in their names. */
export function PersonPicker(props: PersonPickerProps) {
  const { label, placeholder, value, onChange, doctorsList = [], chosenName } = props;
  const { emptyText = 'No matches found', hint, from } = props;
  const isMissing = from !== undefined && from.data === undefined;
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
      disabled={isMissing && !from.error}
      error={
        isMissing &&
        from.error !== null && (
          <>
            The list could not be loaded.{' '}
            <UnstyledButton fz="inherit" fw={600} td="underline" onClick={() => void from.reload()}>
              Try again
            </UnstyledButton>
          </>
        )
      }
      searchable
      clearable
    />
  );
}
