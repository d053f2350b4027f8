/*
 * Sets the departments side by side: totals in tiles, a table with a row for each, and a ranking
 * by patients. `analyticsOf` works out rows and totals together, and the three parts draw from
 * that one result. `Loaded` stands around them and takes the state of loading from the page, so a
 * failure is told in their place.
 */
import { Button, Text } from '@mantine/core';
import { IconArrowLeft } from '@tabler/icons-react';
import { Loaded } from '#ui/data/Loaded';
import type { LoadedState } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { StatTiles } from '#ui/page/StatTiles';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import type { Department } from '../services/department';
import { type AnalyticsRow, analyticsOf } from './departmentStats';
import { OccupancyBar, ShareBar } from './ShareBar';

interface DepartmentAnalyticsViewProps {
  departments?: readonly Department[];
  /** Pending ones by department; missing while they could not be counted. */
  consultationCounts?: Readonly<Record<string, number>>;
  /** How far the departments were loaded: a failure is no hospital without departments. */
  from: LoadedState<unknown>;
  onBack: () => void;
}

/**
 * `value` is the bare figure and `cell` its drawn form, where the two differ. Standing outside the
 * component, the list is the same one at each render.
 */
const columns: Column<AnalyticsRow>[] = [
  { id: 'name', title: 'Department', value: row => row.name, cell: row => <b>{row.name}</b> },
  { id: 'head', title: 'Head', value: row => row.head || '--' },
  { id: 'staff', title: 'Staff', value: row => row.staff, align: 'center' },
  { id: 'patients', title: 'Patients', value: row => row.patients, align: 'center' },
  {
    id: 'beds',
    title: 'Beds',
    // With 7 of 10 beds taken the value is 10 and the cell reads `7/10`.
    value: row => row.bedTotal,
    cell: row => (row.bedTotal > 0 ? `${row.bedOccupied}/${row.bedTotal}` : '--'),
    align: 'center',
  },
  {
    id: 'wait',
    title: 'Wait',
    // Zero and unknown differ: 0 reads `0m`, undefined reads `--`.
    value: row => row.wait,
    cell: row => (row.wait === undefined ? '--' : `${row.wait}m`),
    align: 'center',
  },
  {
    id: 'occupancy',
    title: 'Occupancy',
    // Undefined stands for a department without beds, 0 for one that has beds and reads `0%`.
    value: row => row.occupancy,
    cell: row =>
      row.occupancy === undefined ? (
        <Text component="span" size="sm" c="dimmed">
          No beds
        </Text>
      ) : (
        <span className="da-share">
          <OccupancyBar percent={row.occupancy} />
          {row.occupancy}%
        </span>
      ),
    align: 'left',
  },
];

/**
 * Colours go by place in the ranking, not by department. There are ten, so the eleventh bar starts
 * again with the first, and a department changes colour when its place changes.
 */
export const ANALYTICS_BAR_PALETTE = [
  ...['#2563eb', '#0d9488', '#d97706', '#7c3aed', '#db2777'],
  ...['#059669', '#ea580c', '#0891b2', '#4f46e5', '#65a30d'],
] as const;

/** What the departments have to do, side by side. */
export function DepartmentAnalyticsView(props: DepartmentAnalyticsViewProps) {
  // An absent list counts as empty, so that the sums below can run before anything is loaded.
  const { departments = [], consultationCounts, from, onBack } = props;
  const { rows, totals } = analyticsOf(departments, consultationCounts);
  // `filter` makes a new array, so sorting it leaves the order of `rows` for the table untouched.
  // Departments without patients get no bar.
  const busy = rows.filter(({ patients }) => patients > 0).sort((a, b) => b.patients - a.patients);
  // The first bar is the longest. With 40 and 10 patients the bars are 100 and 25 percent; the 1
  // stands in when no department has patients.
  const most = Math.max(1, busy[0]?.patients ?? 0);
  return (
    <>
      <PageHeader
        title="Department Analytics"
        detail="Live operational metrics across all departments — real data only."
      >
        <Button variant="default" leftSection={<IconArrowLeft size={16} />} onClick={onBack}>
          Back to departments
        </Button>
      </PageHeader>
      <Loaded from={from} failed="Could not load departments">
        {() => (
          <>
            <StatTiles
              flat
              tiles={[
                { label: 'Departments', value: rows.length },
                { label: 'Total Staff', value: totals.staff },
                { label: 'Active Patients', value: totals.patients },
                { label: 'Total Beds', value: totals.bedTotal },
                { label: 'Occupied Beds', value: totals.bedOccupied },
                { label: 'Avg Occupancy', value: `${totals.occupancy}%` },
                { label: 'Pending Consultations', value: totals.consultations ?? null },
              ]}
            />
            <PageCard title="Department Breakdown" flush>
              <DataTable
                label="Department Breakdown"
                rows={rows}
                columns={columns}
                empty="No departments to analyse."
              />
            </PageCard>
            <div style={{ height: 16 }} />
            <PageCard title="Active Patients by Department">
              {busy.length === 0 && (
                <Text c="dimmed">No active patients enrolled in any department yet.</Text>
              )}
              <ul className="da-ranking">
                {busy.map(({ id, name, patients }, at) => (
                  <li key={id}>
                    <span title={name}>{name}</span>
                    <ShareBar
                      percent={Math.round((patients / most) * 100)}
                      color={ANALYTICS_BAR_PALETTE[at % ANALYTICS_BAR_PALETTE.length]}
                    />
                    <b>{patients}</b>
                  </li>
                ))}
              </ul>
            </PageCard>
          </>
        )}
      </Loaded>
    </>
  );
}
