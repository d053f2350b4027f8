import { expect, test, vi } from 'vitest';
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
  await tell(0);
  expect(await minutesOff()).toBe(0);
});

test('a form begins with the day of the servers, also where this computer is days behind', async () => {
  vi.resetModules();
  const { noteServerTime } = await import('./serverTime');
  const { today, toIsoDay } = await import('#core/kit/dates');
  const inThreeDays = new Date(Date.now() + 3 * 86_400_000);
  noteServerTime(new Headers({ Date: inThreeDays.toUTCString() }));
  expect(today()).toBe(toIsoDay(inThreeDays));
});
