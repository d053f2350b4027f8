/*
 * Collects a request for more staff and sends it through departmentWorkspaceService. The draft
 * holds a role, a picked person and a reason, and hands these to its check and save functions.
 * Role and person are linked: picking somebody may fill in the role, while taking them away again
 * leaves the role as it was. Either one is enough to send the request.
 */
import { Button, Group, Select, Text, Textarea } from '@mantine/core';
import { ALL_STAFF_ROLES } from '#areas/staff/vocabulary';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { type PickedStaffUser, StaffUserPicker } from '#ui/inputs/StaffUserPicker';
import { PersonCell } from '#ui/people/PersonCell';
import { departmentWorkspaceService } from '../../services/departmentWorkspaceService';

interface AddStaffRequestDialogProps {
  departmentId: string;
  /** Who works here already. */
  excludeUserIds: readonly string[];
  onClose: () => void;
}

/** Asks the hospital admin for somebody, by role or by name. */
export function AddStaffRequestDialog({ departmentId, excludeUserIds, onClose }: AddStaffRequestDialogProps) {
  const draft = useDraft({
    first: { role: '', person: null as PickedStaffUser | null, reason: '' },
    // The message hangs on the role field even when a person would do, because the picker is not
    // bound to the draft through field().
    check: ({ role, person }): Partial<Record<'role', string>> =>
      role || person ? {} : { role: 'Choose a role or a specific staff member.' },
    // Blank answers become undefined rather than empty text, so a request by name alone carries no
    // role, and a reason of spaces counts as none. For example, a person with userId 'u1' and no
    // role gives { role: undefined, targetUserId: 'u1', reason: undefined }.
    save: ({ role, person, reason }) =>
      departmentWorkspaceService.createStaffRequest(departmentId, {
        role: role || undefined,
        targetUserId: person?.userId,
        reason: reason.trim() || undefined,
      }),
    done: 'Request sent to the hospital admin.',
    onDone: onClose,
  });
  // Decides whether the picker or the chosen person is drawn. A picked role is copied only if
  // ALL_STAFF_ROLES holds it, since the Select offers no others; otherwise the role chosen before
  // stays.
  const { person } = draft.values;
  return (
    <FormDialog title="Request to add staff" draft={draft} submit="Send request" onClose={onClose}>
      <Text size="sm" mb="md">
        This sends a request to the hospital admin, who assigns or onboards the staff member.
      </Text>
      <Select
        label="Role needed"
        placeholder="Choose a role…"
        data={[...ALL_STAFF_ROLES]}
        searchable
        clearable
        mb="md"
        {...draft.field('role')}
      />
      <Text size="sm" fw={500} mb={4}>
        Specific person (optional)
      </Text>
      {person ? (
        <Group justify="space-between" mb="md">
          <PersonCell name={person.name} detail={person.role || 'Staff'} />
          <Button variant="default" size="xs" onClick={() => draft.change({ person: null })}>
            Change
          </Button>
        </Group>
      ) : (
        <div style={{ marginBottom: 16 }}>
          <StaffUserPicker
            placeholder="Search an existing hospital staff member"
            excludeUserIds={excludeUserIds}
            onPick={picked =>
              draft.change({
                person: picked,
                ...(ALL_STAFF_ROLES.includes(picked.role) && { role: picked.role }),
              })
            }
          />
        </div>
      )}
      <Textarea label="Reason (optional)" rows={2} mb="md" {...draft.field('reason')} />
    </FormDialog>
  );
}
