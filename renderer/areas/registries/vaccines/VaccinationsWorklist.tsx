/*
 * Shows children who need or had vaccines as a searchable table with figures above it, in one of
 * three views: due, upcoming or given. The due list comes from the page around it, the other two
 * from hooks here, and the chosen view decides which of them feeds the tiles, the Refresh button
 * and the rows. `worklistRows` narrows the groups by filter and search before the table gets them.
 * A click on a row or its buttons can fill the one state `opened`, which picks the dialog to draw.
 * Doses given and plans changed there reload the due list.
 */
import { Button } from '@mantine/core';
import { IconRefresh } from '@tabler/icons-react';
import { type ReactNode, useMemo, useState } from 'react';
import { nameWithMark } from '#core/display/babies';
import { asText, type Fields, idOf } from '#core/kit/answers';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useKept } from '#ui/data/useKept';
import { useMinute } from '#ui/data/useMinute';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageCard } from '#ui/page/PageCard';
import { StatTiles } from '#ui/page/StatTiles';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { PatientCell } from '#ui/people/PatientCell';
import { patientName } from '#ui/people/patientFacts';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { isDoseOpen } from '../services/doseStatus';
import type { DueListGroup } from '../services/immunizationService';
import { useVaccinationPermissions } from '../services/vaccinationRights';
import { BabyDosesModal } from './BabyDosesModal';
import { GiveDosesDialog } from './GiveDosesDialog';
import { type DueList, useVaccinationView } from './useDueList';
import { VaccinePlanDialog } from './VaccinePlanDialog';
import {
  doseLines,
  WORKLIST_FILTERS,
  WORKLIST_VIEWS,
  type WorklistFilter,
  type WorklistView,
  worklistRows,
} from './worklistRows';
import './vaccines.css';

export interface VaccinationsWorklistProps {
  /** From `useDueList` of the page around it. */
  due: DueList;
  /** Opens the child's record; where it answers false the list opens the plan itself. */
  onViewChild?: (patient: Fields) => boolean | void;
  title?: string;
  /** Buttons of the page around it. */
  headerActions?: ReactNode;
}

/**
 * One value stands for all three dialogs, so no two are open at once, and going from the doses to
 * the plan replaces the one with the other. The group is the one that was clicked and is not
 * renewed by a reload.
 */
type Opened = { what: 'give' | 'doses' | 'plan'; group: DueListGroup };

const PER_PAGE = 10;
const childKey = ({ patient }: DueListGroup) => idOf(patient);

/**
 * The time is needed because the lines are worded against it: on 10 March a dose due on 1 March
 * reads "9 days overdue". The caller renews the columns once a day, so wording by the hour would
 * go stale here.
 */
function columnsFor(view: WorklistView, now: Date): Column<DueListGroup>[] {
  return [
    {
      id: 'child',
      title: 'Baby · MRN · Age',
      width: 310,
      sortable: false,
      value: ({ patient }) => patientName(patient),
      cell: ({ patient, isDefaulter }) => (
        <PatientCell
          patient={patient}
          mark={view === 'due' && isDefaulter && <Tag color="critical">Defaulter</Tag>}
        />
      ),
    },
    {
      id: 'doses',
      title: WORKLIST_VIEWS.find(({ id }) => id === view)!.column,
      sortable: false,
      // Doses of the same lateness share a line: BCG and oral polio, both nine days overdue,
      // become one span with "BCG · Oral polio" in it.
      cell: ({ doses }) =>
        doseLines(doses, view, now).map(({ key, when, doses: names }) => (
          <span key={`${when} ${names[0]}`} className="vd-due" data-state={key}>
            <b>{when}</b>
            <span>{names.join(' · ')}</span>
          </span>
        )),
    },
  ];
}

/** The children who need a vaccine, the longest overdue first; every row says what to do next. */
export function VaccinationsWorklist(props: VaccinationsWorklistProps) {
  const { due, onViewChild, title = 'Vaccinations', headerActions } = props;
  const { canGive } = useVaccinationPermissions();
  const [view, setView] = useKept<WorklistView>('vaccinations.view', 'due');
  const [filter, setFilter] = useKept<WorklistFilter>('vaccinations.filter', 'all');
  const [search, setSearch] = useState('');
  const [opened, open] = useState<Opened>();
  // Both hooks are called on every render, as React demands; the second argument tells each
  // whether its list is on show.
  const upcoming = useVaccinationView('upcoming', view === 'upcoming', due.onlyPatientIds);
  const given = useVaccinationView('given', view === 'given', due.onlyPatientIds);
  const now = useMinute();
  const today = now.toDateString();

  const lists = { due, upcoming, given };
  const { loaded } = lists[view];
  const groups: readonly DueListGroup[] = lists[view].groups;
  const rows = useMemo(() => worklistRows(groups, { view, filter, search }), [groups, view, filter, search]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the words change with the day, not each minute
  const columns = useMemo(() => columnsFor(view, now), [view, today]);
  const { intro, none, doses: dosesTitle } = WORKLIST_VIEWS.find(({ id }) => id === view)!;
  // A row may hold only the doses its filter lets through, so the open ones are looked up in the
  // unfiltered due list by the child's key. A child with two overdue doses and a deferred one has
  // two in its row under the overdue filter, yet every open dose is offered. Without a match the
  // clicked group itself is used. The give dialog gets this afresh on each render, so a reload
  // reaches it while it is open.
  const openDosesOf = (group: DueListGroup) =>
    (due.groups.find(each => childKey(each) === childKey(group)) ?? group).doses.filter(isDoseOpen);
  const viewPlan = (group: DueListGroup) => {
    // Only an exact false, or no handler, opens the plan here; a handler that returns nothing
    // counts as having shown the child. `opened` is then emptied, because the call may come from
    // the doses modal, which would otherwise stay open.
    if (!onViewChild || onViewChild(group.patient) === false) open({ what: 'plan', group });
    else open(undefined);
  };
  // Data is asked for first, so a loaded number stays even with an error beside it. Without data,
  // null means that loading failed and undefined that there is no answer yet.
  const figure = (value: number) => (loaded.data ? value : loaded.error ? null : undefined);
  // Counted from `groups`, not `rows`, so that typing a search leaves the tiles alone.
  const doseCount = groups.reduce((sum, group) => sum + group.doses.length, 0);
  const { summary } = due;
  const tiles =
    view === 'due'
      ? [
          { label: 'Babies', value: figure(summary.children) },
          { label: 'Doses due', value: figure(summary.dosesDue) },
          {
            label: 'Doses overdue',
            value: figure(summary.dosesOverdue),
            color: summary.dosesOverdue > 0 ? 'critical' : undefined,
          },
          {
            label: 'Defaulters',
            value: figure(summary.defaulters),
            color: summary.defaulters > 0 ? 'critical' : undefined,
          },
        ]
      : [
          { label: 'Babies', value: figure(groups.length) },
          {
            label: view === 'given' ? 'Doses given in 30 days' : 'Doses in the next 60 days',
            value: figure(doseCount),
          },
        ];
  const close = () => open(undefined);
  return (
    <div>
      <StatTiles flat tiles={tiles} />
      <PageCard
        flush
        title={
          <span className="vx-title vd-title">
            {title} <small>{intro}</small>
          </span>
        }
        tools={
          <div className="vd-tools">
            {headerActions}
            <Button
              variant="default"
              leftSection={<IconRefresh size={16} />}
              loading={loaded.refreshing}
              onClick={() => loaded.reload()}
            >
              Refresh
            </Button>
          </div>
        }
      >
        <Toolbar>
          <ViewTabs<WorklistView>
            label="List"
            value={view}
            onChange={setView}
            options={WORKLIST_VIEWS.map(({ id, label }) => ({ value: id, label }))}
          />
          {view === 'due' && (
            <ViewTabs
              label="Filter"
              value={filter}
              onChange={setFilter}
              options={WORKLIST_FILTERS.map(({ value, label, counts }) => ({
                value,
                label,
                count: loaded.data && groups.filter(counts).length,
              }))}
            />
          )}
          <SearchBox
            value={search}
            onChange={setSearch}
            placeholder="Search baby, MRN or vaccine…"
            width={260}
          />
        </Toolbar>
        <Loaded
          from={loaded}
          failed={view === 'due' ? 'Could not load vaccines due.' : 'Could not load this list.'}
          isEmpty={() => groups.length === 0}
          empty={<EmptyState size="small" title={none[0]} description={none[1]} />}
        >
          {() => (
            <DataTable
              key={`${view} ${filter} ${search}`}
              label={dosesTitle}
              people
              rows={rows}
              rowKey={childKey}
              columns={columns}
              pageSize={PER_PAGE}
              filtered={search !== '' || (view === 'due' && filter !== 'all')}
              onClearFilters={() => {
                // Both values are part of the table's key, so clearing them mounts the table anew
                // and drops the state it held.
                setSearch('');
                setFilter('all');
              }}
              onOpen={viewPlan}
              openLabel="View plan"
              next={group => {
                // Counts the child's open doses, not those in the row: three give "Give (3)", one
                // gives "Give", and none leaves out the button.
                const count = openDosesOf(group).length;
                if (view !== 'due' || !canGive || count === 0) return undefined;
                return {
                  label: count > 1 ? `Give (${count})` : 'Give',
                  onClick: () => open({ what: 'give', group }),
                };
              }}
              actions={group => [{ label: 'Show all doses', onClick: () => open({ what: 'doses', group }) }]}
            />
          )}
        </Loaded>
      </PageCard>
      {opened?.what === 'give' && (
        <GiveDosesDialog
          child={opened.group.patient}
          doses={openDosesOf(opened.group)}
          onClose={close}
          onDone={() => void due.reload()}
        />
      )}
      {opened?.what === 'doses' && (
        <BabyDosesModal
          group={opened.group}
          view={view}
          canGive={view === 'due' && canGive && openDosesOf(opened.group).length > 0}
          onGive={() => open({ what: 'give', group: opened.group })}
          onViewPlan={() => viewPlan(opened.group)}
          onClose={close}
        />
      )}
      {opened?.what === 'plan' && (
        <VaccinePlanDialog
          patientId={childKey(opened.group)}
          name={nameWithMark(patientName(opened.group.patient), opened.group.patient)}
          mrn={asText(opened.group.patient.mrn)}
          onChanged={() => void due.reload()}
          onClose={close}
        />
      )}
    </div>
  );
}
