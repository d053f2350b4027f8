import { type ReactNode, useLayoutEffect, useState } from 'react';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { Tag } from '#ui/badges/Tag';
import { Dialog } from '#ui/dialogs/Dialog';
import { setWorkspaceFacilityOverride } from '../services/departmentWorkspaceService';
import { DepartmentWorkspace } from '../workspace/DepartmentWorkspace';

/** Nothing inside asks before the facility is set, and it is cleared however this ends: the next call would reach the wrong hospital. */
function InFacility({ facilityId, children }: { facilityId: string; children: ReactNode }) {
  const [set, setSet] = useState('');
  useLayoutEffect(() => {
    setWorkspaceFacilityOverride(facilityId);
    setSet(facilityId);
    return () => setWorkspaceFacilityOverride(null);
  }, [facilityId]);
  return set === facilityId && children;
}

interface DepartmentSupportViewProps {
  facilityId: string;
  facilityName: string;
  departmentId: string;
  /** A platform administrator. */
  user: StoredSessionUser;
  onClose: () => void;
}

/** Another facility's department, to be read and not changed; the facility sees who looked. */
export const DepartmentSupportView = (props: DepartmentSupportViewProps) => (
  <Dialog
    title="Department workspace support view"
    sub={
      <>
        Support view · <Tag>{props.facilityName}</Tag> · read-only
      </>
    }
    size="90vw"
    closeLabel="Close"
    onClose={props.onClose}
  >
    <InFacility facilityId={props.facilityId}>
      <DepartmentWorkspace support departmentId={props.departmentId} user={props.user} />
    </InFacility>
  </Dialog>
);
