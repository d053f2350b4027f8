/*
 * Checks the rules behind the ward roster: which shift is proposed for extra hands, how slots are
 * grouped into days with open places, and in which order a nurse's wards appear.
 */
import { expect, test } from 'vitest';
import { rosterShiftOf } from '../../services/rosterRecords';
import { byDayAndShift, firstToCome, wardsOf } from './wardRosterRules';

/**
 * Without a nurse the slot stands for an open place.
 */
const slot = (day: string, label: string, from: string, assignedNurseId = '', more = {}) =>
  rosterShiftOf({
    _id: `${day}${label}${assignedNurseId}`,
    shiftDate: `${day}T00:00:00Z`,
    shiftStart: `${day}T${from}:00Z`,
    shiftDefinition: { label },
    assignedNurseId,
    ...more,
  });

test.each([
  ['05:00', 'AM'],
  ['14:00', 'PM'],
  ['23:00', 'N'],
])('at %s more hands are asked for in the shift %s', (time, code) => {
  // AM ends at 14:00 sharp and so is over at that time, which leaves PM. N ends before it starts,
  // so it runs past midnight and still counts at 23:00.
  const shifts = [
    { code: 'AM', startTime: '06:00', endTime: '14:00' },
    { code: 'PM', startTime: '14:00', endTime: '22:00' },
    { code: 'N', startTime: '22:00', endTime: '06:00' },
  ];
  expect(firstToCome(shifts, time)?.code).toBe(code);
});

test('a ward reads day by day, with the places that nobody has', () => {
  // Given out of order to prove the sorting. The cancelled slot has a nurse, yet must not raise
  // the morning's count to 2.
  const days = byDayAndShift([
    slot('2026-03-11', 'Morning', '06:00', 'a'),
    slot('2026-03-10', 'Night', '22:00'),
    slot('2026-03-10', 'Morning', '06:00', 'a'),
    slot('2026-03-10', 'Morning', '06:00'),
    slot('2026-03-10', 'Morning', '06:00', 'b', { status: 'cancelled' }),
  ]);
  expect(
    days.map(({ day, shifts }) => [
      day,
      ...shifts.map(({ name, people, open }) => [name, people.length, open]),
    ]),
  ).toEqual([
    ['2026-03-10', ['Morning', 1, 1], ['Night', 0, 1]],
    ['2026-03-11', ['Morning', 1, 0]],
  ]);
});

test('the ward of the next shift comes first, each once', () => {
  const shift = (unitId: string, unitType = 'ward') =>
    slot('2026-03-10', 'Morning', '06:00', 'a', { unitId, unitType, unitName: unitId });
  // w1 is both worked on and led: it keeps its earlier place and is not repeated. The theatre is
  // no ward and drops out, and w3, which is just led, comes last.
  const lead = [
    { id: 'w3', name: 'w3' },
    { id: 'w1', name: 'w1' },
  ];
  expect(
    wardsOf([shift('w2'), shift('w1'), shift('w2'), shift('t', 'theatre')], lead).map(({ id }) => id),
  ).toEqual(['w2', 'w1', 'w3']);
});
