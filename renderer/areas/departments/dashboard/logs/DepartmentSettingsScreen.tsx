import { useState } from 'react';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import { DepartmentSettingsPanel } from '../../shared/DepartmentSettingsPanel';
import type { DepartmentScreenProps } from '../../shared/departmentScreens';
import { MemberHistoryLog } from './MemberHistoryLog';
import { PatientAccessLog } from './PatientAccessLog';
import { useMemberNames } from './useMemberNames';

type Tab = 'settings' | 'access' | 'members';

/** What a department decides for itself, and who saw or changed what in it. */
export function DepartmentSettingsScreen({ department, asked }: DepartmentScreenProps) {
  const { _id: departmentId, name, specialtyModule, access } = department;
  const manages = access.canManageMembers;
  const [chosen, choose] = useState<Tab>(asked.tab === 'access' ? 'access' : 'settings');
  const tab = manages ? chosen : 'settings';
  const people = useMemberNames(departmentId, manages);
  return (
    <>
      <PageHeader
        title="Department settings"
        detail={`${name} · reminders and retention rules, plus the department’s own audit trail`}
      />
      {manages && (
        <div style={{ marginBottom: 16 }}>
          <ViewTabs<Tab>
            label="Department settings"
            value={tab}
            onChange={choose}
            options={[
              { value: 'settings', label: 'Settings' },
              { value: 'access', label: 'Patient access' },
              { value: 'members', label: 'Member history' },
            ]}
          />
        </div>
      )}
      {tab === 'settings' && (
        <DepartmentSettingsPanel departmentId={departmentId} specialtyModule={specialtyModule} />
      )}
      {tab === 'access' && <PatientAccessLog departmentId={departmentId} people={people} />}
      {tab === 'members' && <MemberHistoryLog departmentId={departmentId} people={people} />}
    </>
  );
}
