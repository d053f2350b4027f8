/*
 * Draws the day, the kind of booking, the doctor's sessions and the times of an appointment. The
 * values belong to the parent: each handler reports only the fields that change, and fields that
 * depend on each other go up in one call. The one thing remembered here is the length in minutes,
 * which has to be read from the old times before a handler replaces them.
 */
import { Input, SegmentedControl, SimpleGrid, UnstyledButton } from '@mantine/core';
import { useRef } from 'react';
import { DateInput } from '#ui/inputs/DateInput';
import { TimeInput } from '#ui/inputs/TimeInput';
import type { BookingType, DoctorAvailability } from '../services/appointment';
import {
  addMinutesToTime,
  minutesBetween,
  type SessionCard,
  sessionCards,
  timesInSession,
} from '../shared/doctorDayRules';
import type { BookingTimes } from './bookingRules';
import './booking.css';

interface BookingTimesFieldsProps {
  value: BookingTimes;
  /**
   * Gets only the changed fields, which the parent has to merge into the rest.
   */
  onChange: (change: Partial<BookingTimes>) => void;
  day: Pick<DoctorAvailability, 'sessions'> | undefined;
  /** The earliest day that can be chosen. */
  min?: string;
  errors?: Partial<Record<'scheduledDate' | 'time' | 'toTime', string>>;
}

/** When somebody comes: a day, and on it a fixed time or a place in a session's queue. */
export function BookingTimesFields({ value, onChange, day, min, errors = {} }: BookingTimesFieldsProps) {
  const { scheduledDate, time, toTime, providerScheduleId } = value;
  // An empty or absent type counts as queue.
  const bookingType: BookingType = value.bookingType || 'queue';
  const cards = sessionCards(day, scheduledDate);
  /** While another hour or day is chosen there is none, and the appointment is as long as before. */
  const length = useRef(0);
  // Measures the appointment and answers its length: 09:00 to 09:45 gives 45. Where the times give
  // no length the last one stays, a negative one becomes 0, and 0 is answered as 30. In a queue
  // booking nothing is measured, so the length of an earlier timed one survives.
  const keepLength = () => {
    if (bookingType === 'timed') length.current = Math.max(minutesBetween(time, toTime) ?? length.current, 0);
    return length.current || 30;
  };
  // The type can be handed in because bookingType still holds the old one while it is being
  // switched.
  const inSession = (card: SessionCard, type = bookingType) =>
    timesInSession(card, scheduledDate, type, keepLength());

  // A click on the chosen session lets go of it but leaves the times; any other session brings its
  // own times along.
  const choose = (card: SessionCard) =>
    onChange(
      card.id === providerScheduleId
        ? { providerScheduleId: '' }
        : { providerScheduleId: card.id, ...inSession(card) },
    );
  const switchType = (type: BookingType) => {
    const card = cards.find(({ id }) => id === providerScheduleId);
    // Without a chosen session the times stay as they are.
    onChange({ bookingType: type, ...(card && inSession(card, type)) });
  };
  const setFrom = (from: string) => {
    // Has to come first, while time and toTime are still the old pair.
    const minutes = keepLength();
    // Only a timed booking moves its end along: 09:00 to 09:45 with a new start of 10:00 ends at
    // 10:45. With no length known, an end that is already later than the new start stays, and an
    // empty or earlier one is set 30 minutes after it. An emptied start leaves the end alone.
    const follows = bookingType === 'timed' && from && (length.current || !toTime || toTime <= from);
    onChange({ time: from, ...(follows && { toTime: addMinutesToTime(from, minutes) }) });
  };

  return (
    <>
      <SimpleGrid cols={{ base: 1, xs: 2 }}>
        <DateInput
          label="Date"
          withAsterisk
          min={min}
          max={null}
          value={scheduledDate}
          error={errors.scheduledDate}
          // The sessions of another day are others.
          onChange={event => {
            // Read before the times are emptied, so that a session chosen on the new day can get
            // the same length.
            keepLength();
            onChange({
              scheduledDate: event.target.value,
              ...(providerScheduleId && { providerScheduleId: '', time: '', toTime: '' }),
            });
          }}
        />
        <Input.Wrapper label="Booking" labelElement="div">
          <SegmentedControl
            fullWidth
            aria-label="Booking"
            data={[
              { value: 'queue', label: 'Queue' },
              { value: 'timed', label: 'Timed' },
            ]}
            value={bookingType}
            onChange={type => switchType(type as BookingType)}
          />
        </Input.Wrapper>
      </SimpleGrid>
      {cards.length > 0 && (
        <Input.Wrapper label="Session" labelElement="div">
          <div className="bk-sessions">
            {cards.map(card => (
              <UnstyledButton
                key={card.id}
                className="bk-session"
                aria-pressed={card.id === providerScheduleId}
                disabled={card.passed}
                title={card.passed ? 'This session has already ended today' : undefined}
                onClick={() => choose(card)}
              >
                <b>{card.label}</b>
                <span>{card.hours}</span>
              </UnstyledButton>
            ))}
          </div>
        </Input.Wrapper>
      )}
      <SimpleGrid cols={{ base: 1, xs: 2 }}>
        <TimeInput
          label="From"
          clock="computer"
          withAsterisk={bookingType === 'timed'}
          value={time}
          error={errors.time}
          onChange={event => setFrom(event.target.value)}
        />
        <TimeInput
          label="To"
          withAsterisk={bookingType === 'timed'}
          value={toTime}
          error={errors.toTime}
          onChange={event => {
            // An end set by hand makes the old length void; the next call of keepLength measures
            // the new pair.
            length.current = 0;
            onChange({ toTime: event.target.value });
          }}
        />
      </SimpleGrid>
    </>
  );
}
