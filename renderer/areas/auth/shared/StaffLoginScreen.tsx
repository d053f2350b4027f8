import { Anchor, Button, Group, Text } from '@mantine/core';
import { useState } from 'react';
import type { PasswordReset } from '#core/session/sessionStore';
import { AuthFrame } from './AuthFrame';
import { ForgotPasswordScreen } from './ForgotPasswordScreen';
import { PASSWORD_RESET, ResetPasswordScreen } from './ResetPasswordScreen';
import { SignInFields, type SignInFieldsProps } from './SignInFields';

interface StaffLoginScreenProps extends Omit<SignInFieldsProps, 'identifier' | 'onIdentifier'> {
  title: string;
  /** Given where there is a sign-in page for everybody to go back to. */
  onBack?: () => void;
  /** The page around it; it looks the same on all. */
  dashboardType?: string;
  images?: readonly string[];
  /** Forgotten passwords of accounts that another server than the health records' keeps. */
  passwords?: {
    forgot: (emailOrUsername: string) => Promise<unknown>;
    reset: (reset: PasswordReset) => Promise<unknown>;
    problem: (password: string) => string;
  };
}

/** The sign-in form of a role's own page; `children` are further ways in below the form. */
export function StaffLoginScreen(props: StaffLoginScreenProps) {
  const { title, onBack, images, passwords, children, ...form } = props;
  const [identifier, setIdentifier] = useState('');
  const [resetting, setResetting] = useState<'no' | 'code' | { emailOrUsername: string }>('no');
  const [isReset, setIsReset] = useState(false);

  if (resetting === 'code') {
    return (
      <ForgotPasswordScreen
        forgotPasswordFn={passwords?.forgot}
        onBack={() => setResetting('no')}
        onSuccess={emailOrUsername => setResetting({ emailOrUsername })}
      />
    );
  }
  if (resetting !== 'no') {
    return (
      <ResetPasswordScreen
        {...resetting}
        resetPasswordFn={passwords?.reset}
        passwordProblem={passwords?.problem}
        onBack={() => setResetting('code')}
        onSuccess={() => {
          setIsReset(true);
          setIdentifier(resetting.emailOrUsername);
          setResetting('no');
        }}
      />
    );
  }
  return (
    <AuthFrame title={title} text="Sign in with your staff account." images={images}>
      <SignInFields
        {...form}
        successMessage={isReset ? PASSWORD_RESET : form.successMessage}
        identifier={identifier}
        onIdentifier={setIdentifier}
      >
        <Group justify="flex-end">
          <Anchor component="button" type="button" fz="sm" fw={600} onClick={() => setResetting('code')}>
            Forgot Password?
          </Anchor>
        </Group>
      </SignInFields>
      {children}
      {onBack && (
        <>
          <Text size="sm" c="gray.7" ta="center" mt="md">
            If you don’t work on this page, use the main sign-in.
          </Text>
          <Button variant="subtle" color="gray" size="md" fullWidth mt="sm" onClick={onBack}>
            Back to the main sign-in
          </Button>
        </>
      )}
    </AuthFrame>
  );
}

type RoleSignInScreenProps = Omit<StaffLoginScreenProps, 'title'> & { title?: string };

/** The same form where the page gives it no title of its own. */
export const RoleSignInScreen = ({ title = 'Welcome to Velto', ...rest }: RoleSignInScreenProps) => (
  <StaffLoginScreen title={title} {...rest} />
);
