import { ActionIcon, Button, Stack } from '@mantine/core';
import { IconArrowLeft, IconCircleCheck } from '@tabler/icons-react';
import type { DeepLinkSetupPayload } from '#app/src/shared/bridgeTypes';
import { AuthAlert, AuthFrame } from '../shared/AuthFrame';
import { CodeFields, CodeFoot, InvitationFields, PersonFields } from './AccountSetupFields';
import { useAccountSetup } from './useAccountSetup';
import './surveillance.css';

interface SurveillanceAccountSetupProps {
  onComplete: () => void;
  onBack?: () => void;
  /** The invitation whose link has opened this screen. */
  deepLinkData?: DeepLinkSetupPayload;
}

const STEPS = [1, 2, 3, 4] as const;
const NAMES = {
  1: 'EMAIL & INVITATION TOKEN',
  2: 'PERSONAL INFORMATION',
  3: 'OTP VERIFICATION',
  4: 'ACCOUNT ACTIVATED',
};
const BUTTONS = {
  1: ['Verify & Continue', 'Verifying...'],
  2: ['Continue to Verification', 'Sending OTP...'],
  3: ['Verify & Create Account', 'Creating Account...'],
} as const;
const FIELDS = { 1: InvitationFields, 2: PersonFields, 3: CodeFields };

/** Turns the invitation of a surveillance administrator into an account. */
export function SurveillanceAccountSetup({
  onComplete,
  onBack,
  deepLinkData,
}: SurveillanceAccountSetupProps) {
  const setup = useAccountSetup(deepLinkData);
  const { step, busy, error } = setup;
  const Fields = step < 4 ? FIELDS[step as 1 | 2 | 3] : undefined;

  return (
    <AuthFrame images={false} wide>
      {onBack && step < 4 && (
        <ActionIcon
          aria-label="Go back"
          size="lg"
          mb="xs"
          ml={-8}
          disabled={busy}
          onClick={step === 1 ? onBack : setup.back}
        >
          <IconArrowLeft size={20} />
        </ActionIcon>
      )}
      <h1 className="auth-title">Surveillance Account Setup</h1>
      <p className="auth-text surveillance-text">
        Complete all steps to activate your Surveillance Dashboard access.
      </p>
      <div className="surveillance-progress" aria-hidden="true">
        {STEPS.map(each => (
          <span key={each} data-active={each <= step || undefined} />
        ))}
      </div>
      <p className="surveillance-step">{`STEP ${step} OF 4 — ${NAMES[step]}`}</p>
      {Fields ? (
        <form
          onSubmit={event => {
            event.preventDefault();
            void setup.submit();
          }}
        >
          <Stack gap="md">
            <AuthAlert kind="error">{error}</AuthAlert>
            <Fields setup={setup} />
            <Button type="submit" size="md" fullWidth disabled={busy}>
              {BUTTONS[step as 1 | 2 | 3][busy ? 1 : 0]}
            </Button>
            {step === 3 && <CodeFoot setup={setup} />}
          </Stack>
        </form>
      ) : (
        <div className="surveillance-done">
          <IconCircleCheck size={48} aria-hidden="true" />
          <h2>Account Setup Complete</h2>
          <p>Your surveillance dashboard account has been created. You can now sign in.</p>
          <Button size="md" fullWidth onClick={onComplete}>
            Go to Sign In
          </Button>
        </div>
      )}
    </AuthFrame>
  );
}
