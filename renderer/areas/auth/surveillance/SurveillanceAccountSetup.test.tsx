import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { DeepLinkSetupPayload, DesktopBridge } from '#app/src/shared/bridgeTypes';
import type { TestWorld } from '#servers/kit/testWorld';
import { startPage } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { SurveillanceAccountSetup } from './SurveillanceAccountSetup';

let world: TestWorld;
const listeners = new Map<number, (payload: DeepLinkSetupPayload) => void>();

beforeEach(async () => {
  world = await startPage();
  const deepLink: DesktopBridge['deepLink'] = {
    onSetup: listener => listeners.set(listeners.size + 1, listener).size,
    removeSetupListener: id => void listeners.delete(id),
  };
  window.desktopBridge = { deepLink } as DesktopBridge;
});
afterEach(() => {
  window.desktopBridge = undefined;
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

test('a line lost right after the code costs no second code', async () => {
  const invitation = { email: 'director@health.gov.pg', token: 'sample-invitation' };
  await render(
    <VeltoProvider>
      <SurveillanceAccountSetup onComplete={() => {}} deepLinkData={invitation} />
    </VeltoProvider>,
  );
  const press = (name: string) => page.getByRole('button', { name }).click();
  await press('Verify & Continue');
  await page.getByLabelText('Full Legal Name').fill('Miriam Wani');
  await page.getByLabelText('Position / Job Title').fill('Director');
  await page.getByLabelText('Password', { exact: true }).fill('Hospital1!Hospital1!');
  await page.getByLabelText('Confirm Password').fill('Hospital1!Hospital1!');
  await press('Continue to Verification');
  await expect.element(page.getByText('Enter Verification Code')).toBeVisible();
  const [letter] = await world.messages();
  await page.getByRole('textbox').first().click();
  await userEvent.keyboard(letter!.code!);
  await world.fail({ mode: 'down', path: '/setup/complete', times: 1 });
  await press('Verify & Create Account');
  await expect.element(page.getByRole('alert')).toHaveTextContent('check your connection');
  await press('Verify & Create Account');
  await expect.element(page.getByText('Account Setup Complete')).toBeVisible();
});
