/*
 * Draws the nurse's shifts, appointments, offers and swap requests in one calendar by month or by
 * smaller spans. The view and the day decide a range of dates, for which the roster and the
 * appointments are loaded here, while offers and requests come from the shared MyShifts state. All
 * of it is merged into entries, and a click on one either opens a dialog here or hands an id to
 * the page, which marks it in the lists beside. The calendar is held back until the loads it waits
 * for are there.
 */
import { useMemo, useState } from 'react';
import type { Appointment } from '#areas/frontdesk/services/appointment';
import { appointmentsService } from '#areas/frontdesk/services/appointmentsService';
import { readAllPages } from '#core/kit/allPages';
import { addDays, today } from '#core/kit/dates';
import { weekOf } from '#core/kit/periods';
import { LoadFailed, Oldness } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useAllAwaited, useAllMixed } from '#ui/data/useAllThere';
import { useKept } from '#ui/data/useKept';
import { useLive } from '#ui/data/useLive';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { Schedule, ScheduleBar } from '#ui/schedule/Schedule';
import { daysOfView, type ScheduleView } from '#ui/schedule/scheduleRules';
import { ROSTERS, type RosterShift, rosterService, staffingLiveUpdates } from '../../services/rosterService';
import { dayOf, shiftColour, shiftName } from '../../shared/my-shifts/shiftRules';
import type { MyShifts } from '../../shared/my-shifts/useMyShifts';
import { AppointmentDialog } from './AppointmentDialog';
import { type CalendarEntry, calendarEntries, isByHour, shiftBands } from './calendarRules';
import { FairShare } from './FairShare';
import { ShiftFactsDialog } from './ShiftFactsDialog';
import './nurse-shifts.css';

interface NurseShiftCalendarProps {
  /** The account of the nurse, which appointments name. */
  nurseId: string;
  mine: MyShifts;
  /** Shows a shift, an offer or a request among those beside the calendar. */
  onFind: (id: string) => void;
  onOpenPatient: (appointment: Appointment) => void;
}

/**
 * With 100 rows a page this reads at most 1000 appointments for one range.
 */
const MOST_PAGES = 10;

async function loadAppointments(nurseId: string, from: string, to: string, signal: AbortSignal) {
  const query = { startDate: from, endDate: to, nurseId };
  const { rows } = await readAllPages<Appointment>(
    (page, limit) => appointmentsService.getAllList({ ...query, page, limit }, signal),
    { limit: 100, maxPages: MOST_PAGES },
  );
  return rows;
}

/** A nurse's shifts with what takes place in them, and what others offer her or ask of her. */
export function NurseShiftCalendar({ nurseId, mine, onFind, onOpenPatient }: NurseShiftCalendarProps) {
  const [view, setView] = useKept<ScheduleView>('my shifts view', 'month');
  // The day is kept together with the date on which it was picked. One picked on Monday no longer
  // counts on Tuesday, because `on` then differs from today.
  const [left, leaveAt] = useKept('my shifts day', { day: today(), on: today() });
  // A page that stays open over midnight goes on with the new day.
  const chosen = left.on === today() ? left.day : today();
  // In the last days of a month the coming shifts stand in the next one, which begins with the whole of this week.
  const day = view === 'month' && chosen === today() ? weekOf(chosen).end : chosen;
  const setDay = (next: string) => leaveAt({ day: next, on: today() });
  // Holds the entry as it was when clicked. A reload of the appointments does not change what an
  // open dialog shows.
  const [opened, open] = useState<CalendarEntry & { kind: 'appointment' }>();
  const [shown, showFacts] = useState<RosterShift>();
  // The range below takes the first and last of these days unchecked, so daysOfView has to give at
  // least one. For a view of a single day, the range is that day and the one before.
  const days = daysOfView(view, day);
  // A night that began on the evening before still goes on in the first one.
  const [from, to] = [addDays(days[0]!, -1), days.at(-1)!];

  const roster = useLoaded({
    choice: [from, to],
    load: signal => rosterService.getMyRoster({ from, to }, signal),
    changes: [ROSTERS],
  });
  // Live staffing news reloads only the roster of this range; the lists in `mine` are not touched
  // from here.
  useLive(staffingLiveUpdates, { refresh: roster.reload });
  // Without a nurse id there is nobody to ask for, so the load is held back by `when`.
  const appointments = useLoaded({
    choice: [nurseId, from, to],
    when: nurseId !== '',
    load: signal => loadAppointments(nurseId, from, to, signal),
    changes: ['appointments'],
  });
  // They come from several answers: drawn before, what stands in a day would move when the next one comes.
  const areOthersThere = useAllMixed(appointments, mine.roster, mine.offers, mine.swaps);
  // The other hook is called on a line of its own. Placed behind the && it would be skipped
  // whenever the first gave false, and React needs the same hooks on every render.
  const isThere = useAllAwaited(roster) && areOthersThere;
  // Cancelled shifts are dropped once here, so entries, bands and day headers agree. The memo
  // keeps the same array between renders, without which the memo of the bands would never hold.
  const shifts = useMemo(
    () => (roster.data ?? []).filter(({ status }) => status !== 'cancelled'),
    [roster.data],
  );
  // Lists that have not arrived or have failed count as empty here; the messages above the
  // calendar tell of the failures of roster and appointments.
  const entries = calendarEntries({
    view,
    shifts,
    offers: mine.offers.data ?? [],
    asked: mine.toAnswer,
    appointments: appointments.data ?? [],
  });
  const bands = useMemo(() => (isByHour(view) ? shiftBands(shifts) : undefined), [view, shifts]);

  // An upcoming shift has a row beside the calendar, which is marked. Any other, such as one
  // already over, has no row to find, so its facts open in a dialog.
  const openShift = (shift: RosterShift) => {
    if (mine.upcoming.some(({ _id }) => _id === shift._id)) onFind(shift._id);
    else showFacts(shift);
  };
  // Names the shifts of a day above its column, and gives false in views that are not by hour. A
  // shift appears only under the day that dayOf gives it, even if it runs past midnight.
  const header = (each: string) =>
    isByHour(view) &&
    shifts
      .filter(shift => dayOf(shift) === each)
      .map(shift => (
        <button
          key={shift._id}
          type="button"
          className="nr-shift"
          style={{ borderColor: shiftColour(shift) }}
          onClick={() => openShift(shift)}
        >
          {shiftName(shift)}
        </button>
      ));
  // Appointments and shifts carry their own record. The remaining kinds carry only the id of what
  // they are about, which the page looks up in its lists.
  const openEntry = (entry: CalendarEntry) => {
    if (entry.kind === 'appointment') open(entry);
    else if (entry.kind === 'shift') openShift(entry.shift);
    else onFind(entry.about);
  };

  // A failed load is shown as such only while there is no data; a roster that has data gets
  // Oldness instead. The empty text is a blank while the roster has no data, so that a failure is
  // not read as free days.
  return (
    <PageCard>
      <ScheduleBar view={view} day={day} onView={setView} onDay={setDay} />
      {roster.error && !roster.data ? (
        <LoadFailed
          error={roster.error}
          what="Your shifts could not be loaded."
          onRetry={roster.reload}
          busy={roster.loading}
        />
      ) : (
        <Oldness from={roster} />
      )}
      {appointments.error && !appointments.data ? (
        <LoadFailed
          error={appointments.error}
          what="Your appointments could not be loaded."
          onRetry={appointments.reload}
          busy={appointments.loading}
        />
      ) : null}
      {isThere ? (
        <>
          <div className="nr-calendar" aria-busy={roster.loading || undefined}>
            <Schedule
              view={view}
              day={day}
              entries={entries}
              bands={bands}
              header={header}
              onView={setView}
              onDay={setDay}
              onOpen={openEntry}
              empty={roster.data ? 'Nothing on these days' : ' '}
            />
          </div>
          <FairShare />
        </>
      ) : (
        <SkeletonRows />
      )}
      {shown && <ShiftFactsDialog shift={shown} onClose={() => showFacts(undefined)} />}
      {opened && (
        <AppointmentDialog
          entry={opened}
          reload={appointments.reload}
          onOpenPatient={onOpenPatient}
          onClose={() => open(undefined)}
        />
      )}
    </PageCard>
  );
}
