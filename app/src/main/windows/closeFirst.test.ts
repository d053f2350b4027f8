/*
 * Checks closeFirst against imitation windows that emit Electron's events at once, so each case is
 * settled when the call returns.
 */
import { EventEmitter } from 'node:events';
import type { BrowserWindow } from 'electron';
import { expect, test } from 'vitest';
import { closeFirst } from './closeFirst';

/** A window whose page holds it, or not, and the person's answer to that. */
class Window extends EventEmitter {
  readonly webContents = new EventEmitter();
  private destroyed = false;

  constructor(private readonly answer?: 'Leave' | 'Stay') {
    super();
  }

  isDestroyed = () => this.destroyed;

  /**
   * "Leave" arrives as an event already prevented, as if an earlier listener had asked the person.
   * "Stay" ends without "closed", so the window remains.
   */
  close(): void {
    const defaultPrevented = this.answer === 'Leave';
    if (this.answer) this.webContents.emit('will-prevent-unload', { defaultPrevented });
    if (this.answer === 'Stay') return;
    this.destroyed = true;
    this.emit('closed');
  }
}

test.each([
  [[], 'installed'],
  [[undefined, 'Leave'], 'installed'],
  [[undefined, 'Stay'], 'stays'],
] as const)('an update after which the pages say %j: %s', (answers, outcome) => {
  const windows = answers.map(answer => new Window(answer));
  const told: string[] = [];
  // "killed" would mean that the installer started while a window was still open. In the third
  // case the first window closes, the second stays, and only "stays" may be told.
  closeFirst(
    windows as unknown as BrowserWindow[],
    () => told.push(windows.every(window => window.isDestroyed()) ? 'installed' : 'killed'),
    () => told.push('stays'),
  );
  expect(told).toEqual([outcome]);
  // Closed later for another reason, it starts no installer.
  for (const window of windows) if (!window.isDestroyed()) window.emit('closed');
  expect(told).toEqual([outcome]);
});
