/*
 * Draws the doctor's figure cards: a row of counts, the critical patients, the risk mix and the
 * week. Nothing is fetched here; the cards receive slices of the home state, which carry their own
 * data and error, so one source can fail while the other cards go on showing theirs. Counting and
 * scaling come largely from homeRules, while Loaded and LoadFailed show what is still missing. A
 * figure that is not known is kept apart from zero throughout.
 */
import { Button } from '@mantine/core';
import { useState } from 'react';
import { parseDay, weekdayName } from '#core/kit/dates';
import { Loaded, LoadFailed } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import type { LoadedState } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { Row, Rows } from '#ui/page/Rows';
import { type StatTile, StatTiles } from '#ui/page/StatTiles';
import type { DoctorStats } from '../services/doctorDashboardService';
import type { DoctorPatient } from '../services/worklistRow';
import { activePatients, type DayCount, largestDay, riskMix, riskRing, shareOf } from './homeRules';
import type { DoctorHome } from './useDoctorHome';
import { placeOf } from './worklistColumns';

/** Undefined while it loads, null where it could not be loaded: neither is zero. */
const figureOf = <T,>(from: LoadedState<T>, read: (data: T) => unknown) => {
  // Data is looked at first, so an error that stands beside data does not blank the figure.
  if (from.data === undefined) return from.error ? null : undefined;
  const value = read(from.data);
  // Numbers get English grouping, 1234 as "1,234". A field that is absent or no number in loaded
  // data ends as null, just like a failed load.
  return typeof value === 'number' ? value.toLocaleString('en') : null;
};

/**
 * Writes the sign itself: 3 becomes "+3 today" and -2 becomes "−2 today", where Math.abs drops the
 * number's own hyphen. Zero or a value that is no number gives undefined, so the tile has no
 * detail line.
 */
const trendText = (trend: unknown) =>
  typeof trend !== 'number' || trend === 0 ? undefined : `${trend > 0 ? '+' : '−'}${Math.abs(trend)} today`;

/** How much there is to do today. */
export function DoctorFigures({ home, showIpd }: { home: DoctorHome; showIpd: boolean }) {
  // The total has a source of its own, so it can stand while the other tiles wait for stats or
  // have lost them.
  const { stats, total } = home;
  // Builds a tile from field names of DoctorStats, so a misspelt field fails the type check.
  // Without a trend, or before stats has data, the detail stays undefined.
  const of = (label: string, field: keyof DoctorStats, trend?: keyof DoctorStats): StatTile => ({
    label,
    value: figureOf(stats, data => data[field]),
    detail: trend && trendText(stats.data?.[trend]),
  });
  return (
    <StatTiles
      flat
      tiles={[
        { label: 'Total Patients', value: figureOf(total, count => count) },
        { label: 'Active Patients', value: figureOf(stats, activePatients) },
        ...(showIpd ? [of('IPD Patients', 'ipd', 'ipdTrend')] : []),
        of('OPD Patients', 'opd', 'opdTrend'),
        of('ED Patients', 'ed', 'edTrend'),
        of('Expected Today', 'expectedToday'),
        of('Pending Tasks', 'pendingTasks'),
      ]}
    />
  );
}

/**
 * Serves as the length of the short list and as the limit for the button: three rows show no
 * button, four show "Show all 4".
 */
const FEW = 3;

interface CriticalPatientsCardProps extends Pick<DoctorHome, 'criticalPatients'> {
  onOpen: (row: DoctorPatient) => void;
}

/**
 * The count in the title is of all critical patients, also while only the first few are listed.
 * Row keys join _id and encounterId, so rows that share an _id stay distinct as long as their
 * encounters differ.
 */
export function CriticalPatientsCard({ criticalPatients, onOpen }: CriticalPatientsCardProps) {
  const [showsAll, setShowsAll] = useState(false);
  return (
    <PageCard title="Critical patients" count={criticalPatients.data?.length} flush>
      <Loaded
        from={criticalPatients}
        failed="Critical patients could not be loaded."
        empty={<p className="dr-none">Nobody is marked as critical</p>}
      >
        {rows => (
          <>
            <Rows label="Critical patients" rows={showsAll ? rows : rows.slice(0, FEW)}>
              {row => (
                <Row
                  key={`${row._id} ${row.encounterId}`}
                  title={row.name}
                  detail={[row.patientId, placeOf(row)].join(' · ')}
                  critical
                  onOpen={() => onOpen(row)}
                />
              )}
            </Rows>
            {rows.length > FEW && (
              <Button variant="subtle" size="compact-sm" m="xs" onClick={() => setShowsAll(!showsAll)}>
                {showsAll ? 'Show fewer' : `Show all ${rows.length}`}
              </Button>
            )}
          </>
        )}
      </Loaded>
    </PageCard>
  );
}

/** How ill the doctor's patients are, as a ring and in words. */
export function RiskCard({ home }: { home: Pick<DoctorHome, 'risk' | 'patients' | 'worklist' | 'isPart'> }) {
  // One of two sources is enough: the loaded risk figures, or a worklist that is there in full.
  // With no risk.data and isPart true, the ring would speak for only some of the patients, so the
  // failure or a skeleton takes its place.
  const { risk, worklist } = home;
  // Patients who could not be counted are not "0 at high risk".
  if (!risk.data && (!worklist.data || home.isPart))
    return (
      <PageCard title="Risk mix" flush>
        {risk.error ? (
          <LoadFailed
            error={risk.error}
            what="The risk mix could not be loaded."
            onRetry={risk.reload}
            busy={risk.refreshing}
          />
        ) : (
          <SkeletonRows />
        )}
      </PageCard>
    );
  // risk.data can still be undefined here, when the complete worklist got past the check above.
  // The patients are handed over as well for that case.
  const mix = riskMix(risk.data, home.patients);
  // The third entry is a Mantine colour and shade; the legend turns "red.6" into the variable
  // --mantine-color-red-6. riskRing is given only the mix, so a colour changed here does not reach
  // the ring.
  const parts: [string, number, string][] = [
    ['High', mix.high, 'red.6'],
    ['Moderate', mix.moderate, 'yellow.5'],
    ['Low', mix.low, 'green.6'],
  ];
  // The first three parts stay in the legend even at 0; this one joins only when somebody lacks an
  // assessment.
  if (mix.notAssessed > 0) parts.push(['Not assessed', mix.notAssessed, 'gray.3']);
  return (
    <PageCard title="Risk mix">
      <div className="dr-risk">
        <span className="dr-ring" aria-hidden style={{ background: riskRing(mix) }}>
          <b>{mix.total}</b>
        </span>
        <dl>
          {parts.map(([label, count, color]) => (
            <div key={label}>
              <dt>
                <i style={{ background: `var(--mantine-color-${color.replace('.', '-')})` }} />
                {label}
              </dt>
              <dd>
                {count} <small>({shareOf(count, mix.total)}%)</small>
              </dd>
            </div>
          ))}
        </dl>
      </div>
      {mix.insights.length > 0 && (
        <ul className="dr-insights">
          {mix.insights.map(text => (
            <li key={text}>{text}</li>
          ))}
        </ul>
      )}
    </PageCard>
  );
}

/**
 * The width is a share of the longest bar: 6 of 8 gives 75%. Callers must pass a most above zero,
 * because 0 / 0 is NaN and no valid width.
 */
const bar = (count: number, most: number) => ({ width: `${(count / most) * 100}%` });

/**
 * Gives a short label such as "Mon 5". A date that parseDay cannot read is shown as it came.
 */
const dayName = (date: string) => {
  const day = parseDay(date);
  return day ? `${weekdayName(day).slice(0, 3)} ${day.getDate()}` : date;
};

/** Who came on the last days: into the wards, and to the clinics. */
export function WeekCard({ week, activity }: Pick<DoctorHome, 'week' | 'activity'>) {
  // Activity with at least one day takes precedence. While it is loading, failed or empty, the
  // card falls back to week, and only the state of week is then reported.
  const days = activity.data;
  return (
    <PageCard title="This week">
      {days?.length ? (
        <Appointments days={days} />
      ) : (
        <Loaded from={week} failed="The week could not be loaded." empty="No figures for this week yet">
          {rows => {
            // One number scales both bars of all days, so their lengths compare across the list. A
            // count missing from a row is taken as 0.
            const most = largestDay(rows);
            return (
              <>
                <ul className="dr-week" aria-label="Patients by day">
                  {rows.map(({ date, inpatient = 0, outpatient = 0 }) => (
                    <li key={date}>
                      <span>{dayName(date)}</span>
                      <span className="dr-bars" title={`Inpatient ${inpatient}, outpatient ${outpatient}`}>
                        <i style={bar(inpatient, most)} />
                        <i data-second style={bar(outpatient, most)} />
                      </span>
                      <b>{inpatient + outpatient}</b>
                    </li>
                  ))}
                </ul>
                <p className="dr-legend">
                  <i /> Inpatient <i data-second /> Outpatient
                </p>
              </>
            );
          }}
        </Loaded>
      )}
    </PageCard>
  );
}

function Appointments({ days }: { days: readonly DayCount[] }) {
  // The 1 keeps the divisor above zero: values of 0 and 0 give widths of 0%. With 4 and 10 the
  // scale is 10, and the bars are 40% and 100% wide.
  const most = Math.max(1, ...days.map(({ value }) => value));
  return (
    <ul className="dr-week" aria-label="Appointments by weekday">
      {days.map(({ label, value }) => (
        <li key={label}>
          <span>{label}</span>
          <span className="dr-bars">
            <i style={bar(value, most)} />
          </span>
          <b>{value}</b>
        </li>
      ))}
    </ul>
  );
}
