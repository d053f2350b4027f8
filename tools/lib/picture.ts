import { mkdirSync } from 'node:fs';
import { dirname, resolve } from 'node:path';
import type { Page } from 'playwright-core';

/** Waits until nothing loads and nothing moves, then saves what a person would see. */
export async function savePicture(page: Page, file: string, fullPage = false): Promise<string> {
  const path = resolve(file);
  mkdirSync(dirname(path), { recursive: true });
  await page.waitForLoadState('networkidle', { timeout: 10_000 }).catch(() => {});
  await page.evaluate(() => document.fonts.ready.then(() => true));
  await page.screenshot({ path, fullPage, animations: 'disabled' });
  return path;
}

/** Prints what the page complains about, so that an empty picture explains itself. */
export function tellProblems(page: Page): void {
  page.on('pageerror', error => console.error(`Error in the page: ${error.message}`));
  page.on('console', message => {
    if (message.type() === 'error') console.error(`Console: ${message.text()} ${message.location().url}`);
  });
}
