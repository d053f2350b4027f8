/*
 * Drives the root of the doctor's page in a real browser against a test world: people sign in
 * through the form, and the tests look at what is visible and which session keys remain in
 * localStorage. They cover restoring a session, refusing or sending on people of other roles, and
 * what becomes of confirmed changes when a session ends. The world is started anew before each
 * test, whereas a desktop bridge is put on the window by the tests that need one and taken off at
 * their end.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { DesktopBridge } from '#app/src/shared/bridgeTypes';
import { raise } from '#core/events/windowEvents';
import { apiClient } from '#core/http/apiClient';
import { setAuthToken } from '#core/http/request';
import { setSessionScope, storeSession } from '#core/session/sessionStore';
import { sessionUserOf } from '#core/session/sessionUser';
import type { TestWorld } from '#servers/kit/testWorld';
import { noteAnswer } from '#ui/data/answering';
import { useAction } from '#ui/data/useAction';
import { startPage } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { SignedInRoot } from './SignedInRoot';

let world: TestWorld;

beforeEach(async () => {
  // The same word as the page under test, so that a session stored directly by a test is the one
  // this page restores.
  setSessionScope('doctor');
  world = await startPage({ sample: false });
});

/**
 * The default replaces undefined only. open('') passes an empty title, which makes the page one
 * without a form of its own.
 */
const open = (title: string | undefined = 'Doctor Dashboard') =>
  render(
    <VeltoProvider>
      <SignedInRoot page="doctor" title={title}>
        {({ user }) => <h1>Rounds of {user.name}</h1>}
      </SignedInRoot>
    </VeltoProvider>,
  );

/**
 * Filling the password leaves the focus there, so Enter submits the form. The exact label keeps
 * out others that merely contain the word.
 */
async function signIn(name: string) {
  await page.getByLabelText('Email or username').fill(name);
  await page.getByLabelText('Password', { exact: true }).fill('Hospital1!');
  await userEvent.keyboard('{Enter}');
}

/**
 * Matches the keys of every role, so a session left under another scope shows up as well.
 */
const stored = () => Object.keys(localStorage).filter(key => /auth_(token|user)/.test(key));

test('lets in who works here, and takes up their session at the next start', async () => {
  const first = await open();
  await signIn('doctor');
  await expect.element(page.getByText('Rounds of Daniel Okuk')).toBeVisible();
  // Unmounting leaves localStorage alone; the second opening has to find the session there, as
  // nobody signs in again.
  await first.unmount();
  await open();
  await expect.element(page.getByText('Rounds of Daniel Okuk')).toBeVisible();
});

test('a page without a form of its own keeps whom it was given, and sends away only who has no session', async () => {
  const show = vi.fn(async () => ({ success: true }));
  // Holds just the one call that these tests watch, hence the cast through unknown.
  window.desktopBridge = { dashboard: { switch: show } } as unknown as DesktopBridge;
  const { token, user } = await world.signIn('doctor');
  // Stored directly, because a page without a title offers no form to sign in with.
  storeSession(token, sessionUserOf(user, ''));
  const first = await open('');
  await expect.element(page.getByText('Rounds of Daniel Okuk')).toBeVisible();
  expect(show).not.toHaveBeenCalled();
  await first.unmount();
  localStorage.clear();
  // The token is set separately from storage, so both are cleared to leave nobody signed in.
  setAuthToken(null);
  await open('');
  // The page leaves from an effect and after a promise, so the call is polled for.
  await expect.poll(() => show.mock.calls).toContainEqual(['admin-auth']);
  window.desktopBridge = undefined;
});

test('refuses who works elsewhere, also with a code, and keeps nothing of their session', async () => {
  // Writes the nurse's account back with the second step switched on, so that the refusal is also
  // tested after a code.
  await world.put('ehr', 'accounts', [{ ...(await account('nurse')), twoStep: true }]);
  await open();
  await signIn('pharmacist');
  // No bridge is set in this test, and the refusal appears in the form instead of a change of
  // page.
  await expect.element(page.getByRole('alert')).toHaveTextContent('does not have doctor access');
  expect(stored()).toEqual([]);

  await signIn('nurse');
  await expect.element(page.getByLabelText('Digit 1')).toHaveFocus();
  // Takes the code from the newest message. Each typed digit moves the focus on to the next box,
  // which is why the first must have it before.
  await userEvent.keyboard(`${(await world.messages()).at(-1)?.code}{Enter}`);
  await expect.element(page.getByRole('alert')).toHaveTextContent('does not have doctor access');
  expect(stored()).toEqual([]);
});

test('whoever has no page of their role comes to the main one, signed in', async () => {
  const show = vi.fn(async () => ({ success: true }));
  window.desktopBridge = { dashboard: { switch: show } } as unknown as DesktopBridge;
  await open();
  await signIn('frontdesk');
  await expect.poll(() => show.mock.calls).toEqual([['admin-auth']]);
  // The session has to be under the main page's scope to be found there, and gone from the
  // doctor's, or this page would take it up again.
  expect(stored()).toEqual(expect.arrayContaining(['velto_auth_token_admin', 'velto_auth_user_admin']));
  expect(stored()).not.toContain('velto_auth_token_doctor');
  window.desktopBridge = undefined;
});

/**
 * Declared below a test that uses it, which works because tests run after the whole module has
 * been evaluated.
 */
const account = async (username: string) =>
  (await world.records('ehr', 'accounts')).find(each => each.username === username);

test('an ended session leads to the form, and the next one is not taken away with it', async () => {
  await open();
  await signIn('doctor');
  await expect.element(page.getByText('Rounds of Daniel Okuk')).toBeVisible();
  // The event carries no text, so the sentence expected below is the page's own.
  raise('velto:session-expired', { message: '' });
  await expect.element(page.getByRole('alert')).toHaveTextContent('Your session has expired.');
  // Another person signs in at once: a late clearing of the first session would remove the new
  // keys checked at the end.
  await signIn('doctor2');
  await expect.element(page.getByText('Rounds of Paul Gande')).toBeVisible();
  expect(stored()).toEqual(expect.arrayContaining(['velto_auth_token_doctor', 'velto_auth_user_doctor']));
});

/** Somebody confirms all of it, and their session ends; what this returns lets it go out. */
async function confirmTooLate(...acts: { text: string; noOffline?: boolean }[]) {
  // The promise runs its executor immediately, so this is the real resolver by the time it is
  // returned.
  let goOn = () => {};
  const sessionsEnd = new Promise<void>(resolve => {
    goOn = resolve;
  });
  function Round() {
    // Each action waits before it posts, so the requests go out together once goOn is called.
    const save = useAction(async ({ text, noOffline }: (typeof acts)[number]) => {
      await sessionsEnd;
      return apiClient.post('/notifications', { title: text }, { noOffline });
    });
    const confirm = () => {
      for (const act of acts) {
        noteAnswer();
        void save.run(act);
      }
    };
    return (
      <button type="button" onClick={confirm}>
        Confirm
      </button>
    );
  }
  await render(
    <VeltoProvider>
      <SignedInRoot page="doctor" title="Doctor Dashboard">
        {() => <Round />}
      </SignedInRoot>
    </VeltoProvider>,
  );
  await signIn('doctor');
  await page.getByRole('button', { name: 'Confirm' }).click();
  // Comes after the click and before goOn: the acts are confirmed in a valid session and sent in
  // an ended one.
  await world.expireSessions();
  return goOn;
}

test('what somebody has confirmed when their session ends is sent once they are back, or told to be undone', async () => {
  // Two acts may be kept for later and the third may not, hence '2 changes' kept and one reported
  // as not done.
  const goOn = await confirmTooLate(
    { text: 'Slept well' },
    { text: 'Ate little' },
    { text: 'Discharged', noOffline: true },
  );
  goOn();
  await expect
    .element(page.getByRole('alert').first())
    .toHaveTextContent(/Daniel Okuk: what you confirmed .* was not done.* 2 changes that you saved are kept/);
});

test('the sign-in form alone says that it was undone', async () => {
  const goOn = await confirmTooLate({ text: 'Discharged', noOffline: true });
  // Brings up the form before any request is answered, so the report must reach a form that is
  // already showing.
  raise('velto:session-expired', { message: '' });
  await expect.element(page.getByText(/^Your session has expired/)).toBeVisible();
  goOn();
  await expect.element(page.getByText(/what you confirmed .* was not done/)).toBeVisible();
  expect(page.getByText('Unauthorized').elements()).toEqual([]);
});
