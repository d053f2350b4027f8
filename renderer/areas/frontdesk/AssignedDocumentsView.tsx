/*
 * Puts the assigned documents into the dashboard shell; the screen's props are spread first, so
 * the active page and breadcrumb set here win over theirs.
 */
import { MyAssignedDocumentsPage } from '#ui/documents/assigned/MyAssignedDocumentsPage';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';

/** The documents assigned to whoever works at the desk. */
export function AssignedDocumentsView(props: ScreenProps) {
  return (
    <AdminDashboardShell
      {...props}
      activePage="myAssignedDocuments"
      breadcrumbItems={['My Assigned Documents']}
    >
      <MyAssignedDocumentsPage receptionistMode />
    </AdminDashboardShell>
  );
}
