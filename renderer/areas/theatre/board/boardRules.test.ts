/*
 * Checks the pure rules of the board without rendering anything: figures, pages of the wall, texts
 * for age and duration, and the turn of an emergency. Entries go through the same service
 * functions that shape the real answers, so sparse objects are enough as input.
 */
import { expect, test } from 'vitest';
import { boardEntryOf, emergencySlotOf } from '../services/theatreRecords';
import {
  boardFigures,
  elapsedText,
  initialsOf,
  slotText,
  staleText,
  wallClock,
  wallPage,
} from './boardRules';

/**
 * Nine theatres, one more than fits on a wall page. Only the first is occupied; the last stands in
 * another category, so that paging has to run across sections.
 */
const theatres = Array.from({ length: 9 }, (_, index) =>
  boardEntryOf({
    theatreId: `t${index}`,
    category: index === 8 ? 'emergency' : 'general',
    status: index === 0 ? 'occupied' : 'idle',
    ...(index === 0 && { currentBooking: { _id: 'b' }, cases: [{ _id: 'b' }, { _id: 'c' }] }),
  }),
);

test('the running case counts once, though the day of its theatre lists it too', () => {
  expect(boardFigures(theatres)).toEqual({ theatres: 9, inProgress: 1, available: 8, closed: 0, cases: 2 });
});

test('a wall shows eight theatres, then the rest, and begins again when theatres go away', () => {
  // Adds up the theatres over all sections of a page. Nine make two pages of 8 and 1, and page 2
  // does not exist, so it shows page 0 with 8 again.
  const shown = (page: number) => wallPage(theatres, page).sections.flatMap(([, own]) => own).length;
  expect([shown(0), shown(1), shown(2)]).toEqual([8, 1, 8]);
  // Eight theatres fit on one page, so a request for page 1 is answered with page 0.
  expect(wallPage(theatres.slice(1), 1)).toMatchObject({ pages: 1, page: 0 });
  expect(wallPage([], 0)).toEqual({ pages: 1, page: 0, sections: [] });
});

test('a wall that everybody passes names nobody, and says how old it is', () => {
  expect(['Mere Tavita Lealaiauloto', 'sione', ' '].map(initialsOf)).toEqual(['M.L.', 'S.', '--']);
  const now = Date.parse('2026-03-04T14:30:15');
  const ago = (seconds: number) => now - seconds * 1000;
  expect(elapsedText('2026-03-04T13:15:15', now)).toBe('1h 15m');
  expect(elapsedText('soon', now)).toBe('');
  expect(wallClock(new Date(now))).toBe('Wed, Mar 4, 02:30:15 PM');
  expect(staleText(ago(59), false, now)).toBe('');
  expect(staleText(ago(90), false, now)).toMatch(/90 seconds ago$/);
  expect(staleText(ago(5), true, now)).toMatch(/5 seconds ago$/);
  // 72,000 seconds are 1,200 minutes, which is past the limit of 120 minutes and is therefore told
  // in hours.
  expect(staleText(ago(20 * 3600), true, now)).toMatch(/20 hours ago$/);
  // A load time of 0 means that none is known: silent for live data, a warning for a copy.
  expect([staleText(0, false, now), staleText(0, true, now)]).toEqual(['', expect.stringMatching(/nobody/)]);
});

test('an emergency learns when its turn comes', () => {
  // Must be the real current day, because slotText puts a date before the time on any other day.
  const today = new Date();
  today.setHours(14, 5, 0, 0);
  expect(slotText(emergencySlotOf({ immediate: true }))).toBe('Now — theatre free');
  expect(slotText(emergencySlotOf({}))).toBe('Queued');
  expect(slotText(emergencySlotOf({ slottedAt: today.toISOString() }))).toBe('02:05 PM');
});
