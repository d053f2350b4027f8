import { Button, Text } from '@mantine/core';
import { type ReactNode, useState } from 'react';
import { idOf } from '#core/kit/answers';
import { type DateValue, formatDateTime } from '#core/kit/dates';
import { Tag } from '../badges/Tag';
import { Loaded } from '../data/Loaded';
import type { LoadedState } from '../data/useLoaded';
import { ReasonDialog } from '../dialogs/ReasonDialog';
import { PageCard } from '../page/PageCard';
import './entry-log.css';

export interface EntryHead {
  title: string;
  /** When it was done or seen. */
  at?: DateValue;
  by?: string;
  /** Why it no longer holds. It stays readable: somebody may have acted on it. */
  voided?: string;
}

interface EntryLogProps<Entry> {
  title: string;
  /** In the order in which they are shown. */
  from: LoadedState<readonly Entry[]>;
  failed?: string;
  empty: string;
  head: (entry: Entry) => EntryHead;
  /** The word on the button for a new one: "Add note". */
  add?: string;
  /** Writes a new one: an `InlineForm`. Without it the log only shows. */
  form?: (close: () => void) => ReactNode;
  /** Marks an entry as entered in error. */
  onVoid?: (entry: Entry, reason: string) => Promise<unknown>;
  children: (entry: Entry) => ReactNode;
}

/** Entries that are never changed: a new one corrects, and one made in error is marked with its reason. */
export function EntryLog<Entry>(props: EntryLogProps<Entry>) {
  const { title, from, failed, empty, head, add = 'Add entry', form, onVoid, children } = props;
  const [adding, setAdding] = useState(false);
  const [voiding, setVoiding] = useState<Entry>();
  return (
    <PageCard
      title={title}
      count={from.data?.length}
      tools={
        form &&
        !adding && (
          <Button size="xs" variant="default" onClick={() => setAdding(true)}>
            {add}
          </Button>
        )
      }
    >
      {form && adding && <div className="ui-log-new">{form(() => setAdding(false))}</div>}
      <Loaded from={from} failed={failed ?? `${title} could not be loaded.`}>
        {entries =>
          entries.length === 0 ? (
            <Text size="sm" c="dimmed">
              {empty}
            </Text>
          ) : (
            <ol className="ui-log">
              {entries.map((entry, index) => {
                const { title: name, at, by, voided } = head(entry);
                return (
                  <li key={idOf(entry) || index} data-void={voided !== undefined || undefined}>
                    <header>
                      <b>{name}</b>
                      <span>{[at && formatDateTime(at, 'short'), by].filter(Boolean).join(' · ')}</span>
                      {voided === undefined && onVoid && (
                        <Button
                          size="compact-xs"
                          variant="subtle"
                          color="gray"
                          aria-label={`Mark ${name} as entered in error`}
                          onClick={() => setVoiding(entry)}
                        >
                          Entered in error
                        </Button>
                      )}
                    </header>
                    {voided !== undefined && (
                      <p>
                        <Tag color="critical">Entered in error</Tag> {voided}
                      </p>
                    )}
                    <div>{children(entry)}</div>
                  </li>
                );
              })}
            </ol>
          )
        }
      </Loaded>
      {voiding && onVoid && (
        <ReasonDialog
          title={`Mark “${head(voiding).title}” as entered in error?`}
          message="It stays in the record, marked with your reason. This cannot be undone."
          confirmLabel="Mark as error"
          danger
          done="Marked as entered in error"
          reload={from}
          onConfirm={reason => onVoid(voiding, reason)}
          onClose={() => setVoiding(undefined)}
        />
      )}
    </PageCard>
  );
}
