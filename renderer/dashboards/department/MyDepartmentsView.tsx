import { Button } from '@mantine/core';
import { IconBuildingHospital } from '@tabler/icons-react';
import {
  DEPARTMENT_ACCESS_LABELS,
  DEPARTMENT_MODULE_STATES,
  takesNewPatients,
} from '#areas/departments/vocabulary';
import { Loaded } from '#ui/data/Loaded';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { Row, Rows } from '#ui/page/Rows';
import type { ScreenProps } from '#ui/shell/screen';
import { useMyDepartments } from './myDepartments';

/** Where somebody works, for those who work in several departments. */
export function MyDepartmentsView({ onNavigate }: ScreenProps) {
  const mine = useMyDepartments();
  return (
    <>
      <PageHeader title="My departments" />
      <PageCard flush>
        <Loaded
          from={mine}
          failed="Your departments could not be loaded."
          isEmpty={({ departments }) => departments.length === 0}
          empty="You are not a member of any department yet"
        >
          {({ departments }) => (
            <Rows label="My departments" rows={departments}>
              {({ _id, name, state, access }) => (
                <Row
                  key={_id}
                  icon={<IconBuildingHospital size={20} aria-hidden />}
                  title={name}
                  detail={DEPARTMENT_ACCESS_LABELS.label(access.source)}
                >
                  {!takesNewPatients(state) && <DEPARTMENT_MODULE_STATES.Badge of={state} />}
                  <Button
                    variant="default"
                    size="xs"
                    aria-label={`Open ${name}`}
                    onClick={() => onNavigate('departmentScreen', { departmentId: _id, screen: 'overview' })}
                  >
                    Open
                  </Button>
                </Row>
              )}
            </Rows>
          )}
        </Loaded>
      </PageCard>
    </>
  );
}
