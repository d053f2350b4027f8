/*
 * Checks the rules behind the typed inputs as plain functions, with no page rendered: masks,
 * checks of entries, the message on leaving a box, password padding, labels of people and the
 * question about an unusual moment. The date cases go through the same steps as an entry does:
 * maskDate shapes the digits, checkEntry judges them and leavingMessage words what happens to an
 * unfinished one. Upper bounds that depend on the clock are computed from today() or lie a century
 * ahead, so that the tests do not age.
 */
import { describe, expect, test } from 'vitest';
import { addDays, localMoment, today } from '#core/kit/dates';
import { checkEntry, dateRules, maskDate, quotedDate, shownDate } from './dateInputRules';
import { roomForButton } from './passwordPadding';
import { defaultLabel, staffDisplayName } from './staffDirectory';
import { askAboutMoment, maskTime, momentRules, timeRules } from './timeInputRules';
import { leavingMessage } from './typedEntry';

describe('a typed date', () => {
  // Only digits count and they are cut at eight, from the left. In the third case 3051984 and 1200
  // run together to 30519841, hence day 30, month 51: the mask does not judge, that is left to
  // checkEntry.
  test.each([
    ['3', '3'],
    ['0305', '03 / 05'],
    ['born 3-05-1984 12:00', '30 / 51 / 9841'],
    ['03 / 05 / 19845', '03 / 05 / 1984'],
  ])('%s is masked as %s', (typed, masked) => expect(maskDate(typed)).toBe(masked));

  // A wrong day or month is told as soon as its two digits are there, so "1513" fails on month 13
  // without a year. The last case is a real date of a year past the 1800 floor, so it gets as far
  // as the comparison with min.
  test.each([
    ['32', 'Day must be 01–31 (DD/MM/YYYY).'],
    ['00', 'Day must be 01–31 (DD/MM/YYYY).'],
    ['1513', 'Month must be 01–12 — the format is DD/MM/YYYY.'],
    ['29022023', "29/02/2023 isn't a real date."],
    ['31042020', "31/04/2020 isn't a real date."],
    ['31121899', "Can't be before 01/01/1900."],
  ])('%s gets a message', (entry, message) => {
    expect(checkEntry(entry, { min: '1900-01-01' })).toEqual({ message });
  });

  test('is reported once it is whole, and not before', () => {
    expect(checkEntry('29 / 02 / 2024', {})).toEqual({ value: '2024-02-29' });
    expect(checkEntry('29 / 02 / 202', {})).toEqual({ state: 'incomplete' });
  });

  test('ends today, unless the caller says otherwise', () => {
    const tomorrow = addDays(today(), 1);
    const message = `Can't be after ${quotedDate(today())}.`;
    expect(checkEntry(shownDate(tomorrow), {})).toEqual({ message });
    // An empty max is not undefined, so latestOf returns it as it is and the comparison with the
    // latest date is skipped.
    expect(checkEntry(shownDate(tomorrow), { max: '' })).toEqual({ value: tomorrow });
  });

  test('that is left unfinished says which date stays', () => {
    const message = 'Enter the full date as DD/MM/YYYY.';
    // "12 / 0" has three digits: the day is valid and the month is not judged yet, which makes it
    // incomplete and not wrong.
    expect(leavingMessage('12 / 0', dateRules({}), '2024-05-03')).toBe(`${message} Kept 03/05/2024.`);
    expect(leavingMessage('12 / 0', dateRules({}))).toBe(message);
    expect(leavingMessage('', dateRules({}), '2024-05-03')).toBe('');
  });

  test('shows the calendar date of a value that the server sent as midnight', () => {
    expect(shownDate('1984-05-03T00:00:00.000Z')).toBe('03 / 05 / 1984');
    expect(shownDate('about 1960')).toBe('about 1960');
  });
});

describe('a typed time', () => {
  test.each([
    ['9', '09'],
    ['905', '09:05'],
    ['9:05', '09:05'],
    ['2305', '23:05'],
    ['1:', '01'],
    ['123', '12:3'],
  ])('%s is masked as %s', (typed, masked) => expect(maskTime(typed)).toBe(masked));

  test.each([
    ['24', { message: 'Hours go from 00 to 23.' }],
    ['12:6', { message: 'Minutes go from 00 to 59.' }],
    ['12:5', { state: 'incomplete' }],
    ['00:00', { value: '00:00' }],
  ])('%s means %j', (entry, check) => expect(timeRules.check(entry)).toEqual(check));

  test('with its day is one entry, and no later than now unless the caller says so', () => {
    const planned = momentRules({ max: '' });
    expect(planned.mask('050420260905')).toBe('05 / 04 / 2026, 09:05');
    expect(planned.check('05 / 04 / 2026')).toEqual({ state: 'incomplete' });
    expect(planned.check('05 / 04 / 2126, 09:05')).toEqual({ value: '2126-04-05T09:05' });
    expect(momentRules({}).check('05 / 04 / 2126, 09:05')).toEqual({ message: "Can't be in the future." });
    expect(planned.typed('2026-04-05T09:05')).toBe('05 / 04 / 2026, 09:05');
    expect(planned.shown('2026-04-05T09:05')).toBe('5 Apr 2026, 09:05');
    // The month of the Date constructor counts from 0, so 3 is April. Midnight must come out as
    // 00:00 of the same day.
    expect(localMoment(new Date(2026, 3, 5, 0, 0))).toBe('2026-04-05T00:00');
  });
});

test.each([
  [{ paddingRight: 12 }, { paddingRight: 40 }],
  [{ paddingRight: 52 }, { paddingRight: 52 }],
  [{ padding: 8 }, { paddingTop: 8, paddingBottom: 8, paddingLeft: 8, paddingRight: 40 }],
  [
    { padding: '1px 60px 3px', color: 'red' },
    { color: 'red', paddingTop: '1px', paddingBottom: '3px', paddingLeft: '60px', paddingRight: 40 },
  ],
])('a password box with %o keeps room for its button', (given, expected) => {
  // Top, horizontal and bottom of the shorthand are spread over the single sides. Only a numeric
  // paddingRight can exceed the 40 pixels, so the 60px of the last case goes to the left side
  // alone.
  expect(roomForButton(given)).toEqual(expected);
});

test('people without a full name are still told apart', () => {
  expect(defaultLabel({ lastName: 'Kila', name: 'R. Kila' })).toBe('Kila');
  expect(defaultLabel({ email: 'rose@example.org' })).toBe('rose@example.org');
  expect(staffDisplayName({ displayName: 'Ward 3 desk', username: 'ward3' })).toBe('Ward 3 desk');
  expect(staffDisplayName({})).toBe('—');
});

test.each([
  ['2026-01-01T08:00', '1 Jan 2026, 08:00? That is 12 months ago.'],
  ['2026-12-31T23:50', ''],
  ['2026-05-01T08:00', ''],
  ['2028-01-01T08:00', '1 Jan 2028, 08:00? That is in 12 months.'],
  ['2099-01-01T12:00', '1 Jan 2099, 12:00? That is in 72 years.'],
])('a moment of %s on New Year’s Day of 2027 asks "%s"', (moment, question) => {
  // The present is handed in, so the answers do not depend on the day of the run. Eight months
  // back, as in the third case, asks nothing, while twelve months either way does.
  expect(askAboutMoment(moment, new Date('2027-01-01T09:00'))).toBe(question);
});
