import { Button, Text } from '@mantine/core';
import { IconCopy } from '@tabler/icons-react';
import { useState } from 'react';
import { Dialog } from '#ui/dialogs/Dialog';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { Toast } from '#ui/feedback/Toast';
import { copyText } from '#ui/files/copyText';
import './staff.css';

export interface IssuedPassword {
  name: string;
  password: string;
}

/** Shows a new password, which nobody sees a second time: closing it unread asks. */
export function TemporaryPasswordDialog({
  name,
  password,
  onClose,
}: IssuedPassword & { onClose: () => void }) {
  const [isCopied, setCopied] = useState(false);
  const prompt = usePrompt();
  const copy = async () => {
    if (!(await copyText(password))) return;
    setCopied(true);
    Toast.success('Copied to clipboard.');
  };
  const leave = async () => {
    const isSure =
      isCopied ||
      (await prompt.confirm({
        title: 'Did you write the password down?',
        message: `It is not shown again. Without it ${name} cannot sign in until you reset the password once more.`,
        danger: true,
        confirmLabel: 'Close',
        cancelLabel: 'Show it',
      }));
    if (isSure) onClose();
  };
  return (
    <Dialog
      title="Temporary password"
      sub={name}
      size={440}
      onClose={onClose}
      byButtonsOnly
      onLeave={() => void leave()}
      foot={close => <Button onClick={close}>Done</Button>}
    >
      <Text size="sm" mb="sm">
        Give it to {name} in person. They choose a password of their own in their settings.
      </Text>
      <div className="lsm-password">
        <code>{password}</code>
        <Button variant="default" leftSection={<IconCopy size={16} />} onClick={() => void copy()}>
          Copy
        </Button>
      </div>
    </Dialog>
  );
}
