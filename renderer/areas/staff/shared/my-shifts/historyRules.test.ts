/*
 * Checks what the history says about a shift: its remark, its clocked times and the filling of its
 * bar. The rows carry just the fields that a case needs, as the rules accept partial ones.
 */
import { expect, test } from 'vitest';
import { shiftDefinitionOf } from '../../services/rosterRecords';
import { clockedTimes, historyDetail, historyShare } from './historyRules';

// The cases fix the limit of five minutes and the precedence: covering for somebody replaces being
// late, and so does leaving early.
test.each([
  ['four minutes are not late', { state: 'completed', lateMinutes: 4 }, ''],
  ['five are', { state: 'completed', lateMinutes: 5 }, '5 min late'],
  ['nobody is late who never came', { state: 'no_show', lateMinutes: 90 }, ''],
  [
    'who covers is not late',
    { state: 'completed', lateMinutes: 20, covering: 'Ana Leka' },
    'Covering for Ana Leka',
  ],
  [
    'left early says only that',
    { state: 'left_early', lateMinutes: 9, earlyDepartureMinutes: 30 },
    '30 min early',
  ],
  [
    'leave that somebody covered',
    { state: 'called_off', absenceType: 'annual', coveredBy: 'Ana Leka' },
    'Annual leave · Covered by Ana Leka',
  ],
  ['a reason that nobody knows', { state: 'called_off', absenceType: 'jury_duty' }, 'jury_duty'],
])('%s', (_, row, text) => {
  expect(historyDetail(row)).toBe(text);
});

test('somebody came and went by the clock of the hospital', () => {
  // This zone is ten hours ahead of UTC, so 20:02Z reads 06:02 on the following day, wherever the
  // test runs.
  const there = { shiftDefinition: shiftDefinitionOf({ timezone: 'Pacific/Port_Moresby' }) };
  const came = { ...there, clockInAt: '2026-03-10T20:02:00Z' };
  expect(clockedTimes(came)).toBe('06:02 → on shift');
  expect(clockedTimes({ ...came, clockOutAt: '2026-03-11T04:10:00Z' })).toBe('06:02 → 14:10');
});

test('the bar is full where somebody stayed longer, and empty without rostered hours', () => {
  const eight = { shiftStart: '2026-03-10T06:00:00Z', shiftEnd: '2026-03-10T14:00:00Z' };
  // 4 of 8 hours are 50 per cent; 9 of 8 would be 113 and stop at 100.
  expect(historyShare({ ...eight, workedHours: 4 })).toBe(50);
  expect(historyShare({ ...eight, workedHours: 9 })).toBe(100);
  expect(historyShare({ workedHours: 4 })).toBe(0);
});
