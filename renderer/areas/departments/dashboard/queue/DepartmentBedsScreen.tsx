import { Alert } from '@mantine/core';
import { BedsAndWardsScreen } from '#areas/inpatient/shared/unitScreens';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { Awaited } from '#ui/shell/screen';
import type { DepartmentScreenProps } from '../../shared/departmentScreens';
import { isSwitchedOff } from '../../shared/workspaceRules';

/** The beds of the wards that serve the department. */
export function DepartmentBedsScreen({ department, user, onNavigate, onLogout }: DepartmentScreenProps) {
  const { _id: departmentId, name: departmentName, state } = department;
  return (
    <>
      {state === 'read_only' && (
        <Alert color="yellow" mb="md">
          This department is read-only: its beds are shown, but admissions, transfers and housekeeping changes
          are refused.
        </Alert>
      )}
      {isSwitchedOff(state) && (
        <Alert color="yellow" mb="md">
          This department is switched off. Its beds are shown for reference only.
        </Alert>
      )}
      <Awaited fallback={<SkeletonRows />}>
        <BedsAndWardsScreen
          user={user}
          onNavigate={onNavigate}
          onLogout={onLogout}
          hideLayout
          departmentScope={{ departmentId, departmentName }}
        />
      </Awaited>
    </>
  );
}
