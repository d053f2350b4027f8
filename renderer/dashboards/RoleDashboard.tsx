import type { ComponentProps } from 'react';
import { SignedInRoot } from '#areas/auth/shared/SignedInRoot';
import { RoleViews } from '#ui/shell/RoleViews';

type Root = ComponentProps<typeof SignedInRoot>;

interface RoleDashboardProps
  extends Pick<Root, 'page' | 'title' | 'admits' | 'refusal'>,
    Omit<ComponentProps<typeof RoleViews>, 'user' | 'onLogout' | 'onUserUpdate'> {}

/** The root of a role's page: who works there, and the views of the role's table. */
export const RoleDashboard = ({ page, title, admits, refusal, ...dashboard }: RoleDashboardProps) => (
  <SignedInRoot page={page} title={title} admits={admits} refusal={refusal}>
    {signedIn => <RoleViews key={signedIn.user.id} {...dashboard} {...signedIn} />}
  </SignedInRoot>
);
