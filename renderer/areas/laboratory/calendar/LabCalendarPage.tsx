/*
 * Shows the laboratory's tasks in a large calendar, with a small month and today's list beside it.
 * Three loads feed it: the tasks for the kept view and day, those of today, and a summary of the
 * month that is looked at, for the dots. An entry that stands for one task opens its details; one
 * that stands for several first opens the list of its slot, from which a task is chosen. After a
 * change in the details all three loads are repeated.
 */
import { useCallback, useMemo, useState } from 'react';
import { parseDay, SHORT_MONTHS, today } from '#core/kit/dates';
import { monthOf } from '#core/kit/periods';
import { Loaded } from '#ui/data/Loaded';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { useToday } from '#ui/data/useToday';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { Rows } from '#ui/page/Rows';
import { DotPicker } from '#ui/schedule/DotPicker';
import { ScheduleDesk } from '#ui/schedule/ScheduleDesk';
import type { ScheduleView } from '#ui/schedule/scheduleRules';
import type { ScreenProps } from '#ui/shell/screen';
import { labCalendarService } from '../services/labCalendarService';
import { LabTaskDetailsModal } from './LabTaskDetailsModal';
import { TaskRow } from './TaskRow';
import { TimeSlotScheduleModal } from './TimeSlotScheduleModal';
import {
  clockText,
  clusterEventsByHour,
  dotsOf,
  eventsOf,
  groupByHour,
  hourText,
  type LabCalendarEvent,
  PERIODS,
} from './taskRules';
import './calendar.css';

/**
 * All three loads get the same list, so that the calendar, today's tasks and the dots answer to
 * the same changes.
 */
const CHANGES = ['schedule-events', 'lab-requests', 'lab-samples', 'lab-results'];
const SUNDAY = 0;
/**
 * The picked day carries this one white dot whether or not it has tasks.
 */
const SELECTED = ['#fff'];

const loadTasks = async (period: string, referenceDate: string, signal?: AbortSignal) =>
  eventsOf(await labCalendarService.getFacilityTasks({ period, referenceDate }, signal));

const isOfHours = (view: ScheduleView) => view === 'week' || view === 'day';
const range = ({ start, end }: LabCalendarEvent) => `${clockText(start)} - ${clockText(end)}`;

/** What the laboratory has planned: a month at a glance, today, and the days in full. */
export function LabCalendarPage({ onNavigate }: ScreenProps) {
  const [view, setView] = useKept<ScheduleView>('laboratory calendar view', 'week');
  const [day, setDay] = useKept('laboratory calendar day', today());
  // Kept apart from `day` so that leafing through the small calendar leaves the large one alone.
  // With 12 March open, going on to April picks 1 April and asks for April's summary, while `day`
  // stays 12 March and its tasks are not loaded anew.
  const [picked, pick] = useState(day);
  const [opened, open] = useState<LabCalendarEvent>();
  const [slot, showSlot] = useState<readonly LabCalendarEvent[]>();
  const now = useToday();
  const events = useLoaded({
    choice: [view, day],
    load: signal => loadTasks(PERIODS[view], day, signal),
    changes: CHANGES,
  });
  // This follows `now` and not the chosen day, so the list stays with today wherever the calendar
  // is turned to, and is loaded again when the day changes.
  const ofToday = useLoaded({
    choice: [now],
    load: signal => loadTasks(PERIODS.day, now, signal),
    changes: CHANGES,
  });
  const month = monthOf(picked);
  // Only the start of the month counts as the choice: going from 3 March to 28 March needs no new
  // summary, going to 1 April does.
  const summary = useLoaded({
    choice: [month.start],
    load: signal =>
      labCalendarService.getCalendarSummary({ startDate: month.start, endDate: month.end }, signal),
    changes: CHANGES,
  });

  // A day chosen in either calendar moves both; setting only one would leave the mark in the small
  // calendar on another day than the one shown.
  const goTo = (chosen: string) => {
    setDay(chosen);
    pick(chosen);
  };
  const shown = useMemo(() => {
    const all = events.data ?? [];
    // In these views tasks are gathered by hour, so one entry may stand for several, which it
    // carries in `hiddenEvents`.
    if (isOfHours(view)) return clusterEventsByHour(all);
    // Elsewhere each task is an entry of its own and lists itself as its only hidden event. That
    // way `onOpen` can read `hiddenEvents` in every view: a length of 1 goes straight to the
    // details.
    return all.map(event => ({
      ...event,
      time: view === 'agenda' ? range(event) : clockText(event.start),
      hiddenEvents: [event],
    }));
  }, [events.data, view]);
  // The function changes only with the picked day or the loaded data. Until those have arrived,
  // empty lists stand in for them and the picked day is still marked.
  const dots = useCallback(
    (date: string) => (date === picked ? SELECTED : dotsOf(date, summary.data ?? [], events.data ?? [])),
    [picked, summary.data, events.data],
  );
  // A changed status can show in all three places. Nothing waits for the reloads, so the caller
  // can close its dialog at once.
  const refresh = () => {
    for (const state of [events, ofToday, summary]) void state.reload();
  };
  // The slot's list is closed first, so that the details replace it and do not lie on top. From
  // today's list no slot needs closing, and clearing it changes nothing.
  const openOne = (task: LabCalendarEvent) => {
    showSlot(undefined);
    open(task);
  };
  // May be missing if the day cannot be read; the card then goes without its date.
  const date = parseDay(now);

  return (
    <>
      <PageHeader title="Calendar" />
      <ScheduleDesk
        from={events}
        view={view}
        day={day}
        onView={setView}
        onDay={goTo}
        firstWeekday={SUNDAY}
        hourText={hourText}
        entries={shown}
        onOpen={({ hiddenEvents }) =>
          hiddenEvents.length > 1 ? showSlot(hiddenEvents) : open(hiddenEvents[0])
        }
        onMoreOfDay={showSlot}
        mark={event => event.video && '📹 '}
        empty="No Tasks"
        side={
          <>
            <PageCard>
              <DotPicker
                day={picked}
                onDay={goTo}
                month={picked}
                onMonth={first => pick(monthOf(first).start)}
                dotsOf={dots}
                firstWeekday={SUNDAY}
              />
            </PageCard>
            <PageCard
              title="Today's Tasks"
              tools={date && `${SHORT_MONTHS[date.getMonth()]} ${date.getDate()}`}
              flush
            >
              <Loaded
                from={ofToday}
                failed="Today's tasks could not be loaded."
                empty={<EmptyState type="appointments" size="small" title="No Tasks Today" />}
              >
                {tasks => (
                  <div className="lcal-today">
                    {groupByHour(tasks).map(([hour, rows]) => (
                      <section key={hour.getTime()}>
                        <h4>{hourText(hour.getHours())}</h4>
                        <Rows label={`Tasks from ${hourText(hour.getHours())}`} rows={rows}>
                          {task => <TaskRow key={task.id} task={task} onOpen={openOne} />}
                        </Rows>
                      </section>
                    ))}
                  </div>
                )}
              </Loaded>
            </PageCard>
          </>
        }
      />
      {slot && <TimeSlotScheduleModal tasks={slot} onOpen={openOne} onClose={() => showSlot(undefined)} />}
      {opened && (
        <LabTaskDetailsModal
          event={opened}
          onClose={() => open(undefined)}
          onRefresh={refresh}
          onNavigate={onNavigate}
        />
      )}
    </>
  );
}
