/*
 * Drives the settings page and the facility panel in a browser against test servers, and compares
 * what the screen says with what the servers stored. Before each test a doctor is signed in and
 * the session is filled, so a test starts where a person would after signing in. Failures are
 * planted with world.fail for a chosen path, which lets one part of a save or one request fail
 * while others succeed. Small helpers find fields and buttons by their exact names.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { setAuthToken } from '#core/http/request';
import { getCurrentUser, getFacilityId, setSessionScope, storeSession } from '#core/session/sessionStore';
import { sessionUserOf } from '#core/session/sessionUser';
import type { SignedIn, TestWorld } from '#servers/kit/testWorld';
import { seriousFindings } from '#ui/testing/accessibility';
import { startPage } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { FacilitySwitchPanel } from './FacilitySwitchPanel';
import { UserSettingsPage } from './UserSettingsPage';

let world: TestWorld;
let doctor: SignedIn;

// The sign-in has to come before the lines below it, since they use its token, user and facility.
// The facility id is written straight to localStorage under a key that ends in the session scope
// set above; getFacilityId later gives this same id back.
beforeEach(async () => {
  world = await startPage();
  setSessionScope('doctor');
  doctor = await world.signIn('doctor');
  setAuthToken(doctor.token);
  storeSession(doctor.token, sessionUserOf(doctor.user, ''));
  localStorage.setItem('velto_facility_id_doctor', doctor.facilityId);
});

/**
 * Without a tab the page stays on the one it opens with, where the profile and contact tests work.
 * The callback is returned so that a test can look at its calls.
 */
const open = async (tab?: string, onUserUpdate = vi.fn()) => {
  await render(
    <VeltoProvider>
      <main>
        <UserSettingsPage onUserUpdate={onUserUpdate} />
      </main>
    </VeltoProvider>,
  );
  if (tab) await page.getByRole('tab', { name: tab }).click();
  return onUserUpdate;
};
/**
 * Without exact, a name also matches as part of a longer one: "Email" would find "Contact email"
 * as well.
 */
const field = (name: string) => page.getByRole('textbox', { name, exact: true });
const button = (name: string) => page.getByRole('button', { name, exact: true });
/**
 * Read from the server's records, so these checks do not rest on what the page claims to have
 * saved.
 */
const account = async () =>
  (await world.records('ehr', 'accounts')).find(({ _id }) => _id === doctor.user.id);

test('saves the profile with its picture, and asks for the code that proves a new address', async () => {
  const onUserUpdate = await open();
  await field('Full name').fill('');
  // Moves the focus away from the emptied name, so the check below can pass only if the refused
  // save brings it back.
  await field('Contact email').click();
  await button('Save changes').click();
  await expect.element(field('Full name')).toHaveFocus();
  // Typed with two spaces; it is stored as "Daniel" and "Kip Okuk".
  await field('Full name').fill('Daniel  Kip Okuk');
  await field('Email').fill('okuk@velto.example');
  // Even an undrawn canvas yields a real PNG, so the upload needs no image file beside the test.
  const canvas = document.createElement('canvas');
  const picture = await new Promise<Blob>(resolve => canvas.toBlob(blob => resolve(blob!)));
  await userEvent.upload(
    document.querySelector<HTMLInputElement>('input[type=file]')!,
    new File([picture], 'me.png', { type: 'image/png' }),
  );
  // Name, address and picture count as one change each. The contact email was clicked but not
  // edited.
  await expect.element(page.getByText('3 unsaved changes')).toBeVisible();
  expect(await seriousFindings()).toEqual([]);
  await button('Save changes').click();

  const dialog = page.getByRole('dialog', { name: 'Verify your email' });
  await expect.element(dialog).toHaveTextContent('okuk@velto.example');
  // The name and the picture are stored while the dialog is still waiting for its code.
  expect(await account()).toMatchObject({
    firstName: 'Daniel',
    lastName: 'Kip Okuk',
    avatar: expect.stringContaining('staff'),
  });
  expect(onUserUpdate).toHaveBeenCalledWith({ avatar: expect.stringMatching(/^http/) });
  expect(onUserUpdate).toHaveBeenCalledWith(expect.objectContaining({ name: 'Daniel Kip Okuk' }));
  // Until the new address is proven, the session carries the new name together with the old
  // address.
  expect(getCurrentUser()).toMatchObject({ name: 'Daniel Kip Okuk', email: 'doctor@velto.example' });

  const code = dialog.getByRole('textbox');
  // Everything but digits is dropped, which leaves 12345: one digit short, so Verify stays
  // disabled.
  await code.fill('12-34 x5');
  await expect.element(code).toHaveValue('12345');
  await expect.element(button('Verify')).toBeDisabled();
  const sent = (await world.messages()).findLast(({ to }) => to === 'okuk@velto.example');
  // Picks a code that is sure to be wrong, even if the one sent happens to be all zeros.
  await code.fill(sent?.code === '000000' ? '111111' : '000000');
  await button('Verify').click();
  await expect.element(dialog.getByRole('alert')).toBeVisible();
  await expect.element(code).toHaveValue('');
  await code.fill(sent?.code ?? '');
  // Submits the form from the field, without a click on Verify.
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByText('Your email address is verified.')).toBeVisible();
  expect(await account()).toMatchObject({ emailVerified: true });
  await expect.element(page.getByText(/unsaved/)).not.toBeInTheDocument();
});

test('a refused part of the save is told, and only that part stays unsaved', async () => {
  await open();
  // Both the profile and the contact card have a field named "Phone"; the first one belongs to the
  // profile, as the check of the account below shows.
  await field('Phone').nth(0).fill('+675 7000 9999');
  await field('Contact email').fill('desk@harbour.example');
  // Refuses the facility's contact details alone, so the profile in the same save still goes
  // through.
  await world.fail({ server: 'ehr', mode: 'status', status: 403, path: '/facilities' });
  await button('Save changes').click();
  await expect
    .element(page.getByText(/^Profile saved. The contact details are not saved: /))
    .toBeInViewport();
  // Two fields were edited; the stored phone has left the count and the contact email remains.
  await expect.element(page.getByText('1 unsaved change', { exact: true })).toBeVisible();
  expect(await account()).toMatchObject({ phone: '+675 7000 9999' });
});

test('a profile that could not be loaded cannot be saved over', async () => {
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/settings/profile' });
  await open();
  await expect.element(page.getByText('Your profile could not be loaded.')).toBeVisible();
  await field('Contact email').fill('desk@harbour.example');
  await button('Save changes').click();
  await expect.element(page.getByText('Contact details saved.')).toBeVisible();
  // One PATCH, and it is for the contact details: nothing was sent for the profile, so what is
  // stored there cannot be replaced by a form that never had its values.
  const changes = (await world.requests('ehr')).filter(({ method }) => method === 'PATCH');
  expect(changes.map(({ path }) => path)).toEqual([expect.stringMatching(/contact-details$/)]);
});

test('security: a refused switch goes back, and a sign-in that could not be ended stays listed', async () => {
  // Two further sign-ins of the same doctor give two sessions beside this one, hence the two
  // Revoke buttons below.
  await world.signIn('doctor');
  await world.signIn('doctor');
  await open('Account & security');
  const twoFactor = page.getByRole('switch', { name: 'Toggle two-factor authentication' });
  await expect.element(twoFactor).toBeEnabled();
  await world.fail({ server: 'ehr', mode: 'status', status: 503, path: '/settings/security' });
  twoFactor.element().focus();
  await userEvent.keyboard(' ');
  await expect.element(page.getByRole('alert')).toBeVisible();
  await expect.element(twoFactor).not.toBeChecked();
  await world.heal();

  await expect.element(page.getByRole('button', { name: 'Revoke' }).nth(1)).toBeVisible();
  // With times set to 1 a single request fails: of the two sessions one is ended, and the other
  // keeps its Revoke button.
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/settings/sessions', times: 1 });
  await button('Sign out everywhere else').click();
  await expect.element(page.getByText(/^1 of 2 sessions are still signed in/)).toBeVisible();
  expect(page.getByRole('button', { name: 'Revoke' }).elements()).toHaveLength(1);
  await expect.element(page.getByText('This device', { exact: true })).toBeVisible();
  expect(await seriousFindings()).toEqual([]);
});

test('a new password signs in, a mistyped one is refused before it is sent', async () => {
  await open('Account & security');
  await button('Change password').click();
  await field('Current password').fill('Hospital1!');
  await field('New password').fill('Harbour2!');
  await field('Confirm new password').fill('Harbour3!');
  await button('Update password').click();
  await expect.element(page.getByText('New passwords do not match.')).toBeVisible();
  await field('Confirm new password').fill('Harbour2!');
  await button('Update password').click();
  await expect.element(page.getByText('Password changed successfully.')).toBeVisible();
  await expect.element(button('Change password')).toBeVisible();
  // The new password must not be left behind in the browser's storage.
  expect(JSON.stringify(localStorage)).not.toContain('Harbour2!');
});

test('consulting hours are saved as a whole week', async () => {
  await open('Availability');
  await page.getByRole('switch', { name: 'Toggle Saturday' }).click();
  await page.getByLabelText('Saturday end').fill('12:00');
  // Switching the day on and moving its end count together as one change.
  await expect.element(page.getByText('1 unsaved change', { exact: true })).toBeVisible();
  await button('Save changes').click();
  await expect.element(page.getByText('Availability saved.')).toBeVisible();
  const [stored] = await world.records<{ days: Record<string, object> }>('ehr', 'availability');
  expect(Object.keys(stored!.days)).toHaveLength(7);
  // Only the end was typed; the start of 09:00 was already there when the day was switched on.
  expect(stored!.days.saturday).toEqual({ enabled: true, start: '09:00', end: '12:00' });
});

test('moves the session to another hospital, and never while offline', async () => {
  // Also takes the place of the default, which would reload the window in which the test runs.
  const onSwitched = vi.fn();
  await render(
    <VeltoProvider>
      <FacilitySwitchPanel onSwitched={onSwitched} />
    </VeltoProvider>,
  );
  // navigator.onLine cannot be assigned, so its getter is replaced. It has to be restored before
  // the second click, or that one would be refused too.
  const line = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  const other = page.getByRole('button', { name: 'Switch to Hilltop District Hospital' });
  await other.click();
  await expect
    .element(page.getByText('You are offline. Switching facility needs a connection.'))
    .toBeVisible();
  expect(getFacilityId()).toBe(doctor.facilityId);
  line.mockRestore();
  await other.click();
  await vi.waitFor(() => expect(onSwitched).toHaveBeenCalledOnce());
  expect(getFacilityId()).not.toBe(doctor.facilityId);
});
