import { expect, test } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import { ApiError, type ApiErrorDetails } from '#core/http/ApiError';
import { useAction } from './useAction';
import { useUnclear } from './useUnclear';

test('whether a payment arrived stays open until the server has decided', async () => {
  const { result, act } = await renderHook(() => useUnclear());
  const failWith = async (details: ApiErrorDetails) => {
    let isOpen: boolean | undefined;
    await act(() => {
      isOpen = result.current.onFailed(new ApiError('', details));
    });
    return isOpen;
  };
  const fail = (status: number) => failWith({ status });
  expect(await failWith({ isOffline: true })).toBe(false);
  expect(await fail(429)).toBe(false);
  expect(await fail(502)).toBe(true);
  expect([await fail(401), await fail(429)]).toEqual([true, true]);
  expect(await fail(422)).toBe(false);
  expect(await failWith({ isOffline: true, mayHaveArrived: true })).toBe(true);
  // Pressed again without a line, the first try is as open as it was.
  expect(await failWith({ isOffline: true })).toBe(true);
});

test('whoever reads that it counts once is not told to look first as well', async () => {
  const failure = new ApiError(
    'No connection. It may have been saved anyway: look before you enter it again.',
    {
      isOffline: true,
      mayHaveArrived: true,
    },
  );
  const { result, act } = await renderHook(() => {
    const unclear = useUnclear();
    return { unclear, pay: useAction(() => Promise.reject(failure), { onFailed: unclear.onFailed }) };
  });
  await act(() => result.current.pay.run());
  expect(result.current.unclear.hint).toBeTruthy();
  expect(result.current.pay.error).toBe('No connection.');
});
