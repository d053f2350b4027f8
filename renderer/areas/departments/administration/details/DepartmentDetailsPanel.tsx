import { Button, SimpleGrid, Text } from '@mantine/core';
import { IconArrowLeft } from '@tabler/icons-react';
import { useState } from 'react';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { PersonCell } from '#ui/people/PersonCell';
import type { Navigate } from '#ui/shell/views';
import type { Department } from '../../services/department';
import { isDesktopDashboardAvailable, openDepartmentDashboard } from '../../services/departmentDashboard';
import { AppointDepartmentAdminDialog } from '../../shared/AppointDepartmentAdminDialog';
import { DepartmentAdminsAlert } from './DepartmentAdminsAlert';
import { DepartmentRoster } from './DepartmentRoster';
import { DepartmentWardsSection } from './DepartmentWardsSection';

interface DepartmentDetailsPanelProps {
  department: Department;
  canManage: boolean;
  onBack: () => void;
  onNavigate: Navigate;
  onEdit: () => void;
}

/** One department: who leads it, who works there, which wards serve it. */
export function DepartmentDetailsPanel(props: DepartmentDetailsPanelProps) {
  const { department, canManage, onBack, onNavigate, onEdit } = props;
  const { _id, name, headName, description } = department;
  const [isAppointing, setAppointing] = useState(false);
  const openAccess = () => openDepartmentDashboard('admin', _id, 'access');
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
        onOpenAccess={isDesktopDashboardAvailable() ? openAccess : undefined}
        onAppoint={canManage ? () => setAppointing(true) : undefined}
      />
      <PageCard title="Head of the department">
        {headName ? (
          <PersonCell name={headName} detail="Clinical Lead / Senior Consultant" />
        ) : (
          <Text c="dimmed">No Head Assigned</Text>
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
