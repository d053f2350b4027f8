/*
 * Checks what happens when several people use one computer in turn: whoever comes next must get
 * their own page and session, whatever state the last person left behind. The states are made by
 * signing out, by ending sessions on the server and by removing entries from the browser's
 * storage. isAtWork is the common check: it compares the address, the name shown and the stored
 * sessions with the person expected. Later tests add links that arrive from outside, a change of
 * facility and work that couldn't be sent.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { ministryAccounts, sampleAccounts } from '#servers/sample/people';
import { begin, type Journey, registerPatient, signIn } from './kit';

/** Where each sample account works; whoever isn't named here works with the administrators' views. */
const workplaces: Record<string, string> = {
  doctor: 'doctor',
  doctor2: 'doctor',
  nurse: 'nurse',
  headnurse: 'nurse',
  pharmacist: 'pharmacy',
  radiologist: 'radiology',
  radiographer: 'radiology',
  department: 'department',
  catering: 'catering',
  maintenance: 'maintenance',
  research: 'research',
  laboratory: 'laboratory',
  scientist: 'laboratory',
  phlebotomist: 'laboratory',
};

/** Whose sessions this device holds. */
const sessionsOn = (page: Page) =>
  page.evaluate(() =>
    Object.entries(localStorage).flatMap(([key, user]) =>
      /^velto_(lis_)?auth_user/.test(key) ? JSON.parse(user).username : [],
    ),
  );

/**
 * The sign-in form counts as shown once its first field is there.
 */
const form = (page: Page) => page.getByLabel('Email or username').waitFor();

/**
 * The workplace may be given where the account alone doesn't decide it, as when its roles were
 * changed. The stored sessions are compared as a set, because one person may be stored under two
 * keys, one of them the laboratory's. Anybody else among them fails the check.
 */
async function isAtWork(page: Page, username: string, workplace = workplaces[username] ?? 'admin-auth') {
  await page.waitForURL(`**/${workplace}/**`);
  const { name } = [...sampleAccounts, ...ministryAccounts].find(each => each.username === username)!;
  await page.getByText(name).first().waitFor();
  // The form names people too: those whose work waits on this computer.
  await expect.poll(async () => new Set(await sessionsOn(page))).toEqual(new Set([username]));
}

/**
 * The first button only opens a question, and the second one, in the dialog, confirms it. A
 * question about unsent work may follow, which the caller has to answer.
 */
async function pressLogout(page: Page): Promise<void> {
  await page
    .getByRole('button', { name: /^log ?out$/i })
    .first()
    .click();
  await page
    .getByRole('dialog')
    .getByRole('button', { name: /log ?out/i })
    .click();
}

/** How somebody leaves the workstation to the next person, who starts the application anew. */
const ways = {
  async 'signs out'({ page, goTo }: Journey) {
    await pressLogout(page);
    await form(page);
    // Somebody who signed out by choice must not be met by a warning. The count doesn't wait, so
    // it comes after the form has appeared.
    expect(await page.getByRole('alert').count()).toBe(0);
    await goTo('admin-auth');
  },
  async 'closes the window while the server is slow to sign them out'({ page, goTo, world }: Journey) {
    await world.fail({ mode: 'slow', path: '/auth/logout' });
    // The wait begins before the click, or a quick request could be missed. Awaiting it afterwards
    // makes sure that the page is left while the request is under way and not before.
    const told = page.waitForRequest('**/auth/logout');
    await pressLogout(page);
    await told;
    await goTo('admin-auth');
    // The next person signs in at the same server, so the delay must not outlast this turn.
    await world.heal();
  },
  async 'stays away until the session has expired'({ page, goTo, world }: Journey) {
    await world.expireSessions();
    // Goes along with the ended sessions: this entry is taken out of the browser before the
    // application starts again, while the stored users stay behind.
    await page.evaluate(() => localStorage.removeItem('velto_lis_refresh_token'));
    await goTo('admin-auth');
  },
  async 'leaves their own page open'({ page, goTo }: Journey) {
    // Only this one entry goes. The session on the server and the stored user remain, and the form
    // must come up all the same.
    await page.evaluate(() => localStorage.removeItem('velto_auth_token_admin'));
    await goTo('admin-auth');
  },
  async 'stays away, and somebody else begins to sign in'({ page, goTo, world }: Journey) {
    await world.expireSessions();
    await goTo('admin-auth');
    // This account stops at the code after its password, so the workstation is left with a sign-in
    // half done.
    await signIn(page, 'twostep');
    await page.getByLabel('Digit 1').waitFor();
    await goTo('admin-auth');
  },
};

/** One after another at one workstation, each leaving it in the next of the ways. */
async function takeTurns(usernames: string[]): Promise<void> {
  const journey = await begin();
  const { page } = journey;
  // The ways are used in the order in which they are written above, so adding or moving one
  // changes who leaves in which way.
  const leave = Object.values(ways);
  for (const [turn, username] of usernames.entries()) {
    await form(page);
    await signIn(page, username);
    await isAtWork(page, username);
    // With five ways, turns 0 to 4 use each of them once and turn 5 signs out again. The next
    // round begins by waiting for the form, which is where a bad leaving would show.
    await leave[turn % leave.length]!(journey);
  }
  // The last person has nobody after them, so their leaving is checked here.
  await form(page);
}

test('everybody comes to where they work, past whatever the one before has left', async () => {
  // That account can't finish signing in with a password alone, so it would never arrive at a
  // workplace.
  const names = sampleAccounts.map(({ username }) => username).filter(name => name !== 'twostep');
  // Deals the names out like cards: station 0 gets those at 0, 4, 8 and so on. The four stations
  // run side by side, each in a journey of its own.
  const stations = [0, 1, 2, 3].map(station => names.filter((_, index) => index % 4 === station));
  await Promise.all(stations.map(takeTurns));
});

test('whoever signs in on a colleague’s form works on their own page, and with the roles of now', async () => {
  const { page, world, goTo } = await begin({ page: 'doctor', as: 'doctor' });
  await world.expireSessions();
  await goTo('doctor');
  // The doctor's page still stands there after the session has ended, and the nurse signs in on
  // the form that belongs to it.
  await page.getByRole('heading', { name: 'Doctor Dashboard' }).waitFor();
  await signIn(page, 'nurse');
  await isAtWork(page, 'nurse');

  const account = (await world.records('ehr', 'accounts')).find(({ username }) => username === 'nurse');
  // The whole account is written back with only its roles replaced. Opening the nurse's page again
  // must then lead to the pharmacy, without a new sign-in.
  await world.put('ehr', 'accounts', [{ ...account, roles: ['Pharmacist'] }]);
  await goTo('nurse');
  await isAtWork(page, 'nurse', 'pharmacy');
});

test('a laboratory’s session that was left open is not the next technician’s', async () => {
  const { page, world, goTo } = await begin();
  await signIn(page, 'scientist');
  await isAtWork(page, 'scientist');
  const technician = (await world.records('ehr', 'accounts')).find(({ username }) => username === 'billing');
  await world.put('ehr', 'accounts', [{ ...technician, roles: ['Lab Technician'] }]);
  // Their hospital names no laboratory, so they have no account on its server yet.
  await world.fail({ server: 'ehr', mode: 'status', status: 404, path: 'default-laboratory' });
  await goTo('admin-auth');
  await signIn(page, 'billing');
  await page.getByRole('heading', { name: 'Laboratory Dashboard' }).waitFor();
  // The dashboard alone would prove little, since it could have opened with the session left
  // behind. The stored sessions show whose it is.
  expect(await sessionsOn(page)).not.toContain('scientist');
});

test('the surveillance page asks who is there, whoever has left their session on it', async () => {
  const { page, goTo } = await begin({ page: 'surveillance', as: 'surveillance' });
  await isAtWork(page, 'surveillance', 'surveillance');
  await goTo('admin-auth');
  await page.getByRole('button', { name: 'Open Surveillance Login' }).click();
  // The dashboard's heading and the form are both expected: being led to this page isn't enough to
  // go on with the session found there.
  await page.getByRole('heading', { name: 'Surveillance Dashboard' }).waitFor();
  await form(page);
});

test('an invited person doesn’t get into the session that they found', async () => {
  const link = 'velto-surveillance://setup?token=sample-invitation&email=director%40health.gov.pg';
  const { page } = await begin({ page: 'surveillance', as: 'surveillance', args: [link] });
  await page.getByText('STEP 1 OF 4').waitFor();
  await page.getByRole('button', { name: 'Go back' }).click();
  await form(page);
  // Going back from the set-up must leave nobody signed in, the officer who was there before
  // included.
  await expect.poll(() => sessionsOn(page)).toEqual([]);
});

test('a link to a set-up waits until nobody works there', async () => {
  const { page, openLink } = await begin();
  await signIn(page, 'frontdesk');
  await isAtWork(page, 'frontdesk');
  await page.getByRole('button', { name: 'Patients', exact: true }).click();
  await page.getByRole('button', { name: 'Register patient' }).click();
  await page.getByText('New Patient', { exact: true }).click();
  const typed = page.getByRole('textbox', { name: 'First name', exact: true });
  await typed.fill('Zinaida');
  openLink('velto-surveillance://setup?email=director%40health.gov.pg');
  await page.getByRole('textbox', { name: 'Last name', exact: true }).fill('Faletau');
  // The link came while the form was being filled in. The first name is still there, so the page
  // was neither left nor loaded again.
  expect(await typed.inputValue()).toBe('Zinaida');
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: /Discard/ }).click();
  // Only now does nobody work here, and the link that was held back opens the set-up by itself.
  await pressLogout(page);
  await page.waitForURL('**/surveillance/**');
  // The link carries the address in encoded form, and the field must show it decoded.
  await expect.poll(() => page.getByLabel(/email/i).first().inputValue()).toBe('director@health.gov.pg');
});

test('over the work of an officer it asks first, and leads back to it', async () => {
  const { page, openLink } = await begin({ page: 'surveillance', as: 'surveillance' });
  await isAtWork(page, 'surveillance', 'surveillance');
  await page.getByRole('button', { name: 'Settings' }).first().click();
  const name = page.getByRole('textbox', { name: 'Name', exact: true });
  await name.fill('Half a name');
  openLink('velto-surveillance://setup?email=director%40health.gov.pg');
  await page.getByRole('button', { name: 'Open the set-up' }).click();
  await page.getByText('STEP 1 OF 4').waitFor();
  await page.getByRole('button', { name: 'Go back' }).click();
  // The unsaved name has to survive the way to the set-up and back, and the officer has to be
  // signed in still.
  expect(await name.inputValue()).toBe('Half a name');
  expect(await sessionsOn(page)).toEqual(['surveillance']);
});

test('somebody who comes back goes on in the facility where they were', async () => {
  const { page, goTo } = await begin();
  await signIn(page, 'doctor');
  await isAtWork(page, 'doctor');
  await page.getByRole('button', { name: 'Settings' }).first().click();
  await page.getByRole('tab', { name: 'Facility' }).click();
  // Switching loads the application anew. The wait is set up before the click, so that the load
  // can't pass unnoticed.
  const startedAnew = page.waitForEvent('load');
  await page.getByRole('button', { name: 'Switch to Hilltop District Hospital' }).click();
  await startedAnew;
  const frame = page.getByRole('banner').getByText('Hilltop District Hospital');
  await frame.waitFor();
  await goTo('admin-auth');
  // Nobody signs in again here: the session goes on after the restart, and the chosen facility
  // with it.
  await isAtWork(page, 'doctor');
  await frame.waitFor();
});

test('unsent work waits for its author or is thrown away, as they say when they leave', async () => {
  const { page, world } = await begin();
  // Reads the first names from the server's records, so an entry kept only in the browser doesn't
  // appear.
  const registered = async () => (await world.records('ehr', 'patients')).map(({ firstName }) => firstName);
  const question = page.getByRole('dialog', { name: 'Unsaved Changes' });
  const answer = (name: string) => question.getByRole('button', { name }).click();
  // Leaves one registration unsent and stops at the question about it, for the caller to answer.
  // The server goes down only after the sign-in, which needs it, and it stays down until the
  // caller heals it.
  const workUnsent = async (firstName: string) => {
    await signIn(page, 'frontdesk');
    await isAtWork(page, 'frontdesk');
    await world.fail({ server: 'ehr', mode: 'down' });
    await registerPatient(page, firstName, 'Faletau', '7999 0001');
    await pressLogout(page);
    await question.getByText('You have 1 unsaved change ').waitFor();
  };

  await workUnsent('Zinaida');
  // Cancelling has to keep both the session and the unsent patient, who is still listed on the
  // page.
  await answer('Cancel');
  await page.getByRole('row').filter({ hasText: 'Zinaida Faletau' }).waitFor();
  await pressLogout(page);
  // The server is still down, so nothing can be sent. The logout goes through nevertheless, and
  // the form says that one entry waits on this computer.
  await answer('Sync & Logout');
  await form(page);
  await page.getByText(/only on this computer: 1 entry of .+ \(since /).waitFor();
  await world.heal();
  // A server that answers again isn't enough: the entry waits until its author has signed in.
  expect(await registered()).not.toContain('Zinaida');
  await signIn(page, 'frontdesk');
  await isAtWork(page, 'frontdesk');
  await expect.poll(registered).toContain('Zinaida');
  await pressLogout(page);
  await form(page);

  await workUnsent('Zelda');
  await answer('Discard & Logout');
  await form(page);
  await world.heal();
  await signIn(page, 'frontdesk');
  await isAtWork(page, 'frontdesk');
  // Waits until the page reports that everything is synchronized. Checked earlier, the missing
  // name could merely mean that it hadn't been sent yet.
  await page.getByTitle(/^System Online & Synchronized/).waitFor();
  expect(await registered()).not.toContain('Zelda');
});
