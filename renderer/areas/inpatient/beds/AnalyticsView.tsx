/*
 * Draws how the beds were used in a chosen period, as headline figures, a bar of bed states and a
 * table of wards. AnalyticsView hands the same `load` to the three report parts, and useBedFigures
 * behind it lets calls that come close together share one request. The wards that the page has
 * loaded and its department scope are passed along with the period to that request. Period and
 * department also make up the `choice` of the parts.
 */
import { useRef } from 'react';
import { inWords } from '#core/kit/words';
import { Loaded } from '#ui/data/Loaded';
import { Report } from '#ui/report/Report';
import { type Figure, ReportFigures, ReportPart, ReportTable } from '#ui/report/ReportParts';
import { usePeriod } from '#ui/report/usePeriod';
import type { Column } from '#ui/table/tableRules';
import { placeOf, shareOf } from '../shared/bedFacts';
import {
  ANALYTICS_PERIODS,
  type BedAnalytics,
  loadBedAnalytics,
  stateMix,
  type WardStats,
} from './bedAnalytics';
import type { BedsState } from './useBedsPage';
import { occupancyColor } from './wardRules';

const Occupancy = ({ pct }: { pct: number }) => (
  <span className="bw-ward-line">
    <span className="bw-bar">
      <span style={{ width: `${pct}%`, background: occupancyColor(pct) }} />
    </span>
    <span className="bw-share">{pct}%</span>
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

const FIGURES: readonly Figure<BedAnalytics>[] = [
  { label: 'Average occupancy', value: data => data.avgOccupancy, shown: value => `${value}%` },
  {
    label: 'Wards at 90% or more',
    value: data => data.criticalWards.length,
    color: data => (data.criticalWards.length ? 'critical' : undefined),
    detail: data => data.criticalWards.map(({ name }) => name).join(', ') || 'None',
  },
  { label: 'ICU beds left', value: data => data.icuBedsLeft },
  { label: 'Admissions in this time', value: data => data.totalAdmissions },
];

/**
 * Milliseconds in which calls with the same key get the same answer; a reload later than that asks
 * the server again.
 */
const SAME_MS = 2_000;

/** All parts of the page are drawn from one answer, which is asked for once. */
function useBedFigures({ wards, scope }: BedsState, period: string) {
  const last = useRef<{ key: string; at: number; answer: Promise<BedAnalytics> }>(undefined);
  return () => {
    const ids = new Set(wards.data?.map(({ id }) => id));
    // Period '7d', department 'd1' and wards 'w1' and 'w2' give '7d d1 w1 w2'. Whatever changes
    // the request has to be part of this key, or an answer for another department or period would
    // be reused.
    const key = [period, scope?.departmentId, ...ids].join(' ');
    const known = last.current;
    // The promise itself is handed out, so parts that ask while the request is still running wait
    // for it instead of sending their own.
    if (known?.key === key && Date.now() - known.at < SAME_MS) return known.answer;
    const answer = loadBedAnalytics(period, scope, ids);
    // The time is that of the asking, not of the answer: a request that takes five seconds is no
    // longer shared after the first two.
    last.current = { key, at: Date.now(), answer };
    // A failure must not be kept, or trying again within two seconds would get the same rejected
    // promise. Callers still see the error, because they hold `answer` itself and not the promise
    // that `catch` returns.
    answer.catch(() => {
      // A newer request may have taken the place meanwhile, and that one has to stay.
      if (last.current?.answer === answer) last.current = undefined;
    });
    return answer;
  };
}

/** How the beds were used: by ward, by state, and who came. */
export function AnalyticsView({ state }: { state: BedsState }) {
  const period = usePeriod('beds analytics', '7d', ANALYTICS_PERIODS);
  const load = useBedFigures(state, period.code);
  const common = {
    choice: [state.scope?.departmentId, period.code],
    changes: ['beds', 'wards', 'admissions'],
  };
  // `totalBeds || 1` keeps the widths in the bar from becoming 0 / 0 when there are no beds; 3 of
  // 12 beds give a width of 25%.
  return (
    <Loaded from={state.wards} failed="Could not load ward data">
      {() => (
        <Report title="Use of the beds" period={period} named exportAs="beds">
          <ReportFigures title="Figures" load={load} figures={FIGURES} {...common} />
          <ReportPart
            title="Beds by state"
            time="now"
            wide
            skeleton={<div className="bw-mix-room" />}
            load={load}
            {...common}
          >
            {figures => (
              <div className="bw-mix-room">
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
                      <i style={{ background: color }} /> {label}: {count} (
                      {shareOf(count, figures.totalBeds)}
                      %)
                    </li>
                  ))}
                </ul>
              </div>
            )}
          </ReportPart>
          <ReportTable
            title="Wards"
            load={async () => (await load()).wardStats}
            columns={columns}
            rowKey={keyOf}
            {...common}
          />
        </Report>
      )}
    </Loaded>
  );
}
