/*
 * Decides what laboratory staff see: a set-up step, their dashboard, a waiting screen, the code
 * screen or the sign-in form. `step` says where the page stands, `useLabSession` holds the person
 * and `useLabSetup` the set-up, and `shown` weighs them in a fixed order. The two hooks meet here:
 * the set-up hands a signed-in user to the session, and the session is told whether a set-up is
 * running.
 */
import { useEffect, useRef, useState } from 'react';
import { desktopBridge } from '#core/bridge/bridge';
import { clearScopedSession } from '#core/session/sessionStore';
import { sessionUserOf } from '#core/session/sessionUser';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { Awaited, screen } from '#ui/shell/screen';
import { AuthWaiting } from '../shared/AuthFrame';
import type { DashboardSlot } from '../shared/dashboardSlot';
import { leaveForSignIn } from '../shared/roleRouting';
import { setupBanner, useSetupHint } from '../shared/setupBanner';
import { useRequestedSetup } from '../shared/startFlag';
import { TwoStepVerificationScreen } from '../shared/TwoStepVerificationScreen';
import { LabLoginScreen } from './LabLoginScreen';
import type { LabSetupStep } from './LabSetupSteps';
import { enterLabScope } from './labContext';
import { fadeIn, fadeOut } from './pageFade';
import { isSetupStart, rememberOrganization, START_KEY } from './setupStart';
import { countUnsentLabWork, discardUnsentLabWork, unsentQuestion } from './unsentLabWork';
import { useLabSession } from './useLabSession';
import { useLabSetup } from './useLabSetup';

// Runs when the module loads, so the scope is entered before LabApp renders for the first time.
enterLabScope();

/** A laboratory is set up once, and its page opened every day. */
const LabSetupSteps = screen(() => import('./LabSetupSteps').then(m => m.LabSetupSteps));

/** The steps of this page; while somebody is signed in, it shows their dashboard. */
export const LAB_PAGE_STEPS = [
  'login',
  '2fa',
  'facility-setup',
  'admin-setup',
  'equipment-select',
  'setup-complete',
  'dashboard',
] as const;

type LabPageStep = (typeof LAB_PAGE_STEPS)[number];

/**
 * Login, 2fa and dashboard have no entry, so looking them up gives undefined and `shown` goes on
 * to its other cases.
 */
const setupSteps: Partial<Record<LabPageStep, LabSetupStep>> = {
  'facility-setup': 'facility',
  'admin-setup': 'admin',
  'equipment-select': 'equipment',
  'setup-complete': 'complete',
};
/**
 * The inverse of `setupSteps`: 'admin' gives 'admin-setup'. A set-up step without an entry leads
 * to the first page of the set-up.
 */
const pageStepOf = (step: LabSetupStep) =>
  LAB_PAGE_STEPS.find(each => setupSteps[each] === step) ?? 'facility-setup';

/** The page of laboratory staff: it signs them in on the laboratory's server, or sets a laboratory up. */
export function LabApp({ Dashboard }: DashboardSlot) {
  // Opened for a set-up, the page shows it at once: there is no session to wait for.
  const [opensSetup] = useState(isSetupStart);
  const [step, setStep] = useState<LabPageStep>(opensSetup ? 'facility-setup' : 'login');
  const [hint, setHint] = useSetupHint('laboratory_setup_complete_hint');
  const root = useRef<HTMLDivElement>(null);
  const prompt = usePrompt();
  // The callbacks use `session`, which is declared further down because it needs
  // `setup.isRunning`. This works as long as they are called after the render; calling one while
  // `useLabSetup` itself runs would throw.
  const setup = useLabSetup({
    signedIn(user) {
      // The user is taken along with the move to 'setup-complete', the one set-up step that
      // `shown` still draws for somebody signed in.
      session.take(user);
      setStep('setup-complete');
    },
    signInNeeded(loginHint) {
      setHint(loginHint);
      setStep('login');
    },
  });
  const session = useLabSession(setup.isRunning);
  const { restoring, user, challenge } = session;

  // An effect, because `root` has no element until the first render is on the page.
  useEffect(() => {
    if (opensSetup) fadeIn(root.current);
  }, [opensSetup]);
  useRequestedSetup(START_KEY, session, () => setStep('facility-setup'));

  const startSetup = () => {
    setHint(undefined);
    setup.reset();
    setStep('facility-setup');
  };
  const toLogin = () => {
    setup.reset();
    setStep('login');
  };
  // Goes back out of the set-up. Without a desktop bridge that offers `dashboard`, that is this
  // page's own sign-in; with one, the page fades out and the bridge is asked to switch.
  const leaveSetup = async () => {
    const dashboard = desktopBridge()?.dashboard;
    if (!dashboard) return toLogin();
    // Done before the switch, since nothing after a successful one can be counted on to run.
    rememberOrganization('laboratory');
    const fade = await fadeOut(root.current);
    // A rejected call becomes undefined and is then handled like an unsuccessful answer.
    const answer = await dashboard.switch('admin-auth').catch(() => undefined);
    // Still here: the page has to be seen again.
    if (!answer?.success) fade?.cancel();
  };
  const toMainSignIn = () => {
    clearScopedSession('laboratory');
    leaveForSignIn();
  };
  // Settles unsent work before the session ends. Declining the question returns with step and
  // session untouched, so the dashboard stays; a count of 0 skips the question.
  const signOut = async () => {
    const count = await countUnsentLabWork();
    if (count > 0) {
      const title = 'Discard unsent changes?';
      const question = {
        title,
        message: unsentQuestion(count),
        confirmLabel: 'Discard and log out',
        danger: true,
      };
      if (!(await prompt.confirm(question))) return;
      await discardUnsentLabWork();
    }
    setHint(undefined);
    // While `user` is still set, `shown` keeps the dashboard up whatever this says; once the
    // session drops the user, the sign-in form follows.
    setStep('login');
    await session.signOut();
  };

  const shown = () => {
    const setupStep = setupSteps[step];
    // Somebody signed in sees no set-up step but the last. With a user and the step 'admin-setup',
    // the dashboard appears instead.
    if (setupStep && (step === 'setup-complete' || !user)) {
      return (
        <LabSetupSteps
          setup={setup}
          step={setupStep}
          goTo={next => setStep(pageStepOf(next))}
          onBack={() => void leaveSetup()}
          onLogin={toLogin}
          onDashboard={() => setStep('dashboard')}
        />
      );
    }
    if (user) {
      return (
        <Dashboard user={sessionUserOf(user, '')} onLogout={signOut} onUserUpdate={session.updateUser} />
      );
    }
    // Checked after `user`, so a person who is already known is not held at the waiting screen
    // while the restoring goes on.
    if (restoring) return <AuthWaiting />;
    if (challenge) {
      return (
        <TwoStepVerificationScreen
          email={challenge.email || challenge.emailOrUsername}
          loading={session.codeBusy}
          error={session.codeError}
          onVerify={session.verify}
          onResend={session.resend}
          onBack={session.cancelCode}
        />
      );
    }
    return (
      <LabLoginScreen
        onLogin={session.signIn}
        onSetupNew={startSetup}
        onBack={desktopBridge()?.dashboard && toMainSignIn}
        error={session.error}
        loading={session.busy}
        successMessage={setupBanner('Lab', hint)}
      />
    );
  };
  return (
    <div ref={root}>
      <Awaited fallback={<AuthWaiting />}>{shown()}</Awaited>
    </div>
  );
}
