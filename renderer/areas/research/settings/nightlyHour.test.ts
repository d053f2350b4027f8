import { expect, test } from 'vitest';
import { toLocalHour, toUtcHour } from './nightlyHour';

/** A clock so many hours ahead of UTC. */
const clock = (hours: number) => ({ getTimezoneOffset: () => -60 * hours }) as Date;

test('two at night in Port Moresby is an hour of the UTC day before, and comes back as two', () => {
  expect(toUtcHour(2, clock(10))).toBe(16);
  for (const zone of [-9, 0, 5.5, 13])
    for (let hour = 0; hour < 24; hour++)
      expect(toLocalHour(toUtcHour(hour, clock(zone)), clock(zone))).toBe(hour);
});
