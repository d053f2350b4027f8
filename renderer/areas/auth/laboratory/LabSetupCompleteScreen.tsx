/*
 * Closes the laboratory set-up with a summary that is fixed text apart from the missing names.
 * Those arrive as plain names in missing; with at least one, a warning lists them so they can be
 * added by hand on the dashboard. The one button hands control back through onDashboard.
 */
import { Alert, Button } from '@mantine/core';
import { SetupDone } from '../setup/SetupDone';
import { LAB_IMAGES, LAB_SETUP_STEPS } from './labSteps';

interface LabSetupCompleteScreenProps {
  onDashboard: () => void;
  /** What was chosen and the server did not take. */
  missing?: readonly string[];
}

/** Tells the administrator of a new laboratory what they have now. */
export function LabSetupCompleteScreen({ onDashboard, missing = [] }: LabSetupCompleteScreenProps) {
  // Without missing, the default empty list hides the warning. With ['Serology', 'Dengue antigen']
  // it reads "Add them on the dashboard: Serology, Dengue antigen."
  return (
    <SetupDone
      images={LAB_IMAGES}
      steps={LAB_SETUP_STEPS}
      pill="Laboratory Setup Ready"
      text="Your laboratory facility and administrator account have been securely configured."
      done={[
        ['Laboratory Catalog & Departments Active', 'Equipment profiles and test menus initialized'],
        ['Admin Account & Credentials Ready', 'LIS administrative privileges enabled'],
        ['Offline LIS Sync Enabled', 'Real-time sync and the local cache are ready'],
      ]}
    >
      {missing.length > 0 && (
        <Alert color="warning" mb="md" title="Some of your choices could not be created">
          Add them on the dashboard: {missing.join(', ')}.
        </Alert>
      )}
      <Button size="md" fullWidth onClick={onDashboard}>
        Go to Dashboard
      </Button>
    </SetupDone>
  );
}
