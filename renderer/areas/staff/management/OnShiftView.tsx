import { Button, Select } from '@mantine/core';
import { useMemo, useState } from 'react';
import { expectList } from '#core/kit/answers';
import { number, text } from '#core/kit/records';
import { Loaded } from '#ui/data/Loaded';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageCard } from '#ui/page/PageCard';
import { StatTiles } from '#ui/page/StatTiles';
import { personColumn } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { WeekOf } from '../profile/WeekSection';
import { isAtWork, type OnShiftRow, type Presence } from '../services/onShift';
import type { StaffMember } from '../services/staffMember';
import { isSamePerson, staffService } from '../services/staffService';
import { loadWeek, type WeeklyOverviewEntry } from '../services/weeklyOverview';
import { OnShiftCards } from '../shared/OnShiftCards';
import type { StaffActions } from './StaffList';
import type { useStaff } from './useStaff';

const CARDS = 8;

const department = text('department', 'name');
const count = number('count');

interface OnShiftViewProps {
  staff: ReturnType<typeof useStaff>;
  actions: StaffActions;
  isSelf: (person: object) => boolean;
  /** Everybody on shift, on a page of their own. */
  onDirectory: (rows: readonly OnShiftRow[]) => void;
  onDepartment: (name: string) => void;
  onRoster?: () => void;
}

const weekColumns: Column<WeeklyOverviewEntry>[] = [
  personColumn('name', 'Name', row => [row.name, row.role, row.department]),
  { id: 'week', title: 'This week', cell: row => <WeekOf entry={row} />, width: 420 },
];

/** Who is at work now, how many work where, and the week of everybody. */
export function OnShiftView(props: OnShiftViewProps) {
  const { staff, actions, isSelf, onDirectory, onDepartment, onRoster } = props;
  const { presence, stats, people } = staff;
  return (
    <div className="smg-stack">
      <div className="smg-figures">
        <StatTiles
          flat
          tiles={[
            {
              label: presence.data?.isByHours ? 'On shift, by usual hours' : 'On shift',
              value: presence.data?.rows.filter(isAtWork).length ?? (presence.error ? null : undefined),
            },
            ...(['totalStaff', 'doctors', 'nurses', 'onLeave'] as const).map((name, place) => ({
              label: ['All staff', 'Doctors', 'Nurses', 'On leave'][place]!,
              value: stats.data
                ? (stats.data[name]?.toLocaleString('en') ?? null)
                : stats.error
                  ? null
                  : undefined,
            })),
          ]}
        />
      </div>
      <Cards
        presence={presence}
        known={people.data?.rows ?? []}
        actions={actions}
        isSelf={isSelf}
        onDirectory={onDirectory}
      />
      <div className="smg-columns">
        <Week onRoster={onRoster} />
        <Departments onDepartment={onDepartment} />
      </div>
    </div>
  );
}

interface CardsProps extends Pick<OnShiftViewProps, 'actions' | 'isSelf' | 'onDirectory'> {
  presence: LoadedState<Presence>;
  known: readonly StaffMember[];
}

function Cards({ presence, known, actions, isSelf, onDirectory }: CardsProps) {
  const here = useMemo(() => presence.data?.rows.filter(isAtWork) ?? [], [presence.data]);
  const first = here.slice(0, CARDS);
  const missing = first.filter(row => !known.some(person => isSamePerson(person, row)));
  const ids = missing.map(({ staffId }) => staffId).filter(Boolean);
  // The list has the first hundred only; those behind the cards are few.
  const others = useLoaded({
    choice: [ids.join()],
    when: ids.length > 0,
    load: signal => staffService.getByIds(ids, signal),
  });
  return (
    <PageCard
      title="At work now"
      count={presence.data && here.length}
      tools={
        presence.data && (
          <Button variant="default" size="xs" onClick={() => onDirectory(here)}>
            {`Shift Directory (${here.length})`}
          </Button>
        )
      }
    >
      <Loaded from={presence} failed="Who is at work could not be loaded.">
        {({ isByHours }) =>
          here.length === 0 ? (
            <EmptyState type="search" size="small" title="No Staff On Shift" />
          ) : (
            <>
              {isByHours && (
                <p className="smg-note" role="status">
                  Without the server this is estimated from usual hours: somebody on leave may look present.
                </p>
              )}
              <OnShiftCards
                rows={first}
                people={[...known, ...(others.data ?? [])]}
                isByHours={isByHours}
                actions={actions}
                isSelf={isSelf}
              />
            </>
          )
        }
      </Loaded>
    </PageCard>
  );
}

function Departments({ onDepartment }: { onDepartment: (name: string) => void }) {
  const counts = useLoaded({
    load: async signal =>
      expectList(await staffService.getDepartmentCounts({}, signal)).map(row => ({
        name: department(row) || 'General',
        count: count(row),
      })),
    changes: ['staff'],
  });
  return (
    <PageCard title="Staff by department">
      <Loaded from={counts} failed="The head count could not be loaded." empty="No staff yet">
        {rows => (
          <ul className="smg-departments">
            {rows.map(row => (
              <li key={row.name}>
                <button type="button" onClick={() => onDepartment(row.name)}>
                  {row.name}
                </button>
                <b>{row.count ?? '—'}</b>
              </li>
            ))}
          </ul>
        )}
      </Loaded>
    </PageCard>
  );
}

function Week({ onRoster }: { onRoster?: () => void }) {
  const [role, setRole] = useState<string | null>(null);
  const week = useLoaded({ load: signal => loadWeek(undefined, signal), changes: ['staff'], every: 300_000 });
  const roles = useMemo(
    () => [...new Set(week.data?.map(row => row.role).filter(Boolean))].sort(),
    [week.data],
  );
  const shown = useMemo(
    () => (role ? week.data?.filter(row => row.role === role) : week.data) ?? [],
    [week.data, role],
  );
  return (
    <PageCard
      title="This week"
      flush
      tools={
        <>
          <Select
            aria-label="Role"
            placeholder="All roles"
            size="xs"
            w={170}
            clearable
            data={roles}
            value={role}
            onChange={setRole}
          />
          {onRoster && (
            <Button size="xs" variant="default" onClick={onRoster}>
              Roster Board
            </Button>
          )}
        </>
      }
    >
      <Loaded from={week} failed="This week could not be loaded.">
        {() => (
          <DataTable
            label="This week"
            rows={shown}
            columns={weekColumns}
            rowKey={row => row.staffId || row.userId}
            people
            pageSize={10}
            filtered={role !== null}
            onClearFilters={() => setRole(null)}
          />
        )}
      </Loaded>
    </PageCard>
  );
}
