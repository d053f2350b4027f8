/*
 * Checks the planning rules of the roster as plain functions: candidates, repeating lines, on-call
 * days, uncovered shifts and leave. The records come from the same builders that the services
 * offer, so a test names just the fields it is about and the builder supplies the rest. Dates lie
 * in 2030 and the day or time is passed in where a rule depends on it, which keeps the results the
 * same whenever the tests run.
 */
import { expect, test } from 'vitest';
import { leaveRequestOf } from '../services/leaveRequest';
import { morningOf, onCallDay } from '../services/onCallDay';
import {
  candidateOf,
  leaveImpactOf,
  lineAssignmentOf,
  onCallEntryOf,
  uncoveredShiftOf,
} from '../services/rosterRecords';
import { groupCandidates, mayBeOverruled } from './candidateRules';
import { decidedNotice, emptyShifts, isPast, leaveDates, leaveInOrder } from './leaveRules';
import {
  gridToPattern,
  lineSummary,
  memberPosition,
  mondayOfWeek,
  patternToGrid,
  resizeGrid,
} from './lineRules';
import { onCallLine } from './onCallRules';
import { noShowResult, reasonLabel, startsIn, uncoveredHeading } from './uncoveredRules';

/**
 * The name doubles as the id, so 'Present' can be passed as the one who has the shift. Each rule
 * is a pair of code and severity.
 */
const candidate = (fullName: string, eligible: boolean, ...rules: [code: string, severity: string][]) =>
  candidateOf({
    nurseId: fullName,
    fullName,
    eligible,
    violations: rules.map(([code, severity]) => ({ code, severity, message: code })),
  });

test('people are free, free in another role, or not available; whoever has the shift is none of them', () => {
  const people = [
    candidate('Tired Eve', true, ['MAX_HOURS', 'warning']),
    candidate('Ana', true),
    candidate('Midwife Bea', true, ['ROLE_MISMATCH', 'warning']),
    candidate('Cathy', false, ['MIN_REST', 'hard']),
    candidate('Dora', false, ['MIN_REST', 'hard'], ['DOUBLE_BOOKED', 'blocking']),
    candidate('Present', true),
  ];
  // The three groups come back as names in a fixed order: free, other role, not available.
  const names = (search = '') => {
    const { free, otherRole, notAvailable } = groupCandidates(people, 'Present', search);
    return [free, otherRole, notAvailable].map(group => group.map(({ fullName }) => fullName));
  };
  // Eve was put in first but has a warning and did not volunteer, so Ana overtakes her. Bea's role
  // mismatch moves her to the second group instead of counting as a doubt.
  expect(names()).toEqual([['Ana', 'Tired Eve'], ['Midwife Bea'], ['Cathy', 'Dora']]);
  // The search narrows all three groups, and finds Cathy although she can't work the shift.
  expect(names('cath')).toEqual([[], [], ['Cathy']]);
  // Dora has a hard rule as well as a blocking one; the single blocking one is enough to rule out
  // a reason.
  expect(people.filter(mayBeOverruled).map(({ fullName }) => fullName)).not.toContain('Dora');
});

test('a line cut short loses its last weeks for good', () => {
  // One cell at the end of the first week and one at the start of the third: a cut to two weeks
  // has to keep the first and lose the second.
  const pattern = [
    { week: 0, dayOfWeek: 6, shiftDefinitionId: 'AM' },
    { week: 2, dayOfWeek: 0, shiftDefinitionId: 'N' },
  ];
  const grid = patternToGrid(pattern, 4);
  expect(gridToPattern(grid)).toEqual(pattern);
  // Growing back to four weeks adds empty rows, so the night shift of week 2 does not return.
  expect(gridToPattern(resizeGrid(resizeGrid(grid, 2), 4))).toEqual(pattern.slice(0, 1));
  expect(lineSummary({ pattern: pattern.slice(1), cycleWeeks: 1 })).toBe('1 shift every week');
});

test('a week is that of its Monday, and people on a line are offset by weeks', () => {
  // 6 Feb 2030 is a Wednesday, 10 Feb a Sunday.
  expect([mondayOfWeek('2030-02-06'), mondayOfWeek('2030-02-10')]).toEqual(['2030-02-04', '2030-02-04']);
  // The anchors lie 0, 2 and 4 weeks after the first. In a cycle of four the last one has come
  // round to week 1.
  const members = ['2030-02-04', '2030-02-18', '2030-03-04'].map(anchorDate =>
    lineAssignmentOf({ anchorDate }),
  );
  expect(members.map(member => memberPosition(member, members, 4))).toEqual([
    'starts on week 1',
    'starts on week 3',
    'starts on week 1',
  ]);
});

test('until the first morning shift whoever was on call last evening is rung', () => {
  // No morning is passed, so the change of day falls at 06:00: 05:59 still belongs to the 4th,
  // 06:00 to the 5th.
  const at = (time: string) => onCallDay(new Date(`2030-02-05T${time}`));
  expect([at('02:10'), at('05:59'), at('06:00'), at('23:00')]).toEqual([
    '2030-02-04',
    '2030-02-04',
    '2030-02-05',
    '2030-02-05',
  ]);
  const shift = (startTime: string, isNight = false) => ({ startTime, isNight });
  // The earliest start is 08:00, though it stands third in the list. With it 07:59 still counts as
  // the evening before, where the usual 06:00 would already have given the 5th.
  const morning = morningOf([shift('20:00', true), shift('14:00'), shift('08:00'), shift('09:00')]);
  expect(onCallDay(new Date('2030-02-05T07:59'), morning)).toBe('2030-02-04');
  expect(morningOf([])).toBe('06:00');
  const entry = onCallEntryOf({ staffId: 's', tier: 7, role: 'Surgeon', status: 'called_out', unitId: 'w' });
  expect(onCallLine(entry, new Map([['w', 'Theatre 1']]))).toBe('Tier 7 · Surgeon · Theatre 1 · called in');
});

test('uncovered shifts say how many were lost, and how soon they begin', () => {
  const row = (reason: string, slaTier: string) => uncoveredShiftOf({ slotId: 's', reason, slaTier });
  // Only the first of the two had been filled before, and the same one is critical; the heading
  // counts each of these apart from the total.
  const rows = [row('NO_SHOW', 'critical'), row('UNKNOWN', 'planned')];
  expect(uncoveredHeading(rows, 'unit')).toBe(
    '2 uncovered shifts on this unit in the next 28 days · 1 freed after being filled · 1 needs attention now',
  );
  expect(rows.map(reasonLabel)).toEqual(['Nobody turned up', 'Never filled']);
  // Hours go in. 47 is still told in hours, while 50 is told as 2 days.
  expect([-1, 47, 50].map(startsIn)).toEqual(['Already started', 'Starts in 47h', 'Starts in 2 days']);
  expect([0, 1].map(noShowResult)).toEqual([
    'No unattended shifts found.',
    '1 shift nobody clocked in for has been freed and added below.',
  ]);
});

const leave = (_id: string, startDate: string, more: object = {}) =>
  leaveRequestOf({ _id, startDate, endDate: startDate, status: 'pending', ...more });

test('leave that empties a shift is decided on first', () => {
  // 'a' has no entry on purpose: an unknown impact has to come after a thin one.
  const impacts: Record<string, string> = { b: 'thin', c: 'critical', d: 'critical' };
  const requests = [
    leave('decided', '2030-01-01', { status: 'approved' }),
    leave('a', '2030-01-02'),
    leave('b', '2030-01-03'),
    leave('d', '2030-01-05'),
    leave('c', '2030-01-04'),
  ];
  const impactOf = ({ _id }: { _id: string }) => leaveImpactOf({ worstSeverity: impacts[_id] });
  // 'c' and 'd' are equally bad, so the earlier start decides, although 'd' stands first in the
  // input. 'decided' starts before all of them and still comes last, as it no longer waits.
  expect(leaveInOrder(requests, impactOf).map(({ _id }) => _id)).toEqual(['c', 'd', 'b', 'a', 'decided']);
  // The thin shift must be left out, and the one without a role must end without a colon.
  const shifts = [
    { shiftDate: '2030-01-04', shiftLabel: 'Night', roleRequired: 'Nurse', severity: 'critical' },
    { shiftDate: '2030-01-05', shiftLabel: 'Night', severity: 'thin' },
    { shiftDate: '2030-01-06', shiftLabel: 'On call', severity: 'critical' },
  ];
  expect(emptyShifts(leaveImpactOf({ shifts }))).toEqual(['Fri 4 Jan, Night: Nurse', 'Sun 6 Jan, On call']);
});

test('leave is worded by its days, and one that is over is past', () => {
  const [one, three] = [leave('a', '2030-03-03'), leave('b', '2030-03-03', { endDate: '2030-03-05' })];
  expect([leaveDates(one), leaveDates(three)]).toEqual([
    '3 Mar 2030 · 1 day(s)',
    '3 Mar 2030 → 5 Mar 2030 · 3 day(s)',
  ]);
  // The last day itself is not past yet; the day after is.
  expect([isPast(three, '2030-03-05'), isPast(three, '2030-03-06')]).toEqual([false, true]);
  expect(decidedNotice('approved', 2)).toMatchObject({ kind: 'warn' });
  // toEqual passes over properties that are undefined, so this also holds with a detail key that
  // has no value.
  expect(decidedNotice('rejected', 0)).toEqual({ kind: 'info', text: 'Request rejected.' });
});
