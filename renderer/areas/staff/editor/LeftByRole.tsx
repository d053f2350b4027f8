import { Alert } from '@mantine/core';
import { useLoaded } from '#ui/data/useLoaded';
import type { StaffMember } from '../services/staffMember';
import { isDoctorRole, leftBehindText, loadLeftBehind } from '../services/workAtHand';
import { hasBeds } from '../vocabulary';

/** Only nurses have beds, and only doctors patients of their own. */
export const losesWork = (before: string, role: string): boolean =>
  (hasBeds(before) && !hasBeds(role)) || (isDoctorRole(before) && !isDoctorRole(role));

/** What goes with somebody's role, said before it is changed. */
export function LeftByRole({ person }: { person: StaffMember }) {
  const left = useLoaded({ choice: [person._id], load: signal => loadLeftBehind(person, signal) });
  const says = left.data
    ? // Tasks stay with the person, whatever they are.
      leftBehindText({ ...left.data, tasks: 0 })
    : left.loading
      ? 'Counting what goes with it…'
      : 'What goes with it could not be counted.';
  return (
    <Alert color="warning" className="sed-left" role="status">
      {`${person.name} will no longer work as ${person.role}. ${says}`}
    </Alert>
  );
}
