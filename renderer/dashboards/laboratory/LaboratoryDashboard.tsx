import { useMemo } from 'react';
import { worksAtReceptionOnly } from '#areas/laboratory/services/labReception';
import { useLabCounts } from '#areas/laboratory/shared/useLabCounts';
import { RoleViews, type SignedInPerson } from '#ui/shell/RoleViews';
import { type AreaViews, joinAround, joinViews } from '#ui/shell/viewTable';
import { LabDashboardErrorBoundary } from './LabDashboardErrorBoundary';
import { laboratoryNav, receptionOf } from './laboratoryNav';

const added = import.meta.glob<AreaViews>('../../areas/*/laboratoryViews.tsx', { eager: true });
const views = joinViews({}, added);
const Around = joinAround(added);
const frame = { isLab: true };

function LabDashboard(signedIn: SignedInPerson) {
  const { pending, awaiting } = useLabCounts();
  const isReception = worksAtReceptionOnly(signedIn.user);
  const navItems = useMemo(() => {
    const all = laboratoryNav(pending, awaiting);
    return isReception ? receptionOf(all) : all;
  }, [pending, awaiting, isReception]);
  return (
    <RoleViews
      {...signedIn}
      roleLabel="Laboratory"
      navItems={navItems}
      table={views}
      around={Around}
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
