/*
 * Runs the laboratory set-up inside the sign-in flow and translates between the page's step names
 * and those of the set-up. While it is mounted the page works in the laboratory's scope, and
 * unmounting puts the sign-in scope back. The hook reports the end: either signed in, which leads
 * to the last screen, or a sign-in still needed, which is left to the parent.
 */
import { useEffect } from 'react';
import type { AdminAuthStep } from '../setupSteps';
import { switchDashboard } from '../shared/roleRouting';
import { type LabSetupStep, LabSetupSteps } from './LabSetupSteps';
import { clearFormerSessions, enterLabScope, leaveLabScope } from './labContext';
import { useLabSetup } from './useLabSetup';

interface LaboratorySetupProps {
  step: AdminAuthStep;
  goTo: (step: AdminAuthStep) => void;
  onSignInNeeded: (identifier: string) => void;
}

const stepsOfPage: Record<LabSetupStep, AdminAuthStep> = {
  facility: 'labFacility',
  admin: 'labAdmin',
  equipment: 'labEquipment',
  complete: 'labSetupComplete',
};
/**
 * A page step that is not in the table, such as 'login', counts as 'facility'.
 */
const stepOf = (step: AdminAuthStep): LabSetupStep =>
  (Object.keys(stepsOfPage) as LabSetupStep[]).find(each => stepsOfPage[each] === step) ?? 'facility';

/** Sets up a laboratory from the sign-in page, which works as the laboratory's page meanwhile. */
export function LaboratorySetup({ step, goTo, onSignInNeeded }: LaboratorySetupProps) {
  const setup = useLabSetup({
    signedIn: () => goTo('labSetupComplete'),
    signInNeeded: onSignInNeeded,
  });

  // The scope is entered before the sessions are emptied, and both happen once per mount.
  useEffect(() => {
    enterLabScope();
    // Else the steps would show what a laboratory whose session is still here has.
    clearFormerSessions();
    return leaveLabScope;
  }, []);

  return (
    <LabSetupSteps
      setup={setup}
      step={stepOf(step)}
      goTo={next => goTo(stepsOfPage[next])}
      onBack={() => goTo('orgSelect')}
      onLogin={() => goTo('login')}
      onDashboard={() => {
        // When the dashboard cannot be switched to, the person signs in instead.
        if (!switchDashboard({ scope: 'laboratory', window: 'laboratory' })) goTo('login');
      }}
    />
  );
}
