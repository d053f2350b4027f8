/*
 * Wraps the shared staff form with the pharmacy's title and pictures, passes all other props
 * through and adds a set-up button beneath.
 */
import { Button } from '@mantine/core';
import { authImages } from '../shared/authImages';
import { StaffLoginScreen } from '../shared/StaffLoginScreen';
import type { Credentials } from '../shared/usePageSignIn';

interface PharmacyLoginScreenProps {
  onLogin: (credentials: Credentials) => Promise<void> | void;
  onSetupNew: () => void;
  /**
   * Left out where no desktop bridge offers a dashboard to return to.
   */
  onBack?: () => void;
  error: string;
  loading: boolean;
  successMessage: string;
}

/**
 * Built once per module, so re-rendering hands the form the same value.
 */
const IMAGES = authImages(4, 1, 2, 5, 3);

/** The pharmacy page's own form, which also leads to the set-up of a new pharmacy. */
export const PharmacyLoginScreen = ({ onSetupNew, ...form }: PharmacyLoginScreenProps) => (
  <StaffLoginScreen {...form} title="Pharmacy Dashboard" images={IMAGES}>
    <Button variant="default" size="md" fullWidth mt="md" onClick={onSetupNew}>
      Set up a new pharmacy
    </Button>
  </StaffLoginScreen>
);
