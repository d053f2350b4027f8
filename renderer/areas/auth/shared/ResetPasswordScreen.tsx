/*
 * Collects the code, a new password and its repetition, checks them locally and sends them with
 * the identifier from the step before. One of two rule sets applies: the built-in list of unmet
 * rules, or the single message of `passwordProblem` where the parent gives one. Problems of the
 * whole form go to the alert at the top, while unmet rules and a differing repetition also show at
 * their fields. The parent is told of success only after the request has gone through.
 */
import { Anchor, Button, Stack, TextInput } from '@mantine/core';
import { useState } from 'react';
import { checkPasswordRules, type PasswordReset, resetPasswordWithOtp } from '#core/session/sessionStore';
import { PasswordInput } from '#ui/inputs/PasswordInput';
import { AuthAlert, AuthFrame } from './AuthFrame';
import { signInErrorMessage } from './signInErrors';

interface ResetPasswordScreenProps {
  emailOrUsername: string;
  onSuccess: () => void;
  onBack: () => void;
  /** The sign-in page around it; all share one look. */
  dashboardType?: string;
  /** Sends it to another server than the health records'. */
  resetPasswordFn?: (reset: PasswordReset) => Promise<unknown>;
  /** What is wrong with a new password where other rules hold than the health records'. */
  passwordProblem?: (password: string) => string;
}

/** For the form that comes next. */
export const PASSWORD_RESET = 'Your password has been changed. Sign in with the new one.';

const DIFFERENT = 'Passwords do not match';

/** Takes the code that was sent, and the new password. */
export function ResetPasswordScreen(props: ResetPasswordScreenProps) {
  const { emailOrUsername, onSuccess, onBack, passwordProblem } = props;
  const { resetPasswordFn = resetPasswordWithOtp } = props;
  const [otpCode, setOtpCode] = useState('');
  const [newPassword, setNewPassword] = useState('');
  const [confirmPassword, setConfirmPassword] = useState('');
  // Renewed on each change of the new password and again on submit; it stays empty where
  // `passwordProblem` is given.
  const [unmet, setUnmet] = useState<string[]>([]);
  const [error, setError] = useState('');
  const [busy, setBusy] = useState(false);
  // Worked out on each render, so a change in either field updates it. An empty repetition isn't
  // marked yet, but check() still refuses it.
  const different = confirmPassword !== '' && confirmPassword !== newPassword;

  // An empty list means that nothing is missing or that the parent's own rule decides, which
  // check() asks separately.
  const unmetRules = (password: string) => (passwordProblem ? [] : checkPasswordRules(password));
  // Gives the first problem found, or '' when the form may be sent. The order is code, password
  // rules, repetition, so a person sees one message at a time.
  const check = (): string => {
    // The code stays text, which keeps leading zeros: '012345' passes, '12345' doesn't.
    if (!/^\d{6}$/.test(otpCode)) return 'Please enter the 6-digit code sent to your email';
    const missing = unmetRules(newPassword);
    // Set even when nothing is missing, so that an earlier hint at the field goes away.
    setUnmet(missing);
    if (missing.length > 0) return 'Password does not meet requirements';
    const problem = passwordProblem?.(newPassword);
    // Both '' and undefined, which comes from a parent without a rule of its own, let the check go
    // on.
    if (problem) return problem;
    return confirmPassword === newPassword ? '' : DIFFERENT;
  };

  const reset = async () => {
    if (busy) return;
    const problem = check();
    // An empty result also clears the message of the attempt before.
    setError(problem);
    if (problem) return;
    setBusy(true);
    try {
      await resetPasswordFn({ otpCode, newPassword, confirmPassword, emailOrUsername });
      onSuccess();
    } catch (caught) {
      setError(signInErrorMessage(caught, 'Failed to reset password. Please try again.'));
    } finally {
      setBusy(false);
    }
  };

  return (
    <AuthFrame
      images={false}
      title="Reset Password"
      text="Enter the 6-digit code sent to your email and choose a new password."
    >
      <form
        noValidate
        onSubmit={event => {
          event.preventDefault();
          void reset();
        }}
      >
        <Stack gap="md">
          <AuthAlert kind="error">{error}</AuthAlert>
          <TextInput
            size="md"
            label="Reset Code (6 digits)"
            placeholder="Enter 6-digit code"
            inputMode="numeric"
            autoComplete="one-time-code"
            autoFocus
            classNames={{ input: 'auth-code' }}
            data-filled={otpCode !== '' || undefined}
            value={otpCode}
            // The limit counts digits, so that a code copied with blanks fits.
            onChange={event => setOtpCode(event.currentTarget.value.replace(/\D/g, '').slice(0, 6))}
          />
          <PasswordInput
            size="md"
            label="New Password"
            placeholder="Enter new password"
            autoComplete="new-password"
            value={newPassword}
            error={unmet.length > 0 && `Required: ${unmet.join(', ')}`}
            onChange={event => {
              setNewPassword(event.currentTarget.value);
              // Takes the text from the event, because `newPassword` still holds the former text
              // until the next render.
              setUnmet(unmetRules(event.currentTarget.value));
            }}
          />
          <PasswordInput
            size="md"
            label="Confirm Password"
            placeholder="Confirm new password"
            autoComplete="new-password"
            value={confirmPassword}
            error={different && DIFFERENT}
            onChange={event => setConfirmPassword(event.currentTarget.value)}
          />
          <Button type="submit" size="md" fullWidth disabled={busy}>
            {busy ? 'Resetting...' : 'Reset Password'}
          </Button>
          <Anchor component="button" type="button" fz="sm" onClick={onBack}>
            ← Back
          </Anchor>
        </Stack>
      </form>
    </AuthFrame>
  );
}
