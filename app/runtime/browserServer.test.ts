/*
 * Drives a real Chromium against the application served for browsers, to show that the host's
 * features work there and that strangers are kept out. One host and one browser, started together
 * before the tests, are shared by all of them, and each test opens its own page. The first test
 * goes through the bridge as a page would, the second talks to the host's socket directly, and the
 * third comes without the key.
 */
import { join } from 'node:path';
import { type Browser, chromium } from 'playwright-core';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { chromiumArgs, findChromium } from '#tools/lib/chromium';
import { type BrowserHost, serveForBrowser } from './browserServer.ts';
import { eventually, filesIn, makeTestApplication, type TestApplication } from './testApplication.ts';

// Browsers start slowly on a busy machine.
vi.setConfig({ testTimeout: 30_000, hookTimeout: 30_000 });

/** The socket client that every page has there. */
declare const io: (options: object) => {
  emit(...values: unknown[]): void;
  emitWithAck(...values: unknown[]): Promise<string>;
  disconnect(): void;
};

let application: TestApplication;
let host: BrowserHost;
let browser: Browser;
beforeAll(async () => {
  application = await makeTestApplication();
  const settings = { apiBaseUrl: 'http://127.0.0.1:4100/main/ehr/api/v1' };
  const options = {
    distPath: join(application.folder, 'dist'),
    userData: join(application.folder, 'profile'),
    settings,
  };
  // Port 0 lets the system pick a free port, so the tests learn the real one from host.address.
  [host, browser] = await Promise.all([
    serveForBrowser({ ...options, port: 0 }),
    chromium.launch({ executablePath: findChromium(), args: chromiumArgs }),
  ]);
});
afterAll(async () => {
  await Promise.all([browser.close(), host.close()]);
  // The profile lies in this folder, so it goes only after the host has closed.
  await application.remove();
});

test('an ordinary browser switches dashboards, saves and gets PDFs through the host', async () => {
  const page = await browser.newPage();
  await page.goto(host.address);
  expect(page.url()).toMatch(/\/admin-auth\/index\.html$/);
  // The void keeps evaluate from waiting for the switch, which navigates away and would destroy
  // the context that the result comes from.
  await page.evaluate(() => void window.desktopBridge?.dashboard.switch('doctor'));
  await page.waitForURL('**/doctor/index.html');
  await eventually(() => host.store.get('lastDashboard')).toBe('doctor');

  const folder = await application.downloads();
  // Not awaited yet: the call settles only once the dialog below has been answered.
  const saved = page.evaluate(() => window.desktopBridge?.invoice.saveFile({ buffer: [97, 98] }));
  const dialog = page.getByRole('dialog', { name: 'Save File' });
  await dialog.getByLabel('File').fill(join(folder, 'rows.csv'));
  await dialog.getByRole('button', { name: 'Save' }).click();
  expect(await saved).toMatchObject({ success: true });
  expect(await filesIn(folder)).toEqual({ 'rows.csv': 'ab' });

  const start = await page.evaluate(async () => {
    const made = await window.desktopBridge?.invoice.htmlToPDF('<p>Ada</p>');
    return new TextDecoder().decode(made?.pdfBuffer?.slice(0, 4));
  });
  expect(start).toBe('%PDF');
});

test('a sender that is no page of the application gets nothing, and nonsense does not end the host', async () => {
  const page = await browser.newPage();
  await page.goto(host.address);
  await page.evaluate(() => window.desktopBridge?.data.save('ui.note', 'ours'));
  const answers = await page.evaluate(async () => {
    const ask = async (url: string) => {
      const socket = io({ path: '/~host/socket', transports: ['websocket'], auth: { url }, forceNew: true });
      // The channel is unknown and "[" is no complete JSON. The proper request that follows on the
      // same socket shows that the host still answers.
      socket.emit('invoke', 'no:such', '[', () => {});
      const answer = await socket.emitWithAck('invoke', 'data:get', '["ui.note"]');
      socket.disconnect();
      return answer;
    };
    // Both calls run in the same page and differ only in the address they claim.
    return [await ask('https://elsewhere.example/admin/index.html'), await ask(location.href)];
  });
  expect(answers).toEqual(['null', '"ours"']);
  expect(host.log.join()).toContain('[Security] Refused data:get');
});

test('without the key there are neither pages nor a way to the host', async () => {
  const { origin } = new URL(host.address);
  // The origin leaves out the key in the address, and a new context brings no cookies from other
  // pages.
  const stranger = await browser.newContext();
  const page = await stranger.newPage();
  expect((await page.goto(`${origin}/admin/index.html`))?.status()).toBe(403);
  const socket = `${origin.replace('http', 'ws')}/~host/socket/?EIO=4&transport=websocket`;
  const outcome = await page.evaluate(
    address =>
      new Promise(resolve => {
        const tried = new WebSocket(address);
        tried.onopen = () => resolve('open');
        tried.onerror = () => resolve('refused');
      }),
    socket,
  );
  expect(outcome).toBe('refused');
  // A foreign name that leads here would let its site read the pages.
  const { port } = new URL(origin);
  expect((await page.goto(`http://127.0.0.1:${port}/common/page.js`))?.status()).toBe(421);
});
