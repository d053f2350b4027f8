/*
 * Runs the sign-in page as a row of steps, of which one is on screen at a time: waiting, setting
 * up a facility, the dashboard, the code or the form. `usePageSignIn` holds the user and the
 * challenge, `useFacilitySetup` the step of the setup, and `AuthSteps` ties the two together. Each
 * arrival passes through `admit`, which decides whether somebody stays here and whether a facility
 * waiting for its administrator is taken over.
 */
import { type ComponentType, useState } from 'react';
import { desktopBridge } from '#core/bridge/bridge';
import { localCache } from '#core/cache/localCache';
import {
  clearEverySession,
  getFacilityId,
  type StoredSessionUser,
  setSessionScope,
} from '#core/session/sessionStore';
import { Awaited, screen } from '#ui/shell/screen';
import { useGuardedLogout } from '#ui/shell/useGuardedLogout';
import type { ViewName } from '#ui/shell/views';
import { FacilitySetupSteps } from './FacilitySetupSteps';
import { AuthWaiting } from './shared/AuthFrame';
import { firstAdminView } from './shared/firstAdminView';
import { CodeStep } from './shared/PageSignInSteps';
import { routeFacilityTypeDashboard } from './shared/roleRouting';
import { usePageSignIn } from './shared/usePageSignIn';
import { AdminLoginScreen } from './signin/AdminLoginScreen';
import {
  admitAdministrator,
  adoptPendingSetupFacility,
  isAwaited,
  REGISTERED_ALREADY,
} from './signin/administratorAdmission';
import { tryLisLoginFirst } from './signin/laboratorySignIn';
import { useFacilitySetup } from './useFacilitySetup';

// Both lines run when the module loads, before anything is rendered, so the first look at the
// session already uses this scope. The cache is given the function itself and can ask for the
// facility when it needs it.
setSessionScope('admin');
localCache.setFacilityIdGetter(getFacilityId);

interface DashboardProps {
  user: StoredSessionUser;
  first?: ViewName;
  onLogout: () => Promise<void>;
  onUserUpdate: (fields: Partial<StoredSessionUser>) => void;
}

interface AdminAuthAppProps {
  /** The administrators' views: the form is what most people need of this page, so they come when somebody stays. */
  loadDashboard: () => Promise<ComponentType<DashboardProps>>;
}

const SupportChat = screen(() => import('#ui/support-chat/SupportChatAlone').then(m => m.SupportChatAlone));

/** The sign-in page: sends everybody to where they work, and is where administrators work. */
export const AdminAuthApp = (props: AdminAuthAppProps) => (
  // Outside of all steps, so that each stays on screen until the next one's code is there.
  <Awaited fallback={<AuthWaiting />}>
    <AuthSteps {...props} />
  </Awaited>
);

/**
 * The order of the returns below decides what is shown when several states hold at once. A setup
 * step goes before a signed-in user, and a user before an open challenge.
 */
function AuthSteps({ loadDashboard }: AdminAuthAppProps) {
  // Made once and kept in state. A new `screen` at each render would be another component to
  // React, and the dashboard would lose its state.
  const [AdminDashboard] = useState(() => screen(loadDashboard));
  const [firstView, setFirstView] = useState<ViewName>();
  // The two hooks need each other. `signIn` is declared further down, so these functions may be
  // called only after the render has passed it, as happens in events and answers.
  const setup = useFacilitySetup({
    askForCode: challenge => signIn.challengeWith(challenge),
    signedIn: user => signIn.enter(user),
  });
  const signIn = usePageSignIn({
    before: tryLisLoginFirst,
    async admit(arrival) {
      // A view chosen at the end of an earlier setup must not carry over to the next person who
      // arrives.
      setFirstView(undefined);
      const { pendingSetupFacility } = setup;
      const awaited = isAwaited(pendingSetupFacility, arrival) ? pendingSetupFacility : undefined;
      const admission = await admitAdministrator(arrival, awaited !== undefined);
      // Steps of the setup hide the dashboard, so a restored session has to put them away to be
      // seen.
      if (arrival.how === 'restored') setup.goTo('login');
      if (awaited && 'stay' in admission) {
        const isTheirs = await adoptPendingSetupFacility(awaited);
        setup.adopted();
        // Only somebody who came with a code is refused when the facility is not theirs. Others go
        // on with the admission they already have.
        if (!isTheirs && arrival.how === 'code') return { refused: REGISTERED_ALREADY };
        // The user is admitted, yet sees the success step first, because the setup is looked at
        // before the user.
        if (arrival.how === 'code') setup.goTo('setupSuccess');
      }
      return admission;
    },
  });
  const { logout, dialog } = useGuardedLogout({
    onLeft() {
      signIn.reset();
      setup.goTo('login');
    },
  });
  const { user } = signIn;
  // Without a desktop bridge this is undefined, and the form then gets no way to surveillance at
  // all.
  const dashboard = desktopBridge()?.dashboard;
  const openSurveillance = () => {
    // It has a form of its own, which a session that somebody has left there would hide.
    clearEverySession();
    dashboard?.switch('surveillance').catch(() => {});
  };

  if (signIn.leaving) return <AuthWaiting>Opening your dashboard...</AuthWaiting>;
  if (signIn.restoring) return <AuthWaiting />;
  if (setup.step !== 'login') {
    return (
      <FacilitySetupSteps
        setup={setup}
        onDashboard={view => {
          // When this sends the person to another dashboard, the state here stays as it is.
          // Otherwise "login" just means that no setup is shown: with a user signed in, the
          // dashboard appears and not the form.
          if (routeFacilityTypeDashboard()) return;
          setFirstView(view);
          setup.goTo('login');
        }}
      />
    );
  }
  // The key is the user's id, so another user gets a fresh dashboard with nothing left in it from
  // the one before.
  if (user) {
    return (
      <>
        <AdminDashboard
          key={user.id}
          user={user}
          first={firstView ?? firstAdminView(user)}
          onLogout={logout}
          onUserUpdate={signIn.updateUser}
        />
        {dialog}
      </>
    );
  }
  if (signIn.challenge) return <CodeStep signIn={signIn} />;
  // The chat has a waiting place of its own. While its code loads, the form stays usable instead
  // of giving way to the waiting screen around all steps.
  return (
    <>
      <AdminLoginScreen
        onLogin={signIn.signIn}
        onSetupNew={setup.start}
        onSurveillanceBypass={dashboard && openSurveillance}
        error={signIn.error}
        loading={signIn.busy}
        successMessage={setup.notice}
      />
      <Awaited>
        <SupportChat />
      </Awaited>
    </>
  );
}
