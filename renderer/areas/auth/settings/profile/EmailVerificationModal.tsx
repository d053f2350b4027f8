/*
 * Takes the code that was sent to a new address, has the service check it and reports success
 * through onVerified. Checking and resending are two actions that block each other through a
 * shared busy flag, and both put their result into one message line. Each catches its own errors,
 * so a refusal is shown here, inside the dialog, which stays open for another try.
 */
import { Alert, Button, Group, Text, TextInput } from '@mantine/core';
import { type FormEvent, useRef, useState } from 'react';
import { apiErrorMessage } from '#core/kit/errors';
import { useAction } from '#ui/data/useAction';
import { ModalFrame } from '#ui/dialogs/ModalFrame';
import { userSettingsService } from '../../services/userSettingsService';
import { CODE_LENGTH } from '../../shared/codeDigits';

interface EmailVerificationModalProps {
  /** The address that the code went to. */
  email: string;
  /**
   * Runs once a code is accepted. The dialog does not close itself; whoever mounted it has to take
   * it away.
   */
  onVerified: () => void;
  onClose: () => void;
}

/** Asks for the code that proves a new e-mail address. Mount it to open it. */
export function EmailVerificationModal({ email, onVerified, onClose }: EmailVerificationModalProps) {
  const [code, setCode] = useState('');
  // The failed flag picks both the colour and the role, so a refusal is announced as an alert and
  // good news as a status.
  const [message, setMessage] = useState<{ failed: boolean; text: string }>();
  const input = useRef<HTMLInputElement>(null);

  const verify = useAction(async () => {
    try {
      await userSettingsService.verifyEmail(code);
    } catch (error) {
      const text = apiErrorMessage(error, 'That code could not be checked. Please try again.');
      setMessage({ failed: true, text });
      // An empty field also disables Verify, so the refused code is not sent again by a second
      // click.
      setCode('');
      input.current?.focus();
      return;
    }
    // Stands outside the try, so an error thrown by the callback is not mistaken for a refused
    // code.
    onVerified();
  });
  const resend = useAction(async () => {
    try {
      const answer = await userSettingsService.sendEmailVerification();
      setMessage({ failed: false, text: answer?.message || 'A new code is on its way.' });
    } catch (error) {
      const text = apiErrorMessage(error, 'We could not send a new code. Please try again in a moment.');
      setMessage({ failed: true, text });
    }
  });
  const busy = verify.busy || resend.busy;
  // Equality is enough, because the input handler cuts off anything beyond CODE_LENGTH.
  const complete = code.length === CODE_LENGTH;

  const submit = (event: FormEvent) => {
    event.preventDefault();
    // The same condition that disables the button, checked here too so that the handler does not
    // depend on it.
    if (busy || !complete) return;
    // Takes the old message away first, or an earlier refusal would still stand there during the
    // new check.
    setMessage(undefined);
    void verify.run();
  };

  return (
    <ModalFrame title="Verify your email" onClose={onClose} onEscape={onClose} withCloseButton size={420}>
      <form onSubmit={submit}>
        <Text size="sm" mb="md">
          Enter the 6-digit code sent to <strong className="us-address">{email}</strong>. Codes expire after
          10 minutes — use Resend if one has not arrived.
        </Text>
        {/* Not disabled while it is checked: a refused code gives the focus back to it. */}
        <TextInput
          ref={input}
          data-autofocus
          aria-label="Verification code"
          inputMode="numeric"
          autoComplete="one-time-code"
          placeholder="000000"
          size="lg"
          classNames={{ input: 'us-code' }}
          value={code}
          readOnly={verify.busy}
          onChange={event => {
            // A pasted code may contain spaces or dashes: "12-34 x5" becomes "12345".
            setCode(event.currentTarget.value.replace(/\D/g, '').slice(0, CODE_LENGTH));
            setMessage(undefined);
          }}
        />
        {message && (
          <Alert
            color={message.failed ? 'critical' : 'good'}
            role={message.failed ? 'alert' : 'status'}
            mt="sm"
            p="sm"
          >
            {message.text}
          </Alert>
        )}
        <Group justify="space-between" mt="lg">
          <Button variant="subtle" disabled={busy} onClick={() => resend.run()}>
            Resend code
          </Button>
          <Button type="submit" disabled={busy || !complete}>
            {verify.busy ? 'Checking…' : 'Verify'}
          </Button>
        </Group>
      </form>
    </ModalFrame>
  );
}
