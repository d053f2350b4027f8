/*
 * Plays out a lost and returning connection against test servers, and checks what the pills, the
 * bars and the notice of others' work say about it. Most tests follow one path: the server fails,
 * `register` leaves an entry in the local queue, the interface counts it, and after healing the
 * queue empties. Two signals are kept apart throughout: the browser's "offline" and "online"
 * events tell of the machine's link, and `NetworkAvailabilityMonitor` tells whether a server
 * answers.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { apiClient } from '#core/http/apiClient';
import { getApiFacilityId } from '#core/http/request';
import { NetworkAvailabilityMonitor } from '#core/offline/availability';
import { db } from '#core/offline/database';
import { setSyncUserGetter } from '#core/offline/syncUser';
import { followSessionUser } from '#core/session/sessionUser';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '../testing/startWork';
import { VeltoProvider } from '../theme/VeltoProvider';
import { NetworkStatusPill } from './NetworkStatusPill';
import { bannerText, NurseOfflineBanner, PharmacyOfflineBanner } from './OfflineBar';
import { OthersWork } from './OthersWork';
import { SyncStatusIndicator } from './SyncStatusIndicator';

let world: TestWorld;

beforeEach(async () => {
  ({ world } = await startWork('frontdesk'));
});
// Heals first and checks afterwards. In the other order the monitor would find the server still
// down and carry that into the next test.
afterEach(async () => {
  await world.heal();
  await NetworkAvailabilityMonitor.forceCheck();
});

/**
 * With the server down this still resolves, and the entry goes to `db.syncQueue`, where the tests
 * count it.
 */
const register = (firstName: string) =>
  apiClient.post('/patients', { firstName, lastName: 'Low', gender: 'female' }, { collection: 'patients' });

describe('what still waits on this device', () => {
  test('is counted while the server is away, and sent by a press once it is back', async () => {
    await world.fail({ server: 'ehr', mode: 'down' });
    await register('Ada');
    // Makes the monitor notice the failure now, so that the pill is offline from its first
    // drawing.
    await NetworkAvailabilityMonitor.forceCheck();
    await render(
      <VeltoProvider>
        <NetworkStatusPill />
      </VeltoProvider>,
    );
    const pill = page.getByRole('button');
    await expect.element(pill).toHaveTextContent(/^Offline1/);
    await expect.element(pill).toHaveAttribute('title', expect.stringContaining('1 offline changes queued.'));

    // No check follows the healing at once: the pill may still say "Offline" when it is pressed,
    // and the press has to send the entry all the same.
    await world.heal();
    await pill.click();
    await vi.waitFor(async () => expect(await db.syncQueue.count()).toBe(0));
    await NetworkAvailabilityMonitor.forceCheck();
    await expect.element(pill).toHaveTextContent(/^Online• Just now/);
  });

  test('and belongs to a colleague is shown with their name, and not as one’s own', async () => {
    await world.fail({ server: 'ehr', mode: 'down' });
    await register('Ada');
    // Changes who is asking, not who made the entry. Ada's entry now belongs to somebody other
    // than the current user, so it moves from the person's own count to the notice about
    // colleagues.
    setSyncUserGetter('ehr', () => 'somebody else');
    await render(
      <VeltoProvider>
        <OthersWork />
        <SyncStatusIndicator />
      </VeltoProvider>,
    );
    await page.getByRole('button', { name: /^1 entry of .+ waits here$/ }).click();
    await expect
      .element(page.getByText(/only on this computer: 1 entry of .+ \(since \d\d:\d\d\)/))
      .toBeVisible();
    expect(document.querySelector('.sh-pill-count')).toBeNull();
    // The getter set above belongs to the module and would outlast this test; following the
    // session user again replaces it.
    followSessionUser();
  });

  test('counts for the frame of its own server only', async () => {
    await world.fail({ server: 'ehr', mode: 'down' });
    await register('Ada');
    await register('Eve');
    await render(
      <VeltoProvider>
        <SyncStatusIndicator />
        <SyncStatusIndicator source="lis" />
      </VeltoProvider>,
    );
    // Both entries were meant for "ehr". The second indicator counts for "lis", finds nothing, and
    // so draws no count at all, which leaves one in the page.
    await expect.element(page.getByText('2 pending')).toBeVisible();
    expect(document.querySelectorAll('.sh-pill-count')).toHaveLength(1);
  });
});

test('the frame names the same last time in step as the bar above it, which tells of a wrong clock', async () => {
  // This zone lies nine and a half hours behind UTC, so the computer running the test will hardly
  // agree with the hospital's clock.
  const clock = JSON.stringify({ zone: 'Pacific/Marquesas', morning: '07:00' });
  localStorage.setItem(`velto_hospital_clock_${getApiFacilityId()}`, clock);
  await render(
    <VeltoProvider>
      <NurseOfflineBanner>
        <SyncStatusIndicator />
      </NurseOfflineBanner>
    </VeltoProvider>,
  );
  await expect.element(page.getByText('· Synced just now')).toBeVisible();
  await expect.element(page.getByText(/This computer shows/)).toBeVisible();
});

// Being offline decides first, then a running synchronisation, then work that is about to be sent.
// When online with nothing of these there is no bar, hence `undefined`.
test.each([
  [{ online: true, isCatchingUp: true, syncing: false, pending: 0 }, undefined],
  [{ online: true, isCatchingUp: true, syncing: true, pending: 1 }, 'Syncing 1 pending change...'],
  [{ online: true, isCatchingUp: true, syncing: false, pending: 2 }, 'Back online — syncing 2 changes...'],
  // A colleague's work may wait for days until they are back.
  [{ online: true, isCatchingUp: false, syncing: false, pending: 2 }, undefined],
  [
    { online: false, isCatchingUp: true, syncing: false, pending: 1 },
    'You are offline — 1 change pending sync',
  ],
  [
    { online: false, isCatchingUp: true, syncing: false, pending: 0 },
    'You are offline — showing cached data',
  ],
])('with %o the bar says %s', (connection, text) => {
  expect(bannerText(connection)?.text).toBe(text);
});

test('a bar above the page follows the machine’s link and sends what waits when it returns', async () => {
  await world.fail({ server: 'ehr', mode: 'down' });
  await register('Ada');
  await render(
    <VeltoProvider>
      <NurseOfflineBanner>
        <SyncStatusIndicator />
      </NurseOfflineBanner>
    </VeltoProvider>,
  );
  // Only the event is sent; the browser's real link stays up, so the test servers can still be
  // reached.
  window.dispatchEvent(new Event('offline'));
  const bar = page.getByText(/You are offline — 1 change pending sync · Last synced at \d/);
  await expect.element(bar).toBeVisible();
  await expect.element(page.getByTitle(/^Offline — /)).toBeVisible();
  // The server has to be back before the event, because "online" sets off the sending and nobody
  // presses a button here.
  await world.heal();
  window.dispatchEvent(new Event('online'));
  await vi.waitFor(async () => expect(await db.syncQueue.count()).toBe(0));
  await expect.element(page.getByText(/Last synced at/)).not.toBeInTheDocument();
});

test('a lost line moves no row under the pointer', async () => {
  await render(
    <VeltoProvider>
      <NurseOfflineBanner>
        <h1>Ward 3</h1>
        <ul data-rows>
          <li>Grace Tamba</li>
        </ul>
      </NurseOfflineBanner>
    </VeltoProvider>,
  );
  const patient = page.getByText('Grace Tamba');
  const top = () => patient.element().getBoundingClientRect().top;
  const before = top();
  // Rests the pointer on the row. While it is there the bar may appear but must not push the list
  // down, or a click would land on another patient.
  await patient.hover();
  window.dispatchEvent(new Event('offline'));
  await expect.element(page.getByText(/You are offline/)).toBeVisible();
  expect(top()).toBe(before);
  // The pointer leaves the list for the heading. Now the page may make room for the bar, so the
  // row ends up lower than before.
  await page.getByRole('heading').hover({ position: { x: 5, y: 25 } });
  await expect.poll(top).toBeGreaterThan(before);
  // Takes the "offline" back, so that later tests do not start with a lost link.
  window.dispatchEvent(new Event('online'));
});

test('a link without a server behind it is no connection: nothing is "back online"', async () => {
  await world.fail({ server: 'ehr', mode: 'down' });
  await register('Ada');
  // The machine's link never drops in this test, and no event is sent. The bar has to learn of the
  // failure from the monitor.
  await NetworkAvailabilityMonitor.forceCheck();
  await render(
    <VeltoProvider>
      <NurseOfflineBanner>
        <h1>Ward 3</h1>
      </NurseOfflineBanner>
    </VeltoProvider>,
  );
  await expect.element(page.getByText(/You are offline — 1 change pending sync/)).toBeVisible();
  // Added while the bar is already on screen: its count must follow the queue, from 1 change to 2.
  await register('Eve');
  await expect.element(page.getByText(/You are offline — 2 changes pending sync/)).toBeVisible();
});

test('a turned wheel leaves a number as it is', async () => {
  await render(
    <PharmacyOfflineBanner>
      <input type="number" aria-label="Tablets" defaultValue="20" />
    </PharmacyOfflineBanner>,
  );
  const field = page.getByLabelText('Tablets').element() as HTMLInputElement;
  // Browsers turn the number in a field that has the focus when the wheel moves over it, so the
  // field must have it first.
  field.focus();
  field.dispatchEvent(new WheelEvent('wheel', { deltaY: 100, bubbles: true }));
  // Checks the focus and not the value, since a wheel event made by a script changes no number by
  // itself. A field without focus keeps its 20.
  expect(document.activeElement).not.toBe(field);
});
