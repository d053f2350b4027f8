/*
 * Runs the patient profile in a browser against a test world with two patients, Ana and Ben, who
 * have one allergy each. The tests slow down or fail chosen requests, or change records behind an
 * open form. They then compare what the page says with what was sent and stored. The same records
 * are put in place before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { getCurrentUser, sessionStore } from '#core/session/sessionStore';
import type { Held, TestWorld } from '#servers/kit/testWorld';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { FullPatientProfile } from './FullPatientProfile';

/**
 * The ids also occur in request paths, which lets a test slow or fail the answers about one
 * patient alone.
 */
const ANA = 'a0b7cfa1-0000-4000-8000-00000000000a';
const BEN = 'a0b7cfa1-0000-4000-8000-00000000000b';
let world: TestWorld;

beforeEach(async () => {
  ({ world } = await startWork('admin', { sample: false }));
  const facilityId = sessionStore.getFacilityId();
  const person = (_id: string, firstName: string, more: object) => ({
    _id,
    firstName,
    lastName: 'Kila',
    gender: 'female',
    dateOfBirth: '1990-04-02',
    facilityId,
    ...more,
  });
  await world.put('ehr', 'patients', [
    person(ANA, 'Ana', { bloodGroup: 'AB-', village: 'Koki', address: 'Lot 4' }),
    person(BEN, 'Ben', { bloodGroup: 'O+' }),
  ]);
  const allergy = (patientId: string, allergen: string) => ({
    _id: allergen,
    patientId,
    allergen,
    status: 'active',
    facilityId,
  });
  await world.put('ehr', 'allergies', [allergy(ANA, 'Latex'), allergy(BEN, 'Penicillin')]);
});

const Profile = ({ of }: { of: string }) => (
  <VeltoProvider>
    <FullPatientProfile
      user={getCurrentUser()!}
      patient={{ _id: of }}
      onNavigate={() => {}}
      onLogout={() => {}}
    />
  </VeltoProvider>
);
const heading = (name: string) => page.getByRole('heading', { name, level: 1 });
const allergies = page.getByRole('region', { name: 'Allergies' });
const button = (name: string) => page.getByRole('button', { name, exact: true });

test('answers about one patient never show under the next one', async () => {
  // Ana's answers are held back so that they are still under way when Ben takes her place.
  await world.fail({ mode: 'slow', path: `${ANA}/with-diagnoses` });
  await world.fail({ mode: 'slow', path: `${ANA}/allergies` });
  const ofAna = async () =>
    (await world.requests('ehr')).filter(({ path }) => /allergies|with-diagnoses/.test(path));
  const screen = await render(<Profile of={ANA} />);
  // Both slow requests must be out before the switch, or there would be no late answer to guard
  // against. Only Ana has been drawn so far, so the filter need not name her.
  await vi.waitFor(async () => expect(await ofAna()).toHaveLength(2));
  await screen.rerender(<Profile of={BEN} />);
  await expect.element(heading('Ben Kila')).toBeVisible();
  await expect.element(allergies.getByText('Penicillin')).toBeVisible();
  await world.heal();
  await expect.element(page.getByText('Not in the hospital')).toBeVisible();
  // Ana's name, allergen and blood group are looked for in the whole document, not only in the
  // regions where they belong.
  expect(document.body.textContent).not.toMatch(/Ana Kila|Latex|AB-/);
  expect(await seriousFindings()).toEqual([]);
});

test('what could not be loaded is said to be so, and stays as it is when the rest is saved', async () => {
  // Three loads beside the record fail while the record itself arrives, so the name and the form
  // are still there.
  await world.fail({ mode: 'status', status: 500, path: '/allergies' });
  await world.fail({ mode: 'status', status: 500, path: '/patient-vitals' });
  await world.fail({ mode: 'status', status: 500, path: `${ANA}/summary` });
  await render(<Profile of={ANA} />);
  await expect.element(heading('Ana Kila')).toBeVisible();
  await expect.element(page.getByText('The vitals could not be loaded.')).toBeVisible();

  await button('Edit').click();
  await expect
    .element(page.getByText('The allergies could not be loaded and stay as they are.'))
    .toBeVisible();
  await page.getByRole('textbox', { name: 'Village' }).fill('Gerehu');
  // Fails a single time: the first click has to leave the dialog open with an alert, and the
  // second has to succeed with the same input.
  await world.fail({ mode: 'status', status: 500, path: `/patients/${ANA}`, method: 'PATCH', times: 1 });
  await button('Save changes').click();
  await expect.element(page.getByRole('dialog').getByRole('alert').first()).toBeVisible();
  await button('Save changes').click();
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();

  const [ana] = await world.records<Held>('ehr', 'patients');
  expect(ana).toMatchObject({ village: 'Gerehu', address: 'Lot 4' });
  // The last PATCH is the one that went through. Its body may hold only the changed village and
  // the facility; the address that was loaded but not touched is not sent back.
  const sent = (await world.requests('ehr')).filter(each => each.method === 'PATCH').at(-1);
  expect(sent?.body).toEqual({ village: 'Gerehu', facilityId: sessionStore.getFacilityId() });
  // Ana's and Ben's: a list that never loaded must not be taken for an emptied one.
  expect(await world.records('ehr', 'allergies')).toHaveLength(2);
});

test('a blood group that a colleague has corrected since the form was opened is not set back unseen', async () => {
  await render(<Profile of={ANA} />);
  await expect.element(heading('Ana Kila')).toBeVisible();
  await button('Edit').click();
  const bloodGroup = page.getByRole('combobox', { name: 'Blood group' });
  await bloodGroup.click();
  await page.getByRole('option', { name: 'A+', exact: true }).click();
  await page.getByRole('textbox', { name: 'Religion' }).fill('United Church');
  // The colleague's change is written to the store while the form is open. The form began with AB-
  // and now says A+, the store says B-; the occupation has changed only in the store.
  const [ana] = await world.records<Held>('ehr', 'patients');
  await world.put('ehr', 'patients', [{ ...ana, bloodGroup: 'B-', occupation: 'Teacher' }]);

  await button('Save changes').click();
  await page.getByRole('radio', { name: "Your colleague's: B-" }).click();
  // Only a field changed on both sides needs a choice. The occupation was not touched in this
  // form, so it stays without a question.
  expect(document.body.textContent).not.toContain("Your colleague's: Teacher");
  await button('Save what is chosen').click();
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  const now = (await world.records<Held>('ehr', 'patients')).find(({ _id }) => _id === ANA);
  expect(now).toMatchObject({ bloodGroup: 'B-', occupation: 'Teacher', religion: 'United Church' });
});

test('whoever gets a name is compared with older records, also where the age was only guessed', async () => {
  const guessed = { _id: ANA, dateOfBirth: '1992-01-01', dateOfBirthEstimated: true };
  // These partial records add to the ones put in before: Ben keeps his name, which the question
  // shows below.
  await world.put('ehr', 'patients', [guessed, { _id: BEN, voterId: 'V77' }]);
  await render(<Profile of={ANA} />);
  await button('Edit').click();
  const field = (name: string) => page.getByRole('textbox', { name, exact: true });
  const question = page.getByRole('dialog', { name: 'Is this the same person?' });
  // Goes back after each question, so the form is open again for the next attempt and nothing is
  // saved.
  const isAsked = async () => {
    await button('Save changes').click();
    await expect.element(question).toHaveTextContent('Ben Kila');
    await question.getByRole('button', { name: 'Go back' }).click();
    await expect.element(question).not.toBeInTheDocument();
  };
  // Also by the second of two numbers, written in another way.
  await field('Passport').fill('P1');
  // Has to match the stored V77 despite case and hyphen, and although the passport number before
  // it matches nobody.
  await field('Voter ID').fill('v-77');
  await isAsked();
  // Without this number the name has to raise the question: Ben Kila on both sides, with an
  // estimated 1992-01-01 against Ben's 1990-04-02.
  await field('Voter ID').fill('');
  await field('First name').fill('Ben');
  await isAsked();
  const ana = (await world.records<Held>('ehr', 'patients')).find(({ _id }) => _id === ANA);
  expect(ana).toMatchObject({ firstName: 'Ana' });
});
