import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { localCache } from '#core/cache/localCache';
import { toIsoDay } from '#core/kit/dates';
import { startLabWork } from '#ui/testing/startLabWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { findEhrPatients } from '../services/healthRecords';
import { type LabPatient, labPatientsService } from '../services/labPatientsService';
import { registerLater, registerWaitingPatients } from '../services/patientsToRegister';
import { LabPatientLookupModal } from './LabPatientLookupModal';
import { copyOfMatch } from './lookupRules';
import { UnclearPatients } from './UnclearPatients';

/** At the counter, until somebody is told what has come of it. */
async function registerZelda(onPatient = vi.fn()) {
  await render(
    <VeltoProvider>
      <LabPatientLookupModal onPatient={onPatient} onClose={() => {}} />
    </VeltoProvider>,
  );
  await page.getByText('Register New').click();
  const field = (name: string) => page.getByRole('textbox', { name });
  await field('First name').fill('Zelda');
  await field('Last name').fill('Quanimo');
  await field('Date of birth').fill('05041990');
  await page.getByRole('combobox', { name: 'Gender' }).click();
  await page.getByRole('option', { name: 'Female', exact: true }).click();
  await field('Phone').fill('70009911');
  await page.getByRole('combobox', { name: 'Allergies' }).fill('Latex');
  await page.getByRole('button', { name: 'Register patient' }).click();
  return onPatient;
}

test('whoever registers a walk-in while the health records are away reads who knows of the allergies', async () => {
  const { world } = await startLabWork('laboratory');
  await world.fail({ server: 'ehr', mode: 'status', status: 503, path: '/patients' });
  const onPatient = await registerZelda();
  await expect
    .element(page.getByRole('alert'))
    .toHaveTextContent('Only this laboratory knows of the allergy to Latex');
  expect(onPatient).toHaveBeenCalledOnce();

  // Her blood is taken meanwhile, and a colleague signs in; once the health records answer they hear of both.
  localCache.clearAllCachedData();
  const { _id } = onPatient.mock.calls[0]![0] as LabPatient;
  await world.put('lis', 'requests', [{ _id: 'request', patientId: _id }]);
  await registerWaitingPatients();
  await world.heal();
  const registered = async () =>
    (await world.records('ehr', 'patients')).filter(({ lastName }) => lastName === 'Quanimo');
  expect(await registered()).toEqual([]);
  await registerWaitingPatients();
  const [record, ...others] = await registered();
  expect(record).toMatchObject({ firstName: 'Zelda', allergies: ['Latex'] });
  const linked = async () => (await world.records('lis', 'requests')).find(each => each._id === 'request');
  expect(await linked()).toMatchObject({ patientId: record!._id });
  expect(await labPatientsService.getById(_id)).toMatchObject({ fhirPatientId: record!._id });

  // Of the first try no answer may have come: nobody is registered twice.
  await world.put('lis', 'patients', [{ _id, veltoId: '', fhirPatientId: '' }]);
  registerLater(_id);
  await registerWaitingPatients();
  expect(await labPatientsService.getById(_id)).toMatchObject({ fhirPatientId: record!._id });
  expect([...others, ...(await registered())]).toHaveLength(1);
});

const WALK_IN = { firstName: 'Zelda', lastName: 'Quanimo', dateOfBirth: '1990-04-05', gender: 'female' };

test.each([
  ['the person whom they know', 'Same person', 'This is the same person', 1],
  ['somebody else', 'None of them: register', undefined, 2],
  ['the newborn who has no first name there', 'Same person', 'This is the same person', 1, true],
])(
  'the counter says of a walk-in like one in the health records that it is %s',
  async (_, button, confirm, records, isNewborn = false) => {
    const { world } = await startLabWork('laboratory');
    const walkIn = { ...WALK_IN, ...(isNewborn && { dateOfBirth: toIsoDay(new Date()) }) };
    const known = { ...walkIn, ...(isNewborn && { firstName: '' }) };
    await world.put('ehr', 'patients', [
      { ...known, _id: 'known', fullName: 'Zelda Quanimo', mrn: 'VEL-7', allergies: ['Aspirin'] },
    ]);
    const { _id } = await labPatientsService.createLabPatient({
      ...walkIn,
      phoneNumber: '70009911',
      allergies: ['Latex'],
    });
    await world.put('lis', 'requests', [{ _id: 'request', patientId: _id }]);
    registerLater(_id);
    await registerWaitingPatients();
    await render(
      <VeltoProvider>
        <UnclearPatients />
      </VeltoProvider>,
    );
    await page.getByRole('button', { name: 'Say who it is' }).click();
    await page.getByRole('button', { name: button }).click();
    if (confirm) await page.getByRole('button', { name: confirm }).click();
    await expect.element(page.getByText('Not in the health records yet')).not.toBeInTheDocument();
    const found = (await world.records('ehr', 'patients')).filter(({ lastName }) => lastName === 'Quanimo');
    expect(found).toHaveLength(records);
    const request = (await world.records('lis', 'requests')).find(each => each._id === 'request');
    expect(request?.patientId).toBe(found.at(-1)?._id);
    // What the counter was told stays with the results.
    expect(found.at(-1)?.allergies).toEqual(records === 1 ? ['Aspirin', 'Latex'] : ['Latex']);
  },
);

test('a newborn without a first name is found by its family name and birth date', async () => {
  const { world } = await startLabWork('laboratory');
  const dateOfBirth = toIsoDay(new Date());
  const fullName = 'Baby of Zelda Quanimo';
  await world.put('ehr', 'patients', [{ ...WALK_IN, firstName: '', dateOfBirth, fullName, mrn: 'VEL-7' }]);
  await render(
    <VeltoProvider>
      <LabPatientLookupModal onPatient={() => {}} onClose={() => {}} />
    </VeltoProvider>,
  );
  await page.getByRole('textbox', { name: 'Last name' }).fill('Quanimo');
  const [year, month, day] = dateOfBirth.split('-');
  await page.getByRole('textbox', { name: 'Date of birth' }).fill(`${day}${month}${year}`);
  await page.getByRole('button', { name: 'Search' }).click();
  await expect.element(page.getByText(fullName)).toBeVisible();
});

test('whoever has no date of birth in the health records is taken on without one', async () => {
  const { world } = await startLabWork('laboratory');
  const { dateOfBirth, ...person } = WALK_IN;
  await world.put('ehr', 'patients', [{ ...person, _id: 'known', mrn: 'VEL-7' }]);
  const [match] = await findEhrPatients({ ...WALK_IN });
  const taken = await labPatientsService.createLabPatient(copyOfMatch(match!));
  expect(taken).toMatchObject({ fhirPatientId: 'known' });
});

test('a walk-in of another counter is named at this one, and nobody is asked about whom it is about to register', async () => {
  await startLabWork('laboratory');
  await labPatientsService.createLabPatient({ ...WALK_IN, phoneNumber: '70009911' });
  const own = await labPatientsService.createLabPatient({ ...WALK_IN, firstName: 'Kora', phoneNumber: '1' });
  registerLater(own._id);
  await render(
    <VeltoProvider>
      <UnclearPatients />
    </VeltoProvider>,
  );
  await expect.element(page.getByText('Zelda Quanimo')).toBeVisible();
  expect(page.getByText('Kora Quanimo').elements()).toEqual([]);
});

test('whoever says "none of them" reads that a colleague has just recognised one of them', async () => {
  const { world } = await startLabWork('laboratory');
  await world.put('ehr', 'patients', [{ ...WALK_IN, _id: 'known', fullName: 'Zelda Quanimo', mrn: 'VEL-7' }]);
  const { _id } = await labPatientsService.createLabPatient({ ...WALK_IN, phoneNumber: '70009911' });
  await render(
    <VeltoProvider>
      <UnclearPatients />
    </VeltoProvider>,
  );
  await page.getByRole('button', { name: 'Say who it is' }).click();
  await expect.element(page.getByRole('button', { name: 'Same person' })).toBeVisible();
  await world.put('lis', 'patients', [{ _id, veltoId: 'VEL-7', fhirPatientId: 'known' }]);
  await page.getByRole('button', { name: 'None of them: register' }).click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('the person with ID VEL-7');
});

test('a walk-in whom the health records refuse is named at the counter until they take them', async () => {
  const { world } = await startLabWork('laboratory');
  const { _id } = await labPatientsService.createLabPatient({ ...WALK_IN, phoneNumber: '70009911' });
  await world.fail({ server: 'ehr', mode: 'status', status: 422, path: '/patients', method: 'POST' });
  registerLater(_id);
  await registerWaitingPatients();
  await render(
    <VeltoProvider>
      <UnclearPatients />
    </VeltoProvider>,
  );
  await page.getByRole('button', { name: 'Say who it is' }).click();
  const register = page.getByRole('button', { name: 'Register in the health records' });
  await register.click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Made to fail with 422');
  await world.heal();
  await register.click();
  await expect.element(page.getByText('Not in the health records yet')).not.toBeInTheDocument();
  expect(await labPatientsService.getById(_id)).toMatchObject({ fhirPatientId: expect.stringMatching(/./) });
});

test.each([
  ['the health records', 'Add to lab', 'ehr'],
  ['the laboratory', 'Select', 'lis'],
] as const)(
  'what somebody was asked about allergies stays with them who %s knew already',
  async (_, button, server) => {
    const { world } = await startLabWork('laboratory');
    const known = { ...WALK_IN, _id: 'known', fullName: 'Zelda Quanimo', allergies: ['Aspirin'] };
    await world.put(server, 'patients', [{ ...known, ...(server === 'ehr' && { mrn: 'VEL-7' }) }]);
    const onPatient = await registerZelda();
    await page.getByRole('button', { name: button }).click();
    await expect.poll(() => onPatient.mock.calls.length).toBe(1);
    const record = (await world.records(server, 'patients')).find(({ _id }) => _id === 'known');
    expect(record?.allergies).toEqual(['Aspirin', 'Latex']);
  },
);

test('who is none of the people like them gets a record of their own at once', async () => {
  const { world } = await startLabWork('laboratory');
  await world.put('ehr', 'patients', [{ ...WALK_IN, _id: 'known', fullName: 'Zelda Quanimo', mrn: 'VEL-7' }]);
  const onPatient = await registerZelda();
  await page.getByRole('button', { name: 'None of them: register anyway' }).click();
  await expect.element(page.getByRole('status')).toHaveTextContent('Platform ID');
  const { fhirPatientId } = onPatient.mock.calls[0]![0] as LabPatient;
  expect((await world.records('ehr', 'patients')).find(({ _id }) => _id === fhirPatientId)).toMatchObject({
    lastName: 'Quanimo',
    allergies: ['Latex'],
  });
});
