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
import { SupportChatHost, visitorOf } from './SupportChatHost';

let world: TestWorld;
let user: StoredSessionUser;

beforeEach(async () => {
  ({ world, user } = await startWork('frontdesk'));
  applySettings({ supportChatUrl: '/chat.js', supportChatOrigin: window.location.origin });
});
afterEach(async () => {
  await world.heal();
  await NetworkAvailabilityMonitor.forceCheck();
  await world.close();
});

const bubble = () => page.getByRole('button', { name: 'Open support chat' });
const notice = () => page.getByText(/^Offline Mode: Live support chat is unavailable/);
async function goOffline() {
  await world.fail({ server: 'ehr', mode: 'down' });
  await NetworkAvailabilityMonitor.forceCheck();
}

test('offline it says so in place of the button; a dismissed notice returns the next time', async () => {
  await render(
    <VeltoProvider>
      <SupportChatHost user={user} />
    </VeltoProvider>,
  );
  await expect.element(bubble()).toBeVisible();
  await goOffline();
  await expect.element(notice()).toBeVisible();
  await expect.element(bubble()).not.toBeInTheDocument();
  expect(await seriousFindings()).toEqual([]);

  await page.getByRole('button', { name: 'Dismiss' }).click();
  await expect.element(notice()).not.toBeInTheDocument();
  await world.heal();
  await NetworkAvailabilityMonitor.forceCheck();
  await expect.element(bubble()).toBeVisible();
  await goOffline();
  await expect.element(notice()).toBeVisible();
});

test('the desk learns only what is known of who asks', () => {
  vi.spyOn(Storage.prototype, 'getItem').mockReturnValue(null);
  expect(visitorOf({ ...user, name: '', firstName: 'Ann', lastName: undefined, email: '' })).toEqual({
    name: 'Ann',
    role: user.role,
  });
  vi.restoreAllMocks();
});
