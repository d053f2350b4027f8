/*
 * Shows a doctor's time either as a calendar or as the page of the own shifts, with tabs to change
 * between them. The calendar joins separate loads: the timeline of entries, for a month also a
 * summary that feeds the dots, and the roster, which becomes both the bands of the schedule and
 * the labels in the day headers. The shown day is kept under one key that both sections write,
 * which is how a shift leads to its day. An opened entry goes to the details dialog, and a step
 * taken there reloads the timeline alone.
 */
import { Button } from '@mantine/core';
import { IconPlus, IconVideo } from '@tabler/icons-react';
import { useMemo, useState } from 'react';
import { rosterService } from '#areas/staff/services/rosterService';
import { MyShiftsPage } from '#areas/staff/shared/my-shifts/MyShiftsPage';
import { counted } from '#core/display/counts';
import { formatTime, today, toIsoDay } from '#core/kit/dates';
import { LoadFailed, Oldness } from '#ui/data/Loaded';
import { keep, useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { Row, Rows } from '#ui/page/Rows';
import { ViewTabs } from '#ui/page/ViewTabs';
import { Schedule, ScheduleBar } from '#ui/schedule/Schedule';
import { daysOfView, type ScheduleView } from '#ui/schedule/scheduleRules';
import type { ScreenProps } from '#ui/shell/screen';
import { CalendarDayHeader } from './CalendarDayHeader';
import { CalendarEventDetailsModal } from './CalendarEventDetailsModal';
import { type CalendarEvent, dotsOf, loadMonthSummary, loadTimeline } from './calendarEvents';
import { rosterShiftsToCalendarEvents } from './rosterEvents';
import './calendar.css';

type Section = 'schedule' | 'shifts';

interface DoctorCalendarPageProps extends ScreenProps {
  /** Everything that the doctor has to do, or the own shifts and what can be done about them. */
  section?: Section;
}

/** The week of a doctor begins on Sunday. */
const SUNDAY = 0;

/**
 * Shared by useCalendarDay and showDay. With two keys, a shift picked in the other section would
 * no longer move the calendar.
 */
const DAY = 'doctor calendar day';

/** The day that the calendar shows, also when somebody comes back to it. */
function useCalendarDay() {
  // "on" is the day on which the choice was made, not the day chosen: 20 March picked on the 10th
  // holds through the 10th, and on the 11th the calendar shows the 11th.
  const [left, leaveAt] = useKept(DAY, { day: today(), on: today() });
  // A page that stays open overnight begins the next morning with the new day.
  const day = left.on === today() ? left.day : today();
  return [day, (next: string) => leaveAt({ day: next, on: today() })] as const;
}

const SECTIONS: { value: Section; label: string }[] = [
  { value: 'schedule', label: 'Schedule' },
  { value: 'shifts', label: 'My shifts' },
];

/** The doctor's time: what there is to do, and the shifts. */
export function DoctorCalendarPage({ section: asked = 'schedule', ...props }: DoctorCalendarPageProps) {
  // The prop is read once, when the page is mounted; a later change of it does not move the
  // section.
  const [section, setSection] = useState(asked);
  const showDay = (day: string) => {
    // Kept before the section changes, because DoctorSchedule is mounted only then and reads the
    // day in its first render.
    keep(DAY, { day, on: today() });
    setSection('schedule');
  };
  return (
    <>
      <PageHeader title={section === 'schedule' ? 'Calendar' : 'My Shifts'}>
        {section === 'schedule' && (
          <Button
            leftSection={<IconPlus size={16} />}
            onClick={() => props.onNavigate('appointments', { view: 'book' })}
          >
            New appointment
          </Button>
        )}
        <ViewTabs label="Part of the calendar" value={section} onChange={setSection} options={SECTIONS} />
      </PageHeader>
      {section === 'schedule' ? (
        <DoctorSchedule {...props} />
      ) : (
        <MyShiftsPage user={props.user} onShowDay={shift => showDay(shift.shiftDate)} />
      )}
    </>
  );
}

/** Appointments, tasks and meetings, with the shifts behind them. */
function DoctorSchedule({ onNavigate }: ScreenProps) {
  const [view, setView] = useKept<ScheduleView>('doctor calendar schedule', 'week');
  const [day, setDay] = useCalendarDay();
  const [opened, open] = useState<CalendarEvent>();
  const [crowd, showCrowd] = useState<readonly CalendarEvent[]>();
  const days = daysOfView(view, day, SUNDAY);
  // Relies on daysOfView giving at least one day; the "!" only quiets the type checker.
  const [from, to] = [days[0]!, days.at(-1)!];

  // The choice names the range, not the day: moving from Tuesday to Wednesday of one week leaves
  // it the same, though the load is given the day.
  const timeline = useLoaded({
    choice: [view, from, to],
    load: signal => loadTimeline(view, day, signal),
    changes: ['schedule-events', 'clinical-tasks', 'appointments'],
  });
  // One summary serves a whole month: "2026-03-10" and "2026-03-25" both choose "2026-03". The
  // other views show no dots and do without it.
  const summary = useLoaded({
    choice: [day.slice(0, 7)],
    when: view === 'month',
    load: signal => loadMonthSummary(day, signal),
  });
  // The view is not part of this choice, since the roster is asked for by dates alone.
  const shifts = useLoaded({
    choice: [from, to],
    load: async signal => rosterShiftsToCalendarEvents(await rosterService.getMyRoster({ from, to }, signal)),
  });
  // The spread comes first, so that the label with title and times replaces the shift's own short
  // one. The memo keeps the same array until the roster changes.
  const bands = useMemo(
    () =>
      (shifts.data ?? []).map(shift => ({
        ...shift,
        color: shift.colorHex,
        label: `${shift.title} · ${formatTime(shift.start)} to ${formatTime(shift.end)}`,
      })),
    [shifts.data],
  );
  const entries = timeline.data ?? [];

  const header = (each: string) => {
    // Dots belong to the month view, and today has none there even if the summary counts something
    // for it.
    const dots = view === 'month' && each !== today() ? summary.data?.get(each) : undefined;
    if (view === 'month') {
      return (
        dots && (
          <span
            className="dc-dots"
            role="img"
            aria-label={counted(dots.count, 'appointment')}
            title={counted(dots.count, 'appointment')}
          >
            {dotsOf(dots)
              .map((color, id) => ({ id, color }))
              .map(({ id, color }) => (
                <i key={id} style={{ background: color }} />
              ))}
          </span>
        )
      );
    }
    // The roster's own date goes first, since the local day of the start can differ: a start at
    // 20:00 UTC on the 10th is already the 11th on a device ten hours ahead. The start decides
    // only where that date is empty.
    const own = (shifts.data ?? []).filter(shift => (shift.shiftDate || toIsoDay(shift.start)) === each);
    return <CalendarDayHeader shifts={own} detailed={view !== 'week'} />;
  };

  return (
    <>
      <PageCard flush>
        <div className="dc-bar">
          <ScheduleBar view={view} day={day} onView={setView} onDay={setDay} firstWeekday={SUNDAY} />
        </div>
        {timeline.error && !timeline.data ? (
          <LoadFailed
            error={timeline.error}
            what="Your calendar could not be loaded."
            onRetry={timeline.reload}
            busy={timeline.loading}
          />
        ) : (
          <Oldness from={timeline} />
        )}
        {shifts.error && !shifts.data ? (
          <LoadFailed
            error={shifts.error}
            what="Your shifts could not be loaded."
            onRetry={shifts.reload}
            busy={shifts.loading}
          />
        ) : null}
        <div aria-busy={timeline.loading || undefined} className="dc-body">
          <Schedule
            view={view}
            day={day}
            entries={entries}
            header={header}
            onView={setView}
            onDay={setDay}
            firstWeekday={SUNDAY}
            bands={bands}
            onOpen={open}
            onMore={showCrowd}
            mark={event => event.video && <IconVideo size={12} aria-label="By video" />}
            empty={timeline.data ? 'Nothing on these days' : ' '}
          />
        </div>
      </PageCard>
      {crowd && (
        <Dialog title={`${crowd.length} Tasks`} size={480} onClose={() => showCrowd(undefined)}>
          <Rows label="Tasks" rows={crowd}>
            {event => (
              <Row
                key={event.id}
                icon={<time className="dc-time">{formatTime(event.start)}</time>}
                title={event.title}
                detail={event.detail}
                onOpen={() => {
                  // Without this the list would stay open together with the details of the entry
                  // picked from it.
                  showCrowd(undefined);
                  open(event);
                }}
              />
            )}
          </Rows>
        </Dialog>
      )}
      {opened && (
        <CalendarEventDetailsModal
          key={opened.id}
          event={opened}
          onClose={() => open(undefined)}
          onActionSuccess={() => void timeline.reload()}
          onOpenPatient={patient => onNavigate('patientDetails', patient)}
        />
      )}
    </>
  );
}
