/*
 * Lists the attendance of a day or a week by shift, and brings search, export, side panel and
 * times dialog together. Rows are loaded for the chosen range and again on live updates; the
 * search narrows them, and the narrowed rows feed the groups, the panel and the exported file.
 * Lines and drawer both report back here, where a dialog is opened or the roster board is called
 * up. A week can be long, so whole shifts are drawn in steps, and the lines get callbacks that
 * stay the same between renders.
 */
import { Button } from '@mantine/core';
import { useEffect, useMemo, useRef, useState } from 'react';
import { toIsoDay } from '#core/kit/dates';
import { weekOf } from '#core/kit/periods';
import { holdsTyped } from '#core/kit/searchText';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useKept } from '#ui/data/useKept';
import { useLive } from '#ui/data/useLive';
import { useLoaded } from '#ui/data/useLoaded';
import { useMinute } from '#ui/data/useMinute';
import { SaveFileButton } from '#ui/files/SaveFileButton';
import { PageCard } from '#ui/page/PageCard';
import { useSidePanel, WithSidePanel } from '#ui/page/SidePanel';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { ScheduleBar } from '#ui/schedule/Schedule';
import type { ScheduleView } from '#ui/schedule/scheduleRules';
import type { Navigate } from '#ui/shell/views';
import { useRosterAbilities } from '../../services/rosterAbilities';
import {
  type AttendanceRow,
  ROSTERS,
  rosterService,
  staffingLiveUpdates,
} from '../../services/rosterService';
import { useRosterClock } from '../../services/useRosterClock';
import { shiftPlace } from '../../shared/my-shifts/shiftRules';
import { AttendanceLine, type LineActs } from './AttendanceLine';
import { type AskedTimes, AttendanceTimesDialog } from './AttendanceTimesDialog';
import {
  countGroup,
  firstGroups,
  groupByShift,
  groupTimes,
  isAtWork,
  presentFirst,
  type ShiftGroup,
} from './attendanceRules';
import { exportAttendanceCsv } from './exportAttendanceCsv';
import { ShiftAttendanceDrawer } from './ShiftAttendanceDrawer';
import './shift-attendance.css';

/** So many at first, and with each further step. */
const ROWS = 120;
/**
 * The kinds of view that the bar offers here.
 */
const VIEWS: readonly ScheduleView[] = ['day', 'week'];
/**
 * Somebody replaced and whoever covers for them can share one slotId, so the rowId goes first
 * where there is one. The React keys, the panel and the mark on the open line must all use this
 * same key.
 */
const keyOf = ({ rowId, slotId }: AttendanceRow) => rowId || slotId;

/** Who worked the rostered shifts: managers set times right and find cover from here. */
export function ShiftAttendanceSection({ onNavigate }: { onNavigate: Navigate }) {
  const [view, setView] = useKept<ScheduleView>('shift attendance view', 'day');
  // The day by the roster's clock, which can differ from the day on this computer.
  const today = toIsoDay(useRosterClock().now);
  // The chosen day is kept together with the day on which it was chosen.
  const [left, leaveAt] = useKept('shift attendance day', { day: today, on: today });
  // A choice holds only for the day it was made. Whoever picks the 8th on the 10th still finds the
  // 8th later that day; on the 11th `on` no longer matches, and the list opens on the 11th.
  const day = left.on === today ? left.day : today;
  const [typed, setTyped] = useState('');
  const [dialog, setDialog] = useState<AskedTimes>();
  const now = useMinute();
  const { canView, canCorrectAttendance, ready } = useRosterAbilities();
  // Until the abilities are ready, nothing may be corrected.
  const canCorrect = ready && canCorrectAttendance;
  const isWeek = view === 'week';
  // Both ends are days: a single day is its own start and end, a week is the one that holds the
  // chosen day.
  const { start: from, end: to } = isWeek ? weekOf(day) : { start: day, end: day };
  const rows = useLoaded({
    choice: [from, to],
    load: signal => rosterService.getAttendance({ from, to }, signal),
    changes: [ROSTERS],
  });
  // News about staffing loads the same range again.
  useLive(staffingLiveUpdates, { refresh: rows.reload });
  // The search works on rows already loaded and never asks the server. It looks at name, role,
  // place and shift label.
  const shown = useMemo(
    () =>
      (rows.data ?? []).filter(row =>
        holdsTyped([row.staffName, row.roleRequired, shiftPlace(row), row.shiftLabel].join(' '), typed),
      ),
    [rows.data, typed],
  );
  // Counts rows, not shifts, and grows by ROWS with each click. firstGroups does not split a
  // shift, so somewhat more rows than this may be drawn.
  const [most, setMost] = useState(ROWS);
  const groups = useMemo(() => groupByShift(shown), [shown]);
  // Only the day view of today goes through presentFirst. A week or another day keeps the order of
  // groupByShift, and the minute clock then moves nothing.
  const drawn = firstGroups(isWeek || day !== today ? groups : presentFirst(groups, now), most);
  const panel = useSidePanel<AttendanceRow>({ rows: shown, search: typed, loaded: rows }, keyOf);
  // Its times may have been corrected since it was opened.
  const open = panel.open && (rows.data?.find(row => keyOf(row) === keyOf(panel.open!)) ?? panel.open);
  // Saves every row that matches the search, including those still behind "Show more".
  const save = useAction(() => exportAttendanceCsv(shown, from, to), {
    done: said => said,
    failed: 'The file could not be saved.',
  });
  // Undefined rather than a function that does nothing: the drawer hides its button by it, and
  // canBoard is worked out from it for the lines. The slotId goes along with unit and period, so
  // the board is told which slot is meant.
  const onBoard =
    canView && ready
      ? ({ unitId, unitType, rosterPeriodId: periodId, slotId }: AttendanceRow) =>
          onNavigate('rosterBoard', { unitId, unitType, periodId, slotId })
      : undefined;
  const ask = (kind: AskedTimes['kind'], row: AttendanceRow) => setDialog({ kind, row });

  // These functions are made anew on each render, which would undo the memo of every line if they
  // were passed down directly. The ref holds the newest ones, and `acts` reaches them through it.
  const latest = useRef({ open: panel.show, ask, findCover: onBoard });
  // Has no dependency list on purpose: it must run after every render. Otherwise a line would go
  // on calling the functions of the first render, when findCover may still have been undefined
  // because the abilities were not ready.
  useEffect(() => {
    latest.current = { open: panel.show, ask, findCover: onBoard };
  });
  // The empty list keeps this one object for the life of the section. Nothing but the ref may be
  // read inside, since any other value would stay as it was at first.
  const acts = useMemo<LineActs>(
    () => ({
      open: row => latest.current.open(row),
      ask: (kind, row) => latest.current.ask(kind, row),
      findCover: row => latest.current.findCover?.(row),
    }),
    [],
  );

  // The dialog's key joins kind and row, so asking for something else starts a fresh draft.
  // Emptiness is judged by the rows left after the search, which lets a search without a match say
  // so instead of showing a blank list.
  return (
    <WithSidePanel
      panel={
        open && (
          <ShiftAttendanceDrawer
            key={keyOf(open)}
            row={open}
            now={now}
            canCorrect={canCorrect}
            onBoard={onBoard}
            onAction={ask}
            onClose={panel.close}
          />
        )
      }
    >
      <PageCard flush>
        <div className="sa-bar">
          <ScheduleBar
            view={view}
            day={day}
            onView={setView}
            onDay={next => leaveAt({ day: next, on: today })}
            views={VIEWS}
            present={today}
          />
        </div>
        <Toolbar
          right={
            <SaveFileButton of={save} disabled={shown.length === 0}>
              Export
            </SaveFileButton>
          }
        >
          <SearchBox value={typed} onChange={setTyped} placeholder="Name, role, ward or shift" />
        </Toolbar>
        <ActionError of={save} m="md" />
        <Loaded
          from={rows}
          failed="Shift attendance could not be loaded."
          empty={typed ? 'Nobody matches' : 'No published shifts on these days'}
          isEmpty={() => shown.length === 0}
        >
          {() => (
            <div className="sa-list">
              {drawn.map(group => (
                <Group
                  key={group.key}
                  group={group}
                  now={now}
                  isWeek={isWeek}
                  openKey={open && keyOf(open)}
                  canCorrect={canCorrect}
                  canBoard={onBoard !== undefined}
                  acts={acts}
                />
              ))}
              {groups.length > drawn.length && (
                <Button variant="subtle" fullWidth radius={0} onClick={() => setMost(most + ROWS)}>
                  Show more of {groups.length} shifts
                </Button>
              )}
            </div>
          )}
        </Loaded>
      </PageCard>
      {dialog && (
        <AttendanceTimesDialog
          key={`${dialog.kind} ${keyOf(dialog.row)}`}
          dialog={dialog}
          reload={rows.reload}
          onClose={() => setDialog(undefined)}
        />
      )}
    </WithSidePanel>
  );
}

interface GroupProps {
  group: ShiftGroup;
  now: Date;
  isWeek: boolean;
  /**
   * Stays up here and reaches a line as a plain yes or no, so opening another person changes
   * isOpen for two lines at most.
   */
  openKey?: string;
  canCorrect: boolean;
  canBoard: boolean;
  acts: LineActs;
}

/**
 * `may` gathers canCorrect, canBoard and acts, which go to each line untouched. `now` is held back
 * for anybody not at work, because a new date every minute would draw those lines again for
 * nothing.
 */
function Group({ group, now, isWeek, openKey, ...may }: GroupProps) {
  const { first, rows } = group;
  // The share is a percentage and sets the width of the bar. It is undefined when there is nothing
  // to measure yet, as before a shift begins, and the bar is then left out.
  const { text, share } = countGroup(group, now);
  return (
    <section aria-label={`${first.shiftLabel} ${groupTimes(group, isWeek)}`}>
      <header className="sa-group" style={{ borderLeftColor: first.shiftColour }}>
        <b>{first.shiftLabel}</b>
        <span>{groupTimes(group, isWeek)}</span>
        <span className="sa-count">{text}</span>
        {share !== undefined && (
          <span className="mys-bar" aria-hidden>
            <i style={{ width: `${share}%` }} />
          </span>
        )}
      </header>
      <table className="sa-rows">
        <tbody>
          {rows.map(row => (
            <AttendanceLine
              key={keyOf(row)}
              row={row}
              now={isAtWork(row) ? now : undefined}
              isOpen={keyOf(row) === openKey}
              {...may}
            />
          ))}
        </tbody>
      </table>
    </section>
  );
}
