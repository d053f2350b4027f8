import { Button, TextInput } from '@mantine/core';
import { useState } from 'react';

interface AcknowledgeProps {
  busy: boolean;
  onAcknowledge: (reply: string) => void;
}

/** The kitchen has seen a change of a ward. What it answers is told to whoever made the change. */
export function Acknowledge({ busy, onAcknowledge }: AcknowledgeProps) {
  const [reply, setReply] = useState('');
  return (
    <div className="ml-answer">
      <TextInput
        size="xs"
        aria-label="Reply to the ward"
        placeholder="Reply, for example: tray taken off"
        maxLength={200}
        value={reply}
        onChange={event => setReply(event.currentTarget.value)}
      />
      <Button size="xs" variant="default" loading={busy} onClick={() => onAcknowledge(reply)}>
        Acknowledge amendment
      </Button>
    </div>
  );
}
