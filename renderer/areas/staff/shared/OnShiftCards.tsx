/*
 * Pairs each roster row with the staff record of the same person and draws a card for it. The rows
 * decide who is shown and in what order; a record without a row never appears. A row without a
 * record still gets its card, on which only messaging can be used.
 */
import { addresseeOf, type OnShiftRow } from '../services/onShift';
import type { StaffMember } from '../services/staffMember';
import { isSamePerson } from '../services/staffService';
import { OnShiftCard } from './OnShiftCard';

interface OnShiftCardsProps {
  rows: readonly OnShiftRow[];
  /** Staff records; the first that fits counts. */
  people: readonly StaffMember[];
  isByHours?: boolean;
  actions: {
    /**
     * Gets the staff record where there is one, else an addressee made from the row, so it must
     * cope with both shapes.
     */
    message: (person: StaffMember | ReturnType<typeof addresseeOf>) => void;
    open: (person: StaffMember) => void;
    assignTask?: (person: StaffMember) => void;
    edit?: (person: StaffMember) => void;
    remove?: (person: StaffMember) => void;
  };
  /** Nobody deletes themselves. */
  isSelf: (person: object) => boolean;
}

/** Who is at work, each with what can be done. */
export const OnShiftCards = ({ rows, people, isByHours, actions, isSelf }: OnShiftCardsProps) => (
  <div className="smg-cards">
    {rows.map((row, place) => {
      const member = people.find(person => isSamePerson(person, row));
      return (
        <OnShiftCard
          key={row.staffId || row.userId || place}
          row={row}
          member={member}
          isByHours={isByHours}
          onMessage={() => actions.message(member ?? addresseeOf(row))}
          onProfile={actions.open}
          onAssignTask={actions.assignTask}
          onEdit={actions.edit}
          onDelete={isSelf(row) ? undefined : actions.remove}
        />
      );
    })}
  </div>
);
