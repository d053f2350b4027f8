/*
 * Checks in a browser that the notice about a critical reading, saved while the server cannot be
 * reached, stands until the write is sent or thrown away. Each row of the table opens one unit's
 * form for the first stay it finds and names the end its write comes to. The run cuts the
 * connection, saves, has the write refused, and then heals the server to retry or dismiss it. The
 * order matters: the reading has to wait on the device before it can be refused.
 */
import type { ReactNode } from 'react';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { registryService } from '#areas/registries/services/registryService';
import { db } from '#core/offline/database';
import { dismissRefusedWrites, getRefusedWrites, retryRefusedWrites } from '#core/offline/refusedWrites';
import { processSyncQueue } from '#core/offline/syncEngine';
import { TOLD_AFTER } from '#core/offline/syncRules';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { IcuVitalsEntryDialog } from './icu/IcuVitalsEntryDialog';
import { NicuVitalsDialog } from './nicu/NicuVitalsDialog';
import { icuAdmissionsService } from './services/icuAdmissionsService';

const forms: [unit: string, outcome: 'sent' | 'thrown away', () => Promise<[name: string, ReactNode]>][] = [
  [
    'intensive care',
    'sent',
    async () => {
      const [stay] = await icuAdmissionsService.getActiveAdmissions({ scope: 'unit' });
      return [stay!.patient.name, <IcuVitalsEntryDialog key="" admissions={[stay!]} onClose={() => {}} />];
    },
  ],
  [
    'the newborn unit',
    'thrown away',
    async () => {
      const [stay] = (await registryService.listNicuAdmissions({ filter: 'active' })).rows;
      return [stay!.patient.name, <NicuVitalsDialog key="" admission={stay!} onClose={() => {}} />];
    },
  ],
];

const told = page.getByText(
  /nobody else hears of it before there is a connection\. Tell the doctor yourself\./,
);

test.each(forms)('%s: who has to be told of a critical value stands there until it is %s', async (...of) => {
  const [, outcome, open] = of;
  const { world } = await startWork('headnurse');
  const [name, form] = await open();
  await render(<VeltoProvider>{form}</VeltoProvider>);
  await page.getByRole('textbox', { name: 'SpO₂', exact: true }).fill('62');
  // Cut only after the stay was loaded and the form filled in, so that it is the save that meets
  // the dead connection.
  await world.fail({ server: 'ehr', mode: 'cut' });
  await page.getByRole('button', { name: /^Save / }).click();
  await expect.element(told).toHaveTextContent(`SpO₂ 62 %`);
  await expect.element(told).toHaveTextContent(`of ${name} is critical`);
  // Refused, or failed on again and again, it waits for its author, and still nobody knows of it.
  const status = outcome === 'sent' ? 400 : 500;
  // The server now answers the vitals path with a status instead of being cut off: 400 for the
  // write that is retried later, 500 for the one thrown away.
  await world.failOnly({ server: 'ehr', mode: 'status', status, path: 'vitals' });
  // Sets the count of tries directly, which spares the test the repeated failures before a write
  // answered with 500 is listed as refused.
  if (status === 500) await db.syncQueue.toCollection().modify({ retries: TOLD_AFTER });
  // Does nothing while the page's own pass runs.
  const sendAll = () => processSyncQueue({ force: true });
  // Each poll starts another pass, so one that did nothing is made up for by the next.
  await expect.poll(() => sendAll().then(() => getRefusedWrites().length)).toBeGreaterThan(0);
  // One more pass with the refusal already listed: the notice has to outlast that as well.
  await sendAll();
  const refused = getRefusedWrites().map(({ id }) => id);
  await expect.element(told).toBeVisible();
  await world.heal();
  if (outcome === 'sent') {
    await retryRefusedWrites(refused);
    await processSyncQueue({ force: true });
    await expect.element(told).not.toBeInTheDocument();
  } else {
    await dismissRefusedWrites(refused);
    await expect.poll(() => db.syncQueue.count()).toBe(0);
    // Here the notice is closed by a click, once the queue is empty; after a successful retry it
    // goes without one.
    await told.click();
    await expect.element(told).not.toBeInTheDocument();
  }
});
