/*
 * Shows who is in a conversation and lets a group's administrator change it. There are two ways of
 * changing: fields and people to add are gathered in `useGroupChanges` and sent on Save, while
 * removing, leaving and deleting act at once after a question. `mayChange` decides which of these
 * are offered. Each action keeps its own error, shown at the top of the dialog. A save closes the
 * dialog, a removal keeps it open with the list read again, and leaving or deleting ends in
 * `onLeft`.
 */
import { Button, CloseButton, Group, Stack, Title } from '@mantine/core';
import { useState } from 'react';
import { expectList } from '#core/kit/answers';
import { ActionError } from '../../data/ActionError';
import { Loaded } from '../../data/Loaded';
import { useAction } from '../../data/useAction';
import { useLoaded } from '../../data/useLoaded';
import { Dialog } from '../../dialogs/Dialog';
import { usePrompt } from '../../dialogs/usePrompt';
import { PersonCell } from '../../people/PersonCell';
import { type ChatContact, listChatContacts, participantOf } from '../services/chatPeople';
import { chatService } from '../services/chatService';
import type { ChatParticipant, ChatRoom } from '../services/chatTypes';
import { ContactSelect } from './ContactSelect';
import { type GroupDraft, GroupFields } from './GroupFields';
import { isDirect, isRoomAdmin, roomName } from './roomRules';

interface RoomDetailsDialogProps {
  room: ChatRoom;
  me: string;
  onChanged: () => void;
  /**
   * Called after leaving and after deleting: in both cases the room is gone for this person.
   */
  onLeft: () => void;
  onClose: () => void;
}

/** What an administrator changes of a group, and who is to join it. After a failure only the rest is sent again. */
function useGroupChanges(room: ChatRoom, onDone: () => void) {
  // What the draft is compared with. Missing texts become empty ones, so an untouched field of a
  // group without a description is no change.
  const known: GroupDraft = { name: room.name ?? '', description: room.description ?? '', picture: null };
  const [draft, setDraft] = useState(known);
  const [added, setAdded] = useState<ChatContact[]>([]);
  const { name, description, picture } = draft;
  // A picture counts as soon as one is picked, since the stored one is not part of the draft.
  const changed = name !== known.name || description !== known.description || picture !== null;
  const save = useAction(
    async () => {
      // Skipped when only people are added. Name and description go together even if one differs;
      // without a new picture `avatar` is undefined.
      if (changed) await chatService.updateRoom(room.id, { name, description, avatar: picture ?? undefined });
      // Emptied once the update has gone through, so that a retry after a failed addition does not
      // upload the picture again.
      setDraft(before => ({ ...before, picture: null }));
      // One after another, and the first failure ends the loop. With A, B and C chosen and B
      // failing, A is in the group and off the list, and the next save begins with B.
      for (const person of added) {
        await chatService.addRoomParticipant(room.id, participantOf(person));
        // Works on the current list through `left`; filtering `added`, which is fixed for this
        // run, would bring back the people already done.
        setAdded(left => left.filter(each => each.id !== person.id));
      }
    },
    { onDone },
  );
  return { draft, setDraft, added, setAdded, unsaved: changed || added.length > 0, save };
}

/** Who is in a conversation; administrators of a group also change it here. */
export function RoomDetailsDialog({ room, me, onChanged, onLeft, onClose }: RoomDetailsDialogProps) {
  const { id } = room;
  const prompt = usePrompt();
  // False for a direct conversation whatever the person's role. It governs the fields, the remove
  // buttons, the adding of people and the choice between deleting and leaving.
  const mayChange = !isDirect(room) && isRoomAdmin(room, me);
  const members = useLoaded({
    choice: [id],
    load: async () => expectList<ChatParticipant>(await chatService.getRoomParticipants(id), 'participants'),
  });
  // The contacts serve only the field for adding people, so they are not loaded for those who may
  // not add.
  const people = useLoaded({ choice: [me], when: mayChange, load: () => listChatContacts(me) });
  // Runs after the whole save has succeeded; after a failure the dialog stays open with what is
  // left.
  const { draft, setDraft, added, setAdded, unsaved, save } = useGroupChanges(room, () => {
    onChanged();
    onClose();
  });
  // The member list is read again here, and the parent is told as well, because the dialog stays
  // open.
  const remove = useAction((userId: string) => chatService.removeRoomParticipant(id, userId), {
    reload: members,
    onDone: onChanged,
  });
  // Leaving is removing oneself. The list of people offers no button for one's own row, so this is
  // the way out of a group here.
  const leave = useAction(() => chatService.removeRoomParticipant(id, me), { onDone: onLeft });
  const erase = useAction(() => chatService.deleteRoom(id), { onDone: onLeft });

  // The question comes first and nothing is sent if it is declined. A person without a name is
  // called "this person" in it.
  const askToRemove = async ({ userId, displayName }: ChatParticipant) => {
    const title = `Remove ${displayName || 'this person'} from the group?`;
    if (await prompt.confirm({ title, confirmLabel: 'Remove', danger: true })) void remove.run(userId);
  };
  const askToLeave = async () => {
    const title = 'Leave this group?';
    if (await prompt.confirm({ title, confirmLabel: 'Leave', danger: true })) void leave.run();
  };
  // Offered to administrators in place of leaving, and the question says that the messages go for
  // everybody.
  const askToErase = async () => {
    const question = { title: 'Delete this group?', message: 'Its messages are deleted for everybody.' };
    if (await prompt.confirm({ ...question, confirmLabel: 'Delete', danger: true })) void erase.run();
  };

  // Inside `foot`, `leave` is the function that the dialog passes in for closing and hides the
  // action of the same name. The button for leaving the group therefore goes through `askToLeave`.
  return (
    <Dialog
      title={roomName(room, me)}
      sub={!mayChange && room.description}
      size={480}
      onClose={onClose}
      onSubmit={mayChange ? () => draft.name.trim() && save.run() : undefined}
      unsaved={unsaved}
      busy={save.busy}
      foot={leave => (
        <>
          {!isDirect(room) && (
            <Button variant="subtle" color="red" mr="auto" onClick={mayChange ? askToErase : askToLeave}>
              {mayChange ? 'Delete group' : 'Leave group'}
            </Button>
          )}
          <Button variant="default" onClick={leave}>
            {mayChange ? 'Cancel' : 'Close'}
          </Button>
          {mayChange && (
            <Button type="submit" loading={save.busy} disabled={!draft.name.trim() || !unsaved}>
              Save
            </Button>
          )}
        </>
      )}
    >
      {[save, remove, leave, erase].map((action, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: always the same four
        <ActionError key={index} of={action} />
      ))}
      {mayChange && (
        <GroupFields
          draft={draft}
          stored={room.avatarUrl}
          onChange={changes => setDraft(before => ({ ...before, ...changes }))}
        />
      )}
      <Title order={4} mb="xs">
        People
      </Title>
      <Loaded from={members} failed="The people could not be loaded.">
        {list => (
          <People
            people={list}
            me={me}
            isGroup={!isDirect(room)}
            busy={remove.busy}
            onRemove={mayChange ? askToRemove : undefined}
          />
        )}
      </Loaded>
      {mayChange && (
        <ContactSelect
          label="Add people"
          people={people}
          without={members.data?.map(({ userId }) => userId) ?? []}
          chosen={added}
          onChange={setAdded}
        />
      )}
    </Dialog>
  );
}

interface PeopleProps {
  people: readonly ChatParticipant[];
  me: string;
  isGroup: boolean;
  busy: boolean;
  /**
   * Left out for those who may not change the group; no remove buttons are drawn then.
   */
  onRemove?: (person: ChatParticipant) => void;
}

/**
 * One's own row is marked "(you)" and has no remove button. The administrator label is kept to
 * groups, and one removal under way disables all the buttons.
 */
const People = ({ people, me, isGroup, busy, onRemove }: PeopleProps) => (
  <Stack gap={6} mb="md" mah={260} style={{ overflowY: 'auto' }}>
    {people.map(person => (
      <Group key={person.userId} justify="space-between" wrap="nowrap">
        <PersonCell
          name={person.userId === me ? `${person.displayName} (you)` : (person.displayName ?? '')}
          detail={person.role === 'admin' && isGroup ? 'Administrator' : undefined}
        />
        {onRemove && person.userId !== me && (
          <CloseButton
            aria-label={`Remove ${person.displayName}`}
            disabled={busy}
            onClick={() => onRemove(person)}
          />
        )}
      </Group>
    ))}
  </Stack>
);
