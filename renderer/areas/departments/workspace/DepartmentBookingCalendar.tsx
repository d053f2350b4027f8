import { Button, Text } from '@mantine/core';
import { useState } from 'react';
import { counted } from '#core/display/counts';
import { addDays, formatDay } from '#core/kit/dates';
import { inWords } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { useToday } from '#ui/data/useToday';
import { PageCard } from '#ui/page/PageCard';
import { Row, Rows } from '#ui/page/Rows';
import { DotPicker } from '#ui/schedule/DotPicker';
import { departmentWorkspaceService } from '../services/departmentWorkspaceService';
import { bookedText } from './queueRules';
import './workspace.css';

interface DepartmentBookingCalendarProps {
  departmentId: string;
  /** Opens the queue of a day. */
  onQueue: (day: string) => void;
}

const firstOf = (day: string) => `${day.slice(0, 7)}-01`;
const lastOf = (day: string) => addDays(firstOf(addDays(firstOf(day), 31)), -1);

const BOOKED = 'var(--mantine-color-blue-5)';
const OUTSIDE = 'var(--mantine-color-yellow-6)';
const NOT_HELD = ['cancelled', 'rescheduled', 'no_show'];
/** A dot stands for so many bookings, so that busy days show. */
const PER_DOT = 6;

/** The bookings of a month, and those of one day. */
export function DepartmentBookingCalendar({ departmentId, onQueue }: DepartmentBookingCalendarProps) {
  const today = useToday();
  const [month, setMonth] = useState(firstOf(today));
  const [day, setDay] = useState(today);
  const calendar = useLoaded({
    choice: [departmentId, month],
    load: signal => departmentWorkspaceService.calendar(departmentId, month, lastOf(month), signal),
    changes: ['appointments', 'enrolments'],
  });
  const go = (next: string) => {
    setMonth(firstOf(next));
    setDay(next);
  };
  const dayOf = (date: string) => calendar.data?.days.find(each => each.date === date);
  const dots = (date: string) => {
    const found = dayOf(date);
    if (!found) return [];
    const booked = Math.min(3, Math.ceil((found.booked ?? 0) / PER_DOT));
    return [...Array<string>(booked).fill(BOOKED), ...(found.outsideHours ? [OUTSIDE] : [])];
  };
  const outside = calendar.data?.days.reduce((sum, each) => sum + (each.outsideHours ?? 0), 0) ?? 0;
  return (
    <div className="de-calendar">
      <PageCard title="Bookings by day">
        <DotPicker
          day={day}
          onDay={go}
          month={month}
          onMonth={next => go(firstOf(next))}
          dotsOf={dots}
          labelOf={date => bookedText(date, dayOf(date))}
          isClosed={date => dayOf(date)?.open === false}
        />
        {outside > 0 && <Tag color="yellow">{outside} booked outside opening hours</Tag>}
      </PageCard>
      <Loaded from={calendar} failed="The calendar could not be loaded.">
        {({ appointments }) => {
          const own = appointments.filter(({ date }) => date === day);
          return (
            <PageCard
              title={formatDay(day)}
              count={own.filter(({ status }) => !NOT_HELD.includes(status)).length}
              flush
              tools={
                <Button size="xs" variant="default" onClick={() => onQueue(day === today ? '' : day)}>
                  Open the queue for this day
                </Button>
              }
            >
              {dayOf(day)?.open === false && (
                <Text size="sm" px="md" py="xs" c="dimmed">
                  Closed on this day
                </Text>
              )}
              {own.length === 0 ? (
                <Text size="sm" px="md" py="sm" c="dimmed">
                  Nothing booked.
                </Text>
              ) : (
                <Rows label={counted(own.length, 'booking')} rows={own} pageSize={12}>
                  {each => (
                    <Row
                      key={each._id}
                      title={`${each.time} · ${each.patientName || '—'}`}
                      detail={`${each.providerName || '—'} · ${inWords(each.status)}`}
                      done={NOT_HELD.includes(each.status)}
                    >
                      {each.outsideHours && <Tag color="yellow">Outside hours</Tag>}
                    </Row>
                  )}
                </Rows>
              )}
            </PageCard>
          );
        }}
      </Loaded>
    </div>
  );
}
