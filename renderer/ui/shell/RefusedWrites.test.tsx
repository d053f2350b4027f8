/*
 * Plays refused writes through a real browser against a test world in place of the servers. Most
 * tests follow one path: a write is made while the line is down and waits, the world is told how
 * to answer, a forced sync brings the refusal, and the drawn list is then worked by its buttons.
 * What counts in the end is mostly what the world's records hold, not only what the screen shows.
 * The setup leaves one refused note behind, which every test starts with and some must allow for.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { apiClient } from '#core/http/apiClient';
import { getSyncUser, setSyncUserGetter } from '#core/offline/syncUser';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { RefusedWrites } from './RefusedWrites';
import { MayNamePeople } from './standingFrame';

let world: TestWorld;
let author: string | null;

beforeEach(async () => {
  ({ world } = await startWork('nurse'));
  // Kept because one test signs in somebody else; afterEach puts this author back.
  author = getSyncUser('ehr');
  // A chart was open when the line broke, so the device knows whose it is.
  const [rose] = await world.put('ehr', 'patients', [
    { _id: 'b5b1c1de-0000-4000-8000-000000000001', firstName: 'Rose', lastName: 'Gavera', mrn: 'MRN-7' },
  ]);
  await apiClient.get(`/patients/${rose!._id}`);
  // The line must be down before the note is written: so it waits on the device and is refused
  // only later, when nobody is looking at the form.
  await world.fail({ mode: 'down' });
  await apiClient.post(`/patients/${rose!._id}/notes`, { note: 'Slept well' });
  // Takes the place of the broken line: the note now reaches a server, which answers 422.
  await world.failOnly({
    mode: 'status',
    status: 422,
    body: { message: 'The visit is closed' },
    method: 'POST',
  });
  // This pass turns the waiting note into a refused one.
  await apiClient.syncPending({ force: true });
});
afterEach(() => {
  setSyncUserGetter('ehr', () => author);
});

const show = async () => {
  await render(<RefusedWrites />, { wrapper: VeltoProvider });
  await page.getByRole('button', { name: '1 not saved' }).click();
};
/**
 * Only the setup's wording counts, so a note with another text does not disturb the numbers.
 */
const notes = async () =>
  (await world.records('ehr', 'patient-notes')).filter(({ note }) => note === 'Slept well');

test('what the server refused later says whose it is, and goes through on a second try', async () => {
  await show();
  for (const text of ['Rose Gavera', 'MRN-7', 'New note', 'The visit is closed', 'Slept well'])
    await expect.element(page.getByText(text)).toBeVisible();
  // Without this the second try would meet the same 422.
  await world.heal();
  await page.getByRole('button', { name: 'Try again' }).click();
  await expect.element(page.getByText('Rose Gavera')).not.toBeInTheDocument();
  // Exactly one: the second try must not leave the note there twice.
  expect(await notes()).toHaveLength(1);
});

test('what somebody has changed meanwhile is decided alone, after a question that names the patient', async () => {
  const id = 'b5b1c1de-0000-4000-8000-000000000001';
  await world.failOnly({ mode: 'down' });
  // The note is decided on a telephone number of 7111. The record put on the server below says
  // 7222, so the fact no longer holds and the note is held back.
  const known = { read: `/patients/${id}`, facts: { telephone: ['7111', 'phoneNumber'] as const } };
  const typed = { note: 'Potassium', values: { result: '4.4' } };
  await apiClient.post(`/patients/${id}/notes`, typed, { decidedOn: known });
  await world.heal();
  await world.put('ehr', 'patients', [
    { _id: id, firstName: 'Rose', lastName: 'Gavera', phoneNumber: '7222' },
  ]);
  await apiClient.syncPending({ force: true });
  await render(<RefusedWrites />, { wrapper: VeltoProvider });
  // Two, because the setup's note is still there: a forced pass does not clear a refused write,
  // even with the server well again.
  await page.getByRole('button', { name: '2 not saved' }).click();
  await expect.element(page.getByText('4.4')).toBeVisible();
  // No button may try several at once, whether it says "Try all" or gives a number, since one of
  // the two needs its own decision.
  await expect.element(page.getByRole('button', { name: /^Try (all|\d)/ })).not.toBeInTheDocument();
  // Counted from zero, so this is the second entry, the potassium note.
  await page.getByRole('button', { name: 'Try again' }).nth(1).click();
  const question = page.getByText('New note, Rose Gavera: send it anyway?');
  await expect.element(question).toBeVisible();
  await page.getByRole('button', { name: 'Not now' }).click();
  // While it fades, the next one would stand beside it.
  await expect.element(question).not.toBeInTheDocument();
  // "Not now" must have sent nothing; the entry is still there to be tried again below.
  expect((await world.records('ehr', 'patient-notes')).map(({ note }) => note)).not.toContain('Potassium');
  await page.getByRole('button', { name: 'Try again' }).nth(1).click();
  await page.getByRole('button', { name: 'Send it anyway' }).click();
  await expect.element(page.getByText('4.4')).not.toBeInTheDocument();
  expect((await world.records('ehr', 'patient-notes')).map(({ note }) => note)).toContain('Potassium');
});

test('a dashboard that names no patients says only that there is something', async () => {
  await render(
    <MayNamePeople value={() => false}>
      <RefusedWrites />
    </MayNamePeople>,
    { wrapper: VeltoProvider },
  );
  await page.getByRole('button', { name: '1 not saved' }).click();
  await expect.element(page.getByText('An entry of your own dashboard')).toBeVisible();
  // Looks at the whole body, so that a panel drawn outside the rendered container is covered too.
  expect(document.body.textContent).not.toMatch(/Rose Gavera|MRN-7|Slept well/);
});

test('it is gone only when its author says so twice', async () => {
  await show();
  await page.getByRole('button', { name: 'Discard' }).click();
  await expect.element(page.getByText(/What you entered for Rose Gavera/)).toBeVisible();
  // The first round is called off, and the entry must still be there for the second "Discard".
  await page.getByRole('button', { name: 'Keep it' }).click();
  await page.getByRole('button', { name: 'Discard' }).click();
  await page.getByRole('button', { name: 'Discard entry' }).click();
  await expect.element(page.getByText('Rose Gavera')).not.toBeInTheDocument();
  // The server would take the note now, so an empty result proves that it has left the queue and
  // was not merely refused again.
  await world.heal();
  await apiClient.syncPending({ force: true });
  expect(await notes()).toEqual([]);
});

test('nobody else sees it', async () => {
  setSyncUserGetter('ehr', () => 'somebody-else');
  const { container } = await render(<RefusedWrites />, { wrapper: VeltoProvider });
  expect(container.textContent).not.toContain('not saved');
});

test('a child with the mother’s number is not taken for her before somebody has said so', async () => {
  await world.heal();
  const [mother] = await world.put('ehr', 'patients', [
    {
      _id: 'b5b1c1de-0000-4000-8000-000000000002',
      firstName: 'Mary',
      lastName: 'Kila',
      dateOfBirth: '1990-05-01',
    },
  ]);
  await world.fail({ mode: 'down' });
  // The village is what the mother's record lacks; the first name and the date of birth are what
  // differ.
  const child = {
    firstName: 'Ben',
    lastName: 'Kila',
    dateOfBirth: '2026-03-02T00:00:00.000Z',
    village: 'Koki',
    phoneNumber: '71234567',
  };
  // The id is given while the line is down, and the note below is written for it before the server
  // knows the child.
  const { _id } = await apiClient.post<{ _id: string }>('/patients', child);
  await apiClient.post(`/patients/${_id}/notes`, { note: 'Slept well' });
  await world.heal();
  const body = { message: 'A patient with this phone number already exists', existingId: mother!._id };
  // Only the first registration is refused, once. Everything else gets through, so what follows
  // depends on the answers given in the list.
  await world.fail({ mode: 'status', status: 409, body, path: '/patients', method: 'POST', times: 1 });
  await apiClient.syncPending({ force: true });

  await render(<RefusedWrites />, { wrapper: VeltoProvider });
  // The number is left open, as the setup's own refused note is in the list as well.
  await page.getByRole('button', { name: /not saved/ }).click();
  await expect.element(page.getByText('2 Mar 2026', { exact: true })).toBeVisible();
  await page.getByRole('button', { name: 'This is the same person' }).click();
  await expect
    .element(page.getByText(/Ben Kila, born 2 Mar 2026\. On the server: Mary Kila, born 1 May 1990/))
    .toBeVisible();
  await page.getByRole('button', { name: 'Not the same' }).click();
  // After a "no", nothing of the child's may stand under the mother.
  expect((await notes()).some(({ patientId }) => patientId === mother!._id)).toBe(false);

  await page.getByRole('button', { name: 'This is the same person' }).click();
  // The button in the list and the one that confirms bear the same words, so the search is kept to
  // the dialog.
  const question = page.getByRole('dialog', { name: 'Is this the same person?' });
  await question.getByRole('button', { name: 'This is the same person' }).click();
  // Polled because sending goes on after the press. The single match is the child's note, now
  // under the mother's id; the setup's note is still refused.
  await expect.poll(notes).toMatchObject([{ patientId: mother!._id }]);
  const patients = await world.records('ehr', 'patients');
  expect(patients.find(({ _id }) => _id === mother!._id)).toMatchObject({
    firstName: 'Mary',
    village: 'Koki',
  });
});

test('whoever is another person gets a number of their own, and all that waited for them', async () => {
  await world.failOnly({ mode: 'down' });
  const child = { firstName: 'Ben', lastName: 'Kila', phoneNumber: '71234567' };
  const { _id } = await apiClient.post<{ _id: string }>('/patients', child);
  await apiClient.post(`/patients/${_id}/notes`, { note: 'Slept well' });
  await world.heal();
  // No record has this id. That does no harm here, because the answer "Another person" never reads
  // the existing one.
  const body = { message: 'A patient with this phone number already exists', existingId: 'mother' };
  await world.fail({ mode: 'status', status: 409, body, path: '/patients', method: 'POST', times: 1 });
  await apiClient.syncPending({ force: true });

  await render(<RefusedWrites />, { wrapper: VeltoProvider });
  await page.getByRole('button', { name: /not saved/ }).click();
  await page.getByRole('button', { name: 'Another person' }).click();
  await page.getByLabelText('Telephone number').fill('79876543');
  await page.getByRole('button', { name: 'Save and try again' }).click();
  const ben = async () =>
    (await world.records('ehr', 'patients')).find(({ firstName }) => firstName === 'Ben');
  await expect.poll(ben).toMatchObject({ phoneNumber: '79876543' });
  // Asked only after the child is on the server, so that the note is compared with the id which
  // the record has there.
  await expect.poll(notes).toMatchObject([{ patientId: (await ben())?._id }]);
});

// Each row gives the code of the refusal, the button that answers it and the field which that
// answer must add to the registration.
test.each([
  ['POSSIBLE_DUPLICATE', 'Another person', { forceCreateNew: true }],
  ['NO_BIRTH_RECORD', 'Born in this facility', { confirmBornInFacility: true }],
])('what the server asks about a new patient (%s) can be answered later, too', async (code, answer, sent) => {
  await world.failOnly({ mode: 'down' });
  await apiClient.post('/patients', { firstName: 'Ben', lastName: 'Kila' });
  await world.heal();
  const body = { message: 'Is it so?', code };
  await world.fail({ mode: 'status', status: 422, body, path: '/patients', method: 'POST', times: 1 });
  await apiClient.syncPending({ force: true });

  await render(<RefusedWrites />, { wrapper: VeltoProvider });
  await page.getByRole('button', { name: /not saved/ }).click();
  await page.getByRole('button', { name: answer }).click();
  // Only this answer is followed by a second question; the one about the birth is sent at once.
  if (answer === 'Another person') await page.getByRole('button', { name: 'Register this person' }).click();
  await expect.element(page.getByText('Ben Kila')).not.toBeInTheDocument();
  // The refused first try is a POST to the same path, so the last one is taken: it must carry the
  // answer and have succeeded.
  const lastAsked = async () =>
    (await world.requests('ehr')).findLast(({ method, path }) => method + path === 'POST/patients');
  await expect.poll(lastAsked).toMatchObject({ status: 200, body: sent });
});
