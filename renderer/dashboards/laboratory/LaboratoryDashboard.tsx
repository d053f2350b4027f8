import { notBuiltPage } from '#ui/shell/notBuilt';
import { RoleViews, type SignedInPerson } from '#ui/shell/RoleViews';
import { type AreaViews, joinAround, joinViews, view } from '#ui/shell/viewTable';
import { homeEntry } from '../homeEntry';

const added = import.meta.glob<AreaViews>('../../areas/*/laboratoryViews.tsx', { eager: true });
const views = joinViews({ dashboard: view(notBuiltPage('Laboratory dashboard')) }, added);
const Around = joinAround(added);
const navItems = [homeEntry];

/** What the page of this role shows once somebody is signed in. */
export const LaboratoryDashboard = (signedIn: SignedInPerson) => (
  <RoleViews
    {...signedIn}
    roleLabel="Laboratory"
    navItems={navItems}
    table={views}
    around={Around}
    frame={{ isLab: true }}
  />
);
