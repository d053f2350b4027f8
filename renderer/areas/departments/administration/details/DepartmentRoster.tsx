/*
 * Lists the staff of a department and, for those who may manage it, adds a search to assign people
 * and a button to remove them. Both ways of changing the list end in a reload of the same roster,
 * so what is shown comes from the service and isn't patched by hand. The loaded roster also tells
 * the search who is here already.
 */
import { Button } from '@mantine/core';
import { type StaffMember, staffMemberOf } from '#areas/staff/services/staffMember';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { Row, Rows } from '#ui/page/Rows';
import { PersonAvatar } from '#ui/people/PersonAvatar';
import type { Department } from '../../services/department';
import { departmentsService } from '../../services/departmentsService';
import { isRemovalMeant } from '../../shared/removal';
import { StaffAssignSearch } from './StaffAssignSearch';

/**
 * A nurse with employeeId 12 reads "nurse · ID: 12". Without a number the separator goes too, and
 * without a role the line starts with Staff.
 */
const lineOf = ({ role, employeeId }: StaffMember) =>
  [role || 'Staff', employeeId && `ID: ${employeeId}`].filter(Boolean).join(' · ');

/** Who works in a department; administrators add and remove them. */
export function DepartmentRoster({ department, canManage }: { department: Department; canManage: boolean }) {
  const { _id, name } = department;
  // Keyed by the department's id, so that another department gets its own list.
  const roster = useLoaded({
    choice: [_id],
    // Asks for at most 500 people in one go; the list then pages through them 20 at a time on the
    // screen. The count in the card's title is the number of people loaded.
    load: async signal => staffMemberOf.list(await departmentsService.getStaff(_id, { limit: 500 }, signal)),
    changes: ['staff', 'enrolments'],
  });
  // Unassigns by userId, the account, not by the _id that serves as the row's key. The two must
  // not be swapped.
  const remove = useAction(({ userId }: StaffMember) => departmentsService.unassignStaff(_id, userId), {
    reload: roster,
    failed: 'This person could not be removed.',
    done: 'Removed from the department',
  });
  // Nothing is removed before isRemovalMeant has resolved to a truthy answer; declining ends here
  // without an error or a reload.
  const ask = async (person: StaffMember) => {
    if (
      await isRemovalMeant({
        departmentId: _id,
        departmentName: name,
        userId: person.userId,
        name: person.name,
      })
    )
      await remove.run(person);
  };
  // The remove button needs canManage and a userId, since unassignStaff has nothing else to go by.
  // While one removal runs the buttons of the other rows are disabled as well.
  return (
    <PageCard title="Staff" count={roster.data?.length} flush>
      {canManage && (
        <StaffAssignSearch
          departmentId={_id}
          existingUserIds={roster.data?.map(({ userId }) => userId)}
          onAssigned={roster.reload}
        />
      )}
      <ActionError of={remove} m="md" />
      <Loaded from={roster} failed="The staff could not be loaded." empty="Nobody works here yet">
        {people => (
          <Rows label="Staff" rows={people} pageSize={20}>
            {person => (
              <Row
                key={person._id}
                icon={<PersonAvatar name={person.name || person.email} />}
                title={person.name || person.email || 'Staff Member'}
                detail={lineOf(person)}
              >
                {canManage && person.userId && (
                  <Button
                    variant="subtle"
                    color="gray"
                    size="compact-sm"
                    title="Remove from this department"
                    aria-label={`Remove ${person.name}`}
                    disabled={remove.busy}
                    onClick={() => ask(person)}
                  >
                    Remove
                  </Button>
                )}
              </Row>
            )}
          </Rows>
        )}
      </Loaded>
    </PageCard>
  );
}
