/*
 * Pins down the rules behind the roster screen, from choosing a period and laying out the grid to
 * the wording of notices and the reading of refusals. Two small builders give a draft period and
 * an open shift, and each test overrides what it is about. Where a function takes the day or the
 * time, the test passes it in. The strip reads the server's clock instead, so its shifts lie
 * either far ahead or long ago.
 */
import { expect, test } from 'vitest';
import { ApiError } from '#core/http/ApiError';
import { addDays } from '#core/kit/dates';
import {
  rosterPeriodOf,
  rosterShiftOf,
  shiftDefinitionOf,
  slotViolationsOf,
} from '../services/rosterRecords';
import {
  brokenRules,
  cellsOf,
  columnsOf,
  firstPeriod,
  gapsIn,
  generatedNotice,
  nextDates,
  nextToLose,
  periodLabel,
  publishedNotice,
  rosterNextStep,
  shortfallLines,
  slotState,
  stripOf,
  weeksOf,
} from './rosterRules';

/**
 * The start date serves as the id, so periods in one test need different starts.
 */
const period = (startDate: string, endDate: string, more: object = {}) =>
  rosterPeriodOf({ _id: startDate, startDate, endDate, status: 'draft', ...more });
/**
 * An open morning place for a nurse, with nobody on it. Fields given by a test replace these.
 */
const slot = (more: object = {}) =>
  rosterShiftOf({
    _id: 's',
    shiftDate: '2030-01-11',
    shiftStart: '2030-01-11T06:00:00Z',
    shiftEnd: '2030-01-11T14:00:00Z',
    shiftDefinitionId: 'AM',
    roleRequired: 'Nurse',
    status: 'open',
    ...more,
  });

test('a unit opens with the period asked for, else with that of today, else with the newest', () => {
  const [past, now, next] = [
    period('2030-01-01', '2030-01-28'),
    period('2030-01-29', '2030-02-25'),
    period('2030-02-26', '2030-03-25'),
  ];
  // The periods go in out of order, so neither today's nor the newest can be found by its
  // position.
  const open = (preferred?: string, day = '2030-02-01') =>
    firstPeriod([past, next, now], preferred, day)?._id;
  expect(open()).toBe(now._id);
  expect(open(past._id)).toBe(past._id);
  // An id that no longer exists is passed over, and no period covers that day, so the latest start
  // wins.
  expect(open('gone', '2031-01-01')).toBe(next._id);
});

// Each row is today, the end of the last period and the start expected. An end before today counts
// as no period at all: even on a Monday the start is the Monday after. An end of today or later is
// followed on the very next day, whatever weekday that is.
test.each([
  // 4 Feb 2030 is a Monday.
  ['2030-02-04', '', '2030-02-11'],
  ['2030-02-04', '2030-02-03', '2030-02-11'],
  ['2030-02-04', '2030-02-04', '2030-02-05'],
  ['2030-02-06', '2030-03-03', '2030-03-04'],
])('on %s, after a period until "%s", the next one begins on %s', (day, last, startDate) => {
  expect(nextDates(last, day)).toEqual({ startDate, endDate: addDays(startDate, 27) });
});

test('a period is named by its days, with the year once where it is one', () => {
  expect(periodLabel(period('2030-01-11', '2030-02-07'))).toBe('11 Jan – 7 Feb 2030');
  expect(periodLabel(period('2029-12-14', '2030-01-10'))).toBe('14 Dec 2029 – 10 Jan 2030');
  // A given name replaces the dates altogether.
  expect(periodLabel(period('2029-12-14', '2030-01-10', { name: 'Festive block' }))).toBe('Festive block');
});

// Status and person can disagree. A person outweighs 'vacated', 'cancelled' outweighs a person,
// and an unknown status without a person counts as open.
test.each([
  [{ status: 'vacated' }, 'freed'],
  [{ status: 'vacated', assignedNurseId: 'n' }, 'filled'],
  [{ status: 'cancelled', assignedNurseId: 'n' }, 'cancelled'],
  [{ status: 'whatever' }, 'open'],
])('a place that is %j is %s', (fields, state) => {
  expect(slotState(slot(fields))).toBe(state);
});

test('weeks begin on Monday, also where a period begins on a Thursday', () => {
  // 10 January 2030 is a Thursday. The first week has the four days up to Sunday and names the
  // 10th as its first, not the Monday before the period.
  const weeks = weeksOf({ startDate: '2030-01-10', endDate: '2030-01-15' });
  expect(weeks.map(({ first, days }) => [first, days.length])).toEqual([
    ['2030-01-10', 4],
    ['2030-01-14', 2],
  ]);
  // Any day sorts after an empty end, so the loop does not run.
  expect(weeksOf({ startDate: '2030-01-10', endDate: '' })).toEqual([]);
});

// Head Nurse sorts before Nurse. Among the nurses the filled places come first, Ana before Bea,
// and the open one closes the cell.
test('a cell has those of one role beside each other, and who is missing behind them', () => {
  const slots = [
    slot({ _id: '1' }),
    slot({ _id: '2', assignedNurseId: 'b', assignedStaffName: 'Bea' }),
    slot({ _id: '3', assignedNurseId: 'h', assignedStaffName: 'Zoe', roleRequired: 'Head Nurse' }),
    slot({ _id: '4', assignedNurseId: 'a', assignedStaffName: 'Ana' }),
  ];
  expect(
    cellsOf(slots)
      .get('2030-01-11 AM')
      ?.map(({ _id }) => _id),
  ).toEqual(['3', '4', '2', '1']);
});

test('the strip counts who is missing, and leaves out what somebody accepted or what is over', () => {
  const issue = (slotId: string, more: object = {}) =>
    slotViolationsOf({ slotId, violations: [{ code: 'MIN_REST', severity: 'hard' }], ...more });
  // Two places break the same rule, but for 'c' somebody accepted it.
  const issues = new Map([issue('b'), issue('c', { wasOverridden: true })].map(each => [each.slotId, each]));
  const cells = stripOf(
    [
      slot({ _id: 'a' }),
      slot({ _id: 'b', assignedNurseId: 'n', shiftDefinitionId: 'PM' }),
      slot({ _id: 'c', assignedNurseId: 'n', shiftDefinitionId: 'N' }),
      slot({ _id: 'd', shiftDefinitionId: 'N', shiftEnd: '2020-01-01T06:00:00Z' }),
    ],
    issues,
  );
  // The night column has no entry at all: 'c' was accepted and 'd' ended in 2020. A cell with
  // nothing to tell is absent, not zero.
  expect([...cells]).toEqual([
    ['2030-01-11 AM', { missing: 1, isBroken: false }],
    ['2030-01-11 PM', { missing: 0, isBroken: true }],
  ]);
});

test('a shift time that was removed stays as a column where the roster has it', () => {
  // No definitions are passed, so the column can come from nothing but the copy that the shift
  // carries. columnsOf doesn't shorten times, so the seconds must be gone from the record already.
  const columns = columnsOf([], [slot({ shiftDefinition: { label: 'Old', startTime: '07:00:00' } })], []);
  expect(columns).toMatchObject([{ _id: 'AM', label: 'Old', startTime: '07:00' }]);
});

test('a column names the times of its shifts, not those of later ones; where they differ each shift does', () => {
  const times = (startTime: string, endTime: string) => ({ shiftDefinition: { startTime, endTime } });
  const definition = shiftDefinitionOf({ _id: 'AM', label: 'Morning', startTime: '07:00', endTime: '19:00' });
  const columns = (...slots: object[]) => columnsOf([definition], slots.map(slot), [])[0];
  // These are the times the shifts were made with; the definition has since moved to 07:00 until
  // 19:00.
  const old = times('06:00', '14:00');
  expect(columns(old, old)).toMatchObject({ startTime: '06:00', endTime: '14:00' });
  expect(columns(old, times('07:00', '19:00'))).toMatchObject({ startTime: '', endTime: '' });
  // A cancelled shift has no say in the times, so the definition's own remain.
  expect(columns({ ...old, status: 'cancelled' })).toMatchObject({ startTime: '07:00' });
});

/**
 * A draft with every place filled. The rows change one or two fields each, then name the step and
 * the keys of both buttons.
 */
const unit = { configured: true, hasPeriod: true, periodStatus: 'draft', slotCount: 9, openCount: 0 };
test.each([
  ['nothing set up', { ...unit, configured: false, hasPeriod: false }, 0, 'setup', undefined],
  ['nothing set up, but a roster that stands', { ...unit, configured: false }, 3, 'publish', undefined],
  ['no period', { ...unit, hasPeriod: false }, 1, 'newPeriod', undefined],
  ['no shifts', { ...unit, slotCount: 0 }, 1, 'generate', undefined],
  ['gaps', { ...unit, openCount: 2 }, 2, 'showGaps', 'publish'],
  ['all filled', unit, 3, 'publish', undefined],
  ['live', { ...unit, periodStatus: 'published' }, 4, undefined, undefined],
  ['live with gaps', { ...unit, periodStatus: 'published', openCount: 1 }, 4, 'showGaps', undefined],
  ['closed', { ...unit, periodStatus: 'closed', openCount: 1 }, 4, undefined, undefined],
])('with %s the next step is clear', (_, situation, step, primary, secondary) => {
  // Everything is allowed here, so a missing button comes from the state of the roster and not
  // from a lack of rights.
  const may = { canGenerate: true, canPublish: true, canCreatePeriod: true };
  const next = rosterNextStep({ ...situation, ...may });
  expect([next.step, next.primary?.key, next.secondary?.key]).toEqual([step, primary, secondary]);
});

test('whoever may not publish reads who does', () => {
  // Once with all filled and once with a gap, as the two texts are built in different branches.
  // The permissions are left out, which counts as not having them.
  for (const openCount of [0, 1]) {
    const next = rosterNextStep({ ...unit, openCount });
    expect(next.text).toContain('An administrator publishes it.');
    expect([next.primary?.key, next.secondary?.key]).not.toContain('publish');
  }
});

test('what generating has come to is one sentence, without what the optimiser always says', () => {
  // 3 new and 2 kept make the 5 in the sentence.
  const result = { slotsCreated: 3, slotsKept: 2, openSlots: 1, placed: 2 };
  // The optimiser's warning repeats what the open count says already. It is dropped, and with no
  // other warning left the notice stays 'info'.
  expect(generatedNotice({ ...result, warnings: ['1 shift could not be filled by the optimizer'] })).toEqual({
    kind: 'info',
    text: '5 shifts on the roster (2 were already there), 2 filled from repeating patterns. 1 shift still needs someone: click it on the roster to pick who works it and see who was considered.',
  });
  // Any other warning is kept as the detail and turns the notice into 'warn', even with every
  // place filled.
  expect(generatedNotice({ ...result, openSlots: 0, warnings: ['No zone.'] })).toMatchObject({
    kind: 'warn',
    detail: 'No zone.',
  });
});

test('a published ward roster says whose beds are still to be given', () => {
  // The count at the start of the warning is read out and worded anew, so a changed beginning
  // would let the raw text through.
  const warnings = ['3 ward assignment(s) created without bed coverage'];
  expect(publishedNotice({ assignedSlots: 9, gaps: 1, warnings }, 'ward', 'Medical Ward')).toEqual({
    kind: 'warn',
    text: 'Published. Everyone on its 9 shifts has been told; 1 still has nobody on it. They also show on Medical Ward’s Coverage.',
    detail: '3 of them have no beds yet: give them beds under Ward Staffing.',
  });
});

/**
 * Refusals are told apart by their body, so the status is the same for all of them.
 */
const refused = (data: object) => new ApiError('Refused', { status: 409, data: { ...data } });

test('a refusal for gaps is a question, and any other is an error', () => {
  const shortfall = Array.from({ length: 15 }, () => ({
    shiftDate: '2030-01-12',
    shift: 'Night',
    missing: 2,
    role: 'Nurse',
  }));
  const found = gapsIn(refused({ gaps: 30, shortfall }))!;
  const lines = shortfallLines(found);
  // 15 gaps give 12 lines and one more line for the remaining 3.
  expect(lines).toHaveLength(13);
  expect([lines[0], lines.at(-1)]).toEqual(['Sat 12 Jan · Night — 2 Nurses short', '…and 3 more']);
  expect(gapsIn(refused({ message: 'Closed' }))).toBeUndefined();
});

// A blocking violation wins over the rule code: the third row has both and still can't be
// overruled. The second shows that the code is enough without any list, and then the message is
// what is read out.
test.each([
  ['a hard rule', { violations: [{ severity: 'hard', message: 'Too little rest.' }] }, 'Too little rest.'],
  ['a code alone', { code: 'ROSTER_RULE_VIOLATION', message: 'Breaks it.' }, 'Breaks it.'],
  [
    'a person in two places',
    { code: 'ROSTER_RULE_VIOLATION', violations: [{ severity: 'blocking', message: 'Elsewhere.' }] },
    undefined,
  ],
  ['anything else', { message: 'This roster is closed' }, undefined],
])('%s can be overruled, or not', (_, body, says) => {
  expect(brokenRules(refused(body))?.says).toBe(says);
});

test('the next to lose their people are those of the shift that begins first', () => {
  // An empty id as the last argument makes a place that nobody has.
  const at = (_id: string, shiftStart: string, assignedNurseId = 'n') =>
    slot({ _id, shiftStart, assignedNurseId });
  const slots = [
    at('later', '2030-01-12T06:00:00Z'),
    at('running', '2030-01-11T06:00:00Z'),
    at('one', '2030-01-11T14:00:00Z'),
    at('two', '2030-01-11T14:00:00Z'),
    at('open', '2030-01-11T13:00:00Z', ''),
  ];
  // At 08:00 'running' has begun and stays out. 'open' begins soonest, at 13:00, but nobody can
  // lose it, so it must not set the time. Both shifts at 14:00 are returned.
  const losing = nextToLose(slots, Date.parse('2030-01-11T08:00:00Z'));
  expect(losing.map(({ _id }) => _id)).toEqual(['one', 'two']);
});
