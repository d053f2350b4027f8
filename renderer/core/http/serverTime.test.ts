/*
 * Feeds Date headers to the clock reckoning and reads back the corrected time; since the
 * difference lives in module variables, each test resets the modules before importing them.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import '#core/offline/testing/device';

test('loaded anew while no server answers, a page still knows that its clock is wrong', async () => {
  const open = async () => {
    vi.resetModules();
    return import('./serverTime');
  };
  const minutesOff = async () =>
    Math.round(Math.abs((await open()).serverNow().getTime() - Date.now()) / 60_000);
  const ahead = 5 * 3_600_000;
  const tell = async (by: number) =>
    (await open()).noteServerTime(new Headers({ Date: new Date(Date.now() + by).toUTCString() }));
  expect(await minutesOff()).toBe(0);
  await tell(-ahead);
  expect(await minutesOff()).toBe(300);
  // A right clock must still be written here, because the stored 300 minutes would otherwise
  // return at the next opening.
  await tell(0);
  expect(await minutesOff()).toBe(0);
});

test('a form begins with the day of the servers, also where this computer is days behind', async () => {
  vi.resetModules();
  const { noteServerTime } = await import('./serverTime');
  // Imported after the reset as well, so that it is the same copy that followClock was given.
  const { today, toIsoDay } = await import('#core/kit/dates');
  const inThreeDays = new Date(Date.now() + 3 * 86_400_000);
  noteServerTime(new Headers({ Date: inThreeDays.toUTCString() }));
  expect(today()).toBe(toIsoDay(inThreeDays));
});

test('an answer that was long on its way sets no clock back', async () => {
  vi.resetModules();
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-03-05T09:00:00Z') });
  onTestFinished(() => void vi.useRealTimers());
  const { noteServerTime, serverAhead } = await import('./serverTime');
  // The first answer gives -3000 ms, the second raises it to -1000, which is within PRECISION_MS
  // and counts as 0.
  for (const seconds of [3, 1])
    noteServerTime(new Headers({ Date: new Date(Date.now() - seconds * 1_000).toUTCString() }));
  expect(serverAhead()).toBe(0);
});
