/*
 * Shows the doctor's patients in a table with search, chips and tabs. The tools write into one
 * filters object, and filterWorklist derives the rows from it and from the patients loaded so far.
 * The state of worklist decides between skeleton, failure and table. When only part of the
 * patients could be loaded, the table stays usable under a notice that offers to load the rest
 * again.
 */
import { Chip } from '@mantine/core';
import { useMemo } from 'react';
import { Loaded, LoadFailed } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useKept } from '#ui/data/useKept';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageCard } from '#ui/page/PageCard';
import { SearchBox } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { DataTable } from '#ui/table/DataTable';
import type { RowAction } from '#ui/table/RowMenu';
import type { DoctorPatient } from '../services/worklistRow';
import { filterWorklist, NO_FILTERS, WORKLIST_TABS, type WorklistFilters } from './homeRules';
import type { DoctorHome } from './useDoctorHome';
import { isCriticalRow, worklistColumns } from './worklistColumns';

interface WorklistCardProps {
  home: DoctorHome;
  /** Elsewhere nobody lies in a bed. */
  showIpd: boolean;
  onOpen: (row: DoctorPatient) => void;
  /**
   * An entry may be false, so a caller can write a condition in front of an action without
   * filtering the list.
   */
  actions: (row: DoctorPatient) => readonly (RowAction | false)[];
}

/**
 * Also sets the number of skeleton rows, so the placeholder has as many rows as a full page.
 */
const PAGE = 10;

/** The doctor's present patients. */
export function WorklistCard({ home, showIpd, onOpen, actions }: WorklistCardProps) {
  const { worklist, patients, isPart, rest } = home;
  const [filters, setFilters] = useKept<WorklistFilters>('doctor worklist', NO_FILTERS);
  // Recomputed only when patients or filters is a new object; changing either in place would leave
  // the old rows standing.
  const rows = useMemo(() => filterWorklist(patients, filters), [patients, filters]);
  // Merges into the filters as they stand, so typing a search keeps the tab and the chips.
  const set = (changes: Partial<WorklistFilters>) => setFilters(before => ({ ...before, ...changes }));
  // Compares content, because set builds a new object each time, even when the values are back at
  // their defaults. The JSON text depends on the order of the properties, which set keeps by
  // spreading the earlier filters first.
  const isFiltered = JSON.stringify(filters) !== JSON.stringify(NO_FILTERS);
  // The title counts the filtered rows, and only once worklist has data, so a list still loading
  // does not read as nobody.
  return (
    <PageCard
      title="Worklist"
      count={worklist.data && rows.length}
      flush
      tools={
        <div className="dr-tools">
          <SearchBox
            value={filters.search}
            onChange={search => set({ search })}
            placeholder="Name, number or ward"
            width={205}
          />
          <Chip
            size="xs"
            checked={filters.dischargeReady}
            onChange={dischargeReady => set({ dischargeReady })}
          >
            Discharge ready
          </Chip>
          <Chip size="xs" checked={filters.pendingLabs} onChange={pendingLabs => set({ pendingLabs })}>
            Labs pending
          </Chip>
          <ViewTabs
            label="Kind of visit"
            value={filters.tab}
            onChange={tab => set({ tab })}
            options={WORKLIST_TABS.filter(({ value }) => showIpd || value !== 'ipd')}
          />
        </div>
      }
    >
      {isPart && rest.error ? (
        <LoadFailed
          error={rest.error}
          what={`Only the first ${patients.length} of your patients could be loaded.`}
          onRetry={rest.reload}
          busy={rest.refreshing}
        />
      ) : null}
      <Loaded
        from={worklist}
        failed="Your worklist could not be loaded."
        skeleton={<SkeletonRows rows={PAGE} people />}
      >
        {() => (
          <DataTable
            // A shorter list begins on its first page.
            key={JSON.stringify(filters)}
            label="Worklist"
            rows={rows}
            columns={worklistColumns}
            rowKey={row => `${row._id} ${row.encounterId}`}
            people
            growing={isPart && !rest.error}
            critical={isCriticalRow}
            onOpen={onOpen}
            actions={actions}
            pageSize={PAGE}
            filtered={isFiltered}
            onClearFilters={() => setFilters(NO_FILTERS)}
            empty={<EmptyState type="patients" size="small" title="No patients are in your care now" />}
          />
        )}
      </Loaded>
    </PageCard>
  );
}
