/*
 * Doctors without a usable name are dropped first, and all that is shown comes from the reduced
 * list: the first name as text, a button with the number of the others, and a dialog that lists
 * everybody. The only state is whether that dialog is open. With no named doctor left, the cell
 * shows the fallback label and neither button nor dialog.
 */
import { UnstyledButton } from '@mantine/core';
import { useState } from 'react';
import { nameInitials } from '#core/display/names';
import { Dialog } from '#ui/dialogs/Dialog';
import { CutText } from '#ui/page/CutText';
import './care-team.css';

export interface AssignedDoctor {
  id?: string;
  name?: string;
  specialization?: string;
  department?: string;
}

interface AssignedDoctorsCellProps {
  doctors: readonly AssignedDoctor[];
  emptyLabel?: string;
  className?: string;
}

/** Who looks after a patient, for a cell of a list: the first doctor, and the others behind a button. */
export function AssignedDoctorsCell(props: AssignedDoctorsCellProps) {
  const { doctors, emptyLabel = 'Not Assigned', className = 'pt-cell-text' } = props;
  const [isOpen, setIsOpen] = useState(false);
  // A name of blanks counts as none. Of three doctors where one is nameless, two stay: the button
  // shows +1, while its title and the dialog speak of 2.
  const named = doctors.filter(({ name }) => name?.trim());
  const [first, ...others] = named;
  if (!first) return <CutText className={className}>{emptyLabel}</CutText>;
  return (
    <span className="ct-cell">
      <CutText className={className}>{first.name}</CutText>
      {others.length > 0 && (
        <UnstyledButton
          className="ct-more"
          title={`${named.length} doctors — click to see all`}
          aria-label={`${named.length} doctors assigned`}
          onClick={event => {
            // Keeps the click from elements around the cell, so that a clickable row does not
            // react as well.
            event.stopPropagation();
            setIsOpen(true);
          }}
        >
          ⋯ +{others.length}
        </UnstyledButton>
      )}
      {isOpen && (
        <Dialog
          title="Care team"
          sub={`${named.length} doctors across departments (co-management)`}
          closeLabel="Close"
          size={440}
          onClose={() => setIsOpen(false)}
        >
          <ul className="ct-list">
            {named.map(({ id, name = '', specialization, department }, index) => (
              <li key={id ?? index}>
                <span className="ct-initials" aria-hidden>
                  {nameInitials(name)}
                </span>
                <span>
                  <b>{name}</b>
                  <small>{[specialization, department || 'No department'].filter(Boolean).join(' · ')}</small>
                </span>
              </li>
            ))}
          </ul>
        </Dialog>
      )}
    </span>
  );
}
