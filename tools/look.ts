/*
 * Takes a picture of one page or component in a real browser, against local servers with sample
 * data. Both kinds are opened into the same small shape, a page and a way to close it, so that
 * waiting for the first drawing, clicking through to a screen, going offline and saving the
 * picture are written once. The path of the picture is printed at the end, while problems in the
 * page are told as they happen.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { type Browser, chromium, type Page } from 'playwright-core';
import { isPageName, type PageName, pageNames } from '#pages/pageTable';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';
import { startServers } from '#servers/main';
import { CommandFailure } from './lib/CommandFailure.ts';
import { chromiumArgs, ensureChromium } from './lib/chromium.ts';
import { serveComponent } from './lib/componentPage.ts';
import { type OpenApplication, type Opening, openApplication } from './lib/openApplication.ts';
import { readOptions, readSize } from './lib/options.ts';
import { buildPages } from './lib/pagesBuild.ts';
import { savePicture, tellProblems } from './lib/picture.ts';
import { usualWorker } from './lib/signedIn.ts';

const USAGE = `npm run look -- PAGE [SCREEN] [--as ROLE] [--size 1300x750] [--out file.png] [--full] [--offline]
    signs in and shows a page; SCREEN is the name of an entry in its sidebar, or several: "Patients/Register"
    pages: ${pageNames.join(', ')}

npm run look -- --component path/to/Example.tsx[#Name] [--size ...] [--out ...] [--full]
    shows one exported component inside the theme`;

async function openScreen(page: Page, path: string): Promise<void> {
  // Each name is clicked in turn, so `Patients/Register` opens Patients first and then looks for
  // Register in what that shows.
  for (const name of path.split('/')) {
    const entry = page
      .getByRole('button', { name })
      .or(page.getByRole('tab', { name }))
      .or(page.getByRole('link', { name }))
      // A choice in a row of views.
      .or(page.locator('label').filter({ hasText: name }));
    // Several elements may match, as a role's name is also found within a longer one; the first is
    // taken. The click waits up to eight seconds for it to appear.
    await entry
      .first()
      .click({ timeout: 8_000 })
      .catch(async () => {
        const texts = await page.locator('.sh-sidebar nav button').allInnerTexts();
        // A button's text can run over several lines, such as a label with a count below; only the
        // first is listed.
        const entries = texts.map(text => text.split('\n')[0]);
        throw new CommandFailure(
          `The page has nothing called "${name}" to click on. In its sidebar stand: ${entries.join(', ') || 'none'}.
Who gets which entry is decided in renderer/core/access.`,
        );
      });
  }
}

type Shown = Pick<OpenApplication, 'page' | 'close'>;
type Size = Opening['size'];

/**
 * Its `close` ends only the component's server; the browser page goes when `run` closes the
 * browser.
 */
async function openComponent(browser: Browser, file: string, world: TestWorld, size: Size): Promise<Shown> {
  const served = await serveComponent(file, world.settings);
  const page = await browser.newPage({ viewport: size });
  tellProblems(page);
  await page.goto(served.address);
  return { page, close: served.close };
}

async function openPage(
  browser: Browser,
  page: PageName,
  { as, ...rest }: Pick<Opening, 'world' | 'size' | 'as'>,
): Promise<Shown> {
  // Each call builds into a fresh folder, so two commands side by side don't overwrite each
  // other's pages.
  const folder = mkdtempSync(join(tmpdir(), 'velto-look-'));
  await buildPages({ outDir: folder, pages: ['admin-auth', page, 'support-chat-frame'], unfinished: true });
  const opened = await openApplication(browser, {
    distPath: folder,
    page,
    as: as ?? (page.endsWith('-auth') ? undefined : usualWorker(page)),
    watch: tellProblems,
    ...rest,
  });
  return {
    page: opened.page,
    // The application is shown from this folder, so it is closed before the folder is deleted.
    async close() {
      await opened.close();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}

export async function run(args: string[]): Promise<void> {
  const { values, flags, words } = readOptions(
    args,
    ['component', 'size', 'out', 'as'],
    ['full', 'offline'],
    USAGE,
  );
  const [name = '', screen] = words;
  // A component needs no page name; otherwise the first word must be a known page, which is what
  // the cast to PageName further down relies on.
  if (!values.component && !isPageName(name)) throw new CommandFailure(USAGE);
  const size = readSize(values.size);
  const executablePath = await ensureChromium();
  const servers = await startServers();
  process.env.VELTO_SERVERS = servers.address;
  const world = await openWorld({ sample: true });
  const browser = await chromium.launch({ executablePath, args: chromiumArgs });
  const opened = values.component
    ? await openComponent(browser, values.component, world, size)
    : await openPage(browser, name as PageName, { world, size, as: values.as });
  try {
    const { page } = opened;
    // Being attached is enough, as an element may be in the document before it is visible. Styles
    // don't count as drawn, but something in a portal does, such as a dialog outside the root.
    await page
      .waitForSelector('#root > :not(style), [data-portal] > *', { state: 'attached', timeout: 10_000 })
      .catch(() => {
        throw new CommandFailure('Nothing was drawn; see the messages above.');
      });
    if (screen) await openScreen(page, screen);
    // The connection is cut only after the screen has been reached and loading has settled, so the
    // picture shows a loaded page that loses its network.
    if (flags.has('offline')) {
      await page.waitForLoadState('networkidle');
      await page.context().setOffline(true);
    }
    // `path/to/Example.tsx#Name` becomes `Example-Name`, and the words `nurse` and
    // `Patients/Register` become `nurse-patients-register`. The slash has to go, or it would make
    // a folder in the path.
    const title = values.component
      ? basename(values.component).replace('.tsx', '').replace('#', '-')
      : words.join('-').replaceAll(/[ /]/g, '-').toLowerCase();
    const out = values.out ?? join(tmpdir(), 'velto-look', `${title}.png`);
    console.log(await savePicture(page, out, flags.has('full')));
  } finally {
    // The opened page is closed while its browser still runs, and both happen even when nothing
    // was drawn or a click failed.
    await opened.close();
    await browser.close();
  }
}
