/*
 * Shows the department switch bar in its admin role inside the admin dashboard shell. A department
 * that the caller asks for goes into departmentTargetStore with its tab, and patients picked in
 * the bar open through the same navigation that the clinicians' screens use.
 */
import { useState } from 'react';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import { departmentTargetStore } from '../services/departmentDashboard';
import { DepartmentWorkspaceSwitchBar } from '../shared/DepartmentWorkspaceSwitchBar';
import type { AskedDepartment } from '../views';
import { openPatientWith } from './MyDepartment';

/** The departments of whoever works at the front desk or administers, and their look into the others. */
export function AdminMyDepartment(props: ScreenProps & { asked?: AskedDepartment }) {
  const { departmentId, tab } = props.asked ?? {};
  // A state initializer runs while this component first renders, so the target is set before the
  // shell and the bar below render; an effect would come after them. Without a departmentId
  // nothing is written, and a later change of asked is not written while this stays mounted.
  useState(() => departmentId && departmentTargetStore.set(departmentId, tab));
  return (
    <AdminDashboardShell {...props} activePage="departmentWorkspace" breadcrumbItems={['My Department']}>
      <DepartmentWorkspaceSwitchBar
        user={props.user}
        dashboardRole="admin"
        onOpenPatient={openPatientWith(props)}
      />
    </AdminDashboardShell>
  );
}
