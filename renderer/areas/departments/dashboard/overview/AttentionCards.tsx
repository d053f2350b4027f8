import { Button } from '@mantine/core';
import { useState } from 'react';
import { ConditionTag, conditionOf, dangerOf } from '#areas/patients/shared/ConditionTag';
import { momentText } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { PageCard } from '#ui/page/PageCard';
import { Row, Rows } from '#ui/page/Rows';
import { patientColumn, twoLines } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { departmentWorkspaceService } from '../../services/departmentWorkspaceService';
import type { Enrolment } from '../../services/enrolment';
import type { DepartmentActivityItem } from '../../services/workspace/access';

const columns: Column<Enrolment>[] = [
  patientColumn(row => row),
  {
    id: 'condition',
    title: 'Condition',
    value: row => conditionOf(row).word,
    cell: row => <ConditionTag of={row} />,
  },
  {
    id: 'place',
    title: 'Where',
    value: row => row.ward,
    cell: twoLines(
      row => row.ward || '—',
      row => row.encounterType || (row.ward ? '—' : ''),
    ),
  },
];

/** The attention list and the latest activity come in one answer. */
const useOverview = (departmentId: string) =>
  useLoaded({
    choice: [departmentId],
    load: signal => departmentWorkspaceService.overview(departmentId, signal),
    changes: ['enrolments', 'patients', 'beds'],
    remember: 'department overview',
  });

interface AttentionCardProps {
  departmentId: string;
  onOpen?: (enrolmentId: string) => void;
}

/** Patients of the department who are in the hospital and not well. */
export function AttentionCard({ departmentId, onOpen }: AttentionCardProps) {
  const overview = useOverview(departmentId);
  return (
    <PageCard title="Needs attention" count={overview.data?.attention.length} flush>
      <Loaded
        from={overview}
        failed="Who needs attention could not be loaded."
        skeleton={<SkeletonRows rows={6} people />}
      >
        {({ attention }) => (
          <DataTable<Enrolment>
            label="Patients who need attention"
            rows={attention}
            columns={columns}
            people
            critical={dangerOf}
            pageSize={5}
            onOpen={onOpen && (row => onOpen(row._id))}
            openLabel="Open"
            empty="Nobody is recorded as critical or warning."
          />
        )}
      </Loaded>
    </PageCard>
  );
}

const SHOWN = 5;

interface ActivityCardProps {
  departmentId: string;
  onOpen?: () => void;
}

/** What happened last in the department. */
export function ActivityCard({ departmentId, onOpen }: ActivityCardProps) {
  const overview = useOverview(departmentId);
  const [isWhole, setWhole] = useState(false);
  const items = overview.data?.activity ?? [];
  return (
    <PageCard
      title="Latest activity"
      flush
      tools={
        items.length > SHOWN && (
          <Button variant="subtle" size="compact-sm" onClick={() => setWhole(true)}>
            All
          </Button>
        )
      }
    >
      <Loaded
        from={overview}
        failed="The latest activity could not be loaded."
        isEmpty={({ activity }) => activity.length === 0}
        empty="Nothing happened here lately"
      >
        {({ activity }) => <Activity items={activity.slice(0, SHOWN)} onOpen={onOpen} />}
      </Loaded>
      {isWhole && (
        <Dialog title="Latest activity" onClose={() => setWhole(false)}>
          <Activity
            items={items}
            onOpen={
              onOpen &&
              (() => {
                setWhole(false);
                onOpen();
              })
            }
          />
        </Dialog>
      )}
    </PageCard>
  );
}

interface ActivityProps {
  items: readonly DepartmentActivityItem[];
  onOpen?: () => void;
}

const Activity = ({ items, onOpen }: ActivityProps) => (
  <Rows label="Latest activity" rows={items}>
    {item => (
      <Row
        key={item._id}
        title={item.patientName || 'Unknown'}
        detail={[item.mrn, item.actor, momentText(item.timestamp), item.details].filter(Boolean).join(' · ')}
        onOpen={onOpen}
      >
        <Tag color="neutral">{item.label}</Tag>
      </Row>
    )}
  </Rows>
);
