import { Button } from '@mantine/core';
import { IconVideo } from '@tabler/icons-react';
import { useState } from 'react';
import { formatDateTime, formatDay, formatTime, today } from '#core/kit/dates';
import { inWords } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { useToday } from '#ui/data/useToday';
import { Dialog } from '#ui/dialogs/Dialog';
import { EmptyState } from '#ui/feedback/EmptyState';
import { FactList } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { Row, Rows } from '#ui/page/Rows';
import { DotPicker } from '#ui/schedule/DotPicker';
import { ScheduleDesk } from '#ui/schedule/ScheduleDesk';
import type { ScheduleView } from '#ui/schedule/scheduleRules';
import { type CalendarEvent, loadDots, loadTasks, typeLabel } from './calendarTasks';
import './calendar.css';

const CHANGES = ['schedule-events'];

/** What the facility has planned: a month at a glance, today, and the days in full. */
export function PharmacyCalendar() {
  const [view, setView] = useKept<ScheduleView>('pharmacy calendar view', 'week');
  const [day, setDay] = useKept('pharmacy calendar day', today());
  const [month, setMonth] = useState(day);
  const [opened, open] = useState<CalendarEvent>();
  const [crowd, showCrowd] = useState<readonly CalendarEvent[]>();
  const now = useToday();
  const events = useLoaded({
    choice: [view, day],
    load: signal => loadTasks(view, day, signal),
    changes: CHANGES,
  });
  const ofToday = useLoaded({
    choice: [now],
    load: signal => loadTasks('day', now, signal),
    changes: CHANGES,
  });
  const dots = useLoaded({
    choice: [month.slice(0, 7)],
    load: signal => loadDots(month, signal),
    changes: CHANGES,
  });
  const goTo = (chosen: string) => {
    setDay(chosen);
    setMonth(chosen);
  };

  const dotsOf = (date: string) => {
    const colors = dots.data?.get(date) ?? [];
    return date === day ? colors.slice(0, 1).map(() => '#fff') : colors;
  };

  return (
    <>
      <PageHeader title="Calendar" />
      <ScheduleDesk
        from={events}
        view={view}
        day={day}
        onView={setView}
        onDay={goTo}
        entries={events.data ?? []}
        onOpen={open}
        onMore={showCrowd}
        mark={event => event.video && <IconVideo size={12} aria-label="By video" />}
        empty="No Tasks"
        side={
          <>
            <PageCard>
              <DotPicker day={day} onDay={goTo} month={month} onMonth={setMonth} dotsOf={dotsOf} />
            </PageCard>
            <PageCard title="📅 Today's Schedule" tools={<span>{formatDay(now)}</span>} flush>
              <Loaded
                from={ofToday}
                failed="Today's tasks could not be loaded."
                empty={<EmptyState type="appointments" size="small" title="No Tasks" />}
              >
                {tasks => (
                  <Rows label="Today" rows={tasks}>
                    {task => <TaskRow key={task.id} task={task} onOpen={open} />}
                  </Rows>
                )}
              </Loaded>
            </PageCard>
          </>
        }
      />
      {crowd?.[0] && (
        <Dialog
          title={`Time Slot Schedule: ${formatTime(crowd[0].start)}`}
          size={460}
          onClose={() => showCrowd(undefined)}
        >
          <Rows label="Tasks" rows={crowd}>
            {task => (
              <TaskRow
                key={task.id}
                task={task}
                onOpen={chosen => {
                  showCrowd(undefined);
                  open(chosen);
                }}
              />
            )}
          </Rows>
        </Dialog>
      )}
      {opened && <ScheduleItemModal event={opened} onClose={() => open(undefined)} />}
    </>
  );
}

const TaskRow = ({ task, onOpen }: { task: CalendarEvent; onOpen: (task: CalendarEvent) => void }) => (
  <Row
    icon={
      <time className="phc-time" style={{ borderColor: task.color }}>
        {formatTime(task.start)}
      </time>
    }
    title={task.title}
    detail={[typeLabel(task.type), task.detail].filter(Boolean).join(' · ')}
    onOpen={() => onOpen(task)}
  />
);

function ScheduleItemModal({ event, onClose }: { event: CalendarEvent; onClose: () => void }) {
  return (
    <Dialog
      title={event.title || 'Schedule item'}
      sub={<Tag>{typeLabel(event.type)}</Tag>}
      size={460}
      onClose={onClose}
      foot={
        <Button variant="default" onClick={onClose}>
          Close
        </Button>
      }
    >
      <FactList
        facts={[
          ['When', `${formatDateTime(event.start)} to ${formatTime(event.end)}`],
          ['Patient', event.patientName],
          ['Location', event.location],
          ['Assigned to', event.assigneeName],
          ['Status', inWords(event.status)],
        ]}
      />
    </Dialog>
  );
}
