/*
 * Checks that `greenwichDays` names both Greenwich days that one local day touches, by switching
 * the time zone of the process for each case.
 */
import { afterEach, expect, test } from 'vitest';
import { greenwichDays } from './surveillanceDays';

const own = process.env.TZ;
afterEach(() => {
  // Assigning undefined to an entry of `process.env` would store the text "undefined", so a zone
  // that was not set has to be deleted.
  if (own === undefined) delete process.env.TZ;
  else process.env.TZ = own;
});

// Port Moresby is ten hours ahead: its 31 December runs from 14:00 on the 30th to 13:59:59 on the
// 31st in Greenwich. New York is five hours behind in winter, so its day ends at 04:59:59 on 1
// January.
test.each([
  ['Pacific/Port_Moresby', ['2026-12-30', '2026-12-31']],
  ['America/New_York', ['2026-12-31', '2027-01-01']],
  ['UTC', ['2026-12-31', '2026-12-31']],
])('a search of today misses nothing of it in %s', (zone, days) => {
  // Has to come before the call, which reads local midnight in the zone then set.
  process.env.TZ = zone;
  expect(greenwichDays('2026-12-31', '2026-12-31')).toEqual(days);
});
