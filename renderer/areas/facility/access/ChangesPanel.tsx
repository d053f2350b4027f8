/*
 * Lists the unsaved access changes of one person in two groups, rights gained and rights lost,
 * with an undo for one line, a discard for the whole list and the save. The lines are worked out
 * anew on each render from the saved and the edited state, so the panel holds no state of its own.
 * Undo and discard only alter the edits inside the access object, and the list follows from that.
 */
import { Button, UnstyledButton } from '@mantine/core';
import { IconArrowBackUp, IconMinus, IconPlus } from '@tabler/icons-react';
import { ActionError } from '#ui/data/ActionError';
import { PageCard } from '#ui/page/PageCard';
import { type ChangeInWords, changesInWords, type Edits } from './accessRules';
import type { PersonAccessState } from './usePersonAccess';

/**
 * Builds a new object and leaves the given one untouched: { a: true, b: false } without ['a']
 * becomes { b: false }. Ids that have no edit are ignored.
 */
const without = (edits: Edits, ids: readonly string[]): Edits =>
  Object.fromEntries(Object.entries(edits).filter(([id]) => !ids.includes(id)));

interface ChangesPanelProps {
  name: string;
  access: PersonAccessState;
}

/** Everything that a save would change, in words. */
export function ChangesPanel({ name, access }: ChangesPanelProps) {
  const { rows, saved, edited, setEdits, save, isChanged } = access;
  const changes = changesInWords(rows, saved, edited);
  // One line may stand for several permissions, as a screen with its tasks does, so they leave the
  // edits together.
  const undo = ({ permissions, operation }: ChangeInWords) =>
    setEdits(now => ({
      permissions: without(now.permissions, permissions),
      operations: without(now.operations, operation ? [operation] : []),
    }));
  // Returns null for an empty group, so that no heading stands over an empty list.
  const list = (gives: boolean) => {
    const part = changes.filter(change => change.gives === gives);
    if (part.length === 0) return null;
    return (
      <>
        <h3>
          {name} {gives ? 'will be able to' : 'will no longer be able to'}
        </h3>
        <ul>
          {part.map(change => (
            <li key={change.key} data-gives={gives || undefined}>
              {gives ? <IconPlus size={16} /> : <IconMinus size={16} />}
              <span>
                <b>{change.title}</b>
                {change.more && <small>{change.more}</small>}
              </span>
              <UnstyledButton
                aria-label={`Undo: ${change.title}`}
                title="Undo this change"
                disabled={save.busy}
                onClick={() => undo(change)}
              >
                <IconArrowBackUp size={16} />
              </UnstyledButton>
            </li>
          ))}
        </ul>
      </>
    );
  };
  return (
    <PageCard title="Not saved yet" count={changes.length || undefined}>
      <div className="ac-changes">
        <ActionError of={save} />
        {list(true)}
        {list(false)}
        <p>{isChanged ? 'Everything else stays as it is.' : 'Nothing is changed.'}</p>
        {isChanged && (
          <div>
            <Button
              variant="default"
              disabled={save.busy}
              onClick={() => {
                // The error belongs to a save of edits that are dropped here, so it goes with
                // them.
                save.clearError();
                setEdits({ permissions: {}, operations: {} });
              }}
            >
              Discard
            </Button>
            <Button loading={save.busy} onClick={() => save.run()}>
              {changes.length === 1 ? 'Save 1 change' : `Save ${changes.length} changes`}
            </Button>
          </div>
        )}
      </div>
    </PageCard>
  );
}
