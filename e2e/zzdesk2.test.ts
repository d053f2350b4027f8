/*
 * Measures how long signing in takes, from the click until the worklist is on screen, in up to 60
 * rounds. All rounds share one browser and one `world` with large sample data, while the
 * application is opened and closed each time. The times are printed and compared with nothing. The
 * first round that fails prints what the page logged and ends the loop.
 */
import { chromium } from 'playwright-core';
import { test } from 'vitest';
import { openWorld } from '#servers/kit/testWorld';
import { ensureChromium } from '#tools/lib/chromium';
import { openApplication } from '#tools/lib/openApplication';
import { buildPages } from '#tools/lib/pagesBuild';

test('times', { timeout: 500_000 }, async () => {
  await buildPages({ outDir: '/tmp/zzpages2', unfinished: true, pages: ['admin-auth', 'admin', 'support-chat-frame'] });
  const browser = await chromium.launch({ executablePath: await ensureChromium() });
  const world = await openWorld({ sample: 'large' });
  const times: number[] = [];
  for (let i = 0; i < 60; i++) {
    const log: string[] = [];
    const t = performance.now();
    // The listeners only collect lines; they are printed when a round fails, and otherwise dropped
    // with it.
    const { page, close } = await openApplication(browser, { distPath: '/tmp/zzpages2', page: 'admin-auth', world, watch: p => {
      p.on('console', m => log.push(`${m.type()} ${m.text()}`)); p.on('pageerror', e => log.push(`ERR ${e.stack}`));
      p.on('requestfailed', r => log.push(`FAILED ${r.url()} ${r.failure()?.errorText}`));
      p.on('framenavigated', f => log.push(`NAV ${f.url()}`));
    } });
    try {
      await page.getByLabel('Email or username').waitFor({ timeout: 15_000 });
      await page.getByLabel('Email or username').fill('frontdesk');
      await page.getByLabel('Password', { exact: true }).fill('Hospital1!');
      await page.waitForTimeout(300);
      const t1 = performance.now();
      // The click and the waiting both run inside the page, so the way between test and browser is
      // not counted at each look. The table is looked for about every 5 ms, which bounds how fine
      // the times are.
      await page.evaluate(async () => {
        [...document.querySelectorAll('button')].find(b => b.textContent === 'Sign in')!.click();
        while (!document.querySelector('table[aria-label=Worklist]')) await new Promise(r => setTimeout(r, 5));
      });
      times.push(Math.round(performance.now() - t1));
    } catch {
      // The page may be the very thing that is broken, so an error while reading it is printed in
      // place of its content.
      console.log('HANG', i, page.url(), (await page.evaluate(() => document.body.innerHTML.slice(0, 1500)).catch(e => String(e))));
      console.log(log.join('\n'));
      await page.screenshot({ path: '/tmp/hang.png' }).catch(() => {});
      break;
    }
    await close();
  }
  console.log('TIMES', times.join(' '));
  await browser.close();
});
