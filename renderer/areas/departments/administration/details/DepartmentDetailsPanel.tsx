/*
 * Shows one department's page and switches in place to its access manager. The page joins the
 * admins notice, the head, the roster and the wards; the last three get the department from the
 * props, and the notice loads by its id. The handlers passed to the notice open either the
 * department's dashboard, the access manager here, or the appointment dialog. canManage decides
 * which of these actions are offered.
 */
import { Button, SimpleGrid, Text } from '@mantine/core';
import { IconArrowLeft } from '@tabler/icons-react';
import { useState } from 'react';
import { getCurrentUser } from '#core/session/sessionStore';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { PersonCell } from '#ui/people/PersonCell';
import type { Navigate } from '#ui/shell/views';
import { openDepartmentDashboard } from '../../services/departmentDashboard';
import { departmentWorkspaceService } from '../../services/departmentWorkspaceService';
import { AppointDepartmentAdminDialog } from '../../shared/AppointDepartmentAdminDialog';
import { DepartmentAccessManager } from '../../shared/DepartmentAccessManager';
import type { HeadedDepartment } from '../headRules';
import { DepartmentAdminsAlert } from './DepartmentAdminsAlert';
import { DepartmentRoster } from './DepartmentRoster';
import { DepartmentWardsSection } from './DepartmentWardsSection';

interface DepartmentDetailsPanelProps {
  department: HeadedDepartment;
  /**
   * Governs editing, appointing, opening access and changing the roster. The wards section doesn't
   * receive it and checks a permission of its own.
   */
  canManage: boolean;
  onBack: () => void;
  onNavigate: Navigate;
  onEdit: () => void;
}

/** One department: who leads it, who works there, which wards serve it. */
export function DepartmentDetailsPanel(props: DepartmentDetailsPanelProps) {
  const { department, canManage, onBack, onNavigate, onEdit } = props;
  const { _id, name, headName, headAbout, description } = department;
  // The dialog lies over the page, whereas isManaging replaces the page altogether.
  const [isAppointing, setAppointing] = useState(false);
  const [isManaging, setManaging] = useState(false);
  // The departments of the current user, needed only to decide where access is managed. Until they
  // are there, isOwn is undefined and counts as no.
  const mine = useLoaded({
    load: signal => departmentWorkspaceService.myDepartments(signal),
    changes: ['departments', 'enrolments'],
  });
  // The dashboard has only the departments of whoever opens it; others let people in from here.
  const isOwn = mine.data?.departments.some(each => each._id === _id && each.access.canManageMembers);
  // Tries the dashboard first if the user can manage members there.
  const openAccess = () => {
    // The order matters: for a department that isn't the user's own the dashboard is never asked
    // to open. If it is asked and returns something falsy, the access manager opens here, so a
    // click always leads somewhere.
    if (!isOwn || !openDepartmentDashboard('admin', _id, 'access')) setManaging(true);
  };
  // Stands after the hooks, which must run in the same order in each render. The state lives in
  // this component, so the back button only has to clear isManaging to bring the page back; the
  // roster and wards are mounted anew then.
  if (isManaging)
    return (
      <>
        <PageHeader
          title={`Access to ${name}`}
          back={
            <Button
              variant="default"
              leftSection={<IconArrowLeft size={16} />}
              onClick={() => setManaging(false)}
            >
              {name}
            </Button>
          }
        />
        <DepartmentAccessManager
          departmentId={_id}
          departmentName={name}
          canAppointAdmins={canManage}
          userId={getCurrentUser()?.id ?? ''}
        />
      </>
    );
  // The notice gets onOpenAccess only once the user's departments are no longer loading. An
  // earlier click would find isOwn undefined and pass over the dashboard even for the user's own
  // department. Appointing doesn't depend on that, so its handler is there at once.
  return (
    <>
      <PageHeader
        title={name}
        detail={description}
        back={
          <Button variant="default" leftSection={<IconArrowLeft size={16} />} onClick={onBack}>
            Departments
          </Button>
        }
      >
        {canManage && (
          <Button variant="default" onClick={onEdit}>
            Edit
          </Button>
        )}
      </PageHeader>
      <DepartmentAdminsAlert
        departmentId={_id}
        onOpenAccess={canManage && !mine.loading ? openAccess : undefined}
        onAppoint={canManage ? () => setAppointing(true) : undefined}
      />
      <PageCard title="Head of the department">
        {headName ? (
          <PersonCell name={headName} detail={headAbout} />
        ) : (
          <>
            <Text>No Head Assigned</Text>
            <Text size="sm" c="dimmed">
              No Lead Assigned
            </Text>
          </>
        )}
      </PageCard>
      <SimpleGrid cols={{ base: 1, md: 2 }} spacing="md" mt="md">
        <DepartmentRoster department={department} canManage={canManage} />
        <DepartmentWardsSection department={department} onNavigate={onNavigate} />
      </SimpleGrid>
      {isAppointing && (
        <AppointDepartmentAdminDialog
          department={department}
          onClose={() => setAppointing(false)}
          onNavigate={(page, options) => onNavigate(page, { ...options })}
        />
      )}
    </>
  );
}
