/*
 * Checks how appointments, shifts, offers and requests become calendar entries, and how shifts
 * become bands behind a view by the hour. The fixtures cross midnight, so a day must show just its
 * own part of them.
 */
import { expect, test } from 'vitest';
import { appointmentOf } from '#areas/frontdesk/services/appointment';
import { entriesOn, minutesOn } from '#ui/schedule/scheduleRules';
import { openShiftOf, rosterShiftOf, shiftSwapOf } from '../../services/rosterRecords';
import { calendarEntries, shiftBands, toCalendarEvent } from './calendarRules';

/**
 * Written in local time and then converted, so the minutes expected below do not depend on the
 * time zone of the machine.
 */
const night = {
  _id: 's1',
  shiftDate: '2026-03-03',
  shiftStart: new Date('2026-03-03T22:00').toISOString(),
  shiftEnd: new Date('2026-03-04T06:00').toISOString(),
  shiftDefinition: { label: 'Night', colour: '#7C5CFC' },
};
const appointment = appointmentOf({
  _id: 'a1',
  scheduledDate: new Date('2026-03-03T23:30').toISOString(),
  type: 'vaccination',
  patientName: 'Mary Kila',
});

test('an appointment without an end takes an hour, one without a start is left out', () => {
  const entry = toCalendarEvent(appointment)!;
  expect(entry.title).toBe('Vaccination — Mary Kila');
  expect(entry.end.getTime() - entry.start.getTime()).toBe(3_600_000);
  // 23:30 is minute 23 × 60 + 30 = 1410. The hour runs on to 00:30, but this day ends at 1440.
  expect(minutesOn(entry, '2026-03-03')).toEqual([1410, 1440]);
  expect(toCalendarEvent(appointmentOf({ _id: 'a2', type: 'visit' }))).toBeUndefined();
});

test('a month names shifts, offers and requests; a week lays the shifts behind its hours', () => {
  const shown = {
    shifts: [rosterShiftOf(night)],
    offers: [openShiftOf({ ...night, offerId: 'o1' })],
    asked: [shiftSwapOf({ _id: 'w1', requesterSlot: night })],
    appointments: [appointment],
  };
  const titles = (view: 'month' | 'week') => calendarEntries({ ...shown, view }).map(({ title }) => title);
  // In a month the patient's name alone is the title.
  expect(titles('month')).toEqual(['Night', 'Offered', 'Asked', 'Mary Kila']);
  expect(titles('week')).toEqual(['Offered', 'Asked', 'Vaccination — Mary Kila']);
  const [band] = shiftBands(shown.shifts);
  // 22:00 is minute 1320 and 06:00 is minute 360, so the night gives a piece to both days.
  expect([minutesOn(band!, '2026-03-03'), minutesOn(band!, '2026-03-04')]).toEqual([
    [1320, 1440],
    [0, 360],
  ]);
  expect(entriesOn(calendarEntries({ ...shown, view: 'month' }), '2026-03-05')).toEqual([]);
});
