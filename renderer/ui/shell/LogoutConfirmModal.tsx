import { Button, Group, Modal, Text } from '@mantine/core';

interface LogoutConfirmModalProps {
  isOpen: boolean;
  onCancel?: () => void;
  onClose?: () => void;
  onConfirm: () => void;
}

export function LogoutConfirmModal({ isOpen, onCancel, onClose, onConfirm }: LogoutConfirmModalProps) {
  const cancel = onCancel ?? onClose ?? (() => undefined);
  return (
    <Modal opened={isOpen} onClose={cancel} title="Logout" centered size="sm" withCloseButton={false}>
      <Text fw={600}>Are you sure want to Logout?</Text>
      <Text c="dimmed" size="sm" mt={4}>
        Thank you and see you again!❤️
      </Text>
      <Group justify="flex-end" mt="lg">
        <Button variant="default" onClick={cancel}>
          Cancel
        </Button>
        <Button onClick={onConfirm} data-autofocus>
          Yes, Logout
        </Button>
      </Group>
    </Modal>
  );
}
