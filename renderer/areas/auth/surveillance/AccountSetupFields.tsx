import { Anchor, Text, TextInput } from '@mantine/core';
import { useEffect, useState } from 'react';
import { PasswordInput } from '#ui/inputs/PasswordInput';
import { CodeBoxes } from '../shared/CodeBoxes';
import { countDownText } from './accountSetupRules';
import type { AccountSetup, SurveillanceSetupForm } from './useAccountSetup';

interface FieldsProps {
  setup: AccountSetup;
}

const hintBelow = ['label', 'input', 'description', 'error'] as (
  | 'label'
  | 'input'
  | 'description'
  | 'error'
)[];

function fieldOf({ form, change, busy }: AccountSetup, name: Exclude<keyof SurveillanceSetupForm, 'otp'>) {
  return {
    size: 'md',
    inputWrapperOrder: hintBelow,
    disabled: busy,
    value: form[name],
    onChange: (event: { currentTarget: { value: string } }) => change({ [name]: event.currentTarget.value }),
  } as const;
}

export const InvitationFields = ({ setup }: FieldsProps) => (
  <>
    <p className="surveillance-note">
      <b>Accepted domains:</b> .gov · .gov.ws · .gob.mx · .mil · .gov.uk · .gov.au · custom (pre-approved)
    </p>
    <TextInput
      {...fieldOf(setup, 'email')}
      label="Government Email Address"
      placeholder="name@health.gov.ws"
      description="Must be a verified government domain"
      autoComplete="email"
      autoFocus
    />
    <TextInput
      {...fieldOf(setup, 'inviteToken')}
      label="Invitation Token"
      placeholder="Paste the token from your invitation email"
      description="Found in the invitation email sent to you"
      autoComplete="off"
      spellCheck={false}
    />
  </>
);

export const PersonFields = ({ setup }: FieldsProps) => (
  <>
    <TextInput
      {...fieldOf(setup, 'fullName')}
      label="Full Legal Name"
      placeholder="As per Government ID"
      autoComplete="name"
      required
      withAsterisk={false}
      autoFocus
    />
    <TextInput
      {...fieldOf(setup, 'position')}
      label="Position / Job Title"
      placeholder="e.g. Director of Operations"
      autoComplete="organization-title"
      required
      withAsterisk={false}
    />
    <PasswordInput
      {...fieldOf(setup, 'password')}
      label="Password"
      what="password"
      placeholder="Minimum 16 characters"
      description="16+ chars · uppercase · lowercase · numbers · symbols"
      autoComplete="new-password"
    />
    <PasswordInput
      {...fieldOf(setup, 'confirmPassword')}
      label="Confirm Password"
      what="confirmation"
      placeholder="Re-enter password"
      autoComplete="new-password"
    />
  </>
);

/** Counts by the clock: a window in the background is woken less often than once a second. */
function useSecondsLeft(endsAt: number): number {
  const [now, setNow] = useState(Date.now);
  const left = Math.max(0, Math.ceil((endsAt - now) / 1000));
  const running = left > 0;
  useEffect(() => {
    setNow(Date.now());
    if (!running) return;
    const timer = setInterval(() => setNow(Date.now()), 1000);
    return () => clearInterval(timer);
  }, [running]);
  return left;
}

export function CodeFields({ setup }: FieldsProps) {
  const { form, change, busy, codeEndsAt } = setup;
  const left = useSecondsLeft(codeEndsAt);
  return (
    <>
      <div>
        <h2 className="surveillance-heading">Enter Verification Code</h2>
        <Text size="sm" c="dimmed">
          A 6-digit code was sent to <b>{form.email}</b>
        </Text>
      </div>
      <CodeBoxes boxes={form.otp} onChange={otp => change({ otp })} disabled={busy} halved />
      <Text size="sm" c="dimmed">
        Code expires in <b>{countDownText(left)}</b>
      </Text>
    </>
  );
}

/** Below the button that takes the code. */
export function CodeFoot({ setup: { busy, resend, back } }: FieldsProps) {
  return (
    <>
      <Text size="sm" c="dimmed">
        Didn't receive a code?{' '}
        <Anchor
          component="button"
          type="button"
          fz="sm"
          fw={600}
          disabled={busy}
          onClick={() => void resend()}
        >
          {busy ? 'Sending...' : 'Resend Email'}
        </Anchor>
      </Text>
      <Anchor component="button" type="button" fz="sm" disabled={busy} onClick={back}>
        ← Back
      </Anchor>
    </>
  );
}
