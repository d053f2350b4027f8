import { Button, FileButton, Group, SegmentedControl, Text, Textarea, TextInput } from '@mantine/core';
import { useState } from 'react';
import { idOf, recordOf } from '#core/kit/answers';
import { useAction } from '../../data/useAction';
import { useLoaded } from '../../data/useLoaded';
import { Dialog } from '../../dialogs/Dialog';
import { useFileAddress } from '../../files/useFileAddress';
import { PersonAvatar } from '../../people/PersonAvatar';
import { type ChatContact, listChatContacts, participantOf } from '../services/chatPeople';
import { chatService } from '../services/chatService';
import type { ChatParticipantInput, ChatRoom } from '../services/chatTypes';
import { ContactSelect } from './ContactSelect';
import { partnersOf } from './roomRules';

export async function createDirectRoom(participant: ChatParticipantInput): Promise<ChatRoom> {
  const answer = await chatService.createRoom({
    type: 'direct',
    name: 'Direct Message',
    description: 'A room for direct messaging within the two participants involved.',
    participants: [participant],
  });
  return madeRoom(answer);
}

function madeRoom(answer: unknown): ChatRoom {
  const room = recordOf<ChatRoom>(answer, 'room');
  return { ...room, id: idOf(room) };
}

interface NewRoomDialogProps {
  me: string;
  rooms: readonly ChatRoom[];
  /** Offers only who is online now. */
  onlineOnly?: boolean;
  onCreated: (room: ChatRoom) => void;
  onClose: () => void;
}

/** Starts a conversation with one person, or a group. */
export function NewRoomDialog({ me, rooms, onlineOnly, onCreated, onClose }: NewRoomDialogProps) {
  const people = useLoaded({ choice: [me, onlineOnly], load: () => listChatContacts(me, onlineOnly) });
  const [type, setType] = useState('direct');
  const [chosen, setChosen] = useState<ChatContact[]>([]);
  const [name, setName] = useState('');
  const [description, setDescription] = useState('');
  const [picture, setPicture] = useState<File | null>(null);
  const preview = useFileAddress(picture);
  const direct = type === 'direct';

  const create = useAction(
    async () => {
      const participants = chosen.map(participantOf);
      if (direct && participants[0]) return createDirectRoom(participants[0]);
      const avatar = picture ?? undefined;
      return madeRoom(await chatService.createRoom({ type, name, description, avatar, participants }));
    },
    { onDone: onCreated },
  );
  const ready = chosen.length > 0 && (direct || name.trim() !== '');
  // The server's reason says more than that it failed, where there is one.
  const problem = create.error && `Failed to create room. ${create.error}`;

  return (
    <Dialog
      title="New conversation"
      size={480}
      onClose={onClose}
      onSubmit={() => ready && create.run()}
      busy={create.busy}
      unsaved={!direct && (name !== '' || description !== '')}
      foot={leave => (
        <>
          <Button variant="default" onClick={leave} disabled={create.busy}>
            Cancel
          </Button>
          <Button type="submit" loading={create.busy} disabled={!ready}>
            {direct ? 'Start conversation' : 'Create group'}
          </Button>
        </>
      )}
    >
      {problem && (
        <Text role="alert" size="sm" c="red.7" mb="sm">
          {problem}
        </Text>
      )}
      <SegmentedControl
        aria-label="Kind of conversation"
        fullWidth
        mb="md"
        data={[
          { value: 'direct', label: 'One person' },
          { value: 'group', label: 'Group' },
        ]}
        value={type}
        onChange={next => {
          setType(next);
          setChosen([]);
        }}
      />
      <ContactSelect
        key={type}
        label={direct ? 'To' : 'People'}
        people={people}
        without={direct ? partnersOf(rooms) : []}
        one={direct}
        chosen={chosen}
        onChange={setChosen}
      />
      {!direct && (
        <>
          <TextInput
            label="Group name"
            required
            mb="md"
            value={name}
            onChange={event => setName(event.currentTarget.value)}
          />
          <Textarea
            label="Description"
            rows={2}
            mb="md"
            value={description}
            onChange={event => setDescription(event.currentTarget.value)}
          />
          <Group mb="md" gap="sm">
            <PersonAvatar name={name || 'Group'} picture={preview} size={44} />
            <FileButton accept="image/png,image/jpeg" onChange={setPicture}>
              {props => (
                <Button {...props} variant="default" size="xs">
                  {picture ? 'Change picture' : 'Add picture'}
                </Button>
              )}
            </FileButton>
          </Group>
        </>
      )}
    </Dialog>
  );
}
