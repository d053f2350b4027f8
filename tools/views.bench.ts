import type { Locator } from 'playwright-core';
import type { PageName } from '#pages/pageTable';
import {
  type BenchHospital,
  openBenchHospital,
  type Traffic,
  trafficOf,
  untilQuiet,
  untilUsable,
  workplaces,
} from './lib/benchHospital.ts';
import { type Measure, median } from './lib/measures.ts';
import type { OpenApplication } from './lib/openApplication.ts';

const ROUNDS = 3;
let hospital: BenchHospital;

export async function beforeAll(): Promise<void> {
  hospital = await openBenchHospital();
}

export const afterAll = (): Promise<void> => hospital.close();

/** From the press on a button until something that wasn't there before stands in the view. */
const press = (button: Locator, wanted: string): Promise<number> =>
  button.evaluate(async (element, selector) => {
    const main = document.querySelector('[data-shell-main]')!;
    for (const each of main.querySelectorAll('*')) each.setAttribute('data-former', '');
    const isThere = () => document.querySelector(`[data-shell-main] :is(${selector}):not([data-former])`);
    const start = performance.now();
    (element as HTMLElement).click();
    while (!isThere() && performance.now() - start < 20_000) await new Promise(requestAnimationFrame);
    return performance.now() - start;
  }, wanted);

/** What the servers have to say comes after. */
const switching = ({ page: workplace, as }: { page: PageName; as: string }): Measure => {
  let application: OpenApplication;
  const times = new Map<string, number[]>();
  const turnThrough = async () => {
    const { page } = application;
    for (const entry of (await page.locator('.sh-nav .sh-entry').all()).toReversed()) {
      const name = (await entry.textContent()) ?? '';
      // That one is a page of its own.
      if (name.includes('Research')) continue;
      const taken = await press(entry, 'h1, h2, h3, button, input');
      times.set(name, [...(times.get(name) ?? []), taken]);
      await untilUsable(page);
    }
  };
  return {
    name: `Switching to the slowest view, ${as}`,
    limit: 50,
    runs: 1,
    async before() {
      application = await hospital.open(workplace, as);
      await untilUsable(application.page);
    },
    async run() {
      times.clear();
      for (let round = 0; round < ROUNDS; round++) await turnThrough();
      // The browser tidies up now and then, whichever view comes next: one press says nothing of it. An entry that has come
      // meanwhile was pressed once, and brought its scripts along.
      return Math.max(...[...times.values()].filter(({ length }) => length === ROUNDS).map(median));
    },
    after: () => application.close(),
  };
};

interface Opening {
  page: PageName;
  as: string;
  button: string;
  wanted: string;
}

/** With all that the servers have to say, by somebody who has just come. */
const opening = (name: string, limit: number, { page: workplace, as, button, wanted }: Opening): Measure => ({
  name,
  limit,
  runs: 5,
  async run() {
    const { page, close } = await hospital.open(workplace, as);
    await untilUsable(page);
    const taken = await press(page.getByRole('button', { name: button, exact: true }).first(), wanted);
    await close();
    return taken;
  },
});

/** A doctor opens one patient of the worklist after the other. */
function openingPatients(): Measure[] {
  let application: OpenApplication | undefined;
  let traffic: Traffic;
  let row = 0;
  const openNext = async (): Promise<Traffic> => {
    application ??= await hospital.open('doctor', 'doctor');
    const { page } = application;
    traffic ??= await trafficOf(page);
    const worklist = page.locator('table[aria-label=Worklist] tbody tr');
    await worklist.first().waitFor();
    await untilQuiet(traffic);
    const { requests, bytes } = traffic;
    // In the evening fewer are left than there are runs.
    await worklist.nth(row++ % (await worklist.count())).click();
    await worklist.first().waitFor({ state: 'detached' });
    await untilQuiet(traffic);
    const counted = { requests: traffic.requests - requests, bytes: traffic.bytes - bytes };
    await page.locator('.sh-nav .sh-entry').first().click();
    return counted;
  };
  const name = 'A doctor opens a patient';
  return [
    { name, unit: 'requests', limit: 65, runs: 3, run: async () => (await openNext()).requests },
    {
      name,
      unit: 'KB',
      limit: 45,
      runs: 3,
      run: async () => (await openNext()).bytes / 1000,
      after: () => application?.close(),
    },
  ];
}

export const views: Measure[] = [
  ...openingPatients(),
  opening('The first figures of the reports', 700, {
    page: 'admin',
    as: 'admin',
    button: 'Reports & Analytics',
    wanted: '.rp-value:not(:has(.mantine-Skeleton-root))',
  }),
  opening('The map of surveillance', 1000, {
    page: 'surveillance',
    as: 'surveillance',
    button: 'Expand map',
    wanted: '.map-view[data-drawn]',
  }),
  ...workplaces.map(switching),
];
