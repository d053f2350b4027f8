/*
 * Draws the administrator's department page and decides which of its views is shown. `view` holds
 * that choice as a word or as the identifier of one department, and it changes through `go`, which
 * first asks whether the present view may be left. The views share the one `state` of
 * `useAdminDepartments`. The dialogs lie over the view, and each opens through a state of its own.
 */
import { Button } from '@mantine/core';
import { IconArrowLeft } from '@tabler/icons-react';
import { type ReactNode, useState } from 'react';
import type { ConsultationRequest } from '#areas/doctor/services/consultationRequestsService';
import { ConsultationDetail } from '#areas/doctor/shared/consultations';
import { usePermissions } from '#core/access/accessControl';
import { useKept } from '#ui/data/useKept';
import { mayLeave } from '#ui/dialogs/unsaved';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import { type Department, isSwitchedOff } from '../services/department';
import { DepartmentAnalyticsView } from './DepartmentAnalyticsView';
import { DepartmentList, type DepartmentTab, settingOf, type View } from './DepartmentList';
import { DepartmentDetailsPanel } from './details/DepartmentDetailsPanel';
import { AddDepartmentDialog } from './editor/AddDepartmentDialog';
import { EditDepartmentDialog } from './editor/EditDepartmentDialog';
import { ConsultationRequestsPanel } from './requests/ConsultationRequestsPanel';
import { ConsultationReviewDialog } from './requests/ConsultationReviewDialog';
import { DepartmentAccessRequestsPanel } from './requests/DepartmentAccessRequestsPanel';
import { useAdminDepartments } from './useAdminDepartments';
import './departments-admin.css';

/**
 * For the views that are words; an open department shows its own name instead.
 */
const TITLES = {
  list: '',
  consultations: 'Consultation Requests',
  access: 'Department Access Requests',
  analytics: 'Department Analytics',
};

interface AdminDepartmentsProps extends ScreenProps {
  /**
   * Read at the first render only: a later change of this prop does not move the page.
   */
  initialView?: View;
}

/** The facility's departments: which there are, who leads them, what waits there. */
export function AdminDepartmentsPage({
  user,
  onNavigate,
  onLogout,
  initialView = 'list',
}: AdminDepartmentsProps) {
  const canManage = usePermissions().has('department', 'update');
  const [view, setView] = useState(initialView);
  // Kept here and not in the list, which is taken down whenever another view is shown, and because
  // `onAdded` has to set both.
  const [tab, setTab] = useKept<DepartmentTab>('admin departments tab', 'Inpatient');
  const [search, setSearch] = useKept('admin departments search', '');
  const [isAdding, setAdding] = useState(false);
  const [editing, setEditing] = useState<Department>();
  const [reviewed, review] = useState<ConsultationRequest>();
  const [seen, see] = useState<ConsultationRequest>();
  const isOpen = typeof view === 'object';
  // True while a department is open, added or edited. Both dialogs take their leaders from the
  // state that comes back.
  const state = useAdminDepartments(isOpen || isAdding || editing !== undefined);
  const { leaders } = state;
  // The view stays as it is when `mayLeave` says no. The list and the way back both come through
  // here.
  const go = async (next: View) => {
    if (await mayLeave()) setView(next);
  };
  const back = () => void go('list');

  // Looks among the departments switched off too, so that one can stay open after it was
  // deactivated. It is looked up anew at each render and so follows a reload, unlike `editing`,
  // which holds the department as it was when picked.
  const department = isOpen
    ? [...state.running, ...state.off].find(({ _id }) => _id === view.departmentId)
    : undefined;
  const place = isOpen ? (department?.name ?? 'Department') : TITLES[view];

  const shown = (): ReactNode => {
    if (view === 'list')
      return (
        <DepartmentList
          state={state}
          tab={tab}
          setTab={setTab}
          search={search}
          setSearch={setSearch}
          canManage={canManage}
          onView={next => void go(next)}
          onAdd={() => setAdding(true)}
          onEdit={setEditing}
        />
      );
    if (view === 'consultations')
      return (
        <Beside title={TITLES.consultations} onBack={back}>
          <ConsultationRequestsPanel departments={state.running} onReview={review} onViewDetail={see} />
        </Beside>
      );
    if (view === 'access')
      return (
        <Beside title={TITLES.access} onBack={back}>
          <DepartmentAccessRequestsPanel />
        </Beside>
      );
    if (view === 'analytics')
      return (
        <DepartmentAnalyticsView
          departments={state.running}
          consultationCounts={state.consultations.data}
          from={state.departments}
          onBack={back}
        />
      );
    // What is left is an open department. The key gives each one a fresh panel, so that state held
    // for one does not carry over to another.
    return department ? (
      <DepartmentDetailsPanel
        key={department._id}
        department={department}
        canManage={canManage}
        onBack={back}
        onNavigate={onNavigate}
        onEdit={() => setEditing(department)}
      />
    ) : (
      <Beside title="Department" onBack={back}>
        <PageCard>This department is no longer there.</PageCard>
      </Beside>
    );
  };
  return (
    <AdminDashboardShell
      user={user}
      activePage="departments"
      breadcrumbItems={['Departments', ...(place ? [place] : [])]}
      onNavigate={onNavigate}
      onLogout={onLogout}
    >
      {shown()}
      {isAdding && (
        <AddDepartmentDialog
          {...leaders}
          onClose={() => setAdding(false)}
          onAdded={added => {
            // Turns to the tab on which the new department will stand: `inactive` if it was added
            // switched off, otherwise its care setting.
            setTab(isSwitchedOff(added) ? 'inactive' : settingOf(added));
            // A search for `Emergency` would hide a new `Foot clinic`.
            setSearch('');
          }}
        />
      )}
      {editing && (
        <EditDepartmentDialog
          key={editing._id}
          department={editing}
          {...leaders}
          onClose={() => setEditing(undefined)}
        />
      )}
      {reviewed && <ConsultationReviewDialog consultation={reviewed} onClose={() => review(undefined)} />}
      {seen && <ConsultationDetail consultation={seen} onClose={() => see(undefined)} />}
    </AdminDashboardShell>
  );
}

/**
 * Puts the way back above panels that have none; analytics and details are given `onBack`
 * themselves.
 */
function Beside({ title, onBack, children }: { title: string; onBack: () => void; children: ReactNode }) {
  return (
    <>
      <PageHeader
        title={title}
        back={
          <Button variant="default" leftSection={<IconArrowLeft size={16} />} onClick={onBack}>
            Departments
          </Button>
        }
      />
      {children}
    </>
  );
}
