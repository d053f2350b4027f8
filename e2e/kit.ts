import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, chromium, type Locator, type Page } from 'playwright-core';
import { afterAll, expect, inject, onTestFinished } from 'vitest';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';
import { SAMPLE_PASSWORD } from '#servers/sample/people';
import { type OpenApplication, type Opening, openApplication } from '#tools/lib/openApplication';

const { distPath, browser: endpoint, failure } = inject('journeys');
if (failure) throw new Error(`The pages could not be built. ${failure}`);

let connection: Promise<Browser> | undefined;
afterAll(async () => {
  await (await connection)?.close();
});

export interface Journey extends OpenApplication {
  world: TestWorld;
  /** What the page complained about: errors, refused policies, missing files. */
  problems: string[];
}

/** Where a journey ended tells more than the step that waited in vain. */
async function keepPicture(page: Page, name: string): Promise<void> {
  const path = join(tmpdir(), 'velto-look', `${name.trim().replace(/\W+/g, '-').slice(0, 60)}.png`);
  const saved = await page.screenshot({ path, timeout: 10_000 }).catch(() => undefined);
  if (saved) console.error(`What the screen showed last: ${path}`);
}

/** Opens the application for one test, in a fresh sample hospital unless it is given one. */
export async function begin({
  page = 'admin-auth',
  world: shared,
  ...rest
}: Partial<Opening> = {}): Promise<Journey> {
  connection ??= chromium.connect(endpoint);
  const [browser, world] = await Promise.all([connection, shared ?? openWorld({ sample: true })]);
  const problems: string[] = [];
  const application = await openApplication(browser, {
    distPath,
    world,
    page,
    watch: tab => {
      tab.on('pageerror', error => problems.push(error.message));
      tab.on('console', message => {
        const { url } = message.location();
        // What a server refuses is the screens' business, and they tell it to the person.
        const isAnswer = /\/api\/v1\//.test(url) && message.text().startsWith('Failed to load resource');
        // A live channel tries again and again while the test keeps the page offline.
        const isOffline = message.text().includes('ERR_INTERNET_DISCONNECTED');
        // A live channel that is cut while it speaks: the browser tells it before the channel does.
        const isCut = message.text().startsWith('WebSocket is already in CLOSING or CLOSED state');
        if (message.type() === 'error' && !isAnswer && !isOffline && !isCut)
          problems.push(`${message.text()} ${url}`);
      });
    },
    ...rest,
  });
  onTestFinished(async ({ task }) => {
    if (task.result?.state === 'fail') await keepPicture(application.page, `${rest.as ?? ''} ${task.name}`);
    await application.close();
    if (!shared) await world.close();
  });
  return { ...application, world, problems };
}

/** Signs in as a person does, on the sign-in page. */
export async function signIn(page: Page, username: string, password = SAMPLE_PASSWORD): Promise<void> {
  await page.getByLabel('Email or username').fill(username);
  await page.getByLabel('Password', { exact: true }).fill(password);
  await page.getByRole('button', { name: 'Sign in', exact: true }).click();
}

/** A button by its whole name, or by a part that a pattern finds. */
export const button = (place: Page | Locator, name: string | RegExp): Locator =>
  place.getByRole('button', { name, exact: typeof name === 'string' });

/**
 * Presses a button in a list that loads by itself: it may move away just under the pointer, and whoever sees that
 * nothing came of it presses again.
 */
export async function press(wanted: Locator, isDone: () => boolean | Promise<boolean>): Promise<void> {
  const isSeen = () => expect.poll(isDone, { timeout: 5_000 }).toBe(true);
  await wanted.click();
  const done = async () => {
    // On a busy machine it takes a moment, and where a dialog has just opened the same press would answer that.
    const isThere = await isSeen().then(
      () => true,
      () => false,
    );
    if (isThere) return true;
    if (await wanted.isEnabled({ timeout: 100 }).catch(() => false)) await wanted.click();
    return false;
  };
  await expect.poll(done).toBe(true);
}

/** Comes back to a window until it shows what has happened meanwhile; left alone, it looks only every now and then. */
export const seeOnReturn = (page: Page, wanted: Locator): Promise<void> =>
  expect
    .poll(
      async () => {
        await page.evaluate(() => window.dispatchEvent(new Event('focus')));
        return wanted.isVisible();
      },
      { interval: 500 },
    )
    .toBe(true);

/** Registers somebody who stands at the desk, without a doctor. */
export async function registerPatient(
  page: Page,
  firstName: string,
  lastName: string,
  phone: string,
): Promise<void> {
  await button(page, 'Patients').click();
  await button(page, 'Register patient').click();
  const dialog = page.getByRole('dialog', { name: 'Add patient' });
  const field = (name: string) => dialog.getByRole('textbox', { name, exact: true });
  await dialog.getByText('New Patient', { exact: true }).click();
  await field('First name').fill(firstName);
  await field('Last name').fill(lastName);
  await field('Date of birth').fill('03051984');
  await dialog.getByRole('combobox', { name: 'Gender' }).click();
  await page.getByRole('option', { name: 'Female', exact: true }).click();
  await field('Phone').fill(phone);
  await button(dialog, 'Register patient').click();
  await button(dialog, 'Skip').click();
  await dialog.getByText(`${firstName} ${lastName} is registered`).waitFor();
  await button(dialog, 'Done').click();
  await page
    .getByRole('row')
    .filter({ hasText: `${firstName} ${lastName}` })
    .waitFor();
}
