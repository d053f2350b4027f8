/*
 * Draws the whole desk page in a browser against a test world opened anew for each test. Each test
 * signs somebody in there and stores the session itself before rendering, so the page finds a
 * session to take up instead of going through a sign-in form. Storage, token and scope are reset
 * first, then the world opens and its settings are applied, all before anything is drawn.
 */
import '#areas/staff/background';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { applySettings } from '#core/config/settings';
import { setAuthToken } from '#core/http/request';
import { setSessionScope, storeSession } from '#core/session/sessionStore';
import { sessionUserOf } from '#core/session/sessionUser';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { AdminApp } from './FrontDeskApp';

let world: TestWorld;

beforeEach(async () => {
  localStorage.clear();
  setAuthToken(null);
  setSessionScope('admin');
  world = await openWorld();
  applySettings(world.settings);
});
afterEach(() => world.close());

test('a platform administrator without a facility begins with the facilities, not with an empty hospital', async () => {
  const { token, user } = await world.signIn('platform');
  storeSession(token, sessionUserOf(user, ''));
  await render(
    <VeltoProvider>
      <AdminApp />
    </VeltoProvider>,
  );
  await expect.element(page.getByRole('heading', { name: 'Level Authority' })).toBeVisible();
});

test('whoever works at a computer with another time zone than the hospital reads so above the page', async () => {
  const { token, user, facilityId } = await world.signIn('frontdesk');
  storeSession(token, sessionUserOf(user, ''));
  localStorage.setItem('velto_facility_id', facilityId);
  // The record is kept under the facility's id. Marquesas lies nine and a half hours behind UTC,
  // so hardly any computer running this test shares its zone.
  await world.put('ehr', 'roster-settings', [{ _id: facilityId, timezone: 'Pacific/Marquesas' }]);
  await render(
    <VeltoProvider>
      <AdminApp />
    </VeltoProvider>,
  );
  await expect.element(page.getByText(/its time zone is wrong/)).toBeVisible();
});
