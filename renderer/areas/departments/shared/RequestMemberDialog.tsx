import { Button, Group, Text, TextInput } from '@mantine/core';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { type PickedStaffUser, StaffUserPicker } from '#ui/inputs/StaffUserPicker';
import { PersonCell } from '#ui/people/PersonCell';
import { departmentWorkspaceService } from '../services/departmentWorkspaceService';

interface RequestMemberDialogProps {
  departmentId: string;
  departmentName: string;
  /** Members already. */
  known: readonly string[];
  onClose: () => void;
}

const EMPTY = { person: null as PickedStaffUser | null, reason: '' };

/** Asks the hospital admin, who decides about it, to let somebody join. */
export function RequestMemberDialog(props: RequestMemberDialogProps) {
  const { departmentId, departmentName, known, onClose } = props;
  const draft = useDraft({
    first: EMPTY,
    check: ({ person }) => (person ? {} : { person: 'Choose a person.' }),
    save: async ({ person, reason }) => {
      await departmentWorkspaceService.createStaffRequest(departmentId, {
        targetUserId: person!.userId,
        reason: reason.trim() || undefined,
      });
      return person!.name;
    },
    done: name => `Request sent — ${name} joins ${departmentName} once the hospital admin approves.`,
    onDone: onClose,
  });
  const { person } = draft.values;
  return (
    <FormDialog title="Request a member" draft={draft} submit="Send request" onClose={onClose}>
      {person ? (
        <>
          <Group justify="space-between" mb="sm">
            <PersonCell name={person.name} detail={person.role || 'Staff'} />
            <Button variant="default" size="xs" onClick={() => draft.change({ person: null })}>
              Change
            </Button>
          </Group>
          <Text size="sm" mb="md">
            The hospital admin decides who joins a department. This asks them to add <b>{person.name}</b> to{' '}
            {departmentName} — they appear here once it is approved.
          </Text>
        </>
      ) : (
        <div style={{ marginBottom: 16 }}>
          <StaffUserPicker
            placeholder="Search staff to request"
            excludeUserIds={known}
            onPick={picked => draft.change({ person: picked })}
          />
        </div>
      )}
      <TextInput
        label="Why this person (optional)"
        placeholder="e.g. covering the Tuesday clinic"
        {...draft.field('reason')}
      />
    </FormDialog>
  );
}
