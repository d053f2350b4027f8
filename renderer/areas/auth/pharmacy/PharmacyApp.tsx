/*
 * Decides what pharmacy staff see: a waiting notice, the dashboard, the set-up steps, the code
 * step or the sign-in form. `usePageSignIn` holds the session and asks `admit` whether the person
 * stays, is sent elsewhere or is refused. A finished set-up hands its user to that same sign-in
 * state, so both ways lead to one dashboard.
 */
import { desktopBridge } from '#core/bridge/bridge';
import { localCache } from '#core/cache/localCache';
import {
  clearScopedSession,
  getFacilityId,
  getFacilityType,
  setSessionScope,
} from '#core/session/sessionStore';
import { useGuardedLogout } from '#ui/shell/useGuardedLogout';
import { FacilitySetupSteps } from '../FacilitySetupSteps';
import { AuthWaiting } from '../shared/AuthFrame';
import type { DashboardSlot } from '../shared/dashboardSlot';
import { CodeStep } from '../shared/PageSignInSteps';
import {
  leaveForSignIn,
  orderedRolesOf,
  routeToMainPage,
  routeUserToRoleDashboard,
} from '../shared/roleRouting';
import { setupBanner, useSetupHint } from '../shared/setupBanner';
import { useRequestedSetup } from '../shared/startFlag';
import { usePageSignIn } from '../shared/usePageSignIn';
import { useFacilitySetup } from '../useFacilitySetup';
import { PharmacyLoginScreen } from './PharmacyLoginScreen';
import { PHARMACY_REFUSAL, worksInPharmacy } from './pharmacyGate';

// Runs on import, ahead of the first render, so the hooks below already read and write the session
// under the pharmacy's scope.
setSessionScope('pharmacy');
localCache.setFacilityIdGetter(getFacilityId);

/** The page of pharmacy staff: it signs them in itself, and sets up new pharmacies. */
export function PharmacyApp({ Dashboard }: DashboardSlot) {
  const [hint, setHint] = useSetupHint('pharmacy_setup_complete_hint');
  const signIn = usePageSignIn({
    admit({ user }) {
      // A cashier at a facility of type "Pharmacy" stays, while the same cashier at a hospital
      // goes on to the routing below.
      if (worksInPharmacy(orderedRolesOf(user), getFacilityType())) return { stay: user };
      // The main page would send whoever belongs to a pharmacy back here.
      const isElsewhere = getFacilityType()?.toLowerCase() !== 'pharmacy';
      // The main page is tried only if no role dashboard took the person. An unknown facility type
      // counts as elsewhere, because undefined is not 'pharmacy'.
      if (routeUserToRoleDashboard(user) || (isElsewhere && routeToMainPage())) {
        clearScopedSession('pharmacy');
        return { leaving: true };
      }
      return { refused: PHARMACY_REFUSAL };
    },
  });
  const setup = useFacilitySetup(
    {
      askForCode: challenge => signIn.challengeWith(challenge),
      signedIn(user) {
        // `signIn` and `setup` refer to each other only inside callbacks, which run after both
        // have been assigned.
        signIn.enter(user);
        setup.goTo('login');
      },
    },
    'pharmacy',
  );
  const { logout, dialog } = useGuardedLogout({
    onLeft() {
      clearScopedSession('admin');
      setHint(undefined);
      setup.goTo('login');
      signIn.reset();
    },
  });
  const { restoring, user } = signIn;

  useRequestedSetup('pharmacy_start_setup', signIn, setup.start);

  // The order matters: leaving hides everything else, and a signed-in user gets the dashboard
  // whatever step the set-up is at.
  if (signIn.leaving) return <AuthWaiting>Opening your dashboard...</AuthWaiting>;
  if (restoring) return <AuthWaiting />;
  if (user) {
    return (
      <>
        <Dashboard user={user} onLogout={logout} onUserUpdate={signIn.updateUser} />
        {dialog}
      </>
    );
  }
  if (setup.step !== 'login') {
    const leave = () => {
      // Falls back to this page's own form when there is no other sign-in page to go to.
      if (!leaveForSignIn()) setup.goTo('login');
    };
    return <FacilitySetupSteps setup={setup} onBack={leave} onDashboard={() => setup.goTo('login')} />;
  }
  if (signIn.challenge) return <CodeStep signIn={signIn} />;
  return (
    <PharmacyLoginScreen
      onLogin={signIn.signIn}
      onSetupNew={() => {
        // Otherwise the banner of an earlier set-up would greet whoever returns from this one.
        setHint(undefined);
        setup.start();
      }}
      onBack={desktopBridge()?.dashboard && leaveForSignIn}
      error={signIn.error}
      loading={signIn.busy}
      successMessage={setup.notice || setupBanner('Pharmacy', hint)}
    />
  );
}
