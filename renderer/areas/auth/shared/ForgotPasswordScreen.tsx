/*
 * Asks for an email or username, has a reset code sent to it, and then turns the same form into a
 * confirmation. Submitting therefore means two things, chosen by `sent`: first it runs the
 * request, afterwards it hands the identifier to the parent, which asks for the code. A failed
 * request leaves the field and its text in place for another attempt.
 */
import { Anchor, Button, Stack, TextInput } from '@mantine/core';
import { useState } from 'react';
import { requestPasswordReset } from '#core/session/sessionStore';
import { AuthAlert, AuthFrame } from './AuthFrame';
import { signInErrorMessage } from './signInErrors';

interface ForgotPasswordScreenProps {
  onSuccess: (emailOrUsername: string) => void;
  onBack: () => void;
  /** The sign-in page around it; all share one look. */
  dashboardType?: string;
  /** Sends the code from another server than the health records'. */
  forgotPasswordFn?: (emailOrUsername: string) => Promise<unknown>;
}

/**
 * Wraps the name in the object that the request takes. As a destructuring default it also applies
 * when a parent passes undefined explicitly.
 */
const sendFromHealthRecords = (emailOrUsername: string) => requestPasswordReset({ emailOrUsername });

/** Has a code sent to somebody who has forgotten their password. */
export function ForgotPasswordScreen(props: ForgotPasswordScreenProps) {
  const { onSuccess, onBack, forgotPasswordFn = sendFromHealthRecords } = props;
  const [typed, setTyped] = useState('');
  const [error, setError] = useState('');
  const [busy, setBusy] = useState(false);
  // Never set back to false: the field is gone once a code was sent, so onSuccess gets the very
  // name the code was requested for.
  const [sent, setSent] = useState(false);
  // The check, the request and onSuccess share this trimmed value: ' ana ' becomes 'ana', and
  // blanks alone count as empty.
  const identifier = typed.trim();

  const send = async () => {
    if (busy) return;
    if (!identifier) {
      // The form has noValidate, so the browser doesn't stop an empty field and this message
      // appears instead.
      setError('Please enter your email or username');
      return;
    }
    setError('');
    setBusy(true);
    try {
      await forgotPasswordFn(identifier);
      setSent(true);
    } catch (caught) {
      setError(signInErrorMessage(caught, 'Failed to send reset code. Please try again.'));
    } finally {
      // Needed after success too, because the same button then has to work as 'Continue to Reset'.
      setBusy(false);
    }
  };

  return (
    <AuthFrame
      images={false}
      title="Forgot Password"
      text={
        sent
          ? 'A reset code has been sent to your email. Click continue to enter the code.'
          : "Enter your email or username and we'll send you a code to reset your password."
      }
    >
      <form
        noValidate
        onSubmit={event => {
          event.preventDefault();
          if (sent) onSuccess(identifier);
          else void send();
        }}
      >
        <Stack gap="md">
          <AuthAlert kind="error">{error}</AuthAlert>
          {sent ? (
            <AuthAlert kind="success">Reset code sent to your email. Check your inbox.</AuthAlert>
          ) : (
            <TextInput
              size="md"
              label="Email or username"
              placeholder="Enter your email or username"
              autoComplete="username"
              autoFocus
              required
              withAsterisk={false}
              value={typed}
              onChange={event => setTyped(event.currentTarget.value)}
            />
          )}
          <Button type="submit" size="md" fullWidth disabled={busy}>
            {sent ? 'Continue to Reset' : busy ? 'Sending...' : 'Send Reset Code'}
          </Button>
          <Anchor component="button" type="button" fz="sm" onClick={onBack}>
            ← Back to Login
          </Anchor>
        </Stack>
      </form>
    </AuthFrame>
  );
}
