import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import type { TestProject } from 'vitest/node';
import { chromiumArgs, ensureChromium } from '#tools/lib/chromium';
import { ensurePages } from '#tools/lib/ensurePages';
import type { StartFiles } from '#tools/lib/pagesBuild';
import { claimFolder } from '#tools/lib/workFolder';

declare module 'vitest' {
  interface ProvidedContext {
    /** The built pages, the browser that all journeys share, and what each page loads at its start. */
    journeys: { distPath: string; browser: string; startFiles: StartFiles; failure?: string };
  }
}

export default async function setup(project: TestProject) {
  const folder = claimFolder('journeys');
  // Without pages the journeys fail, each of them saying why; all other tests run.
  let failure = '';
  const distPath = await ensurePages(folder).catch(error => {
    failure = String(error);
    return '';
  });
  if (failure) {
    project.provide('journeys', { distPath, browser: '', startFiles: {}, failure });
    return;
  }
  const browser = await chromium.launchServer({ executablePath: await ensureChromium(), args: chromiumArgs });
  const startFiles = JSON.parse(readFileSync(join(folder, 'start-files.json'), 'utf8')) as StartFiles;
  project.provide('journeys', { distPath, browser: browser.wsEndpoint(), startFiles });
  return () => browser.close();
}
