import { DashboardToCome } from '#areas/auth/shared/DashboardToCome';
import { SignedInRoot } from '#areas/auth/shared/SignedInRoot';
import type { SessionScope } from '#core/session/sessionStore';

interface NotBuiltYetProps {
  page: SessionScope;
  roleLabel: string;
}

/** The root of a role's page while its dashboard does not exist. */
export const NotBuiltYet = ({ page, roleLabel }: NotBuiltYetProps) => (
  <SignedInRoot page={page}>
    {signedIn => <DashboardToCome roleLabel={roleLabel} {...signedIn} />}
  </SignedInRoot>
);
