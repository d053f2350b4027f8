import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { chromium, type Page } from 'playwright-core';
import { isPageName, type PageName, pageNames } from '#pages/pageTable';
import { openWorld } from '#servers/kit/testWorld';
import { startServers } from '#servers/main';
import { CommandFailure } from './lib/CommandFailure.ts';
import { ensureChromium } from './lib/chromium.ts';
import { serveComponent } from './lib/componentPage.ts';
import { readOptions, readSize } from './lib/options.ts';
import { buildPages } from './lib/pagesBuild.ts';
import { savePicture, tellProblems } from './lib/picture.ts';
import { servePages } from './lib/servePages.ts';
import { sessionKeys } from './lib/signedIn.ts';

const USAGE = `npm run look -- PAGE [SCREEN] [--as ROLE] [--size 1300x750] [--out file.png] [--full] [--offline]
    signs in and shows a page; SCREEN is the name of an entry in its sidebar, or several: "Patients/Register"
    pages: ${pageNames.join(', ')}

npm run look -- --component path/to/Example.tsx[#Name] [--as ROLE] [--size ...] [--out ...] [--full]
    shows one exported component inside the theme`;

/** Who uses a page, where nobody else is asked for. */
const usualRole: Partial<Record<PageName, string>> = {
  admin: 'frontdesk',
  pharmacy: 'pharmacist',
  radiology: 'radiologist',
};

async function openScreen(page: Page, path: string): Promise<void> {
  for (const name of path.split('/')) {
    const entry = page
      .getByRole('button', { name })
      .or(page.getByRole('tab', { name }))
      .or(page.getByRole('link', { name }));
    await entry
      .first()
      .click({ timeout: 8_000 })
      .catch(() => {
        throw new CommandFailure(`The page has nothing called "${name}" to click on.`);
      });
  }
}

export async function run(args: string[]): Promise<void> {
  const { values, flags, words } = readOptions(
    args,
    ['component', 'size', 'out', 'as'],
    ['full', 'offline'],
    USAGE,
  );
  const [name = '', screen] = words;
  if (!values.component && !isPageName(name)) throw new CommandFailure(USAGE);
  const size = readSize(values.size);
  const executablePath = await ensureChromium();
  const folder = mkdtempSync(join(tmpdir(), 'velto-look-'));
  const servers = await startServers();
  process.env.VELTO_SERVERS = servers.address;
  const world = await openWorld({ sample: true });
  const browser = await chromium.launch({ executablePath });
  try {
    const page = await browser.newPage({ viewport: size });
    let title: string;
    if (values.component) {
      title = basename(values.component).replace(/\.tsx/, '').replace('#', '-');
      const served = await serveComponent(values.component, world.settings);
      if (values.as) await startSignedIn(page, served.address, 'admin', values.as);
      tellProblems(page);
      await page.goto(served.address);
    } else {
      const wanted = name as PageName;
      title = [wanted, ...(screen?.split('/') ?? [])].join('-').replaceAll(' ', '-').toLowerCase();
      await buildPages({ outDir: folder, pages: [wanted] });
      const served = await servePages(folder, world.settings);
      const role = values.as ?? usualRole[wanted] ?? wanted;
      if (!wanted.endsWith('-auth') || values.as) await startSignedIn(page, served.address, wanted, role);
      tellProblems(page);
      await page.goto(`${served.address}/${wanted}/`);
    }
    await page.waitForSelector('#root > :not(style)', { state: 'attached', timeout: 10_000 }).catch(() => {
      throw new CommandFailure('Nothing was drawn; see the messages above.');
    });
    if (screen) await openScreen(page, screen);
    if (flags.has('offline')) {
      await page.waitForLoadState('networkidle');
      await page.context().setOffline(true);
    }
    const out = values.out ?? join(tmpdir(), 'velto-look', `${title}.png`);
    console.log(await savePicture(page, out, flags.has('full')));
  } finally {
    await browser.close();
    rmSync(folder, { recursive: true, force: true });
  }

  async function startSignedIn(page: Page, address: string, wanted: PageName, role: string) {
    const signedIn = await world.signIn(role, wanted === 'laboratory' ? 'lis' : 'ehr');
    const keys = sessionKeys(wanted, signedIn);
    // Any document of that origin will do to write to its storage.
    await page.goto(`${address}/nothing`);
    await page.evaluate(all => {
      for (const [key, value] of Object.entries(all)) localStorage.setItem(key, value);
    }, keys);
  }
}
