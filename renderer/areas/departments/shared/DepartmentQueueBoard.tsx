/*
 * Shows one day of a department's queue: the figures and the choice of day above, the table of
 * entries below. The board loads the queue once and gives the same result to both, so they
 * describe the same moment. The chosen day belongs to whoever uses the board; a new choice goes up
 * through `onDay` and comes back as a prop, which loads that day. Today's queue is fetched again
 * each minute, other days are not.
 */
import { Button } from '@mantine/core';
import { IconRefresh } from '@tabler/icons-react';
import { isOfflineError } from '#core/http/ApiError';
import { byServers } from '#core/http/serverTime';
import { formatDay, formatTime } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { useToday } from '#ui/data/useToday';
import { DateInput } from '#ui/inputs/DateInput';
import { PageCard } from '#ui/page/PageCard';
import { StatTiles } from '#ui/page/StatTiles';
import { Toolbar } from '#ui/page/Toolbar';
import { CellLines } from '#ui/table/CellLines';
import { personColumn } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { departmentWorkspaceService } from '../services/departmentWorkspaceService';
import type { QueueEntry } from '../services/workspace/queue';
import { formatWaitMinutes, LONG_WAIT, QUEUE_STAGES } from '../workspace/queueRules';
import '../workspace/workspace.css';

const MINUTE = 60_000;

/** One day of a department's queue. Waits hold for the minute in which they were read, so today's is read anew each minute. */
export function useDepartmentQueue(departmentId: string, day = '') {
  // Needed to tell whether a chosen day is the current one. With no day chosen, or with today's
  // date, the interval is a minute; with a different date it is 0.
  const today = useToday();
  return useLoaded({
    choice: [departmentId, day],
    // An empty day is sent as undefined, which leaves it to the server to say which day is meant.
    // The answer brings both `date` and `today`, and the toolbar relies on these instead of on the
    // device's clock.
    load: signal => departmentWorkspaceService.queue(departmentId, day || undefined, signal),
    changes: ['appointments', 'enrolments'],
    // A day that was chosen ahead becomes today at midnight.
    every: day && day !== today ? 0 : MINUTE,
  });
}
/**
 * Taken from the hook itself, so the props of QueueFigures follow when what the hook returns is
 * changed.
 */
export type DepartmentQueue = ReturnType<typeof useDepartmentQueue>;

interface QueueFiguresProps {
  of: DepartmentQueue;
  /** Empty for today. */
  onDay: (day: string) => void;
}

/** How the day goes, and which day it is. */
export function QueueFigures({ of, onDay }: QueueFiguresProps) {
  const { data, error } = of;
  // Tells two kinds of missing figures apart for the tiles: null after a load that failed with
  // nothing to show, undefined while the first answer is awaited. If a later reload fails, the
  // earlier figures stay.
  const none = error && !data ? null : undefined;
  const { waiting, withClinician, done, booked, late, medianWaitMinutes, longestWaitingMinutes } =
    data?.summary ?? {};
  // Once there is data, a 0 is shown as 0 and only a missing figure becomes a dash; `||` in place
  // of `??` would turn an empty waiting room into a dash.
  const figure = (value: number | undefined) => (data ? (value ?? '—') : none);
  // Counts as today until data arrives, so the "Today" button doesn't appear for a moment during
  // the first load.
  const isToday = !data || data.date === data.today;
  // Picking today's date hands on the empty day, so the board goes on following the current day
  // after midnight, and a cleared date field is ignored. "Still to arrive" includes those who are
  // late: 4 booked and 2 late give 6, with the 2 also in their own tile. It is a dash only if both
  // numbers are missing.
  return (
    <>
      <Toolbar
        right={
          data && (
            <>
              {isToday && <small>as of {formatTime(byServers(of.loadedAt))}</small>}
              <OpenState {...data} isToday={isToday} />
            </>
          )
        }
      >
        <DateInput
          aria-label="Queue date"
          max=""
          w={160}
          value={data?.date ?? ''}
          onChange={event =>
            event.target.value && onDay(event.target.value === data?.today ? '' : event.target.value)
          }
        />
        {!isToday && (
          <Button variant="default" onClick={() => onDay('')}>
            Today
          </Button>
        )}
        <Button
          variant="default"
          leftSection={<IconRefresh size={16} />}
          loading={of.refreshing}
          onClick={() => void of.reload()}
        >
          Refresh
        </Button>
      </Toolbar>
      <div className="de-figures">
        <StatTiles
          flat
          tiles={[
            { label: 'Waiting', value: figure(waiting), color: waiting ? 'warning' : undefined },
            { label: 'With clinician', value: figure(withClinician) },
            { label: 'Seen', value: figure(done) },
            {
              label: 'Still to arrive',
              value: figure(
                booked === undefined && late === undefined ? undefined : (booked ?? 0) + (late ?? 0),
              ),
            },
            { label: 'Late', value: figure(late), color: late ? 'critical' : undefined },
            { label: 'Median wait', value: data ? formatWaitMinutes(medianWaitMinutes) : none },
            {
              label: 'Longest waiting',
              value: data ? formatWaitMinutes(longestWaitingMinutes) : none,
              color: (longestWaitingMinutes ?? 0) >= LONG_WAIT ? 'critical' : undefined,
            },
          ]}
        />
      </div>
    </>
  );
}

/**
 * `isOpenNow` may be undefined, which means that it isn't known and must not be read as closed.
 */
interface OpenStateProps {
  isOpenDay: boolean;
  isOpenNow: boolean | undefined;
  isToday: boolean;
}

function OpenState({ isOpenDay, isOpenNow, isToday }: OpenStateProps) {
  // The order matters: a closed day is announced for any date, while opening at this moment makes
  // sense only for today. If it isn't known, nothing is shown rather than a wrong "Outside opening
  // hours".
  if (!isOpenDay) return <Tag color="gray">Closed on this day</Tag>;
  if (!isToday) return null;
  if (isOpenNow === undefined) return null;
  return isOpenNow ? <Tag color="green">Open now</Tag> : <Tag color="yellow">Outside opening hours</Tag>;
}

const columns: Column<QueueEntry>[] = [
  { id: 'time', title: 'Time', value: row => row.time, width: 70 },
  personColumn('patient', 'Patient', row => [row.patientName || '—', row.mrn || row.appointmentNumber]),
  {
    id: 'stage',
    title: 'Stage',
    // The value is the stage's label in words; the cell draws the badge and, for somebody with a
    // known lateness, a second line.
    value: row => QUEUE_STAGES.label(row.stage),
    cell: row => (
      <CellLines>
        <span>
          <QUEUE_STAGES.Badge of={row.stage} />
        </span>
        {row.lateMinutes !== undefined && <small>{formatWaitMinutes(row.lateMinutes)} late</small>}
      </CellLines>
    ),
  },
  {
    id: 'waiting',
    title: 'Waiting',
    // The bare number of minutes, so that 90 ranks above 100 neither as text nor by its formatted
    // wording.
    value: row => row.waitingMinutes,
    align: 'left',
    // Only somebody who is still waiting is marked, however long the wait of a person already
    // called in was. A missing wait counts as 0 for this test. `hasWaitedLong` applies the same
    // rule to the row, so change both together.
    cell: row => (
      <span
        className={row.stage === 'waiting' && (row.waitingMinutes ?? 0) >= LONG_WAIT ? 'de-late' : undefined}
      >
        {formatWaitMinutes(row.waitingMinutes)}
      </span>
    ),
  },
  { id: 'clinician', title: 'Clinician', value: row => row.providerName || '—' },
  {
    id: 'reason',
    title: 'Reason',
    value: row => row.reasonForVisit || '—',
    // The tags get a line of their own only if at least one applies, so that an ordinary booking
    // doesn't carry an empty one.
    cell: row => (
      <CellLines>
        {row.reasonForVisit || '—'}
        {(row.isWalkIn || row.outsideHours) && (
          <span>
            {row.isWalkIn && <Tag color="gray">Walk-in</Tag>}{' '}
            {row.outsideHours && (
              <Tag color="yellow" title="Booked outside the department's opening hours">
                Outside hours
              </Tag>
            )}
          </span>
        )}
      </CellLines>
    ),
  },
];

/**
 * Entries that won't take place any more. Someone who has been seen isn't counted here, as only
 * these two stages are named.
 */
const isOver = ({ stage }: QueueEntry) => ['cancelled', 'no_show'].includes(stage);
/**
 * The limit itself already counts as long, as it does for the "Longest waiting" tile.
 */
const hasWaitedLong = ({ stage, waitingMinutes }: QueueEntry) =>
  stage === 'waiting' && (waitingMinutes ?? 0) >= LONG_WAIT;

interface DepartmentQueueBoardProps {
  departmentId: string;
  /** Empty for today. */
  day: string;
  onDay: (day: string) => void;
  onOpenEnrolment: (enrolmentId: string) => void;
}

/** Who waits, who is seen, and who is still to come. */
export function DepartmentQueueBoard(props: DepartmentQueueBoardProps) {
  const { departmentId, day, onDay, onOpenEnrolment } = props;
  // A single load for figures and table. Calling the hook again further down would give the two
  // their own timers and let them drift apart.
  const queue = useDepartmentQueue(departmentId, day);
  // The figures stand outside Loaded, so the date and the Refresh button remain usable when the
  // queue can't be loaded. A row without an `enrolmentId` gets no "Open patient", as there is no
  // enrolment to open.
  return (
    <PageCard flush>
      <QueueFigures of={queue} onDay={onDay} />
      <Loaded
        from={queue}
        failed={
          isOfflineError(queue.error)
            ? 'The queue needs a connection to the server.'
            : 'The queue could not be loaded.'
        }
      >
        {({ date, entries }) => (
          <DataTable
            label="Queue"
            rows={entries}
            columns={columns}
            people
            late={hasWaitedLong}
            done={isOver}
            next={row =>
              row.enrolmentId
                ? { label: 'Open patient', onClick: () => onOpenEnrolment(row.enrolmentId) }
                : undefined
            }
            empty={`No appointments booked to this department on ${formatDay(date)}.`}
          />
        )}
      </Loaded>
    </PageCard>
  );
}
