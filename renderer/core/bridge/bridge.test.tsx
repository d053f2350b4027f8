/*
 * Checks that openExternalLink gives an address to the host's bridge if there is one and to
 * window.open otherwise, and that empty or script addresses open nothing. Both openers are mocks,
 * reset together with the bridge after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { DesktopBridge } from '#app/src/shared/bridgeTypes';
import { openExternalLink } from './bridge';

const open = vi.spyOn(window, 'open').mockReturnValue(null);
const openExternal = vi.fn();
const giveBridge = () => {
  window.desktopBridge = { system: { openExternal } } as unknown as DesktopBridge;
};

afterEach(() => {
  window.desktopBridge = undefined;
  vi.clearAllMocks();
});

test('a link goes through the host, and to a new window without one', () => {
  giveBridge();
  // A late rejection is swallowed and opens no window; only a throw at the call itself leads to
  // the fallback.
  openExternal.mockRejectedValueOnce(new Error('no answer'));
  openExternalLink('https://velto.example/help');
  expect(openExternal).toHaveBeenCalledWith('https://velto.example/help');
  expect(open).not.toHaveBeenCalled();

  openExternal.mockImplementationOnce(() => {
    throw new Error('not there');
  });
  openExternalLink('https://velto.example/help');
  window.desktopBridge = undefined;
  openExternalLink('/manual.pdf');
  expect(open.mock.calls).toEqual([
    ['https://velto.example/help', '_blank', 'noopener,noreferrer'],
    ['/manual.pdf', '_blank', 'noopener,noreferrer'],
  ]);
});

// URL parsing drops the leading space and the line break, so the last address is a script too.
test.each([undefined, '', 'javascript:alert(1)', ' java\nscript:alert(1)'])('%j opens nothing', address => {
  openExternalLink(address);
  expect(open).not.toHaveBeenCalled();
});
