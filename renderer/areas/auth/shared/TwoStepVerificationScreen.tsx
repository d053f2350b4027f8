/*
 * Collects the digits of a sent code in boxes and hands them to the parent as one string when the
 * form is submitted. Verification belongs to the parent and comes back as `loading` and `error`,
 * while sending the code again is awaited here and its outcome kept in local state. The two meet
 * in the alerts, where a successful resend hides the older verification error.
 */
import { ActionIcon, Anchor, Button, Stack, Text } from '@mantine/core';
import { IconArrowLeft } from '@tabler/icons-react';
import { useState } from 'react';
import { AuthAlert, AuthFrame } from './AuthFrame';
import { authImages } from './authImages';
import { CodeBoxes } from './CodeBoxes';
import { CODE_LENGTH, emptyCode } from './codeDigits';
import { signInErrorMessage } from './signInErrors';

interface TwoStepVerificationScreenProps {
  /**
   * Not awaited; progress and refusal are shown from the props alone.
   */
  onVerify: (code: string) => Promise<void> | void;
  onResend?: () => Promise<unknown>;
  onBack?: () => void;
  /** Where the code went to. */
  email?: string;
  loading?: boolean;
  error?: string;
  /** The page around it; it looks the same on all. */
  dashboardType?: string;
}

const IMAGES = authImages(1, 2, 3, 4, 5);

/** Asks for the code that was sent by e-mail; the page around it does the verification. */
export function TwoStepVerificationScreen(props: TwoStepVerificationScreenProps) {
  const { onVerify, onResend, onBack, email, loading = false, error } = props;
  const [boxes, setBoxes] = useState(emptyCode);
  const [resending, setResending] = useState(false);
  // Undefined until a resend has ended. After a failed one, its text stands beside a verification
  // error instead of replacing it.
  const [resent, setResent] = useState<{ ok: boolean; text: string }>();
  // Empty boxes add nothing, so a gap counts as incomplete: '1', '2', '', '4', '5', '6' gives
  // '12456', five characters.
  const code = boxes.join('');
  const complete = code.length === CODE_LENGTH;

  const resend = async () => {
    if (resending || !onResend) return;
    setResending(true);
    // Takes away the former outcome, so that what shows afterwards belongs to this attempt.
    setResent(undefined);
    try {
      await onResend();
      setResent({ ok: true, text: 'Code resent to your email.' });
    } catch (caught) {
      setResent({ ok: false, text: signInErrorMessage(caught, 'Failed to resend code.') });
    } finally {
      setResending(false);
    }
  };

  return (
    <AuthFrame images={IMAGES}>
      {onBack && (
        <ActionIcon aria-label="Go back" size="lg" mb="xs" ml={-8} onClick={onBack}>
          <IconArrowLeft size={20} />
        </ActionIcon>
      )}
      <h1 className="auth-title">Two-Step Verification</h1>
      <p className="auth-text">
        Enter the 6-digit verification code sent to your email{email ? ` (${email})` : ''}.
      </p>
      <form
        onSubmit={event => {
          event.preventDefault();
          // Enter can submit a form without a click on the button, so the button's conditions are
          // checked here too.
          if (!complete || loading) return;
          // Lets `error` show again: after a successful resend it was hidden, and a refusal of the
          // new code has to be seen.
          setResent(undefined);
          void onVerify(code);
        }}
      >
        <Stack gap="md">
          {/* It speaks of the code before the one that was sent now. */}
          <AuthAlert kind="error">{!resent?.ok && error}</AuthAlert>
          <AuthAlert kind={resent?.ok ? 'success' : 'error'}>{resent?.text}</AuthAlert>
          <CodeBoxes boxes={boxes} onChange={setBoxes} takesPaste />
          <Button type="submit" size="md" fullWidth disabled={!complete || loading}>
            {loading ? 'Verifying...' : 'Verify & Continue'}
          </Button>
          <Text size="sm" ta="center" c="dimmed">
            Didn't receive code?{' '}
            <Anchor component="button" type="button" fz="sm" fw={600} disabled={resending} onClick={resend}>
              {resending ? 'Sending...' : 'Resend Code'}
            </Anchor>
          </Text>
        </Stack>
      </form>
    </AuthFrame>
  );
}
