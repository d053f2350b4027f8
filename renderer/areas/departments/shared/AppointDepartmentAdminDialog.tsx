/*
 * Lets an administrator appoint a department's admin, or lets those who run the department ask for
 * one, in the same dialog. The candidates are loaded once for the department, and typing in the
 * search box only filters that list. Choosing a person runs one action, which calls a different
 * service method for each mode; on success it tells the parent and closes, on failure it shows the
 * error and leaves the dialog open. Creating a new admin instead closes the dialog and hands over
 * to the staff screen.
 */
import { Button, Group, Text, TextInput } from '@mantine/core';
import { useState } from 'react';
import { describePolicyError } from '#core/access/policyServices';
import { idOf } from '#core/kit/answers';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { EmptyState } from '#ui/feedback/EmptyState';
import { Toast } from '#ui/feedback/Toast';
import { staffDisplayName } from '#ui/inputs/staffDirectory';
import { Row, Rows } from '#ui/page/Rows';
import { SearchBox } from '#ui/page/Toolbar';
import { PersonAvatar } from '#ui/people/PersonAvatar';
import { searchRows } from '#ui/table/registerRules';
import { departmentWorkspaceService } from '../services/departmentWorkspaceService';
import type { AdminCandidate } from '../services/workspace/people';

/** What the staff screen is asked for, to create a Department Admin. */
export type NewAdminOptions = {
  view: 'add';
  role: 'Department Admin';
  departmentId: string;
  /**
   * The department's name, given beside its id; it is empty when the department came without one.
   */
  department: string;
};

interface AppointDepartmentAdminDialogProps {
  department: { _id?: string; id?: string; name?: string };
  onClose: () => void;
  /** Leads to the staff screen; only administrators appoint, and only they create staff. */
  onNavigate?: (page: 'staff', options: NewAdminOptions) => void;
  onSuccess?: () => void;
  /** Those who run a department ask the hospital admin instead. */
  mode?: 'appoint' | 'request';
}

/**
 * What a search looks through: "Ada Obi E-17" can be found by name or by employee ID.
 */
const textOf = (person: AdminCandidate) => `${staffDisplayName(person)} ${person.employeeId}`;

/** Chooses who runs a department, or asks for it. */
export function AppointDepartmentAdminDialog(props: AppointDepartmentAdminDialogProps) {
  const { department, onClose, onNavigate, onSuccess, mode = 'appoint' } = props;
  const isRequest = mode === 'request';
  const departmentId = idOf(department);
  // Empty when unknown. The texts below then say "department" or "this department" instead.
  const name = department.name ?? '';
  const [text, setText] = useState('');
  // Can only be filled in request mode, where its field is shown. Unsaved text there is what the
  // dialog is told to guard on closing.
  const [reason, setReason] = useState('');
  // The search text plays no part in the load, so typing causes no new request.
  const candidates = useLoaded({
    choice: [departmentId],
    load: signal => departmentWorkspaceService.adminCandidates(departmentId, signal),
  });
  // The action returns the display name, which "done" receives as "chosen" for its message. The
  // person is passed as an argument so that the row can recognise its own run.
  const act = useAction(
    async (person: AdminCandidate) => {
      const { userId } = person;
      // Appointing takes effect at once and makes the person the primary admin. Asking only files
      // a staff request for the same role, with a blank reason left out as undefined.
      if (!isRequest)
        await departmentWorkspaceService.appointAdmin(departmentId, { userId, isPrimary: true });
      else
        await departmentWorkspaceService.createStaffRequest(departmentId, {
          role: 'Department Admin',
          targetUserId: userId,
          reason: reason.trim() || undefined,
        });
      return staffDisplayName(person);
    },
    {
      done: chosen =>
        isRequest
          ? `Asked the hospital admin to appoint ${chosen}. You will be told when they decide.`
          : `${chosen} is now the ${name || 'department'} admin.`,
      // The parent hears of the success first, then the dialog closes. Since closing happens only
      // here, a failed attempt keeps the list and the typed reason.
      onDone: () => {
        onSuccess?.();
        onClose();
      },
      onFailed: error => Toast.error(describePolicyError(error)),
    },
  );
  // Calls onClose directly, without the dialog's own way of leaving. Nothing typed is lost by
  // that, because the button appears only when appointing, where the reason stays empty.
  const create = () => {
    onClose();
    onNavigate?.('staff', { view: 'add', role: 'Department Admin', departmentId, department: name });
  };
  // Shown in two cases: when there are no candidates at all and when the search matches none of
  // them.
  const none = (
    <EmptyState
      size="small"
      title="No Department Admin staff found"
      description={
        isRequest
          ? `Ask the hospital admin to onboard one for ${name || 'this department'}.`
          : `Create one to appoint them to ${name || 'this department'}.`
      }
    />
  );
  return (
    <Dialog
      title={isRequest ? 'Request a Department Admin' : 'Appoint a Department Admin'}
      sub={
        <>
          for <b>{name || 'this department'}</b>
          {isRequest && ' · the hospital admin decides'}
        </>
      }
      onClose={onClose}
      unsaved={reason.trim() !== ''}
      busy={act.busy}
      foot={leave => (
        <Button variant="default" onClick={leave}>
          Close
        </Button>
      )}
    >
      <Group mb="sm" wrap="nowrap">
        <SearchBox value={text} onChange={setText} placeholder="Search by name or employee ID…" />
        {!isRequest && onNavigate && (
          <Button variant="default" onClick={create}>
            + Create one
          </Button>
        )}
      </Group>
      {isRequest && (
        <TextInput
          label="Why (optional)"
          placeholder="e.g. the current admin leaves at the end of the month"
          mb="sm"
          value={reason}
          onChange={event => setReason(event.currentTarget.value)}
        />
      )}
      <Loaded from={candidates} failed="The staff could not be loaded." empty={none}>
        {all => {
          const found = searchRows(all, text, textOf);
          if (found.length === 0) return none;
          // The progress sign belongs to the row whose person object was given to act.run,
          // compared by identity, while act.busy disables the buttons of all rows. So only one
          // appointment can be started at a time.
          return (
            <Rows label="Department Admin staff" rows={found}>
              {person => (
                <Row
                  key={person.userId}
                  icon={<PersonAvatar name={staffDisplayName(person)} />}
                  title={staffDisplayName(person)}
                  detail={<Elsewhere person={person} departmentName={name} />}
                >
                  {person.alreadyHere ? (
                    <Text size="sm" c="dimmed">
                      Already admin here
                    </Text>
                  ) : (
                    <Button
                      size="xs"
                      variant="light"
                      loading={act.running?.[0] === person}
                      disabled={act.busy}
                      onClick={() => act.run(person)}
                    >
                      {isRequest ? 'Request' : 'Appoint'}
                    </Button>
                  )}
                </Row>
              )}
            </Rows>
          );
        }}
      </Loaded>
    </Dialog>
  );
}

/**
 * Tells where else a candidate is already admin, so that whoever chooses sees it before pressing
 * the button.
 */
function Elsewhere({ person, departmentName }: { person: AdminCandidate; departmentName: string }) {
  // Compares by name, since the candidate's departments carry no ids. With ['Surgery', '',
  // 'Maternity'] and "Maternity" as this department, only 'Surgery' remains.
  const others = person.adminDepartments.filter(name => name && name !== departmentName);
  // An empty employee ID and the false from a failed length test are both filtered out before
  // joining, so no stray dot appears. "E-17" without other departments reads "E-17 · Not an admin
  // elsewhere".
  return (
    <>
      {[person.employeeId, others.length === 0 && 'Not an admin elsewhere'].filter(Boolean).join(' · ')}{' '}
      {others.map(name => (
        <Tag key={name} color="gray">
          Admin · {name}
        </Tag>
      ))}
    </>
  );
}
