/*
 * Creates a conversation, either with one person or as a named group, and hands the finished room
 * to `onCreated`. The kind chosen at the top decides which fields show, who is offered and what is
 * sent. Both kinds end in `madeRoom`, so the caller gets the same shape. The dialog does not close
 * itself after success; that is left to `onCreated`.
 */
import { Button, SegmentedControl, Text } from '@mantine/core';
import { useState } from 'react';
import { idOf, recordOf } from '#core/kit/answers';
import { useAction } from '../../data/useAction';
import { useLoaded } from '../../data/useLoaded';
import { Dialog } from '../../dialogs/Dialog';
import { type ChatContact, listChatContacts, participantOf } from '../services/chatPeople';
import { chatService } from '../services/chatService';
import type { ChatParticipantInput, ChatRoom } from '../services/chatTypes';
import { ContactSelect } from './ContactSelect';
import { type GroupDraft, GroupFields } from './GroupFields';
import { partnersOf } from './roomRules';

/**
 * Usable without the dialog. It takes the other person alone, and a failed call is passed on to
 * the caller.
 */
export async function createDirectRoom(participant: ChatParticipantInput): Promise<ChatRoom> {
  const answer = await chatService.createRoom({
    type: 'direct',
    name: 'Direct Message',
    description: 'A room for direct messaging within the two participants involved.',
    participants: [participant],
  });
  return madeRoom(answer);
}

/**
 * The id is set last, so what `idOf` finds replaces whatever the record held there.
 */
function madeRoom(answer: unknown): ChatRoom {
  const room = recordOf<ChatRoom>(answer, 'room');
  return { ...room, id: idOf(room) };
}

/**
 * `rooms` serves to leave out people with whom a direct conversation exists already; for a group
 * they are offered.
 */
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
  // `choice` names the same two values that `load` uses; keep them in step.
  const people = useLoaded({ choice: [me, onlineOnly], load: () => listChatContacts(me, onlineOnly) });
  const [type, setType] = useState('direct');
  const [chosen, setChosen] = useState<ChatContact[]>([]);
  // Kept while the kind changes, so a typed group name is still there on the way back from "One
  // person".
  const [group, setGroup] = useState<GroupDraft>({ name: '', description: '', picture: null });
  const direct = type === 'direct';

  const create = useAction(
    async () => {
      const participants = chosen.map(participantOf);
      // Leaves before the group fields are read: a name typed earlier under "Group" is not sent
      // with a direct conversation.
      if (direct && participants[0]) return createDirectRoom(participants[0]);
      const { name, description, picture } = group;
      // The draft marks "no picture" with null, the call with undefined.
      const avatar = picture ?? undefined;
      return madeRoom(await chatService.createRoom({ type, name, description, avatar, participants }));
    },
    { onDone: onCreated },
  );
  // Guards both the button and a submit by keyboard. One person is enough for either kind, but a
  // group also needs a name: two people and "  " is not ready, as the trimmed name is empty.
  const ready = chosen.length > 0 && (direct || group.name.trim() !== '');
  // The server's reason says more than that it failed, where there is one.
  const problem = create.error && `Failed to create room. ${create.error}`;

  return (
    <Dialog
      title="New conversation"
      size={480}
      onClose={onClose}
      onSubmit={() => ready && create.run()}
      busy={create.busy}
      unsaved={!direct && Object.values(group).some(Boolean)}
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
          // A group's several people must not carry over to "One person", where only the first
          // would be sent.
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
        <GroupFields draft={group} onChange={changes => setGroup(before => ({ ...before, ...changes }))} />
      )}
    </Dialog>
  );
}
