/*
 * Checks in a browser what GiveDosesDialog lets a nurse record while warnings about the child are
 * loading, present or overruled. Each test takes an unrecorded BCG dose and its child from the
 * sample hospital, changes the records on the server and only then opens the dialog, so that its
 * first requests already meet the changed data. Slowed requests are held back until the world is
 * healed, which makes the moment before an answer testable.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { Fields } from '#core/kit/answers';
import { addDays, toIsoDay } from '#core/kit/dates';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { plannedDoseOf } from '../services/plannedDose';
import { GiveDosesDialog } from './GiveDosesDialog';

/**
 * Relies on the sample data having a BCG dose without an immunization record, and a patient for
 * it. Without such a dose the lookup of the child throws.
 */
async function someBcg() {
  const { world } = await startWork('nurse');
  const [planned] = (await world.records('ehr', 'vaccine-schedules')).filter(
    each => each.vaccineName === 'BCG' && !each.immunizationRecordId,
  );
  const child = (await world.records('ehr', 'patients')).find(({ _id }) => _id === planned!.patientId)!;
  return { world, planned: planned!, child };
}

/**
 * The raw server record goes through plannedDoseOf, as the dialog takes planned doses. The
 * callbacks do nothing, so the tests judge only what the dialog itself shows.
 */
const open = (child: Fields, planned: Fields) =>
  render(
    <VeltoProvider>
      <GiveDosesDialog child={child} doses={[plannedDoseOf(planned)]} onClose={() => {}} onDone={() => {}} />
    </VeltoProvider>,
  );

/**
 * Locators search the page when they are used, so they can be defined before anything is rendered.
 */
const record = page.getByRole('button', { name: /^Record/ });
const bcg = page.getByRole('checkbox', { name: /^BCG/ });

test('nobody is faster than the allergies', async () => {
  const { world, planned, child } = await someBcg();
  const allergy = { _id: 'a1', patientId: child._id, facilityId: child.facilityId, status: 'active' };
  await world.put('ehr', 'allergies', [{ ...allergy, allergen: 'BCG vaccine', reaction: 'anaphylaxis' }]);

  // Must come before the dialog opens; otherwise the allergies could arrive before the button is
  // looked at.
  await world.fail({ server: 'ehr', mode: 'slow', path: 'allergies' });
  await open(child, planned);
  await expect.element(bcg).toBeChecked();
  // Checked at once and without retrying: the button has to be disabled at this very moment, while
  // the allergies are still on their way. The awaited line before it makes sure the dialog is on
  // the page.
  expect(record.element()).toBeDisabled();
  await world.heal();
  await expect.element(page.getByText('Not ticked because of the allergy')).toBeVisible();
  // Still disabled after the answer, now because the only dose has lost its tick.
  await expect.element(record).toBeDisabled();
});

test('whoever has asked a doctor is not told of the allergy as if they had not known it', async () => {
  const { world, planned, child } = await someBcg();
  const allergy = { _id: 'a1', patientId: child._id, facilityId: child.facilityId, status: 'active' };
  await world.put('ehr', 'allergies', [{ ...allergy, allergen: 'BCG vaccine', reaction: 'anaphylaxis' }]);
  await open(child, planned);
  await expect.element(page.getByText('Not ticked because of the allergy')).toBeVisible();
  // Ticks the dose again in spite of the allergy, which brings up the question for the doctor's
  // name.
  await bcg.click();
  await page.getByRole('textbox', { name: 'Which doctor has agreed?' }).fill('Kila');
  await record.click();
  const outcome = page.getByRole('dialog', { name: '1 of 1 dose recorded' });
  await expect.element(outcome).toBeVisible();
  await expect.element(outcome).not.toHaveTextContent('allergy');
});

// The same birth facts must lead to the same advice whether they stand in a birth record or in a
// discharged NICU admission.
test.each([
  ['here', 'births', { _id: 'b1' }],
  ['elsewhere', 'nicu-admissions', { _id: 'n1', status: 'discharged' }],
])(
  'of a baby born far too early %s, whoever gives BCG reads to ask a doctor first',
  async (_, table, more) => {
    const { world, planned, child } = await someBcg();
    const { _id: childPatientId, facilityId } = child;
    const baby = { ...child, dateOfBirth: addDays(toIsoDay(new Date()), -2) };
    await world.put('ehr', 'patients', [baby]);
    // The sample hospital may have its birth on record.
    const known = (await world.records('ehr', 'births')).filter(
      each => each.childPatientId === childPatientId,
    );
    // Hands any existing birth record of this child to somebody else, so that its weeks and weight
    // can't compete with the 27 weeks and 980 g put in below.
    await world.put(
      'ehr',
      'births',
      known.map(each => ({ ...each, childPatientId: 'somebody else' })),
    );
    const born = { dateOfBirth: baby.dateOfBirth, gestationalAgeWeeks: 27, birthWeightGrams: 980 };
    // An existing record serves as the model for fields the test does not care about. The later
    // spreads replace its id, birth facts and child; the child's id is set under both names so
    // that one statement serves both tables.
    const [model] = await world.records('ehr', table);
    await world.put('ehr', table, [
      { ...model, ...more, ...born, childPatientId, patientId: childPatientId, facilityId },
    ]);
    await open(baby, planned);
    await expect
      .element(page.getByText('Born at 27 weeks, 980 g: ask the doctor whether BCG should wait.'))
      .toBeVisible();
    // The advice leaves the tick in place, unlike an allergy to the vaccine.
    await expect.element(bcg).toBeChecked();
  },
);

test('one that is known already lets nobody overtake the others', async () => {
  const { world, planned, child } = await someBcg();
  // This allergy stands in the patient's own record, which the dialog receives directly, so it can
  // be shown before any request is answered.
  const listed = { ...child, allergies: ['Peanut'] };
  await world.put('ehr', 'patients', [listed]);
  await world.fail({ server: 'ehr', mode: 'slow', path: `/patients/${child._id}` });
  await open(listed, planned);
  await expect.element(bcg).toBeChecked();
  await expect.element(page.getByText('Peanut')).toBeVisible();
  // Peanut is already on the page, yet recording has to wait until the slowed patient request is
  // answered as well.
  expect(record.element()).toBeDisabled();
  await world.heal();
  // An allergy to peanut does not untick BCG, so the button becomes usable once everything has
  // loaded.
  await expect.element(record).toBeEnabled();
});
