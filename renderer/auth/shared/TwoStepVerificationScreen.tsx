/*
 * Collects a one-time code in a row of single-digit boxes and hands it, joined, to `onVerify` when
 * the form is submitted. The digits live in `boxes`, while `inputs` holds the elements so that
 * typing, Backspace and pasting can move the focus. Progress and failure of the verification come
 * in as `loading` and `error`; those of a resend are kept here.
 */
import { ActionIcon, Anchor, Button, Group, Stack, Text } from '@mantine/core';
import { IconArrowLeft } from '@tabler/icons-react';
import { type SyntheticEvent, useRef, useState } from 'react';
import { AuthAlert, AuthFrame } from './AuthFrame';
import { authImages } from './authImages';
import { CODE_LENGTH, emptyCode, lastDigit, pastedCode, withDigit } from './codeBoxes';
import { signInErrorMessage } from './signInErrors';

interface TwoStepVerificationScreenProps {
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

/** The last digit counts, so what is typed over another has to come after it. */
const caretToEnd = ({ currentTarget: box }: SyntheticEvent<HTMLInputElement>) =>
  box.setSelectionRange(box.value.length, box.value.length);

/** Asks for the code that was sent by e-mail; the page around it does the verification. */
export function TwoStepVerificationScreen(props: TwoStepVerificationScreenProps) {
  const { onVerify, onResend, onBack, email, loading = false, error } = props;
  const [boxes, setBoxes] = useState(emptyCode);
  const [resending, setResending] = useState(false);
  const [resent, setResent] = useState<{ ok: boolean; text: string }>();
  const inputs = useRef<(HTMLInputElement | null)[]>([]);
  // An empty box adds nothing to the joined text, so one gap anywhere keeps the code shorter than
  // `CODE_LENGTH` and the button disabled.
  const code = boxes.join('');
  const complete = code.length === CODE_LENGTH;
  const focus = (index: number) => inputs.current[index]?.focus();

  const resend = async () => {
    // One resend at a time, and none where the page passes no `onResend`.
    if (resending || !onResend) return;
    setResending(true);
    // The last answer goes first, so that an old success or failure is not read as the result of
    // this attempt.
    setResent(undefined);
    try {
      await onResend();
      setResent({ ok: true, text: 'Code resent to your email.' });
    } catch (caught) {
      setResent({ ok: false, text: signInErrorMessage(caught, 'Failed to resend code.') });
    } finally {
      // Runs after success and failure alike; otherwise a failed resend would leave the link
      // disabled.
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
          // The same condition as on the button, so a submit with a digit missing or a
          // verification under way does nothing.
          if (complete && !loading) void onVerify(code);
        }}
      >
        <Stack gap="md">
          <AuthAlert kind="error">{error}</AuthAlert>
          <AuthAlert kind={resent?.ok ? 'success' : 'error'}>{resent?.text}</AuthAlert>
          <Group gap="xs" wrap="nowrap" role="group" aria-label="Verification code">
            {boxes.map((digit, index) => (
              <input
                // biome-ignore lint/suspicious/noArrayIndexKey: the boxes are their places
                key={index}
                ref={element => {
                  // React passes null when a box goes away, which is why `focus` allows for a
                  // missing element.
                  inputs.current[index] = element;
                }}
                className="auth-digit"
                aria-label={`Digit ${index + 1}`}
                inputMode="numeric"
                autoComplete={index === 0 ? 'one-time-code' : 'off'}
                // biome-ignore lint/a11y/noAutofocus: the only thing to do here
                autoFocus={index === 0}
                value={digit}
                onFocus={caretToEnd}
                onClick={caretToEnd}
                onChange={event => {
                  // With 4 in the box and 7 typed after it, the value is "47" and 7 is kept.
                  const kept = lastDigit(event.currentTarget.value);
                  setBoxes(before => withDigit(before, index, kept));
                  // Emptying a box leaves the focus where it is, and the last box has no next one.
                  if (kept && index < CODE_LENGTH - 1) focus(index + 1);
                }}
                onKeyDown={event => {
                  // In a filled box Backspace deletes as usual, through `onChange`. In an empty
                  // one it only steps back: without `preventDefault` the same key press could also
                  // delete the digit in the box before.
                  if (event.key === 'Backspace' && !digit && index > 0) {
                    event.preventDefault();
                    focus(index - 1);
                  }
                }}
                onPaste={event => {
                  // A whole code is spread over the boxes only from the first one; elsewhere the
                  // browser pastes as usual and `onChange` keeps one digit.
                  if (index > 0) return;
                  event.preventDefault();
                  const pasted = pastedCode(event.clipboardData.getData('text'));
                  // Text that yields no code leaves the boxes as they were, since the browser's
                  // own paste is already stopped.
                  if (!pasted) return;
                  setBoxes(pasted.boxes);
                  focus(pasted.focus);
                }}
              />
            ))}
          </Group>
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
