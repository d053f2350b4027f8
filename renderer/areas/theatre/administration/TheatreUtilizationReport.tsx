/*
 * Reports how theatre time was used in a chosen period: key figures, a table by theatre and a bar
 * of booked against idle time. The three parts load separately but call the same function, which
 * hands them one shared answer as long as they ask for the same period within a short time.
 * Percentages and totals are worked out by the utilization rules from that answer; the code here
 * formats them and chooses colours and wording.
 */
import { Progress } from '@mantine/core';
import { counted } from '#core/display/counts';
import { hoursAndMinutes } from '#core/display/lengths';
import { type DayRange, lastDays, monthOf, type PeriodPreset, quarterOf, weekOf } from '#core/kit/periods';
import { Report } from '#ui/report/Report';
import { ReportFigures, ReportPart, ReportTable } from '#ui/report/ReportParts';
import { usePeriod } from '#ui/report/usePeriod';
import type { Column } from '#ui/table/tableRules';
import { operatingTheatresService } from '../services/operatingTheatresService';
import type { TheatreUse, TheatreUtilizationSummary } from '../services/theatreRecords';
import { percentOf, planText, timeUsed } from './utilizationRules';
import './utilization.css';

/**
 * The value "month" is also named as the starting period in the component, so renaming it means
 * changing both.
 */
const PRESETS: readonly PeriodPreset[] = [
  { value: 'today', label: 'Today', days: lastDays(1) },
  { value: 'week', label: 'This Week', days: weekOf },
  { value: 'month', label: 'This Month', days: monthOf },
  { value: 'quarter', label: 'This Quarter', days: quarterOf },
];

/** One question for all parts of the page: each would else ask for the same figures. */
function sharedReport() {
  // The latest question with its answer and the time it was asked. Only one is kept, so going back
  // to an earlier period asks the server again.
  let last: { key: string; answer: Promise<TheatreUtilizationSummary>; at: number } | undefined;
  return (days: DayRange | undefined, signal?: AbortSignal) => {
    const key = JSON.stringify(days);
    // A new period asks at once; the same period asks again after more than two seconds. Asked at
    // 1000 ms, a call at 2500 shares the answer and one at 3001 starts a new request.
    if (last?.key !== key || Date.now() - last.at > 2000) {
      const query = { fromDate: days?.start, toDate: days?.end };
      // The promise is stored, not its result, so parts that ask while the request is still
      // running share it too. The caller's signal isn't passed on, because one part giving up
      // would otherwise end the request for the others.
      const asked = { key, answer: operatingTheatresService.getUtilizationReport(query), at: Date.now() };
      last = asked;
      // "Try again" asks the server, and not for the failure that everybody has seen.
      asked.answer.catch(() => {
        // Forgets the failure only if it is still the latest question; a slow failure of an
        // earlier period must not throw away a newer answer. Callers still see the error, since
        // they hold the original promise.
        if (last === asked) last = undefined;
      });
    }
    const { answer } = last;
    // A caller that has already given up gets a rejection of its own, and the shared answer goes
    // on for the rest.
    return signal?.aborted ? Promise.reject(signal.reason) : answer;
  };
}
/**
 * Made once for the module. Created during rendering, it would start with an empty memory each
 * time and share nothing.
 */
const load = sharedReport();

/** Minutes matter only in a short time. */
const hoursText = (minutes: number) =>
  minutes >= 600 ? `${Math.round(minutes / 60).toLocaleString('en')} h` : hoursAndMinutes(minutes);

const percentText = (value: number) => `${Math.round(value)}%`;

/**
 * The table needs an _id on its rows, which the figures don't have; it is added from theatreId
 * where the table loads.
 */
const columns: Column<TheatreUse & { _id: string }>[] = [
  { id: 'theatre', title: 'Theatre', value: row => row.theatreName || 'Unnamed theatre' },
  { id: 'cases', title: 'Cases', value: row => row.completedCount },
  { id: 'cancelled', title: 'Cancelled', value: row => row.cancelledCount },
  { id: 'booked', title: 'Booked', value: row => hoursAndMinutes(row.bookedMinutes), align: 'right' },
  {
    id: 'available',
    title: 'Available',
    value: row => hoursAndMinutes(row.availableMinutes),
    align: 'right',
  },
  {
    id: 'use',
    title: 'Utilization',
    value: percentOf,
    // Above 100 is red, 60 to 100 teal, below 60 blue. The bar is held between 0 and 100 while the
    // text keeps the true number: 120 fills the bar in red and reads "120% over-booked".
    cell: row => {
      const percent = percentOf(row);
      const color = percent > 100 ? 'red' : percent >= 60 ? 'teal' : 'blue';
      return (
        <span className="tu-use">
          <Progress
            value={Math.min(100, Math.max(0, percent))}
            color={color}
            aria-label={`${row.theatreName}: ${percentText(percent)}`}
          />
          {percentText(percent)}
          {percent > 100 && ' over-booked'}
        </span>
      );
    },
  },
];

/** How the theatres were used: booked against open time, punctual starts, cancellations. */
export function TheatreUtilizationReport() {
  const period = usePeriod('theatre utilization', 'month', PRESETS);
  return (
    <Report title="Theatre Utilization" period={period} exportAs="theatre-utilization">
      <p className="tu-about">
        Booked vs. available theatre time, on-time performance and cancellations for the selected period.
      </p>
      <ReportFigures
        title="Theatre use"
        load={load}
        figures={[
          {
            label: 'Utilization',
            value: data => timeUsed(data).percent,
            shown: percentText,
            // From ten hours on the minutes are rounded away: 5400 of 9600 minutes reads "90 h of
            // 160 h".
            detail: data => `${hoursText(timeUsed(data).booked)} of ${hoursText(timeUsed(data).available)}`,
          },
          {
            label: 'Booked time',
            value: data => timeUsed(data).booked,
            shown: hoursText,
            detail: () => 'in theatre this period',
          },
          {
            label: 'Cases done',
            value: data => data.totalCompleted,
            detail: data => counted(data.perTheatre.length, 'theatre'),
          },
          {
            label: 'On-time start',
            value: data => data.onTimeStartPercent,
            shown: value => `${value}%`,
            detail: () => 'within 15 min of scheduled',
          },
          {
            label: 'Cancellation rate',
            value: data => data.cancellationRate,
            shown: value => `${value}%`,
            // The defaults step in for counts that are undefined. With 2 cancelled and 18
            // completed it reads "2 of 20 cases", so cancelled cases are part of the total.
            detail: ({ totalCancelled = 0, totalCompleted = 0 }) =>
              `${totalCancelled} of ${totalCancelled + totalCompleted} cases`,
          },
          {
            label: 'Avg turnover',
            value: data => data.avgTurnoverMinutes,
            shown: value => `${value} min`,
            detail: () => 'between consecutive cases',
          },
        ]}
      />
      <ReportTable
        title="Theatre-by-Theatre Breakdown"
        load={async (days, signal) =>
          (await load(days, signal)).perTheatre.map(each => ({ ...each, _id: each.theatreId }))
        }
        columns={columns}
        empty="No utilization data. No completed or scheduled cases were found for the selected date range."
      />
      <ReportPart title="Theatre Time Distribution" load={load} wide>
        {data => {
          const { booked, idle, available, bookedPercent, idlePercent } = timeUsed(data);
          // Without open time there is nothing to divide into booked and idle, so a sentence
          // replaces the bar and its legend.
          if (available === 0) return <p>No theatre time was available.</p>;
          // Name, minutes, percent and colour, in the order in which the code below takes them
          // apart. The bar skips a part of 0 percent, but the legend still names it.
          const parts = [
            ['Booked', booked, bookedPercent, 'blue'],
            ['Idle', idle, idlePercent, 'gray.4'],
          ] as const;
          return (
            <>
              <Progress.Root size={28}>
                {parts
                  .filter(([, , percent]) => percent > 0)
                  .map(([name, , percent, color]) => (
                    <Progress.Section
                      key={name}
                      value={Math.min(100, percent)}
                      color={color}
                      aria-label={name}
                    />
                  ))}
              </Progress.Root>
              <p className="tu-legend">{hoursText(available)} of theatre time available</p>
              <p className="tu-legend">
                {parts
                  .map(([name, minutes, percent]) => `${name}: ${hoursAndMinutes(minutes)} (${percent}%)`)
                  .join(' · ')}
              </p>
              {data.avgCaseDurationVariance !== undefined && (
                <p className="tu-legend">{planText(data.avgCaseDurationVariance)}</p>
              )}
            </>
          );
        }}
      </ReportPart>
    </Report>
  );
}
