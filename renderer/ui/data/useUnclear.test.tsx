import { expect, test } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import { ApiError } from '#core/http/ApiError';
import { useUnclear } from './useUnclear';

test('whether a payment arrived stays open until the server has decided', async () => {
  const { result, act } = await renderHook(() => useUnclear());
  const fail = async (status: number) => {
    let isOpen: boolean | undefined;
    await act(() => {
      isOpen = result.current.onFailed(new ApiError('', { status }));
    });
    return isOpen;
  };
  expect(await fail(429)).toBe(false);
  expect(await fail(502)).toBe(true);
  expect([await fail(401), await fail(429)]).toEqual([true, true]);
  expect(await fail(422)).toBe(false);
});
