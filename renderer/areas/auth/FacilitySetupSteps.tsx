/*
 * Maps the step held in `setup` to one screen and turns that screen's buttons into changes of
 * `setup`. Earlier entries go down as initial data, and new ones come back through the keep
 * functions before the step changes. Nothing is stored here, and leaving for a dashboard is left
 * to the caller.
 */
import { Awaited } from '#ui/shell/screen';
import { setupSteps } from './setupSteps';
import { AuthWaiting } from './shared/AuthFrame';
import type { FacilitySetup } from './useFacilitySetup';

/**
 * An `orgType` without an entry here gets the label 'Hospital' where this is read.
 */
const LABELS: Record<string, string> = { hospital: 'Hospital', clinic: 'Clinic', pharmacy: 'Pharmacy' };

interface FacilitySetupStepsProps {
  setup: FacilitySetup;
  onDashboard: (view: 'dashboard' | 'departments') => void;
  /** Where the facility step goes back to; the choice of the organisation's kind when left out. */
  onBack?: () => void;
}

/** The screen of the set-up's present step. */
export function FacilitySetupSteps(props: FacilitySetupStepsProps) {
  return (
    <Awaited fallback={<AuthWaiting />}>
      <Step {...props} />
    </Awaited>
  );
}

function Step({ setup, onDashboard, onBack }: FacilitySetupStepsProps) {
  const { step, goTo, orgType, facilityInfo } = setup;
  switch (step) {
    case 'orgSelect':
      return (
        <setupSteps.orgSelect
          initialOrgType={orgType}
          onContinue={setup.choose}
          onBack={() => goTo('login')}
        />
      );
    case 'facilityInfo':
      return (
        <setupSteps.facilityInfo
          facilityLabel={LABELS[orgType] ?? 'Hospital'}
          initialData={facilityInfo}
          onNext={values => {
            // Kept before the step changes, because the next screen takes its country from
            // `facilityInfo`.
            setup.keepFacilityInfo(values);
            goTo('systemConfig');
          }}
          onBack={typed => {
            setup.keepFacilityInfo(typed);
            if (onBack) onBack();
            else goTo('orgSelect');
          }}
          onLoginRedirect={() => goTo('login')}
        />
      );
    // The facility's country is spread first, so a country already kept in `systemConfig` wins
    // over it.
    case 'systemConfig':
      return (
        <setupSteps.systemConfig
          roleType={orgType}
          initialData={{ country: facilityInfo.country, ...setup.systemConfig }}
          loading={setup.busy}
          error={setup.error}
          onComplete={values => void setup.complete(values)}
          onBack={typed => {
            setup.keepAccount(typed);
            goTo('facilityInfo');
          }}
        />
      );
    case 'setupSuccess':
      return (
        <setupSteps.setupSuccess
          departments={setup.departments}
          orgType={orgType}
          onGoToDashboard={() => onDashboard('dashboard')}
          onGoToDepartments={() => onDashboard('departments')}
        />
      );
    // Any step without a case above, a newly added one included, ends here and is handed on
    // together with `goTo`.
    default:
      return <setupSteps.laboratory step={step} goTo={goTo} onSignInNeeded={setup.askToSignIn} />;
  }
}
