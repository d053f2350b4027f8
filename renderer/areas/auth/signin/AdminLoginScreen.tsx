import { Anchor, Button, Divider, Group, Stack } from '@mantine/core';
import { useState } from 'react';
import { Awaited, screen } from '#ui/shell/screen';
import { AuthFrame, AuthWaiting } from '../shared/AuthFrame';
import { ForgotPasswordScreen } from '../shared/ForgotPasswordScreen';
import { PASSWORD_RESET, ResetPasswordScreen } from '../shared/ResetPasswordScreen';
import { SignInFields } from '../shared/SignInFields';
import { TermsFooter } from '../shared/TermsFooter';
import type { Credentials } from '../shared/usePageSignIn';
import { useWaitingInvitation } from '../shared/useWaitingInvitation';

// Few ever need it, and everybody waits for this page.
const PlatformAdminInvitationScreen = screen(() =>
  import('./PlatformAdminInvitationScreen').then(m => m.PlatformAdminInvitationScreen),
);

interface AdminLoginScreenProps {
  onLogin: (credentials: Credentials) => Promise<void> | void;
  onSetupNew: () => void;
  onSurveillanceBypass?: () => void;
  error?: string;
  loading?: boolean;
  successMessage?: string;
}

type Inner = 'form' | 'forgot' | 'reset' | 'invitation';

/** The form that everybody in the house starts with. */
export function AdminLoginScreen(props: AdminLoginScreenProps) {
  const [inner, setInner] = useState<Inner>('form');
  const [identifier, setIdentifier] = useState('');
  const [resetFor, setResetFor] = useState('');
  const [notice, setNotice] = useState('');
  const toForm = () => setInner('form');
  useWaitingInvitation(inner === 'form' && !props.loading);

  switch (inner) {
    case 'forgot':
      return (
        <ForgotPasswordScreen
          dashboardType="admin"
          onBack={toForm}
          onSuccess={sentTo => {
            setResetFor(sentTo);
            setInner('reset');
          }}
        />
      );
    case 'reset':
      return (
        <ResetPasswordScreen
          dashboardType="admin"
          emailOrUsername={resetFor}
          onBack={() => setInner('forgot')}
          onSuccess={() => {
            setIdentifier(resetFor);
            setNotice(PASSWORD_RESET);
            toForm();
          }}
        />
      );
    case 'invitation':
      return (
        <Awaited fallback={<AuthWaiting />}>
          <PlatformAdminInvitationScreen
            onBack={toForm}
            onAccepted={(email, message) => {
              setIdentifier(email);
              setNotice(message);
              toForm();
            }}
          />
        </Awaited>
      );
  }
  return (
    <AuthFrame
      brand="Velto Login"
      title="Welcome to Velto"
      text="Sign in to securely access your health records, appointments, and care services."
    >
      <SignInFields
        onLogin={props.onLogin}
        error={props.error}
        loading={props.loading}
        successMessage={notice || props.successMessage}
        identifier={identifier}
        onIdentifier={setIdentifier}
      >
        <Group justify="flex-end">
          <Anchor component="button" type="button" fz="sm" fw={600} onClick={() => setInner('forgot')}>
            Forgot Password?
          </Anchor>
        </Group>
      </SignInFields>
      <Divider label="or" my="md" />
      <Stack gap="xs">
        <Button variant="default" size="md" disabled={props.loading} onClick={props.onSetupNew}>
          Setup new account
        </Button>
        {props.onSurveillanceBypass && (
          <Button variant="default" size="md" disabled={props.loading} onClick={props.onSurveillanceBypass}>
            Open Surveillance Login
          </Button>
        )}
        <Anchor
          component="button"
          type="button"
          fz="sm"
          mt={4}
          ta="center"
          onClick={() => {
            setNotice('');
            setInner('invitation');
          }}
        >
          Accept Platform Admin invitation
        </Anchor>
      </Stack>
      <TermsFooter />
    </AuthFrame>
  );
}
