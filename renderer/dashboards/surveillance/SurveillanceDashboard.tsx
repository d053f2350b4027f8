import { GeoScopeProvider } from '#areas/surveillance/shared/useGeoScope';
import type { SignedInPerson } from '#ui/shell/RoleViews';
import { SurveillanceShell } from './SurveillanceShell';

/** What the page of the health authorities shows once somebody is signed in. */
export const SurveillanceDashboard = (signedIn: SignedInPerson) => (
  <GeoScopeProvider user={signedIn.user}>
    <SurveillanceShell {...signedIn} />
  </GeoScopeProvider>
);
