/*
 * Lets a user put together the staff list of a trial: a table of those already chosen, and beneath
 * it a search that adds one more. The list lives with the caller; each change here builds a new
 * array from `team` and hands it to `setTeam`, and the table redraws from the prop that comes
 * back. Entries are matched by `userId` when adding, changing a role and removing, so that id has
 * to stay unique within the list. The study role decides the text about what the member can see,
 * and `lacksRole` supplies a red note beside it.
 */
import { Button, Select, Table, Text } from '@mantine/core';
import { inWords } from '#core/kit/words';
import { RecordSearch } from '#ui/inputs/RecordSearch';
import type { ResearchStaff } from '../services/researchRecords';
import { researchService } from '../services/researchService';
import { STUDY_ROLES } from '../vocabulary';
import { lacksRole, nextRole, type TeamEntry } from './trialForm';

/**
 * Built once when the module loads, since the vocabulary does not depend on props. It carries
 * labels alone; the `sees` text is looked up row by row from `STUDY_ROLES`.
 */
const ROLES = Object.entries(STUDY_ROLES).map(([value, { label }]) => ({ value, label }));

interface StudyTeamEditorProps {
  team: readonly TeamEntry[];
  setTeam: (team: TeamEntry[]) => void;
}

/** Who works in a trial, and what that lets them see. */
export function StudyTeamEditor({ team, setTeam }: StudyTeamEditorProps) {
  const add = (person: ResearchStaff | null) => {
    // Nothing happens for an empty choice or for someone already in the team. A second entry with
    // the same `userId` would give two rows the same React key, and a role change or removal would
    // hit both of them.
    if (!person || team.some(({ userId }) => userId === person._id)) return;
    // `nextRole` gets the team as it is before the newcomer joins. The person's own `roles` go
    // into the entry next to `studyRole`, as two separate things: the Select changes the second
    // and leaves the first alone.
    setTeam([
      ...team,
      { userId: person._id, name: person.name, studyRole: nextRole(team), roles: person.roles },
    ]);
  };
  return (
    <>
      {team.length > 0 && (
        <Table mb="md" aria-label="Study team">
          <Table.Thead>
            <Table.Tr>
              <Table.Th>Staff member</Table.Th>
              <Table.Th>Study role</Table.Th>
              <Table.Th>What they can see</Table.Th>
              <Table.Th aria-label="Remove" />
            </Table.Tr>
          </Table.Thead>
          <Table.Tbody>
            {team.map(member => {
              const { userId, name, studyRole } = member;
              // Worked out again on each render, so the red note follows a role change at once. It
              // informs and no more: the chosen role stays in the list even while the note is
              // shown.
              const lacks = lacksRole(member);
              return (
                <Table.Tr key={userId}>
                  <Table.Td>{name || 'Staff member'}</Table.Td>
                  <Table.Td>
                    <Select
                      aria-label={`Study role for ${name || 'staff member'}`}
                      data={ROLES}
                      value={studyRole}
                      allowDeselect={false}
                      onChange={role =>
                        setTeam(
                          team.map(each =>
                            each.userId === userId ? { ...each, studyRole: role ?? '' } : each,
                          ),
                        )
                      }
                    />
                  </Table.Td>
                  <Table.Td>
                    <Text size="sm" c="dimmed">
                      {STUDY_ROLES[studyRole as keyof typeof STUDY_ROLES]?.sees}
                    </Text>
                    {lacks && (
                      <Text size="sm" c="red.7">
                        {lacks}
                      </Text>
                    )}
                  </Table.Td>
                  <Table.Td>
                    <Button
                      variant="subtle"
                      size="compact-sm"
                      aria-label={`Remove ${name || 'staff member'}`}
                      onClick={() => setTeam(team.filter(each => each.userId !== userId))}
                    >
                      Remove
                    </Button>
                  </Table.Td>
                </Table.Tr>
              );
            })}
          </Table.Tbody>
        </Table>
      )}
      <RecordSearch<ResearchStaff>
        label="Add team member"
        placeholder="+ Add team member: search by name or email"
        what="staff"
        value={null}
        onChange={add}
        search={(text, signal) => researchService.staff(text, signal)}
        itemKey={({ _id }) => _id}
        itemName={({ name }) => name}
        drawItem={({ name, roles }) => (
          <span>
            {name}{' '}
            <Text component="small" size="xs" c="dimmed">
              {roles.map(inWords).join(', ')}
            </Text>
          </span>
        )}
      />
    </>
  );
}
