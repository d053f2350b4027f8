import { desktopBridge } from '#core/bridge/bridge';
import { AuthWaiting } from './AuthFrame';
import { leaveForSignIn } from './roleRouting';
import { StaffLoginScreen } from './StaffLoginScreen';
import { TwoStepVerificationScreen } from './TwoStepVerificationScreen';
import type { PageSignIn } from './usePageSignIn';
import { useWaitingInvitation } from './useWaitingInvitation';

/** Asks for the code that the server has sent, while it waits for one. */
export function CodeStep({ signIn }: { signIn: PageSignIn }) {
  return (
    <TwoStepVerificationScreen
      email={signIn.challenge?.email || signIn.challenge?.emailOrUsername}
      loading={signIn.codeBusy}
      error={signIn.codeError}
      onVerify={signIn.verify}
      onResend={signIn.resend}
      onBack={() => signIn.reset()}
    />
  );
}

/** Waiting, form and code of a page that signs people in itself. */
export function PageSignInSteps({ signIn, title }: { signIn: PageSignIn; title: string }) {
  useWaitingInvitation(!signIn.restoring && !signIn.leaving && !signIn.challenge && !signIn.busy);
  if (signIn.restoring || signIn.leaving) return <AuthWaiting />;
  if (signIn.challenge) return <CodeStep signIn={signIn} />;
  return (
    <StaffLoginScreen
      title={title}
      onLogin={signIn.signIn}
      error={signIn.error}
      loading={signIn.busy}
      onBack={desktopBridge()?.dashboard && leaveForSignIn}
    />
  );
}
