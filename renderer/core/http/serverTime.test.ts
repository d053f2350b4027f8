import { expect, test, vi } from 'vitest';
import '#core/offline/testing/device';

test('loaded anew while no server answers, a page still knows that its clock is wrong', async () => {
  const open = async () => {
    vi.resetModules();
    return import('./serverTime');
  };
  const difference = async () => Math.abs((await open()).serverNow().getTime() - Date.now());
  const ahead = 5 * 3_600_000;
  const tell = async (by: number) =>
    (await open()).noteServerTime(new Headers({ Date: new Date(Date.now() + by).toUTCString() }));
  expect(await difference()).toBe(0);
  await tell(-ahead);
  expect(Math.round((await difference()) / 60_000)).toBe(300);
  await tell(0);
  expect(Math.round((await difference()) / 60_000)).toBe(0);
});
