import { Button } from '@mantine/core';
import { useEffect, useState } from 'react';
import type { DeepLinkSetupPayload } from '#app/src/shared/bridgeTypes';
import { desktopBridge } from '#core/bridge/bridge';
import { localCache } from '#core/cache/localCache';
import { getFacilityId, setSessionScope } from '#core/session/sessionStore';
import { useGuardedLogout } from '#ui/shell/useGuardedLogout';
import { AuthWaiting } from '../shared/AuthFrame';
import type { DashboardSlot } from '../shared/dashboardSlot';
import { CodeStep } from '../shared/PageSignInSteps';
import { leaveForSignIn, orderedRolesOf } from '../shared/roleRouting';
import { StaffLoginScreen } from '../shared/StaffLoginScreen';
import { useRequestedSetup } from '../shared/startFlag';
import { usePageSignIn } from '../shared/usePageSignIn';
import { SurveillanceAccountSetup } from './SurveillanceAccountSetup';

setSessionScope('surveillance');
localCache.setFacilityIdGetter(getFacilityId);

const ROLES = new Set(['surveillance_officer', 'surveillance_admin', 'super_admin', 'platform_admin']);
const REFUSAL =
  'Your account does not have access to the Surveillance dashboard. Contact your administrator.';
const SET_UP = 'Surveillance setup complete! Sign in with your admin email and the password you created.';

/** The page of the health authorities: invited people make their account here. */
export function SurveillanceApp({ Dashboard }: DashboardSlot) {
  const [settingUp, setSettingUp] = useState(false);
  const [link, setLink] = useState<DeepLinkSetupPayload>();
  const [isNew, setIsNew] = useState(false);
  const signIn = usePageSignIn({
    admit: ({ user }) =>
      orderedRolesOf(user).some(role => ROLES.has(role)) ? { stay: user } : { refused: REFUSAL },
  });
  const { logout, dialog } = useGuardedLogout({
    onLeft() {
      setIsNew(false);
      if (leaveForSignIn()) signIn.leave();
      else signIn.reset();
    },
  });

  useRequestedSetup('surveillance_start_setup', signIn, () => setSettingUp(true));
  useEffect(() => {
    const links = desktopBridge()?.deepLink;
    if (!links) return;
    const id = links.onSetup(payload => {
      setLink(payload);
      setSettingUp(true);
    });
    return () => links.removeSetupListener(id);
  }, []);

  const { user } = signIn;
  const leaveSetup = () => {
    setSettingUp(false);
    // Whoever was invited is not whoever has worked here before.
    if (user) void signIn.end();
  };
  if (signIn.restoring || signIn.leaving) return <AuthWaiting />;
  if (settingUp) {
    return (
      <SurveillanceAccountSetup
        deepLinkData={link}
        onBack={leaveSetup}
        onComplete={() => {
          setLink(undefined);
          setIsNew(true);
          leaveSetup();
        }}
      />
    );
  }
  if (user) {
    return (
      <>
        <Dashboard user={user} onLogout={logout} onUserUpdate={signIn.updateUser} />
        {dialog}
      </>
    );
  }
  if (signIn.challenge) return <CodeStep signIn={signIn} />;
  return (
    <StaffLoginScreen
      title="Surveillance Dashboard"
      onLogin={signIn.signIn}
      error={signIn.error}
      loading={signIn.busy}
      successMessage={isNew ? SET_UP : ''}
      onBack={desktopBridge()?.dashboard && leaveForSignIn}
    >
      <Button variant="default" size="md" fullWidth mt="md" onClick={() => setSettingUp(true)}>
        Set up an invited account
      </Button>
    </StaffLoginScreen>
  );
}
