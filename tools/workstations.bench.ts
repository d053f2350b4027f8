import { readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { type PageName, pageNames } from '#pages/pageTable';
import { SAMPLE_PASSWORD } from '#servers/sample/people';
import {
  type BenchHospital,
  openBenchHospital,
  type Traffic,
  trafficOf,
  untilQuiet,
  usableByItself,
  workplaces,
} from './lib/benchHospital.ts';
import type { Measure } from './lib/measures.ts';
import type { OpenApplication } from './lib/openApplication.ts';

let hospital: BenchHospital;

export async function beforeAll(): Promise<void> {
  hospital = await openBenchHospital();
}

export const afterAll = (): Promise<void> => hospital.close();

let idleMinute: Promise<Map<string, Traffic>> | undefined;

/** All dashboards side by side, and nobody touches anything. */
async function countIdleMinute(): Promise<Map<string, Traffic>> {
  const counted = new Map<string, Traffic>();
  const opened: { as: string; application: OpenApplication }[] = [];
  // One after the other: the first has the large hospital made, and nobody's start should wait for all others.
  for (const { page, as } of workplaces) opened.push({ as, application: await hospital.open(page, as) });
  await Promise.all(
    opened.map(async ({ as, application }) => {
      const traffic = await trafficOf(application.page);
      await application.page.locator('[data-shell-main]').waitFor();
      await untilQuiet(traffic);
      const { requests, bytes } = traffic;
      await wait(60_000);
      counted.set(as, { requests: traffic.requests - requests, bytes: traffic.bytes - bytes });
      await application.close();
    }),
  );
  return counted;
}

const idle = ({ as }: { as: string }): Measure[] => {
  const counted = async () => {
    idleMinute ??= countIdleMinute();
    return (await idleMinute).get(as)!;
  };
  const name = `An idle minute, ${as}`;
  // Doctors are told of critical results from four places, three times a minute.
  const requests = as === 'doctor' ? 40 : 35;
  return [
    { name, unit: 'requests', limit: requests, runs: 1, run: async () => (await counted()).requests },
    { name, unit: 'KB', limit: 75, runs: 1, run: async () => (await counted()).bytes / 1000 },
  ];
};

/** One person after the other signs in at a workstation, whose browser knows the scripts by then. */
function signingIn({ page: workplace, as }: { page: PageName; as: string }): Measure {
  // The health authorities have accounts of their own, and a form for them.
  const first = workplace === 'surveillance' ? workplace : 'admin-auth';
  let workstation: OpenApplication;
  let usable: () => Promise<unknown>;
  return {
    name: `Usable after signing in, ${as}, 20,000 patients`,
    limit: 500,
    runs: 5,
    async before() {
      workstation = await hospital.open(first);
      usable = await usableByItself(workstation.page);
    },
    async run() {
      const { page, goTo } = workstation;
      await page.evaluate(() => localStorage.clear());
      await goTo(first);
      await page.getByLabel('Email or username').fill(as);
      await page.getByLabel('Password', { exact: true }).fill(SAMPLE_PASSWORD);
      const isThere = usable();
      const start = performance.now();
      // Playwright clicks once a button has stood still for a while, which is no time of ours.
      await page.keyboard.press('Enter');
      await isThere;
      return performance.now() - start;
    },
    after: () => workstation.close(),
  };
}

/** All that a page's document names, before anybody has signed in. */
const startScripts = (page: PageName): Measure => ({
  name: `Scripts at the start of the page ${page}`,
  unit: 'KB',
  limit: 1250,
  runs: 1,
  run() {
    const text = readFileSync(join(hospital.distPath, page, 'index.html'), 'utf8');
    const files = new Set(text.match(/(?<=(?:src|href)=")[^"]+\.js(?=")/g));
    return [...files].reduce((sum, file) => sum + statSync(join(hospital.distPath, file)).size, 0) / 1000;
  },
});

export const workstations: Measure[] = [
  ...pageNames.map(startScripts),
  ...workplaces.flatMap(idle),
  ...workplaces.map(signingIn),
];
