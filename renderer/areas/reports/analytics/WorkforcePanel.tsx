/*
 * Shows how published rosters worked out over a chosen number of days. `loadFigures` asks the
 * roster service four questions at once and keeps whatever succeeds, with the names of the parts
 * that failed. `WorkforcePanel` hands each part to its own card, and the cards tell apart three
 * states: still loading, not loaded and loaded but empty. Shares are drawn as bars against the
 * largest value of their list, not against a total.
 */
import type { CSSProperties } from 'react';
import { rosterService } from '#areas/staff/services/rosterService';
import { UNCOVERED_REASONS } from '#areas/staff/vocabulary';
import { apiErrorMessage } from '#core/kit/errors';
import { Tag } from '#ui/badges/Tag';
import { InTurn } from '#ui/data/InTurn';
import { Oldness } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { type StatTile, StatTiles } from '#ui/page/StatTiles';
import { ViewTabs } from '#ui/page/ViewTabs';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { CHART_THEME } from '../shared/chartTheme';
import type { CoverageTone } from '../shared/reportFormats';
import { WORKFORCE_PERIODS } from '../vocabulary';
import {
  nightsOf,
  rangeText,
  rateTone,
  shortId,
  type WorkforceFigures,
  workforceRange,
} from './workforceRules';
import './analytics.css';

type Range = (typeof WORKFORCE_PERIODS)[number]['value'];

/**
 * The order must match that of the requests in `loadFigures`, because failures are named by
 * position.
 */
const PARTS = ['shifts filled', 'attendance', 'callouts', 'nights and weekends'] as const;

/**
 * Resolves even if some or all of the four requests are rejected; the caller then learns of it
 * from `failed`. All four share one signal, so a single abort reaches each of them.
 */
async function loadFigures(days: number, signal: AbortSignal): Promise<WorkforceFigures> {
  const range = workforceRange(days);
  // `allSettled` waits for all four and does not reject when one does. With `Promise.all`, one
  // failed request would cost the other three figures.
  const [coverage, attendance, callouts, ledger] = await Promise.allSettled([
    rosterService.getCoverageSummary(range, signal),
    rosterService.getAttendanceVariance(range, signal),
    rosterService.getCalloutHistory(range, signal),
    rosterService.getFairnessLedger(range, signal),
  ]);
  // Same order as `PARTS`: if only the third request is rejected, `failed` is ['callouts'].
  const all = [coverage, attendance, callouts, ledger];
  // Spreading false adds nothing, so a failed part is absent from the result, and the cards
  // recognise it by that.
  return {
    ...(coverage.status === 'fulfilled' && { coverage: coverage.value }),
    ...(attendance.status === 'fulfilled' && { attendance: attendance.value }),
    ...(callouts.status === 'fulfilled' && { callouts: callouts.value }),
    ...(ledger.status === 'fulfilled' && { ledger: ledger.value }),
    failed: PARTS.filter((_, at) => all[at]?.status === 'rejected'),
  };
}

/**
 * Holds the height of a two-line detail while loading, so that the tiles do not grow when the
 * figures arrive.
 */
const TWO_LINES = (
  <>
    &nbsp;
    <br />
    &nbsp;
  </>
);

/**
 * The tone 'none' is no colour for a tile and becomes undefined.
 */
const colourOf = (tone: CoverageTone) => (tone === 'none' ? undefined : tone);

/** The four figures on top. One that could not be loaded is a dash: 0 % of the shifts filled would be an alarm. */
function tilesOf(
  { coverage, attendance, callouts }: Partial<WorkforceFigures>,
  loading: boolean,
): StatTile[] {
  // Used for the loading tiles and for parts that are missing, so the order must be that of
  // `tiles` below.
  const labels = ['Shifts filled', 'Turned up', 'Short of a senior', 'Callouts'];
  // Two lines, as most have below their figure.
  if (loading) return labels.map(label => ({ label, value: '—', detail: TWO_LINES }));
  const fill = rateTone(coverage?.fillRate);
  const came = rateTone(attendance?.attendanceRate);
  // These defaults are also taken when the whole part is missing, but then its tile is dropped
  // below and no false 0 is shown.
  const { shiftsShortOnSeniors = 0, skillMixUnknown = 0 } = coverage ?? {};
  const { totalCallouts = 0, shiftsFreedByFatigueRule = 0 } = callouts ?? {};
  // Spread last into a tile, so it replaces value, detail and colour. With 0 shifts, a rate of 0%
  // would look like a failure although there was nothing to fill or attend.
  const none = { value: '—', detail: 'No shifts in this time', color: undefined };
  // A missing part leaves undefined in its place instead of shortening the list, so the positions
  // still fit the labels.
  const tiles: (StatTile | false | undefined)[] = [
    coverage && {
      label: 'Shifts filled',
      value: `${coverage.fillRate ?? 0}%`,
      color: colourOf(fill.tone),
      detail: `${coverage.filled ?? 0} of ${coverage.shifts ?? 0} · ${fill.label ?? ''}`,
      ...(coverage.shifts === 0 && none),
    },
    attendance && {
      label: 'Turned up',
      value: `${attendance.attendanceRate ?? 0}%`,
      color: colourOf(came.tone),
      detail: `${attendance.noShows ?? 0} no-show(s) · ${came.label ?? ''}`,
      ...(attendance.shifts === 0 && none),
    },
    coverage && {
      label: 'Short of a senior',
      value: shiftsShortOnSeniors,
      color: shiftsShortOnSeniors > 0 ? 'critical' : 'good',
      detail:
        skillMixUnknown > 0
          ? `${skillMixUnknown} more cannot be judged — no grades recorded`
          : 'shifts full on numbers but short on seniority',
    },
    callouts && {
      label: 'Callouts',
      value: totalCallouts,
      color: shiftsFreedByFatigueRule > 0 ? 'warning' : undefined,
      detail: `${shiftsFreedByFatigueRule} shift(s) freed by the rest rule`,
    },
  ];
  // A gap becomes a tile with its label and null as its value, so the row keeps four tiles in the
  // same order.
  return tiles.map((tile, at) => tile || { label: labels[at]!, value: null });
}

/** A number with its part of the largest one as a bar. */
function Count({ value = 0, most }: { value?: number; most: number }) {
  // 3 with a largest value of 12 gives 25%. The lower limit of 1 avoids dividing by zero when all
  // values are 0.
  const width = `${Math.round((value / Math.max(1, most)) * 100)}%`;
  return (
    <span className="ra-count" style={{ '--ra-colour': CHART_THEME.primary } as CSSProperties}>
      <span className="ra-bar">
        <i style={{ width }} />
      </span>
      {value}
    </span>
  );
}

/** How published rosters played out: filled, worked, and shared fairly or not. */
export function WorkforcePanel() {
  const [range, setRange] = useKept<Range>('reports workforce range', '30');
  // A kept value that is no longer among the periods falls back to the second one, so `days` is
  // always defined.
  const { days } = WORKFORCE_PERIODS.find(({ value }) => value === range) ?? WORKFORCE_PERIODS[1];
  // `days` is what the loaded view depends on, so it stands in `view` as well as in the request.
  const figures = useLoaded({ view: [days], load: signal => loadFigures(days, signal) });
  const { data, error } = figures;
  // True only until the first data or error. A reload with figures at hand does not bring the
  // skeletons back.
  const loading = !data && !error;
  // Before the data arrive, or when a part failed, `coverage`, `callouts` and `attendance` are
  // undefined. The empty ledger makes its card disappear instead of showing a table without rows.
  const { failed = [], coverage, callouts, ledger = [], attendance } = data ?? {};
  // An error of the whole load means that none of the four parts came, so all are listed.
  // Otherwise only the rejected ones are.
  const missing = error ? PARTS : failed;
  // While `figures.former` is set, the grid is marked and the tiles give up their numbers and
  // colours for dashes, so that figures of another time are not read as those of the chosen one.
  // The ledger and the hours appear only if they were loaded, whereas the two cards in the middle
  // always stand and say themselves what is missing.
  return (
    <div className="ra-grid ra-halves" data-former={figures.former || undefined}>
      <div className="ra-whole">
        <PageCard
          title="Workforce"
          tools={
            <ViewTabs
              label="Date range"
              value={range}
              onChange={setRange}
              options={WORKFORCE_PERIODS.map(({ value, label }) => ({ value, label }))}
            />
          }
        >
          <p className="ra-note" style={{ margin: '0 0 12px' }}>
            Rostered against actual, for published rosters only.
            <br />
            {rangeText(workforceRange(days))}
          </p>
          {data && <Oldness from={figures} />}
          {missing.length > 0 && (
            <p className="ra-failed" role="alert">
              {error ? `${apiErrorMessage(error, 'Could not load workforce figures.')} ` : ''}
              Not loaded: {missing.join(', ')}.{' '}
              <button type="button" className="ra-link" onClick={() => void figures.reload()}>
                Try again
              </button>
            </p>
          )}
          <StatTiles
            most={4}
            tiles={tilesOf(data ?? {}, loading).map(tile =>
              figures.former ? { ...tile, value: '—', color: undefined } : tile,
            )}
          />
        </PageCard>
      </div>
      <PageCard title="Why shifts went unfilled" flush>
        <Reasons of={coverage} loading={loading} />
      </PageCard>
      <PageCard title="Who is carrying the callouts" flush>
        <Callouts of={callouts} loading={loading} />
      </PageCard>
      {ledger.length > 0 && (
        <div className="ra-whole">
          <Ledger rows={ledger} />
        </div>
      )}
      {attendance && (
        <div className="ra-whole">
          <Hours of={attendance} />
        </div>
      )}
    </div>
  );
}

const Said = ({ children }: { children: string }) => <p className="ra-note ra-said">{children}</p>;
/**
 * Said where a part is undefined after loading, which differs from a part that came and is empty.
 */
const NOT_LOADED = 'This could not be loaded.';
/** What stands below waits for it. */
const ToCome = () => (
  <InTurn ready={false} placeholder={<SkeletonRows rows={6} />}>
    {() => null}
  </InTurn>
);

/**
 * The order of the checks matters: while loading, `of` is undefined too and would otherwise be
 * reported as not loaded.
 */
function Reasons({ of, loading }: { of: WorkforceFigures['coverage']; loading: boolean }) {
  if (loading) return <ToCome />;
  if (!of) return <Said>{NOT_LOADED}</Said>;
  const { unfilledByReason: reasons } = of;
  if (reasons.length === 0) return <Said>No unfilled shifts in this period.</Said>;
  // The longest bar belongs to the most frequent reason. With counts of 8 and 2 the bars are 100%
  // and 25% wide.
  const most = Math.max(1, ...reasons.map(({ count }) => count));
  return (
    <ul className="ra-units ra-padded" style={{ '--ra-colour': CHART_THEME.primary } as CSSProperties}>
      {reasons.map(({ reason, count }) => (
        <li key={reason}>
          <span>{UNCOVERED_REASONS.label(reason)}</span>
          <b>{count}</b>
          <span className="ra-bar">
            <i style={{ width: `${Math.round((count / most) * 100)}%` }} />
          </span>
        </li>
      ))}
    </ul>
  );
}

/**
 * Taken from the figures themselves, so the row type follows whatever the service declares.
 */
type Callout = NonNullable<WorkforceFigures['callouts']>['byStaff'][number];

/**
 * Checks in the same order as `Reasons`: loading, not loaded, empty, and only then the table.
 */
function Callouts({ of, loading }: { of: WorkforceFigures['callouts']; loading: boolean }) {
  if (loading) return <ToCome />;
  if (!of) return <Said>{NOT_LOADED}</Said>;
  const { byStaff } = of;
  if (byStaff.length === 0) return <Said>No callouts in this period.</Said>;
  // A missing number counts as 0, and the result is at least 1, as the bars divide by it.
  const most = Math.max(1, ...byStaff.map(({ callouts = 0 }) => callouts));
  // Built inside the component because the bars need `most`, which depends on the rows.
  const columns: Column<Callout>[] = [
    { id: 'staff', title: 'Staff', value: row => row.name || shortId(row.staffId) },
    {
      id: 'callouts',
      title: 'Callouts',
      value: row => row.callouts,
      cell: row => <Count value={row.callouts} most={most} />,
    },
    { id: 'hours', title: 'Hours', value: row => row.hoursWorked },
    { id: 'lost', title: 'Shifts lost', value: row => row.shiftsLostToFatigueRule },
  ];
  return (
    <DataTable
      label="Callouts"
      rows={byStaff}
      columns={columns}
      rowKey={({ staffId }) => staffId}
      pageSize={10}
    />
  );
}

type LedgerRow = NonNullable<WorkforceFigures['ledger']>[number];

/**
 * Gets at least one row, since the panel leaves this card out for an empty ledger.
 */
function Ledger({ rows }: { rows: readonly LedgerRow[] }) {
  // Looks at all rows together, since the sentence above the table and the tags of single rows
  // both come from it.
  const nights = nightsOf(rows);
  // The bars compare people by shifts, so the one with the most shifts has the full width.
  const most = Math.max(1, ...rows.map(({ shifts = 0 }) => shifts));
  const columns: Column<LedgerRow>[] = [
    { id: 'staff', title: 'Staff', value: row => row.name || `${shortId(row.staffId)}…` },
    {
      id: 'shifts',
      title: 'Shifts',
      value: row => row.shifts,
      cell: row => <Count value={row.shifts} most={most} />,
    },
    {
      id: 'nights',
      title: 'Nights',
      value: row => row.nights,
      cell: row => {
        // Only a tag that begins with a plus sign is coloured as a warning; other tags stay
        // neutral. A row may also have no tag, and then the number stands alone.
        const tag = nights.tagOf(row);
        return (
          <>
            {row.nights} {tag && <Tag color={tag.startsWith('+') ? 'warning' : 'neutral'}>{tag}</Tag>}
          </>
        );
      },
    },
    { id: 'weekends', title: 'Weekends', value: row => row.weekends },
    {
      id: 'hours',
      title: 'Hours',
      value: row => row.hours,
      // Rounded for reading only, while the value of the column stays exact: 37.6 is shown as
      // "38h". Missing hours are shown as "0h".
      cell: row => `${Math.round(row.hours ?? 0)}h`,
    },
    { id: 'overridden', title: 'Requests overridden', value: row => row.requestsOverridden ?? 0 },
  ];
  return (
    <PageCard title="Who is carrying the unsocial shifts" flush>
      <p className="ra-note ra-said">{nights.text}</p>
      <DataTable
        label="Unsocial shifts"
        rows={rows}
        columns={columns}
        rowKey={({ staffId }) => staffId}
        pageSize={15}
      />
    </PageCard>
  );
}

function Hours({ of }: { of: NonNullable<WorkforceFigures['attendance']> }) {
  // Only `noRecord` falls back to 0, because it is compared below. The other figures stay
  // undefined when missing, so that they are not shown as a real 0.
  const { plannedHours, workedHours, lateArrivals, noRecord = 0 } = of;
  // 0 is a real figure and gives "0h"; only undefined becomes null.
  const hours = (value?: number) => (value === undefined ? null : `${value}h`);
  // Shifts without a record turn the last tile to a warning and add the note below, since the
  // worked hours above can't be read properly without knowing of them.
  return (
    <PageCard title="Hours">
      <StatTiles
        most={4}
        tiles={[
          { label: 'Planned', value: hours(plannedHours) },
          { label: 'Worked', value: hours(workedHours) },
          { label: 'Late arrivals', value: lateArrivals ?? null },
          { label: 'No clock-in recorded', value: noRecord, color: noRecord > 0 ? 'warning' : undefined },
        ]}
      />
      {noRecord > 0 && (
        <p className="ra-note" style={{ marginTop: 0 }}>
          {`${noRecord} rostered shift(s) have no attendance record at all. Until staff clock in, worked hours and the attendance rate understate what actually happened.`}
        </p>
      )}
    </PageCard>
  );
}
