import { Button, Text } from '@mantine/core';
import { useState } from 'react';
import type { ApiError } from '#core/http/ApiError';
import { asNumber } from '#core/kit/answers';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { Dialog } from '#ui/dialogs/Dialog';
import { fetchReview } from '../../services/documentReviewService';
import { storeCleanCopy } from '../drafts/deviceDrafts';
import { keepMine } from '../drafts/syncDraft';

interface ConflictDialogProps {
  documentId: string;
  /** The other reviewer's revision. */
  revision: number;
  onClose: () => void;
  onSettled: () => void;
}

/** Two reviewers have changed one document: a person decides whose version counts. */
export function ConflictDialog({ documentId, revision, onClose, onSettled }: ConflictDialogProps) {
  const [newest, setNewest] = useState(revision);
  const mine = useAction(
    async () => {
      try {
        await keepMine(documentId, newest);
      } catch (error) {
        // The other one goes on working: the next try replaces what is there by then.
        setNewest(asNumber((error as ApiError).data?.revision) ?? newest);
        throw error;
      }
    },
    { onDone: onSettled },
  );
  const theirs = useAction(async () => storeCleanCopy(documentId, await fetchReview(documentId)), {
    onDone: onSettled,
  });
  const busy = mine.busy || theirs.busy;
  return (
    <Dialog
      title="Someone else changed this draft"
      busy={busy}
      onClose={onClose}
      foot={
        <>
          <Button variant="default" color="red" disabled={busy} onClick={theirs.run}>
            Take theirs (discard my edits)
          </Button>
          <Button disabled={busy} onClick={mine.run}>
            Keep mine
          </Button>
        </>
      }
    >
      <ActionError of={mine} />
      <ActionError of={theirs} />
      {/* It opens while somebody types: the Enter that leads to the next field must decide nothing. */}
      <Text fz="sm" mb="md" tabIndex={-1} data-autofocus className="rv-conflict">
        Another reviewer saved changes since you opened this document. Which version should be kept?
      </Text>
    </Dialog>
  );
}
