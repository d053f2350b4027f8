/*
 * Checks which shifts a sick call covers, which day and extent the report gets, and what the nurse
 * is told beforehand. Nights around two in the morning and beds without a rostered shift are the
 * cases where calendar day and working day part.
 */
import { expect, test } from 'vitest';
import { shiftsToCallOff, sickDay, sickQuestion, sickReport } from './sickRules';

/**
 * The definition id defaults to the shift's own id, so shifts differ in kind unless a test says
 * otherwise. A shift from 22:00 with 8 hours ends at 06:00 on the next day.
 */
const shift = (_id: string, day: string, from: string, hours: number, shiftDefinitionId = _id) => {
  const start = new Date(`${day}T${from}`);
  const end = new Date(start.getTime() + hours * 3_600_000);
  return {
    _id,
    shiftDate: day,
    shiftStart: start.toISOString(),
    shiftEnd: end.toISOString(),
    shiftDefinitionId,
  };
};

test('at two in the morning both nights can be meant, and only the chosen one is reported', () => {
  const [now, coming] = [
    shift('a', '2026-03-09', '22:00', 8, 'N'),
    shift('b', '2026-03-10', '22:00', 8, 'N'),
  ];
  // Neither of today nor begun, so it must not be offered.
  const later = shift('c', '2026-03-11', '22:00', 8, 'N');
  const meant = shiftsToCallOff([now, coming, later], new Date('2026-03-10T02:00'));
  expect(meant).toEqual([now, coming]);
  // The other night begins on 10 March. Keeping it leaves 9 March a whole day, as no shift of that
  // day is kept.
  expect(sickReport([now], meant, '2026-03-10')).toMatchObject({
    startDate: '2026-03-09',
    endDate: '2026-03-09',
    wholeDay: true,
  });
  // Of beds that stand on no roster, those of now.
  expect(sickDay(new Date('2026-03-10T02:00'), true)).toBe('2026-03-09');
  expect(sickDay(new Date('2026-03-10T02:00'), false)).toBe('2026-03-10');
});

test('of two shifts on one day one can be kept', () => {
  const both = [shift('a', '2026-03-10', '06:00', 8), shift('b', '2026-03-10', '14:00', 8)];
  // The shift from 06:00 is kept on the same day, so the report has to name the one given up.
  expect(sickReport([both[1]!], both, '2026-03-10')).toMatchObject({
    wholeDay: false,
    shiftDefinitionIds: ['b'],
  });
  expect(sickReport(both, both, '2026-03-10')).not.toHaveProperty('shiftDefinitionIds');
  // Without a shift the day passed in serves as start and end.
  expect(sickReport([], [], '2026-03-10')).toMatchObject({ startDate: '2026-03-10', wholeDay: true });
});

test('whoever has worked this morning, or has beds without a roster, is not told that nothing needs covering', () => {
  expect(sickQuestion(0, '2026-03-10', { beds: 8 })).toMatch(/^You have 8 beds now,/);
  // Beds left out mean unknown, which is not the same as 0: she is still asked to hand over.
  expect(sickQuestion(0, '2026-03-10')).toMatch(
    /^You are not rostered today\. Your beds could not be looked up/,
  );
  expect(sickQuestion(0, '2026-03-10', { hadShift: true, beds: 0 })).toMatch(
    /^You are not rostered today any more, so nothing needs covering/,
  );
});

// The three counts take different branches, and the advice on beds has to be in each of them.
test.each([1, 2, undefined])('whoever has beds now hands over, also with %s shifts to call off', count => {
  expect(sickQuestion(count, '2026-03-10', { beds: 8 })).toMatch(/You have 8 beds now: hand/);
  expect(sickQuestion(count, '2026-03-10', { beds: 0 })).not.toMatch(/beds/);
  expect(sickQuestion(count, '2026-03-10')).toMatch(/Your beds could not be looked up: .*hand/);
});
