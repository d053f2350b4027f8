import { Button } from '@mantine/core';
import { lisAuthService } from '#core/lab/labSignIn';
import { StaffLoginScreen } from '../shared/StaffLoginScreen';
import type { Credentials } from '../shared/usePageSignIn';

interface LabLoginScreenProps {
  onLogin: (credentials: Credentials) => Promise<void>;
  onSetupNew: () => void;
  onBack?: () => void;
  error: string;
  loading: boolean;
  successMessage: string;
}

/** The laboratory server asks only for something new; what a password needs, it says itself. */
const newPasswordProblem = (password: string): string => (password ? '' : 'Please enter a new password');

/** Signs laboratory staff in, whose accounts are on the laboratory's own server. */
export function LabLoginScreen({ onSetupNew, ...form }: LabLoginScreenProps) {
  return (
    <StaffLoginScreen
      {...form}
      title="Laboratory Dashboard"
      passwords={{
        forgot: identifier => lisAuthService.forgotPassword(identifier),
        reset: ({ otpCode, newPassword, confirmPassword }) =>
          lisAuthService.resetPassword(otpCode, undefined, newPassword, confirmPassword),
        problem: newPasswordProblem,
      }}
    >
      <Button variant="default" size="md" fullWidth mt="md" onClick={onSetupNew}>
        Set up a new laboratory
      </Button>
    </StaffLoginScreen>
  );
}
