import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { applySettings } from '#core/config/settings';
import { NetworkAvailabilityMonitor } from '#core/offline/availability';
import type { StoredSessionUser } from '#core/session/sessionStore';
import type { TestWorld } from '#servers/kit/testWorld';
import { seriousFindings } from '../testing/accessibility';
import { startWork } from '../testing/startWork';
import { VeltoProvider } from '../theme/VeltoProvider';
import { SupportChatAlone } from './SupportChatAlone';
import { visitorOf } from './SupportChatHost';

let world: TestWorld;
let user: StoredSessionUser;

beforeEach(async () => {
  ({ world, user } = await startWork('frontdesk'));
  applySettings({ supportChatUrl: '/chat.js', supportChatOrigin: window.location.origin });
});
afterEach(async () => {
  await world.heal();
  await NetworkAvailabilityMonitor.forceCheck();
});

async function goOffline() {
  await world.fail({ server: 'ehr', mode: 'down' });
  await NetworkAvailabilityMonitor.forceCheck();
}

test('offline the button stays quiet, and says why only to who presses it', async () => {
  await render(
    <VeltoProvider>
      <SupportChatAlone user={user} />
    </VeltoProvider>,
  );
  await expect.element(page.getByRole('button', { name: 'Open support chat' })).toBeVisible();
  await goOffline();
  const quiet = page.getByRole('button', { name: 'Support chat, not available' });
  await expect.element(quiet).toBeVisible();
  expect(page.getByText(/Offline Mode/).query()).toBeNull();
  await quiet.click();
  await expect.element(page.getByText(/^Offline Mode: Live support chat is unavailable/)).toBeVisible();
  expect(await seriousFindings()).toEqual([]);

  await world.heal();
  await NetworkAvailabilityMonitor.forceCheck();
  await expect.element(page.getByRole('button', { name: 'Open support chat' })).toBeVisible();
  await expect.element(page.getByText(/Offline Mode/)).not.toBeInTheDocument();
});

test('the desk learns only what is known of who asks', () => {
  vi.spyOn(Storage.prototype, 'getItem').mockReturnValue(null);
  expect(visitorOf({ ...user, name: '', firstName: 'Ann', lastName: undefined, email: '' })).toEqual({
    name: 'Ann',
    role: user.role,
  });
  vi.restoreAllMocks();
});
