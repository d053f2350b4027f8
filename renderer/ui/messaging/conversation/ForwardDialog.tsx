/*
 * Lets the user tick other conversations and sends the message to them one after another. The
 * ticked ids in `targets` are also the list of what is still to do: each one is removed once its
 * forwarding has succeeded. Success closes the dialog with a toast; a failure leaves it open with
 * the rest still ticked.
 */
import { Button, Checkbox, Stack } from '@mantine/core';
import { useState } from 'react';
import { ActionError } from '../../data/ActionError';
import { useAction } from '../../data/useAction';
import { Dialog } from '../../dialogs/Dialog';
import { Toast } from '../../feedback/Toast';
import { plainTextOf } from '../messageText';
import { roomName } from '../rooms/roomRules';
import { chatService } from '../services/chatService';
import type { ChatMessage, ChatRoom } from '../services/chatTypes';

interface ForwardDialogProps {
  message: ChatMessage;
  roomId: string;
  rooms: readonly ChatRoom[];
  me: string;
  onClose: () => void;
}

/** Sends a message on into other conversations. */
export function ForwardDialog({ message, roomId, rooms, me, onClose }: ForwardDialogProps) {
  const [targets, setTargets] = useState<string[]>([]);
  const forward = useAction(
    async () => {
      // The loop walks the array as it was at the start, so shrinking the state doesn't disturb
      // it. With A, B and C ticked and a failure at B, A is unticked, B and C stay, and C has not
      // been tried.
      for (const target of targets) {
        await chatService.forwardMessage(roomId, message.id, target);
        // A second try after a failure must not send it there again.
        setTargets(left => left.filter(each => each !== target));
      }
    },
    {
      failed: 'The message could not be forwarded.',
      onDone: () => {
        Toast.success('Message forwarded');
        onClose();
      },
    },
  );
  // Submitting is guarded as well as the button, so an empty choice forwards nothing. The subtitle
  // shows at most 120 characters of the text, or the file name if there is none. The room the
  // message comes from is not offered.
  return (
    <Dialog
      title="Forward message"
      sub={plainTextOf(message.content).slice(0, 120) || message.attachmentFileName}
      size={440}
      onClose={onClose}
      onSubmit={() => targets.length > 0 && forward.run()}
      busy={forward.busy}
      foot={
        <>
          <Button variant="default" onClick={onClose} disabled={forward.busy}>
            Cancel
          </Button>
          <Button type="submit" loading={forward.busy} disabled={targets.length === 0}>
            Forward
          </Button>
        </>
      }
    >
      <ActionError of={forward} />
      <Checkbox.Group label="Conversations" value={targets} onChange={setTargets}>
        <Stack gap="xs" mah={320} mb="md" style={{ overflowY: 'auto' }}>
          {rooms
            .filter(room => room.id !== roomId)
            .map(room => (
              <Checkbox key={room.id} value={room.id} label={roomName(room, me)} />
            ))}
        </Stack>
      </Checkbox.Group>
    </Dialog>
  );
}
