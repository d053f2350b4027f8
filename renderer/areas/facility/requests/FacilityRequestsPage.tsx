/*
 * Shows the facility request cards, either as a bare panel or as a full page with the dashboard
 * shell and header around that panel. The panel loads the departments, reduces both lists to plain
 * names and hands them to the cards. `only` passes through page and panel untouched, and the
 * page's other props go to the shell.
 */
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useLoaded } from '#ui/data/useLoaded';
import { PageHeader } from '#ui/page/PageHeader';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import { FacilityRequestCards } from '../shared/FacilityRequestCards';

/**
 * A missing list counts as empty, and blank names drop out.
 */
const namesOf = (departments: readonly { name: string }[] = []) =>
  departments.map(({ name }) => name).filter(Boolean);

/** The cards with the departments of whoever looks; without those, places are typed. */
export function FacilityRequestsPanel({ only }: { only?: 'maintenance' | 'catering' }) {
  const mine = useLoaded({ load: departmentWorkspaceService.myDepartments, every: 0 });
  // Placeholder rows stand only while there is neither data nor an error; after a failed load the
  // cards still open, with empty lists.
  if (!mine.data && !mine.error) return <SkeletonRows />;
  return (
    <FacilityRequestCards
      departments={namesOf(mine.data?.departments)}
      others={namesOf(mine.data?.requestable)}
      only={only}
    />
  );
}

interface FacilityRequestsPageProps extends ScreenProps {
  only?: 'maintenance' | 'catering';
}

/** What is asked of the kitchen and the workshop, in one place. */
export const FacilityRequestsPage = ({ only, ...frame }: FacilityRequestsPageProps) => (
  <AdminDashboardShell {...frame} activePage="facility-requests" breadcrumbItems={['Facility Requests']}>
    <PageHeader title="Facility Requests" detail="What is broken, and what is needed for a meeting." />
    <FacilityRequestsPanel only={only} />
  </AdminDashboardShell>
);
