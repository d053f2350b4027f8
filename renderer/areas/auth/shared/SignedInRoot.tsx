import { type ReactNode, useEffect, useRef } from 'react';
import { clearScopedSession, type SessionScope, type StoredSessionUser } from '#core/session/sessionStore';
import { useGuardedLogout } from '#ui/shell/useGuardedLogout';
import { AuthWaiting } from './AuthFrame';
import { PageSignInSteps } from './PageSignInSteps';
import {
  leaveForSignIn,
  orderedRolesOf,
  ROLE_DASHBOARD_ROUTES,
  routeToMainPage,
  routeUserToRoleDashboard,
} from './roleRouting';
import { keepSignInNotice } from './signInNotice';
import { type PageSignIn, usePageSignIn } from './usePageSignIn';

interface SignedIn {
  user: StoredSessionUser;
  onLogout: () => Promise<void>;
  onUserUpdate: (fields: Partial<StoredSessionUser>) => void;
}

interface SignedInRootProps {
  /** The page's own word, which is also that of its session. */
  page: SessionScope;
  /** Over the page's own sign-in form; pages without one send people to the main sign-in page. */
  title?: string;
  /** Who may come in, by normalised role names; else those whom the sign-in page sends here, and administrators. */
  admits?: (roles: string[]) => boolean;
  /** What others are told. */
  refusal?: string;
  children: (signedIn: SignedIn) => ReactNode;
}

const ADMINISTRATORS = ['admin', 'super_admin', 'superadmin'];

/**
 * The root of a role's page: restores the session that came with the person or signs them in, and goes back when they
 * sign out or the session ends. The next person at a shared workstation finds the former one's page: whoever doesn't
 * work here comes to their own.
 */
export function SignedInRoot({ page, title, admits, refusal, children }: SignedInRootProps) {
  const worksHere = (role: string) =>
    ROLE_DASHBOARD_ROUTES.get(role)?.scope === page || ADMINISTRATORS.includes(role);
  const signIn = usePageSignIn({
    admit({ user }) {
      const roles = orderedRolesOf(user);
      if (admits ? admits(roles) : roles.some(worksHere)) return { stay: user };
      if (routeUserToRoleDashboard(user) || routeToMainPage()) {
        // This page would take it up again whenever it is opened.
        clearScopedSession(page);
        return { leaving: true };
      }
      return { refused: refusal ?? `Your account does not have ${page} access. Contact your administrator.` };
    },
  });
  const { logout, dialog } = useGuardedLogout({
    onLeft() {
      if (leaveForSignIn()) signIn.leave();
      else signIn.reset();
    },
  });
  const { user } = signIn;
  if (!user) return title ? <PageSignInSteps signIn={signIn} title={title} /> : <Leaving signIn={signIn} />;
  return (
    <>
      {children({ user, onLogout: logout, onUserUpdate: signIn.updateUser })}
      {dialog}
    </>
  );
}

function Leaving({ signIn }: { signIn: PageSignIn }) {
  const { restoring, leaving, error } = signIn;
  const ended = useRef(signIn.ended);
  useEffect(() => {
    if (restoring || leaving) return;
    if (error) keepSignInNotice({ text: error });
    void ended.current().then(leaveForSignIn);
  }, [restoring, leaving, error]);
  return <AuthWaiting>{!restoring && error}</AuthWaiting>;
}
