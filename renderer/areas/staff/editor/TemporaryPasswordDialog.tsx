/*
 * Shows the first password of somebody just added, along with what has become of their account.
 * `addStaff` has already run the follow-up steps; those that failed arrive with a `problem` and
 * can be run again one by one through `runStep`. Copying and retrying change state that `leave`
 * looks at: it asks before closing while the password is not copied or a step is still open.
 */
import { Button } from '@mantine/core';
import { IconAlertTriangle, IconCheck, IconClock, IconCopy } from '@tabler/icons-react';
import { useState } from 'react';
import { Dialog } from '#ui/dialogs/Dialog';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { Toast } from '#ui/feedback/Toast';
import { copyText } from '#ui/files/copyText';
import { type AddedStaff, type FollowedUp, runStep } from './saveStaff';
import './temporary-password.css';

/**
 * Names the kind of a character for its `data-kind`, with the same three words as the key below:
 * '7' is a digit, 'k' a letter, '#' a sign. Letters outside a to z count as signs.
 */
const kindOf = (sign: string) => (/\d/.test(sign) ? 'digit' : /[a-z]/i.test(sign) ? 'letter' : 'sign');

/** What a server does by itself for some roles. */
const BY_ITSELF: Readonly<Record<string, string>> = {
  pharmacist: 'Internal pharmacy has been automatically created for this facility.',
  'lab admin': 'Internal laboratory has been automatically created and linked to this facility.',
};

interface TemporaryPasswordDialogProps {
  person: AddedStaff;
  onClose: () => void;
}

/** The only time that a first password is shown, and how far its account is. */
export function TemporaryPasswordDialog({ person, onClose }: TemporaryPasswordDialogProps) {
  const { name, username, password, waits, later } = person;
  const [isCopied, setCopied] = useState(false);
  // A copy, since a retry replaces single steps. `later` needs none: it can only be read, and
  // `addStaff` fills it only where it leaves the steps empty.
  const [steps, setSteps] = useState(person.steps);
  // The id of the step being retried, for its button's spinner. One runs at a time.
  const [running, setRunning] = useState<string>();
  const prompt = usePrompt();
  const who = name || 'the staff member';

  const copy = async () => {
    // Returns before `setCopied`, so a failed copy still leads to the question on leaving.
    if (!(await copyText(password))) return Toast.error('It could not be copied. Write it down.');
    setCopied(true);
    Toast.success('Copied to clipboard.');
  };
  const again = async (step: FollowedUp) => {
    if (running) return;
    setRunning(step.id);
    const tried = await runStep(step);
    // `runStep` turns a failure into a `problem` instead of throwing, so `running` is cleared
    // afterwards either way. The answer keeps the step's `run`, and a second failure can be tried
    // again.
    setSteps(before => before.map(each => (each.id === tried.id ? tried : each)));
    setRunning(undefined);
  };
  const leave = async () => {
    const open = steps.filter(({ problem }) => problem);
    // Copied with no step open closes without a question. Copied with two failed steps asks and
    // lists both problems. Not copied asks about the password, whatever the steps say, because
    // that loss cannot be made good here.
    const isSure =
      (isCopied && open.length === 0) ||
      (await prompt.confirm({
        title: isCopied ? 'Leave this open?' : 'Did you write the password down?',
        message: isCopied
          ? `${open.map(({ problem }) => problem).join(' ')}`
          : `It is not shown again. Without it ${who} cannot sign in.`,
        danger: true,
        confirmLabel: isCopied ? 'Leave it open' : 'Yes, close',
        cancelLabel: 'Go back',
      }));
    if (isSure) onClose();
  };
  // The keys are in lower case, so 'Lab Admin' finds 'lab admin'. Other roles get undefined and no
  // line, and an account that still waits gets none either, as the server has not made anything
  // yet.
  const note = BY_ITSELF[person.role.toLowerCase()];
  return (
    <Dialog
      title="Temporary password"
      byButtonsOnly
      onClose={onClose}
      onLeave={() => void leave()}
      foot={close => (
        <>
          <Button variant="default" onClick={close}>
            Done
          </Button>
          <Button data-autofocus leftSection={<IconCopy size={16} />} onClick={() => void copy()}>
            Copy
          </Button>
        </>
      )}
    >
      <p className="spw-text">
        Share this one-time password with <b>{who}</b>
        {username && (
          <>
            {' '}
            (username <b>{username}</b>)
          </>
        )}
        . It is shown only once — they should change it from their account settings after first login.
      </p>
      <output className="spw" aria-label="Temporary password">
        {[...password].map((sign, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a password is its signs in order
          <span key={place} data-kind={kindOf(sign)}>
            {sign}
          </span>
        ))}
      </output>
      <p className="spw-key">
        <span data-kind="letter">Letters</span> <span data-kind="digit">digits</span>{' '}
        <span data-kind="sign">other signs</span>
      </p>
      <ul className="spw-steps">
        <li data-open={waits || undefined}>
          {waits ? <IconClock size={16} aria-hidden /> : <IconCheck size={16} aria-hidden />}
          {waits
            ? 'Staff member saved offline. The password works once this device is back online and the account has been accepted: tell them then.'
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
    </Dialog>
  );
}
