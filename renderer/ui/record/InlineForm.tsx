import { Button, Group } from '@mantine/core';
import type { ReactNode } from 'react';
import { ActionError } from '../data/ActionError';
import { FromItsTop } from '../data/FromItsTop';
import { Held } from '../dialogs/Dialog';
import { LEAVES_FORM } from '../dialogs/innerForm';
import type { Draft } from '../dialogs/useDraft';

interface InlineFormProps {
  /** From `useDraft`. */
  draft: Draft;
  submit: string;
  /** False while it can't be sent as it stands. */
  ready?: boolean;
  /** Without it the form always stands there. */
  onClose?: () => void;
  children: ReactNode;
}

/** A form in the middle of a page, as `FormDialog` is one above it. */
export function InlineForm({ draft, submit, ready = true, onClose, children }: InlineFormProps) {
  return (
    <form onSubmit={draft.submit} noValidate>
      {onClose && <FromItsTop />}
      <ActionError of={draft} />
      <Held while={draft.busy}>{children}</Held>
      <Group justify="flex-end" gap="xs">
        {onClose && (
          <Button
            {...LEAVES_FORM}
            variant="default"
            disabled={draft.busy}
            onClick={() => draft.leave(onClose)}
          >
            Cancel
          </Button>
        )}
        <Button type="submit" loading={draft.busy} disabled={!ready}>
          {submit}
        </Button>
      </Group>
    </form>
  );
}
