import { mkdirSync } from 'node:fs';
import { dirname, resolve } from 'node:path';
import type { Page } from 'playwright-core';

/** Waits until nothing loads and nothing moves, then saves what a person would see. */
export async function savePicture(page: Page, file: string, fullPage = false): Promise<string> {
  const path = resolve(file);
  mkdirSync(dirname(path), { recursive: true });
  await page.waitForLoadState('networkidle', { timeout: 10_000 }).catch(() => {});
  await page.evaluate(untilStill);
  await page.evaluate(() => document.fonts.ready.then(() => true));
  await page.screenshot({ path, fullPage, animations: 'disabled' });
  return path;
}

/** Resolves once nothing has been drawn or loaded for a moment; runs in the page. */
function untilStill(): Promise<void> {
  return new Promise(resolve => {
    const loaded = () => performance.getEntriesByType('resource').length;
    let before = loaded();
    let quiet = 0;
    const watcher = new MutationObserver(() => {
      quiet = 0;
    });
    watcher.observe(document.body, { childList: true, subtree: true, characterData: true });
    const started = performance.now();
    const timer = setInterval(() => {
      quiet = loaded() === before ? quiet + 1 : 0;
      before = loaded();
      if (quiet < 8 && performance.now() - started < 10_000) return;
      clearInterval(timer);
      watcher.disconnect();
      resolve();
    }, 100);
  });
}

/** Prints what the page complains about, so that an empty picture explains itself. */
export function tellProblems(page: Page): void {
  page.on('pageerror', error => console.error(`Error in the page: ${error.message}`));
  page.on('console', message => {
    if (message.type() === 'error') console.error(`Console: ${message.text()} ${message.location().url}`);
  });
}
