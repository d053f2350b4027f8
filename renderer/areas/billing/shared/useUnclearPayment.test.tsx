/*
 * Checks how `useUnclearPayment` judges failed payments and how it reports a repeated write. The
 * first test calls one mounted hook several times, so the order of its statuses matters.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { renderHook } from 'vitest-browser-react';
import { raise } from '#core/events/windowEvents';
import { ApiError } from '#core/http/ApiError';
import { useUnclearPayment } from './useUnclearPayment';

test('whether a payment arrived stays open until the server has decided', async () => {
  const { result, act } = await renderHook(() => useUnclearPayment());
  // Passes on the answer of `onFailed`, which is called inside `act` so that state changes are
  // applied before the next call.
  const fail = async (status: number) => {
    let isOpen: boolean | undefined;
    await act(() => {
      isOpen = result.current.onFailed(new ApiError('', { status }));
    });
    return isOpen;
  };
  expect(await fail(429)).toBe(false);
  expect(await fail(502)).toBe(true);
  // The same 429 gave false before the 502; now the open question outlasts it, until 422 closes
  // it.
  expect([await fail(401), await fail(429)]).toEqual([true, true]);
  expect(await fail(422)).toBe(false);
});

test('a payment that counts as one of before the form was opened says so until somebody has read it', async () => {
  // One minute before the hook mounts, so this write is older than the form.
  const before = Date.now() - 60_000;
  const { unmount } = await renderHook(() => useUnclearPayment());
  const told = page.getByRole('alert').filter({ hasText: 'both count as one' });
  raise('velto:write-repeated', { savedAt: Date.now() });
  expect(told.elements()).toHaveLength(0);
  raise('velto:write-repeated', { savedAt: before });
  // The message has to outlive the form that raised it.
  await unmount();
  await expect.element(told).toBeVisible();
  await told.click();
  await expect.element(told).not.toBeInTheDocument();
});
