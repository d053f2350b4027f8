import { TreatmentGuidelinesTab } from '#areas/pharmacy/shared/guidelines/TreatmentGuidelinesTab';
import { PageHeader } from '#ui/page/PageHeader';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';

/** What the clinical library holds so far: how diagnoses are treated. */
export const ClinicalLibraryPage = (props: ScreenProps) => (
  <AdminDashboardShell
    {...props}
    activePage="clinical-library"
    breadcrumbItems={['Clinical Library', 'Treatment guidelines']}
  >
    <PageHeader title="Treatment guidelines" />
    <TreatmentGuidelinesTab />
  </AdminDashboardShell>
);
