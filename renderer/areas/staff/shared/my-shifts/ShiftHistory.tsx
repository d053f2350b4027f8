/*
 * Shows the attendance of the signed-in person over the last 30, 60 or 90 days as a table parted
 * by month. The chosen span and the current day give a period, the period drives the load, and the
 * loaded rows lose those still in the state "scheduled" before they are drawn. The test for
 * emptiness and the table use the same filter, so a period that holds nothing but scheduled shifts
 * shows the empty text and not a bare table.
 */
import { useMemo } from 'react';
import { parseDay } from '#core/kit/dates';
import { lastDays } from '#core/kit/periods';
import { Loaded } from '#ui/data/Loaded';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { useToday } from '#ui/data/useToday';
import { PageCard } from '#ui/page/PageCard';
import { ViewTabs } from '#ui/page/ViewTabs';
import { CellLines } from '#ui/table/CellLines';
import { twoLines } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { type AttendanceRow, ROSTERS, rosterService } from '../../services/rosterService';
import { ATTENDANCE_STATES } from '../../vocabularyOfRosters';
import { HoursBar } from './HoursBar';
import { clockedTimes, historyDetail, historyShare } from './historyRules';
import { dateLabel, shiftTimes } from './shiftRules';

/**
 * Strings, because they are the values of the tabs as well; Number(span) turns the chosen one into
 * days when the period is worked out.
 */
const SPANS = ['30', '60', '90'] as const;
type Span = (typeof SPANS)[number];

/**
 * Stands outside the component, so the table gets the same array at each render. In each column
 * value gives the plain content and cell draws it.
 */
const COLUMNS: Column<AttendanceRow>[] = [
  {
    id: 'shiftDate',
    title: 'Shift',
    value: row => row.shiftDate,
    cell: twoLines(
      row => <b>{dateLabel(row.shiftDate)}</b>,
      row => row.shiftLabel,
    ),
  },
  {
    id: 'clockInAt',
    title: 'Clocked',
    value: row => row.clockInAt,
    // clockedTimes is empty without a clock-in, which is what brings up "Not clocked"; the
    // rostered times stand below in either case.
    cell: row => (
      <CellLines>
        <span className={row.clockInAt ? undefined : 'mys-quiet'}>{clockedTimes(row) || 'Not clocked'}</span>
        <small>Rostered {shiftTimes(row)}</small>
      </CellLines>
    ),
  },
  {
    id: 'workedHours',
    title: 'Hours',
    align: 'left',
    width: 120,
    value: row => row.workedHours,
    // The share is a percentage that stops at 100, while worked passes the hours as they are: 9
    // hours of 8 rostered fill the bar but are still handed over as 9.
    cell: row => <HoursBar worked={row.workedHours} share={historyShare(row)} />,
  },
  {
    id: 'state',
    title: 'What became of it',
    value: row => ATTENDANCE_STATES.label(row.state),
    // The notes stand inside the line about who recorded the times, so they appear just for rows
    // that have correctedBy.
    cell: row => (
      <CellLines>
        <span>
          <ATTENDANCE_STATES.Badge of={row.state} /> {historyDetail(row)}
        </span>
        {row.correctedBy && (
          <small>
            Times recorded by {row.correctedBy}
            {row.notes && `: ${row.notes}`}
          </small>
        )}
      </CellLines>
    ),
  },
];

/**
 * Gives the name of the month without its year, as "March" for 2026-03-10. That is enough here, as
 * 90 days cannot reach the same month of two years. A day that cannot be parsed falls under an
 * empty name.
 */
const monthOf = ({ shiftDate }: AttendanceRow) =>
  parseDay(shiftDate)?.toLocaleDateString('en', { month: 'long' }) ?? '';
const rowKey = ({ rowId }: AttendanceRow) => rowId;

/** What became of a person's shifts: who wonders about their hours looks here first. */
export function ShiftHistory() {
  const [span, setSpan] = useKept<Span>('my shifts history', '30');
  const day = useToday();
  const { start: from, end: to } = useMemo(() => lastDays(Number(span))(day), [span, day]);
  const history = useLoaded({
    view: [from, to],
    load: signal => rosterService.getMyAttendance({ from, to }, signal),
    changes: [ROSTERS],
  });
  // Shifts that are still to come stand above.
  const past = (rows: AttendanceRow[]) => rows.filter(({ state }) => state !== 'scheduled');
  return (
    <PageCard
      title="Attendance history"
      flush
      tools={
        <ViewTabs
          label="How far back"
          value={span}
          onChange={setSpan}
          options={SPANS.map(value => ({ value, label: `${value} days` }))}
        />
      }
    >
      <Loaded
        from={history}
        failed="Your attendance could not be loaded."
        empty={`No shifts in the last ${span} days`}
        isEmpty={rows => past(rows).length === 0}
      >
        {rows => (
          <DataTable
            name="my attendance"
            label="Attendance history"
            rows={past(rows)}
            columns={COLUMNS}
            rowKey={rowKey}
            part={monthOf}
            pageSize={10}
          />
        )}
      </Loaded>
    </PageCard>
  );
}
