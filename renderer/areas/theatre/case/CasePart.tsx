import { Button } from '@mantine/core';
import type { ReactNode } from 'react';
import { Loaded } from '#ui/data/Loaded';
import type { LoadedState } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';

interface CasePartProps<Row> {
  title: string;
  count?: number;
  from: LoadedState<Row[]>;
  failed: string;
  empty: string;
  /** "+ Add Order"; left out for those who may not. */
  add: string | false;
  onAdd: () => void;
  /** The form of a new entry, or of one that is changed, while it is open. */
  form: ReactNode;
  /** What is said above all entries. */
  note?: ReactNode;
  children: (rows: Row[]) => ReactNode;
}

/** A part of the theatre record that is a list of entries, with the form of the next one above them. */
export function CasePart<Row>(props: CasePartProps<Row>) {
  const { title, count, from, failed, empty, add, onAdd, form, note, children } = props;
  return (
    <PageCard
      title={title}
      count={count}
      tools={
        add &&
        !form && (
          <Button size="xs" variant="default" onClick={onAdd}>
            {add}
          </Button>
        )
      }
    >
      {note}
      {form && <div className="tbd-new">{form}</div>}
      <Loaded from={from} failed={failed} empty={<p className="tbd-none">{empty}</p>}>
        {children}
      </Loaded>
    </PageCard>
  );
}
