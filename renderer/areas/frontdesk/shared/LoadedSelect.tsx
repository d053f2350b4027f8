import { Select, type SelectProps, UnstyledButton } from '@mantine/core';
import type { LoadedState } from '#ui/data/useLoaded';

export interface Choice {
  value: string;
  label: string;
}

interface LoadedSelectProps extends Omit<SelectProps, 'data' | 'value' | 'onChange'> {
  from: LoadedState<Choice[]>;
  /** Plural, for the messages: "departments". */
  what: string;
  value: string;
  onChange: (value: string) => void;
}

/** A choice from a list of the server's: a list that could not be loaded says so instead of looking empty. */
export function LoadedSelect({ from, what, value, onChange, error, ...field }: LoadedSelectProps) {
  const failed = Boolean(from.error) && !from.data;
  return (
    <Select
      searchable
      nothingFoundMessage={from.loading ? 'Loading…' : `No ${what} available`}
      {...field}
      data={from.data ?? []}
      value={value || null}
      onChange={next => onChange(next ?? '')}
      error={
        failed ? (
          <>
            The {what} could not be loaded.{' '}
            <UnstyledButton fz="inherit" fw={600} td="underline" onClick={() => void from.reload()}>
              Try again
            </UnstyledButton>
          </>
        ) : (
          error
        )
      }
    />
  );
}
