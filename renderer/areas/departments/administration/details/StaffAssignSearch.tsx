/*
 * Searches the hospital's staff as the user types and assigns a person found to the department.
 * The text drives both the search and what is shown: a message while searching, on failure or
 * without results, and rows otherwise. Each row leaves it to Assignment whether a button or a
 * reason appears. After an assignment the caller is told through onAssigned, and it has to refresh
 * existingUserIds.
 */
import { Box, Button, Text } from '@mantine/core';
import { useState } from 'react';
import { type StaffMember, staffService } from '#areas/staff/services/staffService';
import { apiErrorMessage } from '#core/kit/errors';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { useSearch } from '#ui/inputs/useSearch';
import { Row, Rows } from '#ui/page/Rows';
import { SearchBox } from '#ui/page/Toolbar';
import { departmentsService } from '../../services/departmentsService';

interface StaffAssignSearchProps {
  departmentId: string;
  /**
   * Account ids, compared with userId. Left out, it counts as empty and nobody is marked as being
   * here.
   */
  existingUserIds?: readonly string[];
  onAssigned: () => void;
}

/**
 * Counted without surrounding blanks, so "a " is still too short. It holds back messages and
 * results here; useSearch gets the text as typed.
 */
const SHORTEST = 2;

/**
 * Stands outside the component, so useSearch receives the same function in each render. Asks for
 * ten people at most, so a common name needs more letters.
 */
const search = (text: string, signal?: AbortSignal) =>
  staffService.getAll({ search: text, limit: 10 }, signal);

/** Finds somebody of the hospital and puts them into a department. */
export function StaffAssignSearch({
  departmentId,
  existingUserIds = [],
  onAssigned,
}: StaffAssignSearchProps) {
  const [text, setText] = useState('');
  const found = useSearch(text, search);
  // Returns the text as it stood when the action began, so that onDone can tell whether the box
  // has changed since.
  const assign = useAction(
    async ({ userId }: StaffMember) => {
      await departmentsService.assignStaff(departmentId, userId);
      return text;
    },
    {
      failed: 'Could not assign this staff member.',
      // The box is emptied only if it still holds the text searched for, but the roster is
      // refreshed either way.
      onDone: searched => {
        // The next name may be typed already.
        if (searched === text) setText('');
        onAssigned();
      },
    },
  );
  const isAsked = text.trim().length >= SHORTEST;
  // The order counts: a running search hides an older error, and an error hides the claim that
  // nobody was found. With people found it returns false and no line is drawn.
  const message = () => {
    if (found.searching) return 'Searching…';
    if (found.error) return apiErrorMessage(found.error, 'The staff could not be searched.');
    return found.items.length === 0 && 'No staff found at this hospital.';
  };
  return (
    <Box p="md">
      <SearchBox
        value={text}
        onChange={setText}
        placeholder="Search this hospital's staff to assign…"
        width={360}
      />
      <ActionError of={assign} mt="sm" />
      {isAsked && message() && (
        <Text role="status" size="sm" c="dimmed" mt="xs">
          {message()}
        </Text>
      )}
      {isAsked && found.items.length > 0 && (
        <Rows label="People found" rows={found.items}>
          {person => (
            <Row
              key={person._id}
              title={person.name || person.email || 'Staff'}
              detail={
                [person.role, person.employeeId && `ID: ${person.employeeId}`].filter(Boolean).join(' · ') ||
                '—'
              }
            >
              <Assignment
                person={person}
                isHere={existingUserIds.includes(person.userId)}
                busy={assign.busy}
                isRunning={assign.running?.[0] === person}
                onAssign={() => assign.run(person)}
              />
            </Row>
          )}
        </Rows>
      )}
    </Box>
  );
}

interface AssignmentProps {
  person: StaffMember;
  isHere: boolean;
  /**
   * True while somebody is being assigned, whoever it is, so it disables the button in the other
   * rows too.
   */
  busy: boolean;
  /**
   * True only in the row whose person was handed to the running action; it changes the label to
   * Assigning….
   */
  isRunning: boolean;
  onAssign: () => void;
}

/**
 * Offers the button only to a person with an account who isn't in the department yet. Being here
 * is checked first when choosing the words, so Has no account appears only for those not listed.
 */
function Assignment({ person, isHere, busy, isRunning, onAssign }: AssignmentProps) {
  // Departments know people by their account.
  if (!person.userId || isHere)
    return (
      <Text size="sm" c="dimmed">
        {isHere ? 'In this dept' : 'Has no account'}
      </Text>
    );
  return (
    <Button size="xs" variant="light" disabled={busy} aria-label={`Assign ${person.name}`} onClick={onAssign}>
      {isRunning ? 'Assigning…' : 'Assign'}
    </Button>
  );
}
