import { Button, Modal, Stack, Text } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { useEffect, useRef, useState } from 'react';
import type { DeepLinkSetupPayload } from '#app/src/shared/bridgeTypes';
import { desktopBridge } from '#core/bridge/bridge';
import { localCache } from '#core/cache/localCache';
import { getSyncUser } from '#core/offline/syncUser';
import { getFacilityId, setSessionScope } from '#core/session/sessionStore';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { Toast } from '#ui/feedback/Toast';
import { Awaited, screen } from '#ui/shell/screen';
import { useAppEvent } from '#ui/shell/useAppEvent';
import { useGuardedLogout } from '#ui/shell/useGuardedLogout';
import { AuthWaiting } from '../shared/AuthFrame';
import type { DashboardSlot } from '../shared/dashboardSlot';
import { CodeStep } from '../shared/PageSignInSteps';
import { leaveForSignIn } from '../shared/roleRouting';
import { StaffLoginScreen } from '../shared/StaffLoginScreen';
import { useRequestedSetup } from '../shared/startFlag';
import { usePageSignIn } from '../shared/usePageSignIn';
import { endSurveillanceSession, surveillancePasswords, surveillanceSignIn } from './surveillanceSignIn';

/** An account is made once, and the page opened every day. */
const SurveillanceAccountSetup = screen(() =>
  import('./SurveillanceAccountSetup').then(m => m.SurveillanceAccountSetup),
);

setSessionScope('surveillance');
// Most people of a health authority work for no facility: their copies stand under their own name.
localCache.setFacilityIdGetter(() => getFacilityId() ?? getSyncUser('surveillance'));

const ENDED = 'Your session was ended, possibly from another device.';
const SET_UP = 'Surveillance setup complete! Sign in with your admin email and the password you created.';

/** The page of the health authorities: invited people make their account here. */
export function SurveillanceApp({ Dashboard }: DashboardSlot) {
  const [settingUp, setSettingUp] = useState(false);
  const [link, setLink] = useState<DeepLinkSetupPayload>();
  const [isNew, setIsNew] = useState(false);
  /** The set-up stands over the work of somebody who goes on with it afterwards. */
  const [interrupts, setInterrupts] = useState(false);
  const prompt = usePrompt();
  const signIn = usePageSignIn({ session: surveillanceSignIn });
  const [ended, setEnded] = useState('');
  const { logout, dialog } = useGuardedLogout({
    endSession: endSurveillanceSession,
    onLeft() {
      setIsNew(false);
      if (leaveForSignIn()) signIn.leave();
      else signIn.reset();
    },
  });

  useAppEvent('velto:session-expired', ({ message }) => setEnded(message || ENDED));
  useRequestedSetup('surveillance_start_setup', signIn, () => setSettingUp(true));

  const { user } = signIn;
  const takeInvitation = async (invitation: DeepLinkSetupPayload) => {
    // A session on a page that nobody has touched was found there: it is no work of whoever opened the link.
    const works = !settingUp && user !== undefined && navigator.userActivation.hasBeenActive;
    const question = {
      title: 'Set up an invited account now?',
      message: `A setup link for ${invitation.email || 'a new account'} was opened. Your work stays open behind it.`,
      confirmLabel: 'Open the set-up',
      cancelLabel: 'Not now',
    };
    if (works && !(await prompt.confirm(question))) return;
    if (!settingUp) setInterrupts(works);
    setLink(invitation);
    setSettingUp(true);
  };
  const latest = useRef(takeInvitation);
  useEffect(() => {
    latest.current = takeInvitation;
  });
  useEffect(() => {
    const links = desktopBridge()?.deepLink;
    if (!links) return;
    const id = links.onSetup(invitation => void latest.current(invitation));
    return () => links.removeSetupListener(id);
  }, []);

  const leaveSetup = () => {
    setSettingUp(false);
    // Whoever was invited is not whoever has worked here before.
    if (user && !interrupts) void signIn.end();
  };
  const finishSetup = () => {
    setLink(undefined);
    if (user && interrupts) Toast.success('The new account is ready. Log out to sign in with it.');
    else setIsNew(true);
    leaveSetup();
  };
  const setup = settingUp && (
    <Awaited fallback={<AuthWaiting />}>
      <SurveillanceAccountSetup deepLinkData={link} onBack={leaveSetup} onComplete={finishSetup} />
    </Awaited>
  );
  if (signIn.restoring || signIn.leaving) return <AuthWaiting />;
  if (user && (interrupts || !settingUp)) {
    return (
      <>
        {/* It has no height of its own, so that the page ends with the window also below a bar. */}
        <div style={{ display: settingUp ? 'none' : 'contents' }}>
          <Dashboard user={user} onLogout={logout} onUserUpdate={signIn.updateUser} />
        </div>
        {setup}
        {dialog}
      </>
    );
  }
  if (setup) return setup;
  if (signIn.challenge) return <CodeStep signIn={signIn} />;
  return (
    <>
      {ended && <SessionEnded message={ended} onClose={() => setEnded('')} />}
      <StaffLoginScreen
        title="Surveillance Dashboard"
        passwords={surveillancePasswords}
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
    </>
  );
}

const SessionEnded = ({ message, onClose }: { message: string; onClose: () => void }) => (
  <Modal opened title="Session Ended" withCloseButton={false} onClose={onClose}>
    <Stack align="center">
      <IconAlertTriangle size={40} color="var(--mantine-color-orange-6)" aria-hidden />
      <Text ta="center">{message}</Text>
      <Button data-autofocus fullWidth onClick={onClose}>
        Sign In Again
      </Button>
    </Stack>
  </Modal>
);
