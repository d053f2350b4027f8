import { beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { cleanup, render } from 'vitest-browser-react';
import { emitDataChanged } from '#core/events/dataChanged';
import { processSyncQueue } from '#core/offline/syncEngine';
import type { TestWorld } from '#servers/kit/testWorld';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { bedManagementService } from '../services/bedManagementService';
import { inpatientAdmissionsService } from '../services/inpatientAdmissionsService';
import { BedsAndWardsPage, type BedsAndWardsPageProps } from './BedsAndWardsPage';

let world: TestWorld;
let open: (departmentScope?: BedsAndWardsPageProps['departmentScope']) => Promise<unknown>;

beforeEach(async () => {
  const work = await startWork('frontdesk');
  world = work.world;
  open = departmentScope =>
    render(
      <VeltoProvider>
        <BedsAndWardsPage
          user={work.user}
          onNavigate={() => {}}
          onLogout={() => {}}
          departmentScope={departmentScope}
        />
      </VeltoProvider>,
    );
});

const button = (name: string | RegExp) => page.getByRole('button', { name });
const tile = (bed: string) => page.getByRole('article').filter({ has: button(`Open bed ${bed}`) });
const stateOf = async (number: string) =>
  (await world.records('ehr', 'beds')).find(each => each.bedNumber === number)?.status;

/** The sample hospital's patients lie elsewhere whenever it gets new ones. */
const freeBeds = async () =>
  (await world.records('ehr', 'beds'))
    .filter(({ bedNumber, status }) => /^MW-/.test(String(bedNumber)) && status === 'available')
    .map(({ bedNumber }) => String(bedNumber))
    .sort();

test('wards that cannot be read are not "no wards", and a part that fails leaves the others', async () => {
  await world.fail({ server: 'ehr', mode: 'nonsense', path: '/bed-management/wards' });
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/inpatient/transfers/all' });
  await open();
  await expect.element(page.getByText('Could not load ward data').first()).toBeVisible();
  await expect.element(page.getByText('The transfers could not be loaded.')).toBeVisible();
  await expect.element(button('Mark Complete').first()).toBeVisible();
  expect(page.getByText('No wards yet').elements()).toEqual([]);
  expect(page.getByText('No transfer waits for a decision').elements()).toEqual([]);

  await world.heal();
  emitDataChanged(['wards'], 'update');
  const [free = ''] = await freeBeds();
  await expect.element(tile(free)).toHaveTextContent('Available');
  expect(await seriousFindings()).toEqual([]);
});

test('wards that nobody answers for keep back no transfer on a small screen', async () => {
  await page.viewport(1300, 750);
  await world.fail({ server: 'ehr', mode: 'slow', path: '/bed-management/wards' });
  await open();
  const transfers = page.getByRole('heading', { name: /^Pending transfers/ });
  // The wards themselves are given up after 20 seconds.
  await expect.element(transfers, { timeout: 10_000 }).toBeVisible();
  await world.heal();
  await page.viewport(1440, 900);
});

test('several beds at once: what the server refuses stays chosen and is named; patients stay where they are', async () => {
  const [first = '', second = ''] = await freeBeds();
  const chosen = ['MW-01', first, second];
  await open();
  await page.getByRole('button', { name: 'Select', exact: true }).click();
  for (const bed of chosen) await page.getByRole('checkbox', { name: bed }).click();
  await page.getByRole('combobox', { name: 'Change to' }).click();
  await page.getByRole('option', { name: 'Maintenance' }).click();
  await expect.element(page.getByText('3 selected, 2 of them can be changed')).toBeVisible();
  await world.fail({ server: 'ehr', mode: 'status', status: 403, method: 'PATCH', times: 1 });
  await button('Change state').click();
  await expect
    .element(page.getByText(`1 bed not changed (${first}): you don't have permission`, { exact: false }))
    .toBeVisible();
  expect(await Promise.all(chosen.map(stateOf))).toEqual(['occupied', 'available', 'maintenance']);
});

test('beds that are ticked while others are changed stay ticked for the next change', async () => {
  const [first = '', second = ''] = await freeBeds();
  await open();
  await page.getByRole('button', { name: 'Select', exact: true }).click();
  await page.getByRole('checkbox', { name: first }).click();
  await page.getByRole('combobox', { name: 'Change to' }).click();
  await page.getByRole('option', { name: 'Maintenance' }).click();
  await world.fail({ server: 'ehr', mode: 'slow', method: 'PATCH' });
  await button('Change state').click();
  await page.getByRole('checkbox', { name: second }).click();
  await world.heal();
  await expect.element(page.getByText('1 selected, 1 of them can be changed')).toBeVisible();
  await button('Change state').click();
  await expect.poll(() => stateOf(second)).toBe('maintenance');
  expect(await stateOf(first)).toBe('maintenance');
});

test('a terminal clean is not got round by way of another state', async () => {
  const bed = (await world.records('ehr', 'beds')).find(each => each.bedNumber === 'MW-12')!;
  await world.put('ehr', 'beds', [{ _id: bed._id, status: 'maintenance', terminalClean: true }]);
  await open();
  await page.getByRole('button', { name: 'Select', exact: true }).click();
  await page.getByRole('checkbox', { name: 'MW-12' }).click();
  await page.getByRole('combobox', { name: 'Change to' }).click();
  await page.getByRole('option', { name: 'Available' }).click();
  await button('Change state').click();
  await expect.element(page.getByText(/^1 bed not changed \(MW-12\): a terminal clean/)).toBeVisible();
  await button('Done').click();

  await button('Actions for bed MW-12').click();
  await page.getByRole('menuitem', { name: 'Edit Bed' }).click();
  await page.getByRole('combobox', { name: 'State' }).click();
  await page.getByRole('option', { name: 'Available' }).click();
  await button('Save bed').click();
  await expect.element(page.getByText('Confirm that it was done.')).toBeVisible();
  expect(await stateOf('MW-12')).toBe('maintenance');
  await page.getByRole('checkbox', { name: 'The terminal clean was done' }).click();
  await button('Save bed').click();
  await expect.poll(() => stateOf('MW-12')).toBe('available');
});

test('the list of beds names both critical results of one patient', async () => {
  const { patientId, facilityId } = (await world.records('ehr', 'beds')).find(
    each => each.bedNumber === 'MW-03',
  )!;
  const resultedAt = new Date().toISOString();
  await world.put('ehr', 'critical-results', [
    { patientId, facilityId, resultedAt, testName: 'Potassium', value: '7.4 mmol/L' },
    { patientId, facilityId, resultedAt, testName: 'Sodium', value: '112 mmol/L' },
  ]);
  await open();
  const list = page.getByRole('radio', { name: 'List', exact: true });
  await expect.element(list).toBeInTheDocument();
  (list.element() as HTMLElement).click();
  const row = page.getByRole('row').filter({ hasText: 'MW-03' });
  await expect.element(row).toHaveTextContent(/Potassium 7\.4.*Sodium 112|Sodium 112.*Potassium 7\.4/);
});

test('a refused discharge leaves the patient in the bed, and trying again ends the stay', async () => {
  await open();
  const bed = (await world.records('ehr', 'beds')).find(each => each.bedNumber === 'MW-01')!;
  const { patientId, facilityId } = bed;
  const found = { testName: 'Potassium', value: '7.4 mmol/L', resultedAt: new Date().toISOString() };
  const sugar = { ...found, testName: 'Glucose', value: '2.1 mmol/L' };
  await world.put('ehr', 'critical-results', [
    { patientId, facilityId, ...found },
    { patientId, facilityId, ...sugar },
  ]);
  const reading = { kind: 'oxygen-saturation', saturation: 82, value: 82, unit: '%' };
  // Later than whatever the ward has measured today.
  const recordedAt = new Date().toISOString();
  await world.put('ehr', 'patient-vitals', [{ patientId, facilityId, recordedAt, ...reading }]);
  const baby = { _id: 'baby', fullName: 'Baby Low', dateOfBirth: recordedAt, facilityId };
  await world.put('ehr', 'patients', [{ ...baby, linkedMotherId: patientId }]);
  const assessed = { riskToSelf: 'high', assessedOn: recordedAt.slice(0, 10), createdAt: recordedAt };
  await world.put('ehr', 'psych-risk-assessments', [{ patientId, ...assessed }]);
  await button('Actions for bed MW-01').click();
  await page.getByRole('menuitem', { name: 'Release', exact: true }).click();
  await page.getByRole('combobox', { name: 'Outcome' }).click();
  await page.getByRole('option', { name: 'Discharged', exact: true }).click();
  // It would stand in no list once she has gone.
  await expect.element(page.getByText(/^Also here, without a bed: Baby Low/)).toBeVisible();
  const body = { message: 'A discharge letter is missing' };
  await world.fail({ server: 'ehr', mode: 'status', status: 422, body, path: '/discharge', method: 'PATCH' });
  await button('Release and discharge').click();
  // Whoever goes home with it would be out of reach.
  const question = page.getByText(/Nobody has taken note of .*Potassium 7.4 mmol\/L/);
  await expect
    .element(question)
    .toHaveTextContent(/High risk of suicide\..*Dangerous when last measured: SpO₂ 82\s%.*(just now|ago)/);
  // What the laboratory found is a vital sign, too, and told once.
  await expect.element(question).toHaveTextContent(/Glucose 2.1 mmol/);
  await expect.element(question).not.toHaveTextContent(/Sugar/);
  await button('Discharge anyway').click();
  await expect.element(page.getByText('A discharge letter is missing')).toBeVisible();
  expect(await stateOf('MW-01')).toBe('occupied');

  await world.heal();
  await button('Release and discharge').click();
  await button('Discharge anyway').click();
  await expect.element(page.getByText(/was discharged and the bed released/)).toBeVisible();
  const stays = await world.records('ehr', 'encounters');
  expect(stays.find(each => each._id === bed.encounterId)).toMatchObject({ status: 'discharged' });
});

test('who goes to another ward is not discharged, and who has no bed stands here until a ward gives one', async () => {
  await open();
  await button('Actions for bed MW-01').click();
  await page.getByRole('menuitem', { name: 'Release', exact: true }).click();
  await page.getByRole('combobox', { name: 'Outcome' }).click();
  await page.getByRole('option', { name: 'Inter-departmental ward transfer' }).click();
  await button('Choose the ward').click();
  await expect.element(page.getByRole('textbox', { name: 'Reason for the move' })).toBeVisible();
  const bed = (await world.records('ehr', 'beds')).find(each => each.bedNumber === 'MW-01')!;
  const stay = (await world.records('ehr', 'encounters')).find(each => each._id === bed.encounterId)!;
  expect(stay).toMatchObject({ status: 'active', bedNumber: 'MW-01' });
  await button('Cancel').click();

  const name = (await world.records('ehr', 'patients')).find(each => each._id === stay.patientId)!.fullName;
  await inpatientAdmissionsService.discharge(stay._id, { dischargeOutcome: 'ward_transfer' });
  const waiting = page.getByRole('article').filter({ has: button('Give a bed') });
  await expect.element(waiting).toHaveTextContent(String(name));
  await button('Give a bed').click();
  const dialog = page.getByRole('dialog', { name: /Give a bed/ });
  await expect.element(dialog).toHaveTextContent(String(name));
  await expect.element(dialog).not.toHaveTextContent('Age not known');
  // Nobody is moved out of a bed, so nobody is asked why.
  await dialog.getByRole('combobox', { name: 'Ward' }).click();
  await page
    .getByRole('option', { name: /\([1-9]\d* free\)/ })
    .first()
    .click();
  await dialog.getByRole('textbox', { name: 'Bed' }).click();
  await page.getByRole('option').first().click();
  await button('Give this bed').click();
  await expect.element(waiting).not.toBeInTheDocument();
});

test('whoever lies in the bed by now is neither released nor moved in place of the former patient', async () => {
  await open();
  await expect.element(tile('MW-01')).toBeVisible();
  const beds = await world.records('ehr', 'beds');
  const [bed, other] = ['MW-01', 'MW-02'].map(number => beds.find(each => each.bedNumber === number)!);
  const stays = await world.records('ehr', 'encounters');
  const [former, next] = [bed, other].map(of => stays.find(each => each._id === of!.encounterId)!);
  const name = (await world.records('ehr', 'patients')).find(each => each._id === next!.patientId)!.fullName;
  await button('Actions for bed MW-01').click();
  const release = page.getByRole('menuitem', { name: 'Release', exact: true });
  await expect.element(release).toBeVisible();
  // Nobody tells this page of it: also what it loads once its channel stands comes too early.
  for (const path of ['/bed-tiles', '/allocations'])
    await world.fail({ server: 'ehr', mode: 'status', status: 500, path });
  const place = (stay: typeof former, of: typeof bed) => ({
    ...stay,
    bedId: of!._id,
    bedNumber: of!.bedNumber,
  });
  await world.put('ehr', 'encounters', [place(former, other), place(next, bed)]);
  await release.click();
  await expect.element(page.getByText(/does not lie in bed MW-01 any more/)).toBeVisible();
  await world.heal();
  emitDataChanged(['beds'], 'update');
  await expect.element(tile('MW-01')).toHaveTextContent(String(name));
});

test('a patient of the emergency department leaves a bed there: their visit ends with it', async () => {
  const bed = (await world.records('ehr', 'beds')).find(
    each => each.type === 'emergency' && each.status === 'occupied',
  )!;
  // What the sample measured of them changes with the hour of the day.
  const low = { kind: 'oxygen-saturation', value: 82, saturation: 82, unit: '%' };
  const recordedAt = new Date().toISOString();
  await world.put('ehr', 'patient-vitals', [{ _id: 'low', patientId: bed.patientId, recordedAt, ...low }]);
  await open();
  await button(/^Emergency Department/).click();
  await button(`Actions for bed ${bed.bedNumber}`).click();
  await page.getByRole('menuitem', { name: 'Release', exact: true }).click();
  await page.getByRole('combobox', { name: 'Outcome' }).click();
  await page.getByRole('option', { name: 'Discharged', exact: true }).click();
  await button('Release and discharge').click();
  await button('Discharge anyway').click();
  await expect.element(page.getByText(/was discharged and the bed released/)).toBeVisible();
  const held = async (table: string, id: unknown) =>
    (await world.records('ehr', table)).find(each => each._id === id);
  expect(await held('encounters', bed.encounterId)).toMatchObject({
    status: 'completed',
    edStatus: 'discharged',
  });
  expect(await held('beds', bed._id)).toMatchObject({ status: 'cleaning' });
});

test('whoever gets a bed pulls no transfer away from under the pointer', async () => {
  await page.viewport(1600, 900);
  const [stay] = (await world.records('ehr', 'encounters')).filter(
    ({ status, bedNumber }) => status === 'active' && bedNumber === 'MW-01',
  );
  await inpatientAdmissionsService.discharge(stay!._id, { dischargeOutcome: 'ward_transfer' });
  await open();
  await expect.element(button('Give a bed')).toBeVisible();
  const approve = button('Approve').first();
  await approve.hover();
  const top = () => Math.round(approve.element().getBoundingClientRect().top);
  const before = top();
  await world.put('ehr', 'encounters', [{ ...stay, status: 'completed' }]);
  emitDataChanged(['admissions'], 'update');
  await expect.element(button('Give a bed')).not.toBeInTheDocument();
  expect(top()).toBe(before);
});

test('a move that was saved without a connection and refused later is told where the beds are', async () => {
  await open();
  await expect.element(tile('MW-01')).toBeVisible();
  await world.fail({ server: 'ehr', mode: 'cut' });
  const move = { admissionId: crypto.randomUUID(), toWardId: 'w', reason: 'Closer', isRequest: false };
  await inpatientAdmissionsService.createTransfer(move, { patientId: 'p', patientName: 'Ada Low' });
  await bedManagementService.update(crypto.randomUUID(), { bedNumber: 'MW-99' });
  await world.heal();
  await processSyncQueue({ force: true });
  const told = page.getByRole('alert').filter({ hasText: 'nobody was moved' });
  await expect.element(told.getByRole('listitem')).toHaveTextContent('Ada Low');
  await expect.element(page.getByRole('alert').filter({ hasText: 'about a bed' })).toBeVisible();
});

test("a department's bed board does not give its beds for those of the hospital, and without wards there is none", async () => {
  const departments = await world.records('ehr', 'departments');
  const scopeOf = (name: string) => ({
    departmentId: String(departments.find(each => each.name === name)?._id),
    departmentName: name,
  });
  await open(scopeOf('Dental'));
  await expect.element(page.getByText('No wards yet')).toBeVisible();
  await expect.element(button('Bed board')).toBeDisabled();
  await cleanup();
  await open(scopeOf('Surgery'));
  await button('Bed board').click();
  await expect.element(page.getByText(/^Surgery: \d+\/[1-9]\d* occupied/)).toBeVisible();
});

test('on the board on the wall a bed of the emergency department is whole, and its zone can be read', async () => {
  await page.viewport(1440, 900);
  await open();
  await button('Bed board').click();
  const board = page.getByRole('dialog');
  await board.getByRole('button', { name: /^Emergency Department/ }).click();
  const free = board.getByRole('article').filter({ hasText: /RESUS.*Available/ });
  await expect.element(free.first()).toBeVisible();
  const overrun = [...document.querySelectorAll('[role=dialog] article')].filter(
    tile => tile.scrollHeight > tile.clientHeight || tile.scrollWidth > tile.clientWidth,
  );
  expect(overrun.map(tile => tile.textContent)).toEqual([]);
  const zone = free.first().getByText('RESUS').element();
  expect(getComputedStyle(zone).backgroundColor).toBe('rgb(255, 255, 255)');
});
