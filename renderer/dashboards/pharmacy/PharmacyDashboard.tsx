import { RoleViews, type SignedInPerson } from '#ui/shell/RoleViews';
import { PharmacyDashboardErrorBoundary } from './PharmacyDashboardErrorBoundary';
import { pharmacyViews } from './pharmacyNav';

/** What the page of this role shows once somebody is signed in. */
export const PharmacyDashboard = (signedIn: SignedInPerson) => (
  <PharmacyDashboardErrorBoundary>
    <RoleViews {...signedIn} roleLabel="Pharmacy" dashboard={pharmacyViews} />
  </PharmacyDashboardErrorBoundary>
);
