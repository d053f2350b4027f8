import { expect, onTestFinished, test } from 'vitest';
import { followHospital } from '#core/kit/dates';
import { shiftHoursText } from './shiftTexts';

test('a shift has the hours of the roster, whatever zone this computer is set to', () => {
  // The hospital's clock is shared by the whole module, so the plain one is put back when the test
  // ends. A bare "14:00" must come out unshifted.
  followHospital(moment => new Date(moment.getTime() + 8 * 3_600_000));
  onTestFinished(() => followHospital(moment => moment));
  expect(shiftHoursText({ startsAt: '2027-01-03T06:00', endsAt: '2027-01-03T14:00' })).toBe('14:00 – 22:00');
  expect(shiftHoursText({ startsAt: '14:00', endsAt: '22:00' })).toBe('14:00 – 22:00');
});
