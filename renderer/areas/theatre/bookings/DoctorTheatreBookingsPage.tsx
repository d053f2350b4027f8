/*
 * Lists theatre bookings for a doctor, either their own or the whole team's, and lets them book or
 * request a theatre, open a case and take its next steps. The filters of the register drive the
 * load function, which asks the service for pages and sifts the rows again by involvement and
 * time. The same row tests then decide the order, which rows have steps and which ones open. After
 * a booking, a step or a change in the record, and on news from the live channel, the register is
 * reloaded rather than patched.
 */
import { Button } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useMemo, useState } from 'react';
import { useHasOperation } from '#core/access/accessHooks';
import { counted } from '#core/display/counts';
import { idOf } from '#core/kit/answers';
import { parseMoment } from '#core/kit/dates';
import { pageWhere } from '#core/kit/pageWhere';
import { Tag } from '#ui/badges/Tag';
import { useLive } from '#ui/data/useLive';
import { useToday } from '#ui/data/useToday';
import { useStatusActions } from '#ui/dialogs/useStatusActions';
import { EmptyState } from '#ui/feedback/EmptyState';
import { Toast } from '#ui/feedback/Toast';
import { DaysBetween } from '#ui/inputs/DaysBetween';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { ScreenProps } from '#ui/shell/screen';
import { CellLines } from '#ui/table/CellLines';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { type RegisterQuery, useRegister } from '#ui/table/useRegister';
import { isOver, isToCome } from '../administration/bookingWindows';
import { bringsBirth } from '../case/birthByOperation';
import { isRequest } from '../services/bookingStates';
import { BOOKINGS, operatingTheatresService } from '../services/operatingTheatresService';
import { theatreBoardNews } from '../services/theatreBoardNews';
import type { TheatreBooking } from '../services/theatreBooking';
import { patientColumn, procedureColumn } from '../shared/bookingColumns';
import { aboutOperation, blockerTexts, reasonOf } from '../shared/caseRules';
import { NotAlone, OpenCounts, StartCell } from '../shared/Operation';
import { TheatreBookingForm, TheatreCaseRecord } from '../shared/theatreDialogs';
import { useStateMachine } from '../shared/useStateMachine';
import { BOOKING_STATES } from '../vocabulary';
import { awaitsDoctor, type DoctorView, daysOf, isInvolved, teamLines } from './bookingRules';
import { rowSteps } from './rowSteps';

/**
 * A booking with a theatre id but no name is told apart from one that has no theatre yet.
 */
const theatreText = ({ theatreName, theatreId }: TheatreBooking) =>
  theatreName || (theatreId ? 'Unknown Theatre' : 'To be assigned');

/** Who operates, and below who helps. */
function Team({ of }: { of: TheatreBooking }) {
  // At most three lines are drawn. With five, three are shown, then "+2 more", whose tooltip lists
  // all five; with none, a note says that the team is missing.
  const lines = teamLines(of);
  return (
    <CellLines>
      {/* Wide enough for "Anaesthetic" with a name. */}
      <span style={{ minWidth: 150 }}>{of.surgeonNameSnapshot || 'No surgeon'}</span>
      {lines.slice(0, 3).map(line => (
        <small key={line}>{line}</small>
      ))}
      {lines.length === 0 && <small>Team not assigned</small>}
      {lines.length > 3 && <small title={lines.join('\n')}>+{lines.length - 3} more</small>}
    </CellLines>
  );
}

/**
 * The badge comes first, then what holds the case up, then a note that depends on the status. The
 * reviewer's note and the reason for declining appear only when there is text for them.
 */
function Status({ of }: { of: TheatreBooking }) {
  return (
    <CellLines>
      <span>
        <BOOKING_STATES.Badge of={of.status} />
      </span>
      <NotAlone of={of} />
      <OpenCounts of={of} />
      {blockerTexts(of).map(text => (
        <span key={text}>
          <Tag color="warning" title={`Blocked: ${text}`}>
            {text}
          </Tag>
        </span>
      ))}
      {of.status === 'requested' && <small>Awaiting approval</small>}
      {of.status === 'under_review' && of.reviewNote && <small>Reviewer: {of.reviewNote}</small>}
      {of.status === 'cancelled' && reasonOf(of) && <small>Declined: {reasonOf(of)}</small>}
    </CellLines>
  );
}

const columns: Column<TheatreBooking>[] = [
  patientColumn,
  procedureColumn,
  {
    id: 'start',
    title: 'Date / Time, theatre',
    // The parsed moment rather than the text, so that values compare by time.
    value: row => parseMoment(row.scheduledStart),
    cell: row => (
      <StartCell at={row.scheduledStart}>
        <small>{theatreText(row)}</small>
      </StartCell>
    ),
  },
  {
    id: 'surgeon',
    title: 'Surgeon, team',
    // Contains the complete team, including the lines that the cell folds behind "+ more".
    value: row => [row.surgeonNameSnapshot, ...teamLines(row)].join(', '),
    cell: row => <Team of={row} />,
  },
  {
    id: 'status',
    title: 'Status',
    value: row => BOOKING_STATES.label(row.status),
    cell: row => <Status of={row} />,
  },
];

/**
 * The view and the two days belong together: choosing a view also sets from and to through daysOf,
 * and puts the status back to all. The days can still be changed by themselves afterwards.
 */
interface Filters {
  scope: 'my' | 'team';
  view: DoctorView;
  from: string;
  to: string;
  status: string;
}

/**
 * The tabs follow the order of the vocabulary, not of this list. A status without a tab, such as
 * under_review, can still be found under All.
 */
const STATUS_TABS = [
  { value: 'all', label: 'All' },
  ...BOOKING_STATES.options.filter(({ value }) =>
    ['requested', 'scheduled', 'confirmed', 'in_progress', 'completed', 'cancelled'].includes(value),
  ),
];

/** A surgeon's own operations, or everybody's, with the steps that they may take. */
export function DoctorTheatreBookingsPage({ user, onNavigate, asked }: ScreenProps & { asked?: 'team' }) {
  const userId = idOf(user);
  const today = useToday();
  const machine = useStateMachine();
  const { ready, failOpen, hasOperation } = useHasOperation();
  // Answers no while the permissions are loading, and also when they are in the fail-open state,
  // so nobody is offered a booking on the strength of a permission that was not really confirmed.
  const may = (name: string) => ready && !failOpen && hasOperation(`operatingTheatres.booking.${name}`);
  // Whoever may create books directly, even if they may also request. With neither right the mode
  // is undefined, and both the button and the form stay away.
  const mode = may('create') ? 'book' : may('request') ? 'request' : undefined;
  const [isBooking, setBooking] = useState(false);
  // The object is spread into the case record, so its keys must be names of that component's
  // properties. hasJustEnded is set only when a completed operation brings a birth.
  const [opened, setOpened] = useState<{ booking: TheatreBooking; hasJustEnded?: boolean }>();
  // Where the register starts. The days are derived from the same view that is set here, so the
  // two have to be changed together.
  const first: Filters = {
    scope: asked ?? 'my',
    view: 'upcoming',
    status: 'all',
    ...daysOf('upcoming', today),
  };
  const register = useRegister({
    // What somebody is sent to see is not hidden by how they left the page.
    name: asked ? undefined : 'theatre bookings',
    filters: first,
    tabs: ['scope', 'view', 'from', 'to'],
    size: 20,
    changes: [BOOKINGS],
    ordered: true,
    // Sorting fields are taken out of the query so that they do not reach the service; the view
    // alone sets the direction, newest first for the past and earliest first otherwise. The
    // remaining filters pass through unchanged. For one's own cases the staff id narrows the
    // request, and the row test repeats the check on each answer; without a user id that test lets
    // the rows through. In the past view, rows that are still to come are dropped.
    load: (
      { scope, view, from, to, sortBy, sortOrder, page, limit, ...query }: RegisterQuery<Filters>,
      signal,
    ) =>
      pageWhere(
        (at, many) =>
          operatingTheatresService.getBookingsPaged(
            {
              ...query,
              page: at,
              limit: many,
              fromDate: from,
              toDate: to,
              sort: view === 'past' ? 'desc' : 'asc',
              ...(scope === 'my' && { staffMemberId: userId }),
            },
            signal,
          ),
        { page, limit },
        // Servers also name those in which somebody only nurses.
        row => (scope !== 'my' || !userId || isInvolved(row, userId)) && !(view === 'past' && isToCome(row)),
        // The last week is there too, and would fill the first pages of a busy theatre.
        view === 'upcoming' ? isOver : undefined,
      ),
  });
  const { scope, view, from, to } = register.filters;
  const { reload } = register;
  // Reloads on news of the theatre board, in addition to the changes of bookings that the register
  // itself watches.
  useLive(theatreBoardNews, { refresh: () => void reload(), every: 60_000 });
  // Called by the row steps, with the booking only when it was completed. The reload happens in
  // either case.
  const changed = (completed?: TheatreBooking) => {
    void reload();
    // Its record asks for the baby.
    if (completed && bringsBirth(completed)) setOpened({ booking: completed, hasJustEnded: true });
  };
  const steps = useStatusActions<TheatreBooking>({
    about: aboutOperation,
    // Steps depend on involvement, not on the chosen scope: under Team Cases one's own rows keep
    // their steps, and colleagues' rows get an empty list.
    actions: row => (isInvolved(row, userId) ? rowSteps(row, { userId, machine, changed }) : []),
    reload: register,
  });
  // A colleague's case, which can be seen but not opened. A row that awaits a doctor is not
  // counted as such, so it opens for somebody who is not involved, though still without steps.
  // Under My Cases this is false for every row.
  const isOthers = useMemo(
    () => (row: TheatreBooking) => scope === 'team' && !isInvolved(row, userId) && !awaitsDoctor(row),
    [scope, userId],
  );
  /** What is over stands below what is to come, and colleagues' operations below one's own. */
  const [isDone, isOwn] = useMemo(() => {
    // Only the upcoming view sets finished rows apart. In the past view this test would match
    // nearly everything and separate nothing.
    const isPast = (row: TheatreBooking) => view === 'upcoming' && isOver(row);
    // Finished rows are excluded here too, so one's own completed case goes to the lower part and
    // does not stand in both.
    return [isPast, (row: TheatreBooking) => !isOthers(row) && !isPast(row)];
  }, [isOthers, view]);
  const verb = mode === 'book' ? 'Book' : 'Request';
  // Undefined before the first load and 0 for an empty list; in both cases the header shows no
  // count.
  const total = register.loaded.data?.total;
  return (
    <>
      <PageHeader title="Theatre Bookings" detail={total ? counted(total, 'booking') : undefined}>
        {mode && (
          <Button leftSection={<IconPlus size={16} />} onClick={() => setBooking(true)}>
            {verb} Theatre
          </Button>
        )}
      </PageHeader>
      <Register
        of={register}
        label="Theatre bookings"
        columns={columns}
        people
        search="Patient, procedure or booking #…"
        failed="Failed to load theatre bookings."
        empty={
          <EmptyState
            type="appointments"
            size="small"
            title="No Theatre Bookings"
            description={
              scope === 'my'
                ? 'No bookings found for your cases. Try "Team Cases" to see the full facility list.'
                : 'No theatre bookings found for the selected filters.'
            }
          />
        }
        first={isOwn}
        done={isDone}
        steps={steps}
        onOpen={row => {
          // Uses the same test as the ordering, so the rows that refuse to open are those that are
          // not ranked as one's own.
          if (isOthers(row)) Toast.info("Another surgeon's case — view only");
          else setOpened({ booking: row });
        }}
      >
        <ViewTabs
          label="Whose"
          options={[
            { value: 'my', label: 'My Cases' },
            { value: 'team', label: 'Team Cases' },
          ]}
          {...register.field('scope')}
        />
        <ViewTabs
          label="When"
          options={[
            { value: 'upcoming', label: 'Upcoming & Active' },
            { value: 'past', label: 'Past Surgeries' },
          ]}
          value={view}
          onChange={next => register.set({ view: next, status: 'all', ...daysOf(next, today) })}
        />
        <DaysBetween from={from} to={to} onChange={register.set} withFuture />
        <ViewTabs label="Status" options={STATUS_TABS} {...register.field('status')} />
      </Register>
      {isBooking && mode && (
        <TheatreBookingForm
          user={user}
          mode={mode}
          onSuccess={() => void reload()}
          onClose={() => setBooking(false)}
        />
      )}
      {opened && (
        <TheatreCaseRecord
          bookingId={opened.booking._id}
          canManage={!isRequest(opened.booking.status)}
          {...opened}
          onNavigate={onNavigate}
          onClose={() => setOpened(undefined)}
          onChanged={() => void reload()}
        />
      )}
    </>
  );
}
