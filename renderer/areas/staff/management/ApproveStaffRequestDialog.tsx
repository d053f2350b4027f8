import { Button, Text, TextInput } from '@mantine/core';
import { useDebouncedValue } from '@mantine/hooks';
import { useState } from 'react';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import type { AdminCandidate, StaffRequest } from '#areas/departments/services/workspace/people';
import { getUserDisplayName } from '#core/display/names';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { SearchBox } from '#ui/page/Toolbar';
import { PersonAvatar } from '#ui/people/PersonAvatar';
import { DepartmentChips } from './DepartmentChips';

interface ApproveStaffRequestDialogProps {
  request: StaffRequest;
  onClose: () => void;
  /** Who was assigned. */
  onApproved: (name: string) => void;
}

const nameOf = (person: AdminCandidate) => person.displayName || getUserDisplayName(person, 'Unknown');

/** Gives a department who it asked for; where it named nobody, the person is chosen here. */
export function ApproveStaffRequestDialog({ request, onClose, onApproved }: ApproveStaffRequestDialogProps) {
  const { _id: id, departmentName, role, targetUserId, targetName, targetDepartments } = request;
  const isNamed = targetUserId !== '';
  const [search, setSearch] = useState('');
  const [settled] = useDebouncedValue(search.trim(), 300);
  const [chosen, setChosen] = useState<AdminCandidate>();
  const [note, setNote] = useState('');
  const candidates = useLoaded({
    choice: [id],
    view: [settled],
    behind: search.trim() !== settled,
    load: signal => departmentWorkspaceService.getStaffRequestCandidates(id, settled, 50, signal),
  });
  const name = isNamed ? targetName || 'the named staff member' : chosen && nameOf(chosen);
  const approval = useAction(
    async () => {
      if (!isNamed && !chosen) throw new Error('Choose the staff member to assign.');
      await departmentWorkspaceService.approveStaffRequest(id, note.trim() || undefined, chosen?.userId);
    },
    {
      done: false,
      failed: 'Could not approve the request.',
      onDone: () => onApproved(isNamed ? targetName : (name ?? '')),
    },
  );
  const who = role || 'staff';
  const { requestedByName: by, reason } = request;
  const asked = `${departmentName} asked for ${role ? `a ${role}` : 'staff'}`;
  const named = candidates.data?.find(({ userId }) => isNamed && userId === targetUserId);
  return (
    <Dialog
      title="Approve staff request"
      sub={[asked, by && `requested by ${by}`].filter(Boolean).join(' · ')}
      size={560}
      onClose={onClose}
      busy={approval.busy}
      unsaved={note !== '' || chosen !== undefined}
      foot={leave => (
        <>
          <Button variant="default" onClick={leave} disabled={approval.busy}>
            Cancel
          </Button>
          <Button loading={approval.busy} disabled={!isNamed && !chosen} onClick={() => void approval.run()}>
            {name ? `Approve & assign ${name}` : 'Approve & assign'}
          </Button>
        </>
      )}
    >
      {reason && (
        <Text size="sm" c="dimmed" mb="sm">
          {`“${reason}”`}
        </Text>
      )}
      {isNamed ? (
        <>
          <Text fw={500} mb="xs">
            The person they asked for
          </Text>
          <div className="sreq-person">
            <PersonAvatar name={targetName} />
            <div>
              <b>{targetName}</b>
              <Text size="sm">
                {[named?.role || role || 'Staff', named?.employeeId].filter(Boolean).join(' · ')}
              </Text>
              <Text size="sm" component="div">
                Currently in:{' '}
                <DepartmentChips
                  departments={named?.departments || targetDepartments}
                  highlight={departmentName}
                />
              </Text>
              <Text size="sm" c="dimmed">
                {`Approving adds them to ${departmentName}. They keep the departments they already work in — a clinician can serve several.`}
              </Text>
            </div>
          </div>
        </>
      ) : (
        <>
          <Text fw={500} mb="xs">
            {`Choose who to assign${role ? ` · ${role}s at this hospital` : ''}`}
          </Text>
          <SearchBox value={search} onChange={setSearch} placeholder="Search by name or employee ID…" />
          <Loaded from={candidates} failed="Could not load staff.">
            {rows =>
              rows.length === 0 ? (
                <Text size="sm" c="dimmed" my="sm">
                  {settled ? `No ${who} matches “${settled}”.` : `No ${who} is available at this hospital.`}
                </Text>
              ) : (
                <ul className="sreq-candidates" aria-label="Candidates">
                  {rows.map(row => (
                    <li key={row.userId || row._id}>
                      <button
                        type="button"
                        aria-pressed={chosen?.userId === row.userId}
                        onClick={() => setChosen(row)}
                      >
                        <PersonAvatar name={nameOf(row)} />
                        <span>
                          <b>{nameOf(row)}</b> {row.alreadyHere && <Tag color="neutral">Already here</Tag>}
                          <small>{[row.role, row.employeeId].filter(Boolean).join(' · ')}</small>
                          <DepartmentChips departments={row.departments} highlight={departmentName} />
                        </span>
                      </button>
                    </li>
                  ))}
                </ul>
              )
            }
          </Loaded>
        </>
      )}
      <TextInput
        mt="sm"
        label="Note to the department (optional)"
        placeholder="e.g. covering until the new consultant starts"
        value={note}
        onChange={event => setNote(event.currentTarget.value)}
      />
      <ActionError of={approval} />
    </Dialog>
  );
}
