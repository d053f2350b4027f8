/*
 * Puts the question and hands each answer to its caller: it sends nothing and signs nobody out by
 * itself. Whether it is open, how much waits, whether a sync runs and what went wrong all come in
 * as props, so the caller must change them after each answer.
 */
import { Button, Text } from '@mantine/core';
import { counted } from '#core/display/counts';
import { ModalFrame } from '../dialogs/ModalFrame';

interface PendingSyncLogoutModalProps {
  isOpen: boolean;
  pendingCount: number;
  isSyncing: boolean;
  /**
   * Shown above the buttons, which depend on isSyncing alone: after a failed sync one can try
   * again, discard or cancel.
   */
  syncError?: string;
  onCancel: () => void;
  onDiscard: () => void;
  onSync: () => void;
}

/** Asks what becomes of changes that exist only on this device when their author signs out. */
export function PendingSyncLogoutModal(props: PendingSyncLogoutModalProps) {
  const { pendingCount, isSyncing } = props;
  if (!props.isOpen) return null;
  // Closing the frame and pressing Escape come through here as well, so neither can leave the
  // question while a sync is running.
  const cancel = () => {
    if (!isSyncing) props.onCancel();
  };
  return (
    <ModalFrame title="Unsaved Changes" size={480} onClose={cancel} onEscape={cancel}>
      <Text fw={500}>
        ⚠️ You have {counted(pendingCount, 'unsaved change')} that haven't been synced to the server.
      </Text>
      <Text size="sm" c="dimmed" mt={4} mb="md" role="status">
        {isSyncing
          ? 'Syncing your changes, please wait…'
          : 'Sync them now before logging out, or discard and logout immediately.'}
      </Text>
      <Text size="sm" mb="md">
        What cannot be sent now waits on THIS computer, and is sent when you sign in here again.
      </Text>
      {props.syncError && (
        <Text size="sm" c="red.7" mb="md" role="alert">
          {props.syncError}
        </Text>
      )}
      <div className="dialog-foot">
        <Button variant="default" disabled={isSyncing} onClick={cancel}>
          Cancel
        </Button>
        <Button color="red" variant="light" disabled={isSyncing} onClick={props.onDiscard}>
          Discard & Logout
        </Button>
        <Button disabled={isSyncing} onClick={props.onSync} data-autofocus>
          {isSyncing ? 'Syncing…' : 'Sync & Logout'}
        </Button>
      </div>
    </ModalFrame>
  );
}
