import type { ComponentType } from 'react';
import type { SignedInPerson } from '#ui/shell/RoleViews';

/** What a page shows behind its sign-in: the page's entry puts it in, since areas know no dashboards. */
export interface DashboardSlot {
  Dashboard: ComponentType<SignedInPerson>;
}
