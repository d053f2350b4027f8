import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, chromium } from 'playwright-core';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';
import { ensureChromium } from '#tools/lib/chromium';
import type { Measure } from '#tools/lib/measures';
import { openApplication } from '#tools/lib/openApplication';
import { buildPages } from '#tools/lib/pagesBuild';

const distPath = mkdtempSync(join(tmpdir(), 'velto-doctor-'));
const PATIENTS = 200;
let browser: Browser | undefined;
let world: TestWorld | undefined;

/** From the dashboard's first paint until the patients stand there, each answer 300 ms late. */
export const worklistOnSlowLine: Measure = {
  name: 'The worklist of 200 patients stands, 300 ms a request',
  limit: 700,
  async before() {
    [browser] = await Promise.all([
      ensureChromium().then(executablePath => chromium.launch({ executablePath })),
      buildPages({
        outDir: distPath,
        pages: ['admin-auth', 'doctor', 'support-chat-frame'],
        unfinished: true,
      }),
    ]);
    world = await openWorld({ sample: true });
    const { user, facilityId } = await world.signIn('doctor');
    const patients = (await world.records('ehr', 'patients')).slice(0, PATIENTS);
    await world.put(
      'ehr',
      'encounters',
      patients.map(({ _id }, index) => ({
        _id: `bench-${index}`,
        patientId: _id,
        type: 'OPD',
        status: 'active',
        startedAt: new Date(Date.now() - index * 60_000).toISOString(),
        doctorId: user.id,
        facilityId,
      })),
    );
  },
  async run() {
    await world!.fail({ server: 'ehr', mode: 'slow', ms: 300 });
    const { page, close } = await openApplication(browser!, {
      distPath,
      world: world!,
      page: 'doctor',
      as: 'doctor',
    });
    await page.getByText('Worklist', { exact: true }).waitFor();
    const start = performance.now();
    await page.locator('table[aria-label=Worklist]').waitFor();
    const taken = performance.now() - start;
    await close();
    await world!.heal();
    return taken;
  },
  async after() {
    await browser?.close();
    await world?.close();
    rmSync(distPath, { recursive: true, force: true, maxRetries: 5 });
  },
};
