/*
 * Shows one screen of the laboratory set-up at a time and wires it to the shared setup object. The
 * page that renders it owns the step, so moving on means calling goTo, while everything typed is
 * kept in setup. Each screen hands over its values as it is left, which lets it start from them
 * when it is shown again.
 */
import { asText } from '#core/kit/answers';
import { LabAdminStep } from './LabAdminStep';
import { LabEquipmentStep } from './LabEquipmentStep';
import { LabFacilityStep } from './LabFacilityStep';
import { LabSetupCompleteScreen } from './LabSetupCompleteScreen';
import type { LabSetup } from './useLabSetup';

export type LabSetupStep = 'facility' | 'admin' | 'equipment' | 'complete';

interface LabSetupStepsProps {
  setup: LabSetup;
  step: LabSetupStep;
  goTo: (step: LabSetupStep) => void;
  onBack: () => void;
  onLogin: () => void;
  onDashboard: () => void;
}

/** The four screens of a laboratory's set-up, on whichever page it runs. */
export function LabSetupSteps({ setup, step, goTo, ...ways }: LabSetupStepsProps) {
  const { facilityInfo, equipment } = setup.data;
  switch (step) {
    case 'facility':
      return (
        <LabFacilityStep
          initialData={facilityInfo}
          onNext={values => {
            // The values are kept before the step changes, since the next screen reads the same
            // facilityInfo.
            setup.keepInfo(values);
            goTo('admin');
          }}
          onBack={ways.onBack}
          onLoginRedirect={ways.onLogin}
        />
      );
    case 'admin':
      return (
        <LabAdminStep
          initialData={facilityInfo}
          onNext={values => {
            setup.keepInfo(values);
            goTo('equipment');
          }}
          onBack={typed => {
            // Going back keeps what was typed too, or it would be lost with the screen.
            setup.keepInfo(typed);
            goTo('facility');
          }}
        />
      );
    case 'equipment':
      return (
        <LabEquipmentStep
          initial={equipment}
          currency={asText(facilityInfo.currency) || 'USD'}
          loading={setup.busy}
          error={setup.error}
          onNext={selection => void setup.run(selection)}
          onBack={selection => {
            // No goTo accompanies run above: the page moves on through the signedIn callback it
            // gave to the hook.
            setup.keepEquipment(selection);
            goTo('admin');
          }}
        />
      );
    default:
      return <LabSetupCompleteScreen missing={setup.missing} onDashboard={ways.onDashboard} />;
  }
}
