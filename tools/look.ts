import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { chromium } from 'playwright-core';
import { CommandFailure } from './lib/CommandFailure.ts';
import { ensureChromium } from './lib/chromium.ts';
import { serveComponent } from './lib/componentPage.ts';
import { readOptions, readSize } from './lib/options.ts';
import { savePicture, tellProblems } from './lib/picture.ts';

const USAGE = `npm run look -- --component path/to/Example.tsx[#Name] [--size 1300x750] [--out file.png]
    shows one exported component inside the theme`;

export async function run(args: string[]): Promise<void> {
  const { values } = readOptions(args, ['component', 'size', 'out'], ['full'], USAGE);
  const size = readSize(values.size);
  if (!values.component) throw new CommandFailure(USAGE);
  const name = basename(values.component).replace(/\.tsx/, '').replace('#', '-');
  const served = await serveComponent(values.component, {});
  const browser = await chromium.launch({ executablePath: await ensureChromium() });
  try {
    const page = await browser.newPage({ viewport: size });
    tellProblems(page);
    await page.goto(served.address);
    await page.waitForSelector('#root > :not(style)', { state: 'attached', timeout: 10_000 }).catch(() => {
      throw new CommandFailure('The component drew nothing; see the messages above.');
    });
    console.log(await savePicture(page, values.out ?? join(tmpdir(), 'velto-look', `${name}.png`)));
  } finally {
    await browser.close();
    await served.close();
  }
}
