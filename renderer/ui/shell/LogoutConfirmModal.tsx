/*
 * Asks before logging out; the caller owns the open state and does the actual logout in
 * `onConfirm`.
 */
import { Button, Text } from '@mantine/core';
import { ModalFrame } from '../dialogs/ModalFrame';

interface LogoutConfirmModalProps {
  isOpen: boolean;
  onCancel?: () => void;
  /** Called where there is no `onCancel`. */
  onClose?: () => void;
  onConfirm: () => void;
}

export function LogoutConfirmModal({ isOpen, onCancel, onClose, onConfirm }: LogoutConfirmModalProps) {
  if (!isOpen) return null;
  // Shared by the button, the frame's close and Escape. `onCancel` wins if both handlers are
  // given, and with neither nothing happens.
  const cancel = () => (onCancel ?? onClose)?.();
  return (
    <ModalFrame title="Logout" onClose={cancel} onEscape={cancel}>
      <Text fw={500}>Are you sure want to Logout?</Text>
      <Text size="sm" c="dimmed" mt={4} mb="md">
        Thank you and see you again!❤️
      </Text>
      <div className="dialog-foot">
        <Button variant="default" onClick={cancel}>
          Cancel
        </Button>
        <Button onClick={onConfirm} data-autofocus>
          Yes, Logout
        </Button>
      </div>
    </ModalFrame>
  );
}
