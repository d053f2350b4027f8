/*
 * Runs the blood bank page in a browser against a test server whose records the tests can read and
 * change. The first test follows a pending request through a failed load, a unit lost to somebody
 * else and a recorded crossmatch. The second reports a reaction through the API as a nurse, then
 * looks for it on the page and among the notifications.
 */
import { beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { enterLabScope } from '#areas/auth/laboratory/labContext';
import type { Fields } from '#core/kit/answers';
import type { StoredSessionUser } from '#core/session/sessionStore';
import type { TestWorld } from '#servers/kit/testWorld';
import { seriousFindings } from '#ui/testing/accessibility';
import { startLabWork } from '#ui/testing/startLabWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { BloodBankPage } from './BloodBankPage';

let world: TestWorld;
let user: StoredSessionUser;

// Both variables are replaced before each test, and the lab scope is entered before any page is
// rendered.
beforeEach(async () => {
  ({ world, user } = await startLabWork('laboratory'));
  enterLabScope();
});

const button = (name: string | RegExp) => page.getByRole('button', { name });

test('units that could not be looked for are not "none", and one that somebody else took is said to be taken', async () => {
  // The failure is set up before rendering and lasts for one request, so the first load of
  // matching units fails and "Try again" succeeds.
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/matching-units', times: 1 });
  await render(
    <VeltoProvider>
      <BloodBankPage user={user} />
    </VeltoProvider>,
  );
  await page.getByText('Pending', { exact: true }).first().click();
  await button(/^View Matches/)
    .first()
    .click();
  await expect.element(page.getByText('Failed to load matching units for this request.')).toBeVisible();
  // An error must not read as an empty stock: somebody could conclude that there is no blood for
  // the patient.
  await expect.element(page.getByText('No compatible units currently in stock.')).not.toBeInTheDocument();
  await button('Try again').click();
  await button('Perform Crossmatch').first().click();
  expect(await seriousFindings()).toEqual([]);

  const candidate = page.getByRole('combobox', { name: 'Candidate Unit' });
  // Reads the input afresh at each call, which lets the poll further down wait until the field is
  // emptied.
  const chosen = () => (candidate.element() as HTMLInputElement).value;
  // The text of the chosen option holds more than the unit number, so the number is cut out to
  // find the record on the server.
  const number = /BU-\d+/.exec(chosen())?.[0];
  const unit = (await world.records('ehr', 'blood-bank/units')).find(each => each.unitNumber === number);
  // Done elsewhere: this page must not hear of it before it asks.
  await world.put('ehr', 'blood-bank/units', [{ ...unit, status: 'discarded' }]);
  await page.getByRole('combobox', { name: 'Result' }).click();
  await page.getByRole('option', { name: 'Compatible', exact: true }).click();
  await button('Record Crossmatch').click();
  await expect.element(page.getByText(`Unit ${number} is discarded. Choose another one.`)).toBeVisible();
  // The lost unit must also leave the field, or a second click would send the same one again.
  await expect.poll(chosen).toBe('');

  await candidate.click();
  await page.getByRole('option').first().click();
  await page.getByRole('combobox', { name: 'Result' }).click();
  await page.getByRole('option', { name: 'Incompatible', exact: true }).click();
  await page.getByRole('textbox', { name: 'Notes' }).fill('Cold antibody suspected');
  await button('Record Crossmatch').click();
  const done = page.getByRole('list', { name: 'Crossmatches' });
  // The pattern fixes the order as well: the notes belong to the detail of the row, and the result
  // badge follows them.
  await expect.element(done).toHaveTextContent(/Cold antibody suspected.*Incompatible/);
});

test('a reaction at the bedside is told to whoever asked for the blood, and stands before the blood bank', async () => {
  const nurse = await world.signIn('nurse');
  const [record] = await world.records<Fields>('ehr', 'blood-issue-records');
  // The issue record carries its request inside, which gives the patient's name for the alert and
  // the id for finding the doctor.
  const whose = record!.transfusionRequest as Fields;
  const answer = await fetch(
    `${world.settings.apiBaseUrl}/blood-bank/issue-records/${String(record!._id)}/adverse-reaction`,
    {
      method: 'POST',
      headers: { authorization: `Bearer ${nurse.token}`, 'content-type': 'application/json' },
      body: JSON.stringify({ adverseReactionNotes: 'Rigor after 50 mL' }),
    },
  );
  // Without this, a refused report would show up later as a missing alert and point to the wrong
  // place.
  expect(answer.status).toBeLessThan(300);
  await render(
    <VeltoProvider>
      <BloodBankPage user={user} />
    </VeltoProvider>,
  );
  const told = page.getByRole('alert').filter({ hasText: 'Transfusion reaction' });
  await expect.element(told).toHaveTextContent(`${String(whose.patientNameSnapshot)} · `);
  await expect.element(told).toHaveTextContent('Rigor after 50 mL');
  const requests = await world.records<Fields>('ehr', 'blood-bank/transfusion-requests');
  // The doctor is read from the request itself, as the notification has to reach the one who asked
  // for the blood and not the nurse who reported.
  const { doctorId } = requests.find(({ _id }) => _id === whose._id)!;
  expect(await world.records('ehr', 'notifications')).toContainEqual(
    expect.objectContaining({ recipientUserId: doctorId, title: 'Transfusion reaction' }),
  );
});
