import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { type RenderResult, render } from 'vitest-browser-react';
import { raise } from '#core/events/windowEvents';
import { sessionStore } from '#core/session/sessionStore';
import type { TestWorld } from '#servers/kit/testWorld';
import type { Patient } from '#servers/sample/patients';
import { begunForms } from '#ui/dialogs/keptTyping';
import { startWork, workAs } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { patientService } from '../services/patientService';
import { getLastAddedPatient } from '../shared/lastAddedPatient';
import { AddPatientModal } from './AddPatientModal';

let world: TestWorld;
let screen: RenderResult;
const onAdded = vi.fn();

async function open() {
  screen = await render(
    <VeltoProvider>
      <AddPatientModal onClose={() => {}} onPatientAdded={onAdded} />
    </VeltoProvider>,
  );
}
beforeEach(async () => {
  onAdded.mockClear();
  ({ world } = await startWork('frontdesk'));
  await open();
});

const button = (name: string) => page.getByRole('button', { name, exact: true });
const field = (name: string) => page.getByRole('textbox', { name, exact: true });
const patients = () => world.records<Patient>('ehr', 'patients');

async function fillIn(person: { firstName: string; lastName: string; born: string }) {
  await page.getByText('New Patient', { exact: true }).click();
  await field('First name').fill(person.firstName);
  await field('Last name').fill(person.lastName);
  await field('Date of birth').fill(person.born);
  await page.getByRole('combobox', { name: 'Gender' }).click();
  await page.getByRole('option', { name: 'Female', exact: true }).click();
  await field('Phone').fill('7999 0001');
}

test('a new patient gets a doctor, a visit and an appointment', async () => {
  await fillIn({ firstName: 'Sina', lastName: 'Faletau', born: '03051984' });
  const canvas = Object.assign(document.createElement('canvas'), { width: 8, height: 8 });
  const picture = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve));
  const photo = new File([picture!], 'sina.png', { type: 'image/png' });
  await userEvent.upload(document.querySelector<HTMLInputElement>('input[type="file"]')!, photo);
  await button('Register patient').click();
  await expect.element(button('Assign doctor')).toBeDisabled();
  await page.getByRole('radio').first().click();

  // The care team's server fails once: the dialog says so and stays.
  await world.fail({ mode: 'status', status: 500, path: '/care-team', times: 1 });
  await button('Assign doctor').click();
  await expect.element(page.getByRole('alert')).toBeVisible();
  expect(onAdded).not.toHaveBeenCalled();
  await button('Assign doctor').click();
  // Nobody at the desk knows what kind of appointment somebody has who just walked in.
  const walkIn = page.getByRole('switch', { name: /^Walk-in/ });
  const type = page.getByRole('combobox', { name: 'Appointment type' });
  await walkIn.click({ force: true });
  await expect.element(type).not.toBeInTheDocument();
  await walkIn.click({ force: true });
  await type.click();
  await page.getByRole('option', { name: 'Consultation' }).click();
  await button('Book appointment').click();
  await expect.element(page.getByText('Sina Faletau is registered')).toBeVisible();

  const created = (await patients()).find(each => each.lastName === 'Faletau');
  expect(created).toMatchObject({ dateOfBirth: '1984-05-03T00:00:00.000Z', phoneNumber: '79990001' });
  expect(created?.profilePhoto).toBeTruthy();
  const ofPatient = async (table: string) =>
    (await world.records('ehr', table)).filter(each => each.patientId === created?._id);
  expect(await ofPatient('care-assignments')).toHaveLength(1);
  expect(await ofPatient('encounters')).toHaveLength(1);
  expect(await ofPatient('appointments')).toHaveLength(1);
  expect(getLastAddedPatient()).toMatchObject({ _id: created?._id, veltoId: created?.veltoId });
});

test('whoever presses Cancel with a filled form is asked first', async () => {
  await fillIn({ firstName: 'Sina', lastName: 'Faletau', born: '03051984' });
  await button('Cancel').click();
  await button('Keep editing').click();
  await expect.element(field('First name')).toHaveValue('Sina');
});

test('somebody who is registered already is offered before a second record is made', async () => {
  const [known] = await patients();
  const [year, month, day] = String(known?.dateOfBirth).slice(0, 10).split('-');
  const { length } = await patients();
  await fillIn({
    firstName: String(known?.firstName),
    lastName: String(known?.lastName),
    born: `${day}${month}${year}`,
  });
  await page.getByRole('combobox', { name: 'Allergies' }).fill('Penicillin');
  await button('Register patient').click();
  await button('Use this patient').first().click();
  await expect.element(page.getByText('Allergies: Penicillin', { exact: false })).toBeVisible();
  await expect.element(page.getByText('Nothing was changed.', { exact: false })).toBeVisible();
  expect(await patients()).toHaveLength(length);
  await button('Skip').click();
  expect(onAdded.mock.calls[0]?.[0]).toMatchObject({ _id: known?._id, doctor: 'Not Assigned' });
});

test('a scanned card chooses its patient', async () => {
  const known = (await patients())[0]!;
  const card = await patientService.getHealthIdCard(known._id!);
  await world.put('ehr', 'patients', [{ ...known, currentFacilityIds: ['another'] }]);
  await button('Scan card').click();
  await page.getByText('Handheld scanner', { exact: true }).click();
  await userEvent.keyboard(`${card?.qrPayload}{Enter}`);
  await button('Use this patient').click();
  await expect.element(page.getByRole('radio', { name: known.firstName })).toBeChecked();
  await button('Add to this facility').click();
  await vi.waitFor(async () => {
    const stored = (await patients()).find(each => each._id === known._id);
    expect(stored?.currentFacilityIds).toContain(sessionStore.getFacilityId());
  }, 20_000);
});

test('a deactivated record is added only by those who may restore it', async () => {
  const [known] = await patients();
  await world.put('ehr', 'patients', [{ ...known, isActive: false, currentFacilityIds: [] }]);
  await field('Velto ID, government ID, phone or name').fill(String(known?.veltoId));
  await page.getByRole('radio', { name: String(known?.firstName) }).click();
  await button('Add to this facility').click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Ask an administrator to restore it');
  expect((await patients()).find(each => each._id === known?._id)?.currentFacilityIds).toEqual([]);
});

test('while the server is out of reach a patient waits on this device, and a search says that it failed', async () => {
  await world.fail({ mode: 'down' });
  await userEvent.fill(field('Velto ID, government ID, phone or name'), 'nobody at all');
  await expect.element(page.getByRole('alert')).toBeVisible();
  expect(page.getByText('No patient found', { exact: false }).elements()).toEqual([]);
  await fillIn({ firstName: 'Sina', lastName: 'Faletau', born: '03051984' });
  await button('Register patient').click();
  await button('Skip').click();
  await expect.element(page.getByText('Saved on this device', { exact: false })).toBeVisible();
  expect(onAdded.mock.calls[0]?.[0]).toMatchObject({
    _isLocal: true,
    veltoId: expect.stringMatching(/^TEMP-/),
  });
});

async function endSession() {
  raise('velto:session-expired', { message: 'Session expired' });
  await screen.unmount();
}

test('what the end of a session cut off is offered to its author alone, and never gets into the next patient', async () => {
  const offer = page.getByText(/^You were registering Sina Faletau when your session ended/);
  await fillIn({ firstName: 'Sina', lastName: 'Faletau', born: '03051984' });
  await endSession();

  await workAs(world, 'admin');
  await open();
  await expect.element(button('Scan card')).toBeVisible();
  await expect.element(offer).not.toBeInTheDocument();
  await screen.unmount();

  await workAs(world, 'frontdesk');
  await open();
  await expect.element(offer).toBeVisible();
  await fillIn({ firstName: 'Tomasi', lastName: 'Vea', born: '01021990' });
  await expect.element(button('Go on with it')).toBeDisabled();
  await endSession();

  await open();
  await button('Go on with it').first().click();
  await expect.element(field('First name')).toHaveValue('Sina');
  await expect.element(field('Phone')).toHaveValue('7999 0001');
  await button('Register patient').click();
  await expect.element(button('Assign doctor')).toBeVisible();
  await endSession();
  expect(begunForms('patient registration')).toMatchObject([{ typed: { form: { firstName: 'Tomasi' } } }]);
});

test('a patient who was registered as the session ended is not offered again', async () => {
  await fillIn({ firstName: 'Sina', lastName: 'Faletau', born: '03051984' });
  await world.fail({ mode: 'slow', path: '/patients' });
  await button('Register patient').click();
  await endSession();
  expect(begunForms('patient registration')).toHaveLength(1);
  await world.heal();
  await expect.poll(() => begunForms('patient registration'), { timeout: 20_000 }).toEqual([]);
  expect((await patients()).filter(({ lastName }) => lastName === 'Faletau')).toHaveLength(1);
});

test('whoever was typed anew and registered is not offered again', async () => {
  const sina = { firstName: 'Sina', lastName: 'Faletau', born: '03051984' };
  await fillIn(sina);
  await endSession();
  await open();
  await fillIn(sina);
  await button('Register patient').click();
  await expect.element(button('Assign doctor')).toBeVisible();
  expect(begunForms('patient registration')).toEqual([]);
});
