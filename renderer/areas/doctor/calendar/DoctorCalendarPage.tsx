import { IconVideo } from '@tabler/icons-react';
import { useMemo, useState } from 'react';
import { rosterService } from '#areas/staff/services/rosterService';
import { counted } from '#core/display/counts';
import { formatTime, today, toIsoDay } from '#core/kit/dates';
import { LoadFailed, Oldness } from '#ui/data/Loaded';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { Row, Rows } from '#ui/page/Rows';
import { Schedule, ScheduleBar } from '#ui/schedule/Schedule';
import { daysOfView, type ScheduleView } from '#ui/schedule/scheduleRules';
import type { ScreenProps } from '#ui/shell/screen';
import { CalendarDayHeader } from './CalendarDayHeader';
import { CalendarEventDetailsModal } from './CalendarEventDetailsModal';
import { type CalendarEvent, dotsOf, loadMonthSummary, loadTimeline } from './calendarEvents';
import { type RosterShiftEvent, rosterShiftsToCalendarEvents } from './rosterEvents';
import './calendar.css';

interface DoctorCalendarPageProps extends ScreenProps {
  /** Everything that the doctor has to do, or the rostered shifts alone. */
  section?: 'schedule' | 'shifts';
}

/** The week of a doctor begins on Sunday. */
const SUNDAY = 0;

const asEntry = (shift: RosterShiftEvent): CalendarEvent => ({
  ...shift,
  color: shift.colorHex,
  detail: '',
  type: 'shift',
  video: false,
  location: shift.place,
  patientName: '',
  patientId: '',
  status: '',
});

/** The doctor's appointments, tasks and meetings, with the shifts behind them. */
export function DoctorCalendarPage({ onNavigate, section = 'schedule' }: DoctorCalendarPageProps) {
  const isSchedule = section === 'schedule';
  const [view, setView] = useKept<ScheduleView>(`doctor calendar ${section}`, isSchedule ? 'week' : 'month');
  const [left, leaveAt] = useKept('doctor calendar day', { day: today(), on: today() });
  // A page that stays open overnight begins the next morning with the new day.
  const day = left.on === today() ? left.day : today();
  const setDay = (next: string) => leaveAt({ day: next, on: today() });
  const [opened, open] = useState<CalendarEvent>();
  const [crowd, showCrowd] = useState<readonly CalendarEvent[]>();
  const days = daysOfView(view, day, SUNDAY);
  const [from, to] = [days[0]!, days.at(-1)!];

  const timeline = useLoaded({
    choice: [view, from, to],
    when: isSchedule,
    load: signal => loadTimeline(view, day, signal),
    changes: ['schedule-events', 'clinical-tasks', 'appointments'],
  });
  const summary = useLoaded({
    choice: [day.slice(0, 7)],
    when: isSchedule && view === 'month',
    load: signal => loadMonthSummary(day, signal),
  });
  const shifts = useLoaded({
    choice: [from, to],
    load: async signal => rosterShiftsToCalendarEvents(await rosterService.getMyRoster({ from, to }, signal)),
  });
  const bands = useMemo(
    () =>
      (shifts.data ?? []).map(shift => ({
        ...shift,
        color: shift.colorHex,
        label: `${shift.title} · ${formatTime(shift.start)} to ${formatTime(shift.end)}`,
      })),
    [shifts.data],
  );
  const entries = isSchedule ? (timeline.data ?? []) : (shifts.data ?? []).map(asEntry);
  const shown = isSchedule ? timeline : shifts;

  const header = (each: string) => {
    const dots = view === 'month' && each !== today() ? summary.data?.get(each) : undefined;
    if (view === 'month') {
      return (
        dots && (
          <span className="dc-dots" role="img" aria-label={counted(dots.count, 'appointment')}>
            {dotsOf(dots)
              .map((color, id) => ({ id, color }))
              .map(({ id, color }) => (
                <i key={id} style={{ background: color }} />
              ))}
          </span>
        )
      );
    }
    const own = (shifts.data ?? []).filter(shift => (shift.shiftDate || toIsoDay(shift.start)) === each);
    return <CalendarDayHeader shifts={own} detailed={view !== 'week'} />;
  };

  return (
    <>
      <PageHeader title={isSchedule ? 'Calendar' : 'My Shifts'} />
      <PageCard flush>
        <div className="dc-bar">
          <ScheduleBar {...{ view, day }} onView={setView} onDay={setDay} firstWeekday={SUNDAY} />
        </div>
        {shown.error && !shown.data ? (
          <LoadFailed
            error={shown.error}
            what={isSchedule ? 'Your calendar could not be loaded.' : 'Your shifts could not be loaded.'}
            onRetry={shown.reload}
            busy={shown.loading}
          />
        ) : (
          <Oldness from={shown} />
        )}
        {isSchedule && shifts.error && !shifts.data ? (
          <LoadFailed
            error={shifts.error}
            what="Your shifts could not be loaded."
            onRetry={shifts.reload}
            busy={shifts.loading}
          />
        ) : null}
        <div aria-busy={shown.loading || undefined} className="dc-body">
          <Schedule
            {...{ view, day, entries, header }}
            onView={setView}
            onDay={setDay}
            firstWeekday={SUNDAY}
            bands={isSchedule ? bands : undefined}
            onOpen={event => isSchedule && open(event)}
            onMore={showCrowd}
            mark={event => event.video && <IconVideo size={12} aria-label="By video" />}
            empty={shown.data ? 'Nothing on these days' : ' '}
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
