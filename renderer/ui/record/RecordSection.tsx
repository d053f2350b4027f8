import { Button, Group, Text } from '@mantine/core';
import { type ReactNode, useState } from 'react';
import { Loaded } from '../data/Loaded';
import type { LoadedState } from '../data/useLoaded';
import { PageCard } from '../page/PageCard';

interface RecordSectionProps<Row> {
  title: string;
  /** The one record of its kind, or null where there is none yet. */
  from: LoadedState<Row | null>;
  failed?: string;
  /** "No anaesthesia assessment yet." */
  empty: string;
  /** The words on its buttons: "Record assessment". */
  add?: string;
  edit?: string;
  /** Fills it in or changes it: an `InlineForm`. Without it the section only shows. */
  form?: (record: Row | null, close: () => void) => ReactNode;
  /** With the form, in which somebody was cut short. */
  startsOpen?: boolean;
  children: (record: Row) => ReactNode;
}

/** The one record that belongs to a case: missing, shown or being filled in. */
export function RecordSection<Row>(props: RecordSectionProps<Row>) {
  const { title, from, failed, empty, add = 'Add', edit = 'Edit', form, children } = props;
  const [editing, setEditing] = useState(props.startsOpen ?? false);
  const change = form && !editing && from.data && (
    <Button size="xs" variant="default" onClick={() => setEditing(true)}>
      {edit}
    </Button>
  );
  return (
    <PageCard title={title} tools={change}>
      <Loaded from={from} failed={failed ?? `${title} could not be loaded.`}>
        {record => {
          if (form && editing) return form(record, () => setEditing(false));
          if (record) return children(record);
          return (
            <Group justify="space-between">
              <Text size="sm" c="dimmed">
                {empty}
              </Text>
              {form && (
                <Button size="xs" onClick={() => setEditing(true)}>
                  {add}
                </Button>
              )}
            </Group>
          );
        }}
      </Loaded>
    </PageCard>
  );
}
