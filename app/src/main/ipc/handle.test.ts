/*
 * Checks who may use a host channel: handle puts its listener into a fake ipcMain, and each case
 * calls that listener with a made-up sender frame.
 */
import { expect, test, vi } from 'vitest';
import { handle } from './handle';

type Listener = (event: object, argument?: unknown) => Promise<unknown>;
/**
 * Vitest lifts vi.mock above the imports, so the map that its factory uses must be lifted too.
 */
const channels = vi.hoisted(() => new Map<string, Listener>());
vi.mock('electron', () => ({
  ipcMain: { handle: (channel: string, listener: Listener) => channels.set(channel, listener) },
}));
vi.mock('../log', () => ({ log: { warn: vi.fn() } }));

// A refused data:get answers null, not an error object.
test.each([
  ['a page of the application', { url: 'app://dashboard/doctor/index.html', parent: null }, 'kept'],
  ['a frame inside it', { url: 'app://dashboard/doctor/index.html', parent: {} }, null],
  ['the support chat', { url: 'app://support/support-chat-frame/index.html', parent: null }, null],
  ['a page from outside', { url: 'https://velto.example/doctor/index.html', parent: null }, null],
  ['a page that has gone', null, null],
])('%s asks the host', async (_, senderFrame, answer) => {
  handle('data:get', () => 'kept');
  expect(await channels.get('data:get')!({ senderFrame }, 'ui.columns')).toBe(answer);
});
