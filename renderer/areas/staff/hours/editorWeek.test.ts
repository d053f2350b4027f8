/*
 * Checks the way from a stored record to the editor's week and back to what is handed on, above
 * all where a record is old, incomplete or has no working day.
 */
import { expect, test } from 'vitest';
import { dayOfBlocks, WEEK } from '../services/weeklyHours';
import { asOnMonday, editorResult, editorWeek, presetBlock } from './editorWeek';

/**
 * Two spellings of a day on purpose, as days are matched by their first three letters.
 */
const LEGACY = { workingDays: ['Monday', 'tue'], startTime: '', endTime: '', timing: '' };

test('somebody with one pair of times opens with these times on their days', () => {
  // These times fit no preset, night being 21:00 to 06:00, so the block is custom.
  const week = editorWeek({ ...LEGACY, startTime: '20:00', endTime: '08:00' });
  expect(week.monday).toEqual([{ shift: 'custom', startTime: '20:00', endTime: '08:00' }]);
  expect([week.tuesday.length, week.wednesday.length]).toEqual([1, 0]);
  expect(editorWeek({ ...LEGACY, timing: 'Night (8PM - 8AM)' }).monday[0]!.shift).toBe('night');
});

test('a week of which a day is missing is not taken for one with a day off', () => {
  const full = Object.fromEntries(WEEK.map(day => [day, dayOfBlocks([])]));
  const split = dayOfBlocks([presetBlock('morning'), presetBlock('evening')]);
  expect(editorWeek({ ...LEGACY, availability: { ...full, friday: split } })).toMatchObject({
    monday: [],
    friday: [{ shift: 'morning' }, { shift: 'evening' }],
  });
  const { sunday, ...six } = full;
  // Without Sunday the stored days are set aside and the usual hours count, which give Monday one
  // block instead of none.
  expect(editorWeek({ ...LEGACY, availability: six }).monday).toHaveLength(1);
});

test('what is handed on: the first hours of the week, and every day', () => {
  const off = Object.fromEntries(WEEK.map(day => [day, []])) as never as ReturnType<typeof editorWeek>;
  const tuesday = { ...off, tuesday: [{ shift: 'custom', startTime: '00:00', endTime: '23:59' }] };
  // The times decide before the name does: the block is called custom, yet becomes "24 Hours".
  expect(editorResult(tuesday)).toMatchObject({ workingDays: ['Tuesday'], timing: '24 Hours' });
  const none = editorResult(off);
  expect([none.workingDays.length, none.timing, none.availability.monday!.enabled]).toEqual([
    5,
    'Custom',
    false,
  ]);
  // The same object, not an equal one, because the editor tells unsaved changes by identity.
  expect(asOnMonday(tuesday)).toBe(tuesday);
});
