import { afterEach, beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { DeepLinkSetupPayload, DesktopBridge } from '#app/src/shared/bridgeTypes';
import { applySettings } from '#core/config/settings';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { SurveillanceAccountSetup } from './SurveillanceAccountSetup';

let world: TestWorld;
const listeners = new Map<number, (payload: DeepLinkSetupPayload) => void>();

beforeEach(async () => {
  world = await openWorld({ sample: true });
  applySettings(world.settings);
  const deepLink: DesktopBridge['deepLink'] = {
    onSetup: listener => listeners.set(listeners.size + 1, listener).size,
    removeSetupListener: id => void listeners.delete(id),
  };
  window.desktopBridge = { deepLink } as DesktopBridge;
});
afterEach(async () => {
  window.desktopBridge = undefined;
  await world.close();
});

const follow = (payload: DeepLinkSetupPayload) => {
  for (const listener of listeners.values()) listener(payload);
};
const email = () => page.getByLabelText('Government Email Address');

test('a link that arrives in the middle asks before it takes the place of the invitation', async () => {
  const link = { email: 'director@health.gov.pg', token: 'sample-invitation' };
  const { unmount } = await render(
    <VeltoProvider>
      <SurveillanceAccountSetup onComplete={() => {}} deepLinkData={{ email: '', token: 'first' }} />
    </VeltoProvider>,
  );
  await expect.element(page.getByLabelText('Invitation Token')).toHaveValue('first');
  follow({ email: '', token: 'without address' });
  follow(link);
  await expect.element(email()).toHaveValue(link.email);
  await page.getByRole('button', { name: 'Verify & Continue' }).click();
  await page.getByLabelText('Full Legal Name').fill('Miriam Wani');

  const other = { email: 'deputy@health.gov.pg', token: 'other' };
  follow(other);
  await page.getByRole('button', { name: 'Cancel' }).click();
  await expect.element(page.getByLabelText('Full Legal Name')).toHaveValue('Miriam Wani');
  follow(other);
  await page.getByRole('button', { name: 'Start again' }).click();
  await expect.element(email()).toHaveValue(other.email);
  await page.getByRole('button', { name: 'Verify & Continue' }).click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('This invitation token is not valid');
  await unmount();
  expect(listeners.size).toBe(0);
});
