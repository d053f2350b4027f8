/*
 * Loads the admins of one department and shows their names, or a warning that there are none, with
 * one fitting button. The caller decides through its optional handlers whether that button exists;
 * without a handler the notice is plain text. Nothing is drawn inside the NoticeRoom until the
 * admins have arrived.
 */
import { Alert, Button, Group } from '@mantine/core';
import { useLoaded } from '#ui/data/useLoaded';
import { staffDisplayName } from '#ui/inputs/staffDirectory';
import { NoticeRoom } from '#ui/page/NoticeRoom';
import { departmentWorkspaceService } from '../../services/departmentWorkspaceService';

interface DepartmentAdminsAlertProps {
  departmentId: string;
  /**
   * Serves the button when there are admins, and stands in for onAppoint when there are none.
   */
  onOpenAccess?: () => void;
  onAppoint?: () => void;
}

/** Who runs a department's workspace, or that nobody does. */
export function DepartmentAdminsAlert(props: DepartmentAdminsAlertProps) {
  const { departmentId, onOpenAccess, onAppoint } = props;
  const { data: admins, loading } = useLoaded({
    choice: [departmentId],
    load: signal => departmentWorkspaceService.listAdmins(departmentId, signal),
    changes: ['enrolments'],
  });
  const appoint = onAppoint ?? onOpenAccess;
  // An empty list and a list not yet loaded both take the second pair, but the latter is never
  // seen because the alert waits for admins.
  const [act, label] = admins?.length ? [onOpenAccess, 'Manage access'] : [appoint, 'Appoint one'];
  return (
    <NoticeRoom name="department admins" awaited={loading}>
      {admins && (
        <Alert color={admins.length > 0 ? 'green' : 'yellow'} mb="md">
          <Group justify="space-between" wrap="nowrap" mih={26}>
            <span>
              {admins.length > 0 ? (
                <>
                  Department admins: <b>{admins.map(staffDisplayName).join(', ')}</b>
                </>
              ) : (
                'This department has no Department Admin. The Super Admin manages its access until one is appointed.'
              )}
            </span>
            {act && (
              <Button variant="subtle" size="compact-sm" onClick={act} flex="none">
                {label}
              </Button>
            )}
          </Group>
        </Alert>
      )}
    </NoticeRoom>
  );
}
