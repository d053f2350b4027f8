/*
 * Follows one patient and two beds through three browser sessions, those of the front desk, the
 * ward and a doctor, which share one test world. The desk admits her, the ward moves her to a
 * second bed, the doctor discharges her and the ward frees that bed again. The ward's page is
 * never reloaded, so what the others do has to reach it by itself. After the main steps the stored
 * beds and encounters are compared with the screen.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Fields } from '#core/kit/answers';
import { begin, button } from './kit';

/**
 * The name is matched only from its beginning, as more text may follow it. The heading shows that
 * the ward is open before anything in it is sought.
 */
const openWard = async (page: Page, ward: string) => {
  await button(page, /^Beds/).first().click();
  await button(page, new RegExp(`^${ward}`)).click();
  await page.getByRole('heading', { name: new RegExp(`^${ward}`) }).waitFor();
};
const tile = (page: Page, bed: string) => page.locator('article').filter({ hasText: bed }).first();

test('a bed: given at the desk, left for another ward, emptied by the doctor, cleaned and free again', {
  timeout: 240_000,
}, async () => {
  const desk = await begin({ page: 'admin', as: 'frontdesk' });
  // Handed to the later sessions too, so that all of them work on the same records.
  const { world } = desk;
  const held = async (table: string, id: unknown) =>
    (await world.records<Fields>('ehr', table)).find(each => each._id === id);
  // Both wards used below need at least one available bed at the start.
  const free = async (ward: string) =>
    (await world.records<Fields>('ehr', 'beds')).find(
      bed => bed.wardName === ward && bed.status === 'available',
    )!;
  // Keyed by identifier, so that the search for a visit can look up its patient directly.
  const patients = new Map((await world.records<Fields>('ehr', 'patients')).map(each => [each._id, each]));
  // The visit has to be active, because the admission is expected to complete it.
  const visit = (await world.records<Fields>('ehr', 'encounters')).find(
    each =>
      each.type === 'OPD' &&
      each.status === 'active' &&
      patients.get(String(each.patientId))?.gender === 'female',
  )!;
  const her = patients.get(String(visit.patientId))!;
  const name = String(her.fullName);
  const [first, second] = [await free('Surgical Ward'), await free('Orthopaedic Ward')];

  // The second screen stays where it is from here on: nobody loads it anew.
  const ward = await begin({ page: 'nurse', as: 'headnurse', world });
  await openWard(ward.page, 'Surgical Ward');
  // Seen as available before the admission, so the name that appears later proves that this page
  // took up the change.
  await tile(ward.page, String(first.bedNumber)).getByText('Available').waitFor();

  await button(desk.page, 'Patients').click();
  await desk.page.getByRole('searchbox', { name: 'Name, patient number or phone' }).fill(String(her.mrn));
  await button(desk.page, `More actions for ${name}`).click();
  await desk.page.getByRole('menuitem', { name: 'Admit' }).click();
  const admitting = desk.page.getByRole('dialog');
  await admitting.getByRole('combobox', { name: 'Ward' }).click();
  await desk.page.getByRole('option', { name: /^Surgical Ward/ }).click();
  await admitting.getByRole('textbox', { name: 'Bed' }).fill(String(first.bedNumber));
  await desk.page.getByRole('option', { name: String(first.bedNumber) }).click();
  await button(admitting, 'Admit').click();
  await desk.page.getByText(`${name} was admitted to bed ${first.bedNumber}, Surgical Ward`).waitFor();
  // Another dialog follows the admission and is closed without an entry.
  await button(desk.page.getByRole('dialog'), 'Skip for now').click();

  // Nothing is clicked on the ward's page; the admission made at the desk gets ten seconds to show
  // there.
  await tile(ward.page, String(first.bedNumber)).getByText(name).waitFor({ timeout: 10_000 });
  expect(await held('beds', first._id)).toMatchObject({ status: 'occupied', patientId: her._id });
  expect(await held('encounters', visit._id)).toMatchObject({ status: 'completed' });

  await button(ward.page, `Actions for bed ${first.bedNumber}`).click();
  await ward.page.getByRole('menuitem', { name: 'Transfer' }).click();
  const moving = ward.page.getByRole('dialog');
  await moving.getByRole('combobox', { name: 'Ward' }).click();
  await ward.page.getByRole('option', { name: /^Orthopaedic Ward/ }).click();
  await moving.getByRole('textbox', { name: 'Bed' }).fill(String(second.bedNumber));
  await ward.page.getByRole('option', { name: String(second.bedNumber) }).click();
  await moving.getByLabel('Reason for the move').fill('Fracture care');
  await button(moving, 'Move').click();
  await ward.page.getByText(`${name} was moved to bed ${second.bedNumber}, Orthopaedic Ward`).waitFor();
  // A bed that was left is not free at once: it waits for cleaning first.
  await tile(ward.page, String(first.bedNumber)).getByText('Cleaning').waitFor();
  expect(await held('beds', second._id)).toMatchObject({ status: 'occupied', patientId: her._id });

  await button(ward.page, /^Orthopaedic Ward/).click();
  // Resolved anew at each use, so it still finds this bed after the doctor's discharge below.
  const left = tile(ward.page, String(second.bedNumber));
  await left.getByText(name).waitFor();

  const doctor = await begin({ page: 'doctor', as: 'doctor', world });
  await openWard(doctor.page, 'Orthopaedic Ward');
  await button(doctor.page, `Actions for bed ${second.bedNumber}`).click();
  await doctor.page.getByRole('menuitem', { name: 'Discharge' }).click();
  const leaving = doctor.page.getByRole('dialog');
  await leaving.getByRole('combobox', { name: 'Outcome' }).click();
  await doctor.page.getByRole('option', { name: 'Discharged', exact: true }).click();
  await leaving.getByLabel('Discharge summary').fill('Fracture healed well.');
  await button(leaving, 'Discharge').click();
  // Discharging raises one more question, and the summary is written only after it is answered.
  await button(doctor.page, 'Continue anyway').click();
  const writing = doctor.page.getByRole('dialog', { name: /^Discharge summary/ });
  // Only the warning signs are typed here. The hospital course expected below has to come from the
  // summary given at the discharge, 'Fracture healed well.'
  await writing.getByLabel('Warning signs (seek care immediately)').fill('Fever or swelling');
  await button(writing, 'Publish').click();
  // The first button asks for a confirmation while the writing dialog may still be open, so the
  // last dialog is the one to answer.
  await button(doctor.page.getByRole('dialog').last(), 'Publish').click();
  await doctor.page.getByText('Discharge summary published').waitFor();
  // The stay is an encounter of its own beside the completed visit. Its identifier is not known
  // here, so it is found by type and patient.
  const stay = (await world.records<Fields>('ehr', 'encounters')).find(
    each => each.type === 'IPD' && each.patientId === her._id,
  );
  expect(stay).toMatchObject({
    status: 'discharged',
    dischargeOutcome: 'discharged',
    dischargeSummary: 'Fracture healed well.',
    dischargeSummaryPublishedByName: 'Daniel Okuk',
    summaryReport: { hospitalCourse: 'Fracture healed well.', warningSigns: 'Fever or swelling' },
  });

  await left.getByText('Cleaning').waitFor({ timeout: 10_000 });
  // The bed number alone could also match the bed's ordinary tile. Both texts must stand in the
  // same article, which picks the entry that can be completed.
  const queued = ward.page
    .locator('article')
    .filter({ hasText: String(second.bedNumber) })
    .filter({ hasText: 'Mark Complete' });
  await button(queued, 'Mark Complete').click();
  await left.getByText('Available').waitFor();
  // Closes the circle of the second bed: available, occupied, cleaning and available again.
  expect(await held('beds', second._id)).toMatchObject({ status: 'available' });
  // The lists of all three sessions are joined, so a problem on any of the pages fails the test.
  expect([...desk.problems, ...ward.problems, ...doctor.problems]).toEqual([]);
});
