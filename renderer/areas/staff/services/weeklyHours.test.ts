/*
 * Pins how the usual week of a person is turned into shift kinds, stored days and duty at a given
 * moment. Most cases go through resolveDayShift, directly or by way of the duty checks, so the
 * order in which it consults its sources is what they guard. Moments are built in local time,
 * which is also how the checks read them.
 */
import { expect, test } from 'vitest';
import {
  classifyShiftBlock,
  isOnDutyNow,
  isStillOnNight,
  isWithinHours,
  normalizeAvailability,
  resolveDayShift,
  todayDayKey,
} from './weeklyHours';

// A known name beats the times: "24hours" from 08:00 to 12:00 stays 24h. Otherwise only the hour
// of the start decides, so 16:59 is still afternoon, and a missing start counts as 9, a morning.
test.each([
  [{ shift: 'custom', startTime: '00:00', endTime: '23:59' }, '24h'],
  [{ startTime: '07:00', endTime: '07:00' }, '24h'],
  [{ shift: '24hours', startTime: '08:00', endTime: '12:00' }, '24h'],
  [{ shift: 'Night', startTime: '08:00' }, 'night'],
  [{ startTime: '16:59' }, 'afternoon'],
  [{ startTime: '17:00' }, 'evening'],
  [{ startTime: '05:00' }, 'night'],
  [{}, 'morning'],
])('%j is a shift of the kind %s', (block, code) => expect(classifyShiftBlock(block)).toBe(code));

const block = (startTime: string, endTime: string) => ({ shift: 'custom', startTime, endTime });
const MORNING = block('08:00', '12:00');
const weekdays = ['Monday', 'Tuesday'];

// Each row gives the entry first and the staff record second, always resolved for Monday.
test.each([
  ['leave goes before hours', { week: { monday: { onLeave: true, blocks: [MORNING] } } }, {}, 'leave'],
  [
    'two stretches',
    {},
    { availability: { monday: { blocks: [MORNING, block('18:00', '21:00')] } } },
    'split',
  ],
  [
    'an empty day of somebody who usually works',
    { week: { monday: { blocks: [] } } },
    { workingDays: weekdays },
    'off',
  ],
  [
    'rows that begin on Monday with 1',
    {},
    { shifts: [{ dayOfWeek: 1, shift: 'night', startTime: '20:00', endTime: '06:00' }] },
    'night',
  ],
  [
    'rows of the week, of somebody whose record has none',
    { shifts: [{ dayOfWeek: 1, shift: 'night', startTime: '20:00', endTime: '06:00' }] },
    { shifts: [] },
    'night',
  ],
  ['the word alone', { week: { monday: 'off' } }, { workingDays: weekdays }, 'off'],
  [
    'a free day of somebody who usually works then',
    { week: { monday: 'off' } },
    { availability: { monday: { blocks: [MORNING] } } },
    'off',
  ],
  ['an older record', {}, { availability: { monday: { enabled: true, shift: 'evening' } } }, 'evening'],
  ['nothing known', {}, {}, 'morning'],
  ['not one of the working days', {}, { workingDays: ['Friday'] }, 'off'],
])('%s', (_what, entry, staff, code) => {
  expect(resolveDayShift(entry as object, staff as object, 'monday').code).toBe(code);
});

test('Sunday is 7 or 0 in rows', () => {
  for (const dayOfWeek of [7, 0]) {
    const shifts = [{ dayOfWeek, startTime: '08:00', endTime: '12:00' }];
    // Without a matching row Sunday would be off, since only the first five days are worked by
    // default; so morning proves that the row was found.
    expect(resolveDayShift(undefined, { shifts } as object, 'sunday', 6).code).toBe('morning');
  }
});

test('a night is duty until midnight of its day, the one pair of hours also after it', () => {
  const night = {
    availability: { wednesday: { blocks: [block('22:00', '06:00')] }, thursday: { blocks: [] } },
  };
  const at = (day: number, hour: number, minute = 0) => new Date(2026, 0, day, hour, minute); // 7 January is a Wednesday
  expect(todayDayKey(at(7, 12))).toEqual({ key: 'wednesday', index: 2 });
  // The end 06:00 becomes 1800 minutes, so 23:30 (1410) is covered. At 02:00 Thursday's own empty
  // list is asked.
  expect([at(7, 23, 30), at(8, 2), at(7, 21)].map(each => isOnDutyNow({}, night, each))).toEqual([
    true,
    false,
    false,
  ]);
  // Looks at the day before: 02:00 on Thursday belongs to Wednesday's night, 06:00 is already past
  // its end, and Tuesday has no night.
  expect([at(8, 2), at(8, 6), at(7, 2)].map(each => isStillOnNight(night, each))).toEqual([
    true,
    false,
    false,
  ]);
  expect([at(7, 23, 30), at(8, 7), at(8, 12)].map(each => isWithinHours('20:00', '08:00', each))).toEqual([
    true,
    true,
    false,
  ]);
});

test('a day without blocks is stored as off, and what is no block is left out', () => {
  const { monday, tuesday } = normalizeAvailability({
    monday: { enabled: true, shift: 'morning', startTime: '08:00', endTime: '14:00' },
    tuesday: { blocks: [{ startTime: '10:00', endTime: '12:00', colour: 'red' }, { startTime: '13:00' }] },
  });
  // Times beside a missing list of blocks are dropped, not turned into a block.
  expect(monday).toEqual({ enabled: false, blocks: [], shift: 'off', startTime: '', endTime: '' });
  expect(tuesday).toMatchObject({
    enabled: true,
    shift: 'custom',
    endTime: '12:00',
    blocks: [block('10:00', '12:00')],
  });
});
