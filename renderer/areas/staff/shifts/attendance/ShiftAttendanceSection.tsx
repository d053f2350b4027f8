import { Button } from '@mantine/core';
import { IconDownload } from '@tabler/icons-react';
import { type ReactNode, useMemo, useState } from 'react';
import { today } from '#core/kit/dates';
import { weekOf } from '#core/kit/periods';
import { holdsTyped } from '#core/kit/searchText';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useKept } from '#ui/data/useKept';
import { useLive } from '#ui/data/useLive';
import { useLoaded } from '#ui/data/useLoaded';
import { useMinute } from '#ui/data/useMinute';
import { PageCard } from '#ui/page/PageCard';
import { useSidePanel, WithSidePanel } from '#ui/page/SidePanel';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { PersonCell } from '#ui/people/PersonCell';
import { ScheduleBar } from '#ui/schedule/Schedule';
import type { ScheduleView } from '#ui/schedule/scheduleRules';
import type { Navigate } from '#ui/shell/views';
import {
  type AttendanceRow,
  ROSTERS,
  rosterService,
  staffingLiveUpdates,
} from '../../services/rosterService';
import { HoursBar } from '../../shared/my-shifts/HoursBar';
import { clockedTimes } from '../../shared/my-shifts/historyRules';
import { formatHours, shiftPlace } from '../../shared/my-shifts/shiftRules';
import { useRosterAbilities } from '../../shared/rosterAbilities';
import { AttendanceStatusCell } from './AttendanceStatusCell';
import { type AskedTimes, AttendanceTimesDialog } from './AttendanceTimesDialog';
import {
  actionFor,
  countGroup,
  firstGroups,
  groupByShift,
  groupTimes,
  hoursWorked,
  isAtWork,
  presentFirst,
  type ShiftGroup,
  shareWorked,
  timeWarnings,
} from './attendanceRules';
import { exportAttendanceCsv } from './exportAttendanceCsv';
import { ShiftAttendanceDrawer } from './ShiftAttendanceDrawer';
import './shift-attendance.css';

/** So many at first, and with each further step. */
const ROWS = 300;
const VIEWS: readonly ScheduleView[] = ['day', 'week'];
const keyOf = ({ rowId, slotId }: AttendanceRow) => rowId || slotId;

/** Who worked the rostered shifts: managers set times right and find cover from here. */
export function ShiftAttendanceSection({ onNavigate }: { onNavigate: Navigate }) {
  const [view, setView] = useKept<ScheduleView>('shift attendance view', 'day');
  const [left, leaveAt] = useKept('shift attendance day', { day: today(), on: today() });
  const day = left.on === today() ? left.day : today();
  const [typed, setTyped] = useState('');
  const [dialog, setDialog] = useState<AskedTimes>();
  const now = useMinute();
  const { canView, canCorrectAttendance, ready } = useRosterAbilities();
  const canCorrect = ready && canCorrectAttendance;
  const isWeek = view === 'week';
  const { start: from, end: to } = isWeek ? weekOf(day) : { start: day, end: day };
  const rows = useLoaded({
    choice: [from, to],
    load: signal => rosterService.getAttendance({ from, to }, signal),
    changes: [ROSTERS],
  });
  useLive(staffingLiveUpdates, { refresh: rows.reload });
  const shown = useMemo(
    () =>
      (rows.data ?? []).filter(row =>
        holdsTyped([row.staffName, row.roleRequired, shiftPlace(row), row.shiftLabel].join(' '), typed),
      ),
    [rows.data, typed],
  );
  const [most, setMost] = useState(ROWS);
  const groups = useMemo(() => groupByShift(shown), [shown]);
  const drawn = firstGroups(isWeek || day !== today() ? groups : presentFirst(groups, now), most);
  const panel = useSidePanel<AttendanceRow>({ rows: shown, search: typed, loaded: rows }, keyOf);
  // Its times may have been corrected since it was opened.
  const open = panel.open && (rows.data?.find(row => keyOf(row) === keyOf(panel.open!)) ?? panel.open);
  const save = useAction(() => exportAttendanceCsv(shown, from, to), {
    done: said => said,
    failed: 'The file could not be saved.',
  });
  const onBoard =
    canView && ready
      ? ({ unitId, unitType, rosterPeriodId: periodId, slotId }: AttendanceRow) =>
          onNavigate('rosterBoard', { unitId, unitType, periodId, slotId })
      : undefined;
  const ask = (kind: AskedTimes['kind'], row: AttendanceRow) => setDialog({ kind, row });

  const actionOf = (row: AttendanceRow) => {
    const { main, label } = actionFor(row);
    if (main === 'board')
      return (
        onBoard && (
          <Button size="xs" variant="default" onClick={() => onBoard(row)}>
            {label}
          </Button>
        )
      );
    if (main === 'none' || !canCorrect) return null;
    return (
      <Button size="xs" variant="default" onClick={() => ask(main, row)}>
        {label}
      </Button>
    );
  };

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
          <ScheduleBar {...{ view, day }} onView={setView} onDay={leaveOn(leaveAt)} views={VIEWS} />
        </div>
        <Toolbar
          right={
            <Button
              variant="default"
              leftSection={<IconDownload size={16} />}
              disabled={shown.length === 0}
              loading={save.busy}
              onClick={() => void save.run()}
            >
              Export
            </Button>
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
                  onOpen={panel.show}
                  actionOf={actionOf}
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

const leaveOn = (leave: (at: { day: string; on: string }) => void) => (day: string) =>
  leave({ day, on: today() });

interface GroupProps {
  group: ShiftGroup;
  now: Date;
  isWeek: boolean;
  openKey?: string;
  onOpen: (row: AttendanceRow) => void;
  actionOf: (row: AttendanceRow) => ReactNode;
}

function Group({ group, now, isWeek, openKey, onOpen, actionOf }: GroupProps) {
  const { first, rows } = group;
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
          {rows.map(row => {
            const warnings = timeWarnings(row);
            const worked = hoursWorked(row, now);
            return (
              <tr
                key={keyOf(row)}
                data-replaced={row.coveredBy !== '' || undefined}
                aria-current={keyOf(row) === openKey || undefined}
                onClick={event => {
                  if (!(event.target as HTMLElement).closest('button')) onOpen(row);
                }}
              >
                <td>
                  <button type="button" className="sa-person" onClick={() => onOpen(row)}>
                    <PersonCell
                      name={row.staffName || 'Nobody assigned'}
                      detail={[row.roleRequired, shiftPlace(row)].filter(Boolean).join(' · ')}
                    />
                  </button>
                </td>
                <td>
                  {clockedTimes(row, 'now') || <span className="mys-quiet">—</span>}
                  {warnings && <small className="sa-warning">{warnings}</small>}
                </td>
                <td>
                  {worked === undefined ? (
                    <span className="mys-quiet">{formatHours(row.plannedHours)} rostered</span>
                  ) : (
                    <HoursBar worked={worked} share={shareWorked(row, now)}>
                      {isAtWork(row) ? ' so far' : ` / ${formatHours(row.plannedHours)}`}
                    </HoursBar>
                  )}
                </td>
                <td>
                  <AttendanceStatusCell row={row} />
                </td>
                <td>{actionOf(row)}</td>
              </tr>
            );
          })}
        </tbody>
      </table>
    </section>
  );
}
