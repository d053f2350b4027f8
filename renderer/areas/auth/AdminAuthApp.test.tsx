/*
 * Signs in and out on the administrators' page in a real browser, with the test servers behind it,
 * while a patient is still waiting to be sent. One test throws that work away, the other sends it
 * first. Both look at the queue on the device or the patients on the server to see what became of
 * it.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { applySettings } from '#core/config/settings';
import { apiClient } from '#core/http/apiClient';
import { setAuthToken } from '#core/http/request';
import { db } from '#core/offline/database';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { AdminAuthApp } from './AdminAuthApp';

const loadDashboard = () => import('#dashboards/admin/AdminDashboard').then(m => m.AdminDashboard);

let world: TestWorld;

// Storage, queue and token outlive a test, so they are emptied first; a session left behind would
// skip the form. The settings come last because they belong to the `world` just opened.
beforeEach(async () => {
  localStorage.clear();
  await db.syncQueue.clear();
  setAuthToken(null);
  world = await openWorld({ sample: true });
  applySettings(world.settings);
});
afterEach(() => world.close());

const open = () =>
  render(
    <VeltoProvider>
      <AdminAuthApp loadDashboard={loadDashboard} />
    </VeltoProvider>,
  );

async function signIn(name: string, password = 'Hospital1!') {
  await page.getByLabelText('Email or username').fill(name);
  await page.getByLabelText('Password', { exact: true }).fill(password);
  await userEvent.keyboard('{Enter}');
}

/**
 * Signing out takes two clicks, the second in a dialog that confirms it. The question about unsent
 * work comes after both.
 */
async function leave() {
  await page
    .getByRole('button', { name: /log ?out/i })
    .first()
    .click();
  await page
    .getByRole('dialog')
    .getByRole('button', { name: /log ?out/i })
    .click();
}

const form = () => page.getByRole('heading', { name: 'Welcome to Velto' });
const patients = async () => (await world.records('ehr', 'patients')).map(({ firstName }) => firstName);

/** Leaves a patient on the device that the server does not take. */
async function registerUnsent() {
  // Only new patients are refused, so the rest of the server goes on answering. The call below
  // still resolves: the patient goes into the queue, which then holds one entry.
  await world.fail({ server: 'ehr', mode: 'down', path: '/patients', method: 'POST' });
  await apiClient.post('/patients', { firstName: 'Unsent', lastName: 'Person' }, { collection: 'patients' });
  expect(await db.syncQueue.count()).toBe(1);
}

test('unsent work is asked about before signing out, and thrown away only on request', async () => {
  await open();
  await signIn('frontdesk');
  await expect.element(page.getByRole('navigation').first()).toBeVisible();
  await registerUnsent();
  await leave();
  const question = page.getByRole('dialog', { name: 'Unsaved Changes' });
  await question.getByRole('button', { name: 'Cancel' }).click();
  await expect.element(question).not.toBeInTheDocument();
  // Cancel has to leave the entry where it was, and the user signed in, or the second `leave`
  // would find no button.
  expect(await db.syncQueue.count()).toBe(1);
  await leave();
  await page.getByRole('button', { name: 'Discard & Logout' }).click();
  await expect.element(form()).toBeVisible();
  // The server takes patients again before the check, so an entry that was still waiting could get
  // through. An empty queue and no such patient together mean that it was thrown away.
  await world.heal();
  expect([await db.syncQueue.count(), (await patients()).includes('Unsent')]).toEqual([0, false]);
});

test('unsent work is sent before signing out', async () => {
  await open();
  await signIn('frontdesk');
  await expect.element(page.getByRole('navigation').first()).toBeVisible();
  await registerUnsent();
  await leave();
  const sync = page.getByRole('button', { name: 'Sync & Logout' });
  await expect.element(sync).toBeVisible();
  // Healed only when the question is on screen: the entry must still be unsent for it to be asked,
  // and the server must answer for the sending to work.
  await world.heal();
  await sync.click();
  await expect.element(form()).toBeVisible();
  expect(await patients()).toContain('Unsent');
});
