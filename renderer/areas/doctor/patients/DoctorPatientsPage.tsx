/*
 * Shows a doctor's patients as a paged table with tabs, filters, search and figures. Three loads
 * feed it: the rows of one tab, the counts of all tabs under the same filters, and the doctor's
 * present figures, which ignore the filters. Period, department and search go into one shared
 * choice, so rows and counts speak of the same people. Changing a tab, period or department also
 * returns the table to its first page. When a search finds nobody, the counts decide which other
 * tab is offered.
 */
import { useHasWards } from '#areas/frontdesk/shared/useHasWards';
import { useMyOperations } from '#core/access/accessControl';
import { idOf } from '#core/kit/answers';
import { getCurrentUser } from '#core/session/sessionStore';
import { Loaded } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { ScanCardButton } from '#ui/inputs/ScanCardButton';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { type StatTile, StatTiles } from '#ui/page/StatTiles';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { ScreenProps } from '#ui/shell/screen';
import { DataTable } from '#ui/table/DataTable';
import { useTableView } from '#ui/table/useTableView';
import { activePatients } from '../home/homeRules';
import { doctorDashboardService } from '../services/doctorDashboardService';
import {
  CENSUS_PAGE,
  CENSUS_TABS,
  type CensusCounts,
  type CensusTab,
  departmentOptions,
  foundElsewhere,
  loadCensus,
  loadCensusCounts,
} from './census';
import { censusColumns, isCriticalRow } from './censusColumns';
import { DepartmentDropdown, PeriodDropdown } from './censusFilters';

/**
 * All three loads are given this one list, so that rows, tab counts and tiles respond to the same
 * changes and do not drift apart.
 */
const CHANGES = [
  'patients',
  'appointments',
  'admissions',
  'outpatient_visits',
  'visits',
  'emergency_visits',
  'emergency',
  'care-assignments',
  'encounters',
];

/**
 * An empty id stands for no department filter. The name is kept beside the id because the chosen
 * department must still be offered when the counts no longer list it.
 */
const ALL_DEPARTMENTS = { id: '', name: '' };

/** Everybody whom the doctor has looked after, by kind of visit and condition. */
export function DoctorPatientsPage({ user, onNavigate }: ScreenProps) {
  // The signed-in user fills in when the passed one has no id. If neither has one, the id is empty
  // and `when` holds back all three loads.
  const doctorId = idOf(user) || idOf(getCurrentUser());
  const hasWards = useHasWards();
  const { can } = useMyOperations();
  // The table's page size has to equal the limit that loadCensus sends, hence the shared constant;
  // otherwise page numbers and rows would not match.
  const list = useTableView({ name: 'doctor patients', size: CENSUS_PAGE });
  const [chosenTab, setTab] = useKept<CensusTab>('doctor patients tab', hasWards ? 'ipd' : 'opd');
  // A kept IPD choice cannot be shown without wards. It is replaced for display only, so the kept
  // value itself stays and applies again once wards are known.
  const tab = chosenTab === 'ipd' && !hasWards ? 'opd' : chosenTab;
  const [period, setPeriod] = useKept('doctor patients period', 'all');
  const [department, setDepartment] = useKept('doctor patients department', ALL_DEPARTMENTS);
  const search = list.query.search;
  const choice = { doctorId, period, departmentId: department.id, search };

  // The load depends on six things: doctor, period, tab and department are named in `choice`,
  // while search and page number are left to the list's own view.
  const census = useLoaded({
    choice: [doctorId, period, tab, department.id],
    view: list.view,
    when: doctorId !== '',
    load: signal => loadCensus(choice, tab, list.query.page, signal),
    changes: CHANGES,
  });
  // The tab is absent here on purpose of the data: one answer holds the numbers of every tab, so
  // switching tabs needs no new counts.
  const counts = useLoaded({
    choice: [doctorId],
    view: [period, department.id, search],
    when: doctorId !== '',
    load: signal => loadCensusCounts(choice, signal),
    changes: CHANGES,
  });
  // No period, department or search is passed, so these figures do not move with the filters. They
  // supply the "in care now" lines and the fallback for active patients.
  const stats = useLoaded({
    choice: [doctorId],
    when: doctorId !== '',
    load: signal => doctorDashboardService.getDoctorStats(doctorId, {}, signal),
    changes: CHANGES,
  });
  const departments = departmentOptions(counts.data?.departments ?? [], department);
  // Wraps a setter so that a new filter also resets the page. Without it, someone on page 4 who
  // switches to a tab with 12 patients would ask for rows 61 to 80 and see none.
  const fromStart =
    <Value,>(set: (value: Value) => void) =>
    (value: Value) => {
      set(value);
      list.toFirstPage();
    };

  // The value has three states: undefined while nothing has arrived, null when the load failed or
  // the figure is missing, and otherwise formatted text, such as "1,234" for 1234. Data is tested
  // before the error, so figures already held outlast a failed reload.
  const figure = (label: string, read: (data: CensusCounts) => number | null | undefined): StatTile => ({
    label,
    value: counts.data ? (read(counts.data)?.toLocaleString('en') ?? null) : counts.error ? null : undefined,
  });
  /** The home page counts whom the doctor looks after now, this one everybody of the period. */
  const kind = (label: string, of: 'ipd' | 'opd' | 'ed'): StatTile => ({
    ...figure(label, data => data[of]),
    // Its line stays free until it is known.
    detail: stats.loading
      ? '\u00a0'
      : typeof stats.data?.[of] === 'number'
        ? `${stats.data[of]} in care now`
        : undefined,
  });
  // A tile whose ward or permission condition fails becomes `false` and is dropped by the filter
  // at the end. Active patients come from the counts, or from the doctor's present figures when
  // the counts give null; if both lack it, the tile gets null.
  const tiles = [
    figure('Total Patients', data => data.all),
    figure('Active Patients', data => data.active ?? (stats.data && activePatients(stats.data))),
    hasWards && can('dashboard.census.ipd.view') && kind('IPD Patients', 'ipd'),
    can('dashboard.census.opd.view') && kind('OPD Patients', 'opd'),
    can('dashboard.census.ed.view') && kind('ED Patients', 'ed'),
  ].filter(tile => tile !== false);

  // Uses the same ward condition as the correction of the chosen tab above, so a hidden IPD tab is
  // never the selected one.
  const tabs = CENSUS_TABS.filter(({ value }) => hasWards || value !== 'ipd');
  // Counts marked as former belong to an earlier choice. Offering a tab from them could promise a
  // match that the present search does not have.
  const elsewhere = counts.data && !counts.former ? foundElsewhere(counts.data, tab, tabs) : undefined;
  // The tab stays as it is; `filtered` below does not regard it as a filter either.
  const clear = () => {
    list.setSearch('');
    setPeriod('all');
    setDepartment(ALL_DEPARTMENTS);
  };
  // One person can have several visits, so the row key joins patient and encounter ids. `filtered`
  // is off during a search, which leaves the empty state to name the search and offer the other
  // tab.
  return (
    <>
      <PageHeader title="All Patients">
        {departments.length > 0 && (
          <DepartmentDropdown
            value={department.id}
            options={departments}
            onChange={fromStart(id =>
              setDepartment({ id, name: departments.find(each => each.id === id)?.name ?? '' }),
            )}
          />
        )}
        <PeriodDropdown value={period} onChange={fromStart(setPeriod)} />
      </PageHeader>
      {can('patients.counts.view') && <StatTiles flat tiles={tiles} />}
      <PageCard flush>
        <Toolbar
          right={
            <ViewTabs
              label="Patients"
              value={tab}
              onChange={fromStart(setTab)}
              options={tabs.map(each => ({
                ...each,
                count: counts.data?.[each.value],
                color: each.value === 'critical' ? 'critical' : undefined,
              }))}
            />
          }
        >
          <SearchBox
            value={list.search}
            onChange={list.setSearch}
            placeholder="Search by name / Velto ID…"
            width={280}
          />
          <ScanCardButton onUse={patient => onNavigate('patientDetails', { ...patient })} />
        </Toolbar>
        <Loaded
          from={census}
          failed="Your patients could not be loaded."
          skeleton={<SkeletonRows rows={8} people />}
        >
          {({ rows, total = rows.length }) => (
            <DataTable
              {...list.table(total)}
              label="Patients"
              rows={rows}
              rowKey={row => `${row._id} ${row.encounterId}`}
              columns={censusColumns}
              people
              critical={isCriticalRow}
              first={isCriticalRow}
              onOpen={row => onNavigate('patientDetails', { ...row })}
              filtered={!search && (period !== 'all' || department.id !== '')}
              onClearFilters={clear}
              empty={
                search ? (
                  <EmptyState
                    type="search"
                    size="small"
                    title="No Results Found"
                    description={`No patients match "${search}"${tab === 'all' ? '' : ` under ${tabs.find(({ value }) => value === tab)?.label}`}. Only your own patients are listed here. Other records open through “New order”.`}
                    action={
                      elsewhere && { label: elsewhere.label, onClick: () => fromStart(setTab)(elsewhere.tab) }
                    }
                  />
                ) : (
                  <EmptyState
                    type="patients"
                    size="small"
                    title="No Patients Yet"
                    description={`No ${tab.toUpperCase()} patients in this period.`}
                  />
                )
              }
            />
          )}
        </Loaded>
      </PageCard>
    </>
  );
}
