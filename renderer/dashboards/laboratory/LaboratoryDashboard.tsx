import { useEffect, useMemo } from 'react';
import { worksAtReceptionOnly } from '#areas/laboratory/services/labReception';
import { watchPatientsToRegister } from '#areas/laboratory/services/patientsToRegister';
import { useLabCounts } from '#areas/laboratory/shared/useLabCounts';
import { RoleViews, type SignedInPerson } from '#ui/shell/RoleViews';
import { LabDashboardErrorBoundary } from './LabDashboardErrorBoundary';
import { laboratoryNav, laboratoryViews, receptionOf } from './laboratoryNav';

const frame = { isLab: true };

function LabDashboard(signedIn: SignedInPerson) {
  const counts = useLabCounts();
  useEffect(watchPatientsToRegister, []);
  const isReception = worksAtReceptionOnly(signedIn.user);
  const navItems = useMemo(() => {
    const all = laboratoryNav(counts);
    return isReception ? receptionOf(all) : all;
  }, [counts, isReception]);
  return (
    <RoleViews
      {...signedIn}
      roleLabel="Laboratory"
      dashboard={laboratoryViews}
      navItems={navItems}
      frame={frame}
    />
  );
}

/** What the page of this role shows once somebody is signed in. */
export const LaboratoryDashboard = (signedIn: SignedInPerson) => (
  <LabDashboardErrorBoundary>
    <LabDashboard {...signedIn} />
  </LabDashboardErrorBoundary>
);
