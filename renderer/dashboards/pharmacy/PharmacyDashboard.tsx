import { notBuiltPage } from '#ui/shell/notBuilt';
import { RoleViews, type SignedInPerson } from '#ui/shell/RoleViews';
import { type AreaViews, joinAround, joinViews, view } from '#ui/shell/viewTable';
import { commonViews } from '../commonViews';
import { homeEntry } from '../homeEntry';

const added = import.meta.glob<AreaViews>('../../areas/*/pharmacyViews.tsx', { eager: true });
const views = joinViews({ dashboard: view(notBuiltPage('Pharmacy dashboard')), ...commonViews }, added);
const Around = joinAround(added);
const navItems = [homeEntry];

/** What the page of this role shows once somebody is signed in. */
export const PharmacyDashboard = (signedIn: SignedInPerson) => (
  <RoleViews {...signedIn} roleLabel="Pharmacy" navItems={navItems} table={views} around={Around} />
);
