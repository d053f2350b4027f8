import { Button, Switch } from '@mantine/core';
import type { ActivePatient } from '#areas/patients/services/activePatient';
import { dangerOf } from '#areas/patients/shared/ConditionTag';
import { Loaded } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageCard } from '#ui/page/PageCard';
import { ViewTabs } from '#ui/page/ViewTabs';
import { DataTable } from '#ui/table/DataTable';
import { WORKLIST_PAGE, WORKLIST_TABS } from './activePatients';
import { stayOf, type WorklistState } from './useWorklist';
import { worklistColumns } from './worklistColumns';

interface WorklistCardProps {
  list: WorklistState;
  hasWards: boolean;
  onView: (row: ActivePatient) => void;
  /** The same with search, next actions and discharge. */
  onViewAll: () => void;
}

/** The patients of now: by kind of visit, by what has to be done for them. */
export function WorklistCard({ list, hasWards, onView, onViewAll }: WorklistCardProps) {
  const { state, tab, scope, page } = list;
  const isActionOnly = scope === 'action' && tab !== 'deceased';
  return (
    <PageCard
      title="Worklist"
      count={state.data?.total}
      flush
      tools={
        <div className="ov-tools">
          <Switch
            size="xs"
            label="Needs action"
            disabled={tab === 'deceased'}
            checked={isActionOnly}
            onChange={event => list.setScope(event.currentTarget.checked ? 'action' : 'all')}
          />
          <ViewTabs
            label="Patients"
            value={tab}
            onChange={list.setTab}
            options={WORKLIST_TABS.filter(({ value }) => hasWards || value !== 'ipd')}
          />
          <Button variant="subtle" size="compact-sm" onClick={onViewAll}>
            View all
          </Button>
        </div>
      }
    >
      <Loaded
        from={state}
        failed="The worklist could not be loaded."
        skeleton={<SkeletonRows rows={10} people />}
      >
        {({ rows, total }) => (
          <DataTable
            label="Worklist"
            rows={rows}
            rowKey={stayOf}
            columns={worklistColumns}
            people
            critical={dangerOf}
            onOpen={onView}
            pages={{ page, size: WORKLIST_PAGE, total, onPage: list.setPage }}
            filtered={tab !== 'all' || isActionOnly}
            onClearFilters={list.clear}
            empty={<EmptyState type="patients" size="small" title="No patients in the hospital" />}
          />
        )}
      </Loaded>
    </PageCard>
  );
}
