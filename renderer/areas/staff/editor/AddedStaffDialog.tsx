/*
 * Shows a new staff member's temporary password with a list of what is done, what waits and what
 * failed. The follow-up steps are copied from the person into state, so that a failed one can be
 * run again and its row replaced by the new outcome. The problems still left are also joined into
 * one text for the password dialog.
 */
import { Button } from '@mantine/core';
import { IconAlertTriangle, IconCheck, IconClock } from '@tabler/icons-react';
import { useState } from 'react';
import { TemporaryPasswordDialog } from '#ui/dialogs/TemporaryPasswordDialog';
import { type AddedStaff, type FollowedUp, runStep } from './saveStaff';
import './temporary-password.css';

/** What a server does by itself for some roles. */
const BY_ITSELF: Readonly<Record<string, string>> = {
  pharmacist: 'Internal pharmacy has been automatically created for this facility.',
  'lab admin': 'Internal laboratory has been automatically created and linked to this facility.',
};

interface AddedStaffDialogProps {
  person: AddedStaff;
  onClose: () => void;
}

/** The password of somebody who was just added, and how far their account is. */
export function AddedStaffDialog({ person, onClose }: AddedStaffDialogProps) {
  const { name, username, password, waits, later } = person;
  const [steps, setSteps] = useState(person.steps);
  // The id of the step being tried again, which puts the loading sign on that button alone.
  const [running, setRunning] = useState<string>();
  const again = async (step: FollowedUp) => {
    // The other buttons stay clickable during a run, so their clicks are dropped here and one step
    // runs at a time.
    if (running) return;
    setRunning(step.id);
    const tried = await runStep(step);
    // Replacing by id keeps the rows in order, and a step that succeeds loses its button because
    // its problem is gone.
    setSteps(before => before.map(each => (each.id === tried.id ? tried : each)));
    setRunning(undefined);
  };
  // A step without a problem gives an empty list, which flatMap drops, so only real sentences are
  // joined.
  const problems = steps.flatMap(({ problem }) => problem ?? []);
  // The keys are in lower case, so 'Lab Admin' finds its note; a role that is not listed gets
  // none.
  const note = BY_ITSELF[person.role.toLowerCase()];
  // The rows use undefined instead of false for data-open, since React would write false out as an
  // attribute that is present. The role's note is held back while the account waits, as the server
  // has not acted on it yet.
  return (
    <TemporaryPasswordDialog
      name={name}
      username={username}
      password={password}
      undone={problems.join(' ')}
      onClose={onClose}
    >
      <ul className="spw-steps">
        <li data-open={waits || undefined}>
          {waits ? <IconClock size={16} aria-hidden /> : <IconCheck size={16} aria-hidden />}
          {waits
            ? 'Staff member saved offline. Will sync when back online. The password works once this device is back online and the account has been accepted: tell them then.'
            : 'The account is ready.'}
        </li>
        {later.map(text => (
          <li key={text} data-open>
            <IconClock size={16} aria-hidden />
            {text}
          </li>
        ))}
        {steps.map(step => (
          <li key={step.id} data-open={step.problem ? true : undefined}>
            {step.problem ? <IconAlertTriangle size={16} aria-hidden /> : <IconCheck size={16} aria-hidden />}
            <span role={step.problem ? 'alert' : undefined}>{step.problem ?? step.done}</span>
            {step.problem && (
              <Button
                variant="default"
                size="compact-sm"
                loading={running === step.id}
                onClick={() => void again(step)}
              >
                Try again
              </Button>
            )}
          </li>
        ))}
        {note && !waits && (
          <li>
            <IconCheck size={16} aria-hidden /> {note}
          </li>
        )}
      </ul>
    </TemporaryPasswordDialog>
  );
}
