/*
 * Shows a password sign by sign, with letters, digits and other signs marked apart, and offers to
 * copy it. Both buttons stay within this component's state: a copy that worked sets `isCopied`,
 * and `leave` reads it to decide whether to close at once or to ask first, and in which words.
 * What the caller passes as `undone` is asked about even after copying.
 */
import { Button } from '@mantine/core';
import { IconCopy } from '@tabler/icons-react';
import { type ReactNode, useState } from 'react';
import { Toast } from '../feedback/Toast';
import { copyText } from '../files/copyText';
import { Dialog } from './Dialog';
import { usePrompt } from './usePrompt';
import './temporary-password.css';

/**
 * "7" is a digit, "q" a letter and "#" a sign. Only a to z count as letters, so "é" would be a
 * sign, too.
 */
const kindOf = (sign: string) => (/\d/.test(sign) ? 'digit' : /[a-z]/i.test(sign) ? 'letter' : 'sign');

/** A password that was just issued. */
export interface IssuedPassword {
  name: string;
  username?: string;
  password: string;
}

interface TemporaryPasswordDialogProps extends IssuedPassword {
  /** What would stay undone if it closed now: asked about. */
  undone?: string;
  onClose: () => void;
  /** How far the account is. */
  children?: ReactNode;
}

/** The only time that a first password is shown. It closes by its buttons, and asks while nobody has copied it. */
export function TemporaryPasswordDialog(props: TemporaryPasswordDialogProps) {
  const { name, username, password, undone = '', onClose, children } = props;
  const [isCopied, setCopied] = useState(false);
  const prompt = usePrompt();
  // An empty name would leave a gap in the text and in the question.
  const who = name || 'the staff member';

  const copy = async () => {
    // After a failed copy `isCopied` stays false, so leaving still asks whether the password was
    // written down.
    if (!(await copyText(password))) return Toast.error('It could not be copied. Write it down.');
    setCopied(true);
    Toast.success('Copied to clipboard.');
  };
  const leave = async () => {
    // Each half of the message may be empty. Not copied and with something undone, both are shown,
    // joined by a blank; the filter keeps an empty one from adding a blank of its own.
    const unread = isCopied ? '' : `It is not shown again. Without it ${who} cannot sign in.`;
    const isSure =
      (isCopied && !undone) ||
      (await prompt.confirm({
        title: isCopied ? 'Leave this open?' : 'Did you write the password down?',
        message: [unread, undone].filter(Boolean).join(' '),
        danger: true,
        confirmLabel: isCopied ? 'Leave it open' : 'Yes, close',
        cancelLabel: 'Go back',
      }));
    // Going back changes nothing: the password stays in view and `isCopied` as it was.
    if (isSure) onClose();
  };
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
      <p className="ui-password-text">
        Share this one-time password with <b>{who}</b>
        {username && (
          <>
            {' '}
            (username <b>{username}</b>)
          </>
        )}
        . It is shown only once — they should change it from their account settings after first login.
      </p>
      <output className="ui-password" aria-label="Temporary password">
        {[...password].map((sign, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a password is its signs in order
          <span key={place} data-kind={kindOf(sign)}>
            {sign}
          </span>
        ))}
      </output>
      <p className="ui-password-key">
        <span data-kind="letter">Letters</span> <span data-kind="digit">digits</span>{' '}
        <span data-kind="sign">other signs</span> · typed without spaces
      </p>
      {children}
    </Dialog>
  );
}
