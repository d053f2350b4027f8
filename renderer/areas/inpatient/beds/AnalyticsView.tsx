import { useMemo } from 'react';
import { Loaded } from '#ui/data/Loaded';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { StatTiles } from '#ui/page/StatTiles';
import { ViewTabs } from '#ui/page/ViewTabs';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { inWords, placeOf, shareOf } from '../shared/bedFacts';
import { ANALYTICS_PERIODS, loadBedAnalytics, stateMix, type WardStats } from './bedAnalytics';
import type { BedsState } from './useBedsPage';
import { occupancyColor } from './wardRules';

const Occupancy = ({ pct }: { pct: number }) => (
  <span className="bw-ward-line">
    <span className="bw-bar">
      <span style={{ width: `${pct}%`, background: occupancyColor(pct) }} />
    </span>
    {pct}%
  </span>
);

const columns: Column<WardStats>[] = [
  { id: 'name', title: 'Ward', value: ward => ward.name },
  { id: 'type', title: 'Type', value: ward => inWords(ward.type) },
  { id: 'place', title: 'Place', value: placeOf },
  {
    id: 'pct',
    title: 'Occupancy',
    width: 180,
    value: ward => ward.pct,
    cell: ward => <Occupancy pct={ward.pct} />,
    align: 'left',
  },
  { id: 'occupied', title: 'Occupied', value: ward => ward.occupied },
  { id: 'available', title: 'Available', value: ward => ward.available },
  { id: 'cleaning', title: 'Cleaning', value: ward => ward.cleaning },
  { id: 'total', title: 'Beds', value: ward => ward.total },
  { id: 'admissions', title: 'Admissions', value: ward => ward.admissions },
];
const keyOf = ({ id }: WardStats) => id;

/** How the beds were used: by ward, by state, and who came. */
export function AnalyticsView({ state }: { state: BedsState }) {
  const [period, setPeriod] = useKept('beds analytics', '7d');
  const ids = useMemo(() => new Set(state.wards.data?.map(({ id }) => id)), [state.wards.data]);
  const analytics = useLoaded({
    choice: [state.scope?.departmentId, period],
    when: state.wards.data !== undefined,
    load: signal => loadBedAnalytics(period, state.scope, ids, signal),
    changes: ['beds', 'wards', 'admissions'],
  });
  const { data } = analytics;
  const unknown = analytics.error && !data ? null : undefined;
  return (
    <>
      <StatTiles
        tiles={[
          { label: 'Average occupancy', value: data ? `${data.avgOccupancy}%` : unknown },
          {
            label: 'Wards at 90 % or more',
            value: data ? data.criticalWards.length : unknown,
            color: data?.criticalWards.length ? 'critical' : undefined,
            detail: data?.criticalWards.map(({ name }) => name).join(', '),
          },
          { label: 'ICU beds left', value: data ? (data.icuBedsLeft ?? null) : unknown },
          { label: 'Admissions in this time', value: data ? data.totalAdmissions : unknown },
        ]}
      />
      <PageCard
        title="Beds by state"
        tools={<ViewTabs label="Period" value={period} onChange={setPeriod} options={ANALYTICS_PERIODS} />}
      >
        <Loaded from={analytics} failed="The figures could not be loaded.">
          {figures => (
            <>
              <div className="bw-mix" aria-hidden>
                {stateMix(figures).map(({ label, count, color }) => (
                  <span
                    key={label}
                    title={`${label}: ${count}`}
                    style={{ width: `${(count / (figures.totalBeds || 1)) * 100}%`, background: color }}
                  />
                ))}
              </div>
              <ul className="bw-mix-legend">
                {stateMix(figures).map(({ label, count, color }) => (
                  <li key={label}>
                    <i style={{ background: color }} /> {label}: {count} ({shareOf(count, figures.totalBeds)}
                    %)
                  </li>
                ))}
              </ul>
            </>
          )}
        </Loaded>
      </PageCard>
      {data && (
        <div className="bw-below">
          <PageCard title="Wards" count={data.wardStats.length} flush>
            <DataTable
              label="Wards"
              name="beds analytics"
              rows={data.wardStats}
              columns={columns}
              rowKey={keyOf}
              critical={({ pct }) => pct >= 90}
            />
          </PageCard>
        </div>
      )}
    </>
  );
}
