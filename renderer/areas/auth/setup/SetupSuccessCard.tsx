/*
 * Fills the closing screen for a new facility with wording made from its type, and lists its
 * departments if there are any. The type is first turned into a label, which then supplies the
 * texts and, in lower case, the steps.
 */
import { Button, Stack } from '@mantine/core';
import type { ProvisionedDepartment } from '../setupSteps';
import { SETUP_IMAGES } from './OrganizationTypeCarousel';
import { SetupDone } from './SetupDone';
import { setupStepsOf } from './SetupStepper';
import { departmentLines, organizationLabel } from './successRules';

interface SetupSuccessCardProps {
  departments?: readonly ProvisionedDepartment[];
  orgType?: string;
  onGoToDashboard: () => void;
  /**
   * The button for this needs both the callback and at least one department line.
   */
  onGoToDepartments?: () => void;
}

/** Tells a new administrator what they have now. */
export function SetupSuccessCard(props: SetupSuccessCardProps) {
  const { departments = [], orgType = 'Hospital', onGoToDashboard, onGoToDepartments } = props;
  // In lower case a 'Clinic' gets four ticked steps, with 'Services' among them, and a 'Pharmacy'
  // three.
  const label = organizationLabel(orgType);
  // With no departments this is empty, and both the box and the review button stay away. The lines
  // serve as keys, so they should differ from each other.
  const lines = departmentLines(departments);
  return (
    <SetupDone
      images={SETUP_IMAGES}
      steps={setupStepsOf(label.toLowerCase())}
      pill={`${label} Setup Ready`}
      text={`Your ${label.toLowerCase()} workspace and administrator account have been securely configured.`}
      done={[
        [`${label} Workspace Initialized`, 'Ready for patient management & operations'],
        ['Admin Account & Permissions Active', 'Full administrative privileges enabled'],
        ['Offline-First Sync Enabled', 'Automatic local caching and cloud sync ready'],
      ]}
    >
      {lines.length > 0 && (
        <div className="setup-preview setup-departments">
          {lines.map(line => (
            <p key={line}>{line}</p>
          ))}
        </div>
      )}
      <Stack gap="xs">
        <Button size="md" onClick={onGoToDashboard}>
          Take me to the dashboard
        </Button>
        {lines.length > 0 && onGoToDepartments && (
          <Button size="md" variant="default" onClick={onGoToDepartments}>
            Review departments
          </Button>
        )}
      </Stack>
    </SetupDone>
  );
}
