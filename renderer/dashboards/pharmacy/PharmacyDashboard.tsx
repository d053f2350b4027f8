import { RoleViews, type SignedInPerson } from '#ui/shell/RoleViews';
import { PharmacyDashboardErrorBoundary } from './PharmacyDashboardErrorBoundary';
import { PHARMACY_NAV_PAGES } from './pharmacyNav';
import { AroundPharmacyViews, pharmacyViews } from './pharmacyViews';

/** What the page of this role shows once somebody is signed in. */
export const PharmacyDashboard = (signedIn: SignedInPerson) => (
  <PharmacyDashboardErrorBoundary>
    <RoleViews
      {...signedIn}
      roleLabel="Pharmacy"
      navItems={PHARMACY_NAV_PAGES}
      table={pharmacyViews}
      around={AroundPharmacyViews}
    />
  </PharmacyDashboardErrorBoundary>
);
