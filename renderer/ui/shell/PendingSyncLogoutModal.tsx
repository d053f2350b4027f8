import { Button, Group, Modal, Text } from '@mantine/core';

interface PendingSyncLogoutModalProps {
  isOpen: boolean;
  pendingCount: number;
  isSyncing: boolean;
  syncError?: string;
  onCancel: () => void;
  onDiscard: () => void;
  onSync: () => void;
}

/** Asks what becomes of changes that exist only on this device when their author signs out. */
export function PendingSyncLogoutModal(props: PendingSyncLogoutModalProps) {
  const { pendingCount, isSyncing } = props;
  return (
    <Modal
      opened={props.isOpen}
      onClose={() => !isSyncing && props.onCancel()}
      title="Unsaved Changes"
      centered
      withCloseButton={false}
    >
      <Text fw={600}>
        ⚠️ You have {pendingCount} unsaved change{pendingCount === 1 ? '' : 's'} that haven't been synced to
        the server.
      </Text>
      <Text c="dimmed" size="sm" mt={4}>
        {isSyncing
          ? 'Syncing your changes, please wait…'
          : 'Sync them now before logging out, or discard and logout immediately.'}
      </Text>
      {props.syncError && (
        <Text c="red" size="sm" mt="sm" role="alert">
          {props.syncError}
        </Text>
      )}
      <Group justify="flex-end" mt="lg">
        <Button variant="default" disabled={isSyncing} onClick={props.onCancel}>
          Cancel
        </Button>
        <Button color="red" variant="light" disabled={isSyncing} onClick={props.onDiscard}>
          Discard & Logout
        </Button>
        <Button disabled={isSyncing} onClick={props.onSync} data-autofocus>
          {isSyncing ? 'Syncing…' : 'Sync & Logout'}
        </Button>
      </Group>
    </Modal>
  );
}
