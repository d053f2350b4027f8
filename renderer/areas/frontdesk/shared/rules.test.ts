import { afterEach, describe, expect, test, vi } from 'vitest';
import {
  decisionOf,
  firstAnswers,
  NO_DEPARTMENT,
} from '#areas/patients/shared/care-team/assignDepartmentRules';
import { appointmentOf, doctorAvailabilityOf } from '../services/appointment';
import { doctorAvailabilityMessage } from '../services/doctorAway';
import { getAppointmentActions } from './appointmentRules';
import {
  addMinutesToTime,
  minutesBetween,
  sessionCards,
  sessionEndFor,
  sessionMinutes,
  timesInSession,
} from './doctorDayRules';
import { numbersOfNamesakes } from './namesakes';

describe('what may be done with an appointment', () => {
  const now = new Date('2026-03-05T10:30:00');
  const allowed = (status: string | undefined, more: object = {}) =>
    Object.entries(
      getAppointmentActions(appointmentOf({ status, ...more }), {
        canCheckIn: true,
        canAssignBeds: true,
        now,
      }),
    )
      .filter(([, may]) => may)
      .map(([name]) => name)
      .join(' ');

  test.each([
    [undefined, 'checkIn assign cancel delete'],
    ['Scheduled', 'checkIn notAvailable noShow assign reschedule cancel delete'],
    ['confirmed', 'checkIn assign reschedule cancel delete'],
    ['Checked In', 'start notAvailable noShow assign reschedule cancel delete'],
    ['in-progress', 'complete assign cancel delete'],
    ['noshow', 'delete'],
    ['rescheduled', 'delete'],
  ])('%s', (status, expected) => {
    expect(allowed(status)).toBe(expected);
  });

  test('an appointment that outlived its patient can only be cancelled', () => {
    for (const status of ['scheduled', 'confirmed', 'checked_in'])
      expect(allowed(status, { patient: { isDeceased: true } })).toBe('cancel delete');
  });

  test('a booking that the server refused can only be deleted', () => {
    const refused = { _id: 'local_1', _isLocal: true, _syncFailed: true };
    expect(allowed('scheduled', refused)).toBe('delete');
    // Refused was a change of it, not the appointment.
    expect(allowed('scheduled', { ...refused, _id: 'a1' })).toContain('checkIn');
  });

  test('nobody is checked in for a later day, or missed on it; a bed is given once', () => {
    expect(allowed('scheduled', { scheduledDate: '2026-03-06T00:00:00' })).toBe(
      'notAvailable assign reschedule cancel delete',
    );
    expect(allowed('scheduled', { scheduledDate: '2026-03-05T23:00:00' })).toContain('checkIn');
    expect(allowed('scheduled', { scheduledDate: 'soon' })).toContain('checkIn');
    expect(allowed('scheduled', { assignedBed: { bedNumber: '1' } })).not.toContain('assign');
  });
});

test('only people who are called alike carry their number beside their name', () => {
  const rows = [
    { id: 'a', name: 'Ana Low', number: 'MRN1' },
    { id: 'b', name: 'ana  low', number: 'MRN2' },
    { id: 'c', name: 'Ben Vele', number: 'MRN3' },
    // The same person twice is no namesake.
    { id: 'c', name: 'Ben Vele', number: 'MRN3' },
  ];
  expect(rows.map(numbersOfNamesakes(rows, row => row))).toEqual(['MRN1', 'MRN2', '', '']);
});

describe('a doctor’s day', () => {
  afterEach(() => vi.useRealTimers());

  test.each([
    [
      { isOnLeave: true, leaveReason: 'training' },
      'Dr Kila is on leave on 05 / 03 / 2026 (training) — please pick a different doctor or date.',
    ],
    [
      { isWorkingDay: false, hasSchedule: true },
      'Dr Kila does not work on Thursdays — please pick a different doctor or date.',
    ],
    [{ isWorkingDay: false, hasSchedule: false }, undefined],
    [{ isWorkingDay: true }, undefined],
  ])('%j', (day, expected) => {
    expect(doctorAvailabilityMessage(doctorAvailabilityOf(day), 'Dr Kila', '2026-03-05')).toBe(expected);
  });

  test('times go round the clock', () => {
    expect([addMinutesToTime('23:45', 30), addMinutesToTime('00:10', -20)]).toEqual(['00:15', '23:50']);
    expect([minutesBetween('10:00', '09:30'), minutesBetween('', '09:30')]).toEqual([-30, undefined]);
  });

  test.each([
    ['14:30', '16:00'],
    ['12:30', '16:00'],
    ['17:00', '18:00'],
  ])('whoever comes at %s is seen until %s', (time, end) => {
    const blocks = [
      { startTime: '13:00:00', endTime: '16:00:00' },
      { startTime: '08:00', endTime: '12:00' },
      { startTime: '09:00' },
    ];
    expect(sessionEndFor(time, blocks)).toBe(end);
  });

  test('sessions of today are offered while they last, from now on', () => {
    vi.useFakeTimers({ now: new Date('2026-03-05T13:20:00'), toFake: ['Date'] });
    const day = {
      sessions: [
        { id: 'a', startTime: '08:00', endTime: '12:00' },
        { id: 'b', startTime: '13:00:00', endTime: '16:30:00' },
      ],
    };
    const [morning, afternoon] = sessionCards(day, '2026-03-05');
    expect([morning?.label, morning?.passed, afternoon?.label]).toEqual([
      'Morning · Passed',
      true,
      'Afternoon',
    ]);
    expect(timesInSession(afternoon!, '2026-03-05', 'queue')).toEqual({ time: '13:20', toTime: '16:30' });
    expect(timesInSession(afternoon!, '2026-03-06', 'timed')).toEqual({ time: '13:00', toTime: '13:30' });
  });

  test('a night session goes on after midnight', () => {
    vi.useFakeTimers({ now: new Date('2026-03-05T22:10:00'), toFake: ['Date'] });
    const [night] = sessionCards({ sessions: [{ startTime: '20:00', endTime: '04:00' }] }, '2026-03-05');
    expect(night).toMatchObject({ label: 'Evening', passed: false });
    expect(timesInSession(night!, '2026-03-05', 'queue')).toEqual({ time: '22:10', toTime: '04:00' });
    expect([sessionMinutes('22:10', '04:00'), sessionMinutes('10:00', '09:00')]).toEqual([350, undefined]);
  });
});

describe('the department question', () => {
  const departments = [
    { id: 's', name: 'Surgery' },
    { id: 'c', name: 'Cardiology', isHome: true },
  ];
  const wards = [
    { departmentId: 'a', name: 'Ward A' },
    { departmentId: 'b', name: 'Ward B' },
  ];
  const question = { departments, existingDepartments: wards, allowOffAssignment: true };

  test.each([
    ['the home department', question, 'c'],
    ['the preferred one', { ...question, preferredDepartmentId: 's' }, 's'],
    ['no department', { ...question, departments: [] }, NO_DEPARTMENT],
    ['nothing', { ...question, departments: [], allowOffAssignment: false }, ''],
  ])('begins with %s', (_name, asked, chosen) => {
    expect(firstAnswers(asked).chosen).toBe(chosen);
  });

  test.each([
    ['moves out of the chosen one', { chosen: 'c', transferFromId: 'b' }, wards, 'transfer', 'b'],
    ['knows no department to leave', { chosen: 'c', transferFromId: '' }, wards, 'transfer', null],
    ['moves out of the only one', { chosen: 'c', transferFromId: '' }, wards.slice(0, 1), 'transfer', 'a'],
    [
      'stays where the patient is already',
      { chosen: 'c', transferFromId: 'c' },
      [{ departmentId: 'c', name: 'Cardiology' }],
      'coManage',
      null,
    ],
    ['needs a department', { chosen: NO_DEPARTMENT, transferFromId: 'a' }, wards, 'coManage', null],
  ])('a transfer %s', (_name, answers, existingDepartments, mode, transferFromId) => {
    const decision = decisionOf({ ...answers, mode: 'transfer' }, { departments, existingDepartments });
    expect(decision).toMatchObject({ mode, transferFromId });
  });
});
