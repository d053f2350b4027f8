/*
 * Takes one operation through the hands of a surgeon and a nurse, from the booking to the
 * finalized charge. One page serves both: `goTo` changes the screen and the user, and the case is
 * opened again afterwards. The helpers each end by waiting for a sign that their step is over, so
 * they can be called one after another. The last part leaves the screen and compares the booking,
 * the counts and the bill in the stored records.
 */
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { toIsoDay } from '#core/kit/dates';
import { begin, button } from './kit';

/** A part of the record of the operation, or of what was written down of it. */
const openPart = (record: Locator, name: string) =>
  record.locator('label').filter({ hasText: name }).first().click();

/**
 * Finds the row by the patient and the procedure together, since the patient may have other
 * operations. It waits for a line inside the record, so the caller gets a dialog whose content has
 * come.
 */
async function openCase(page: Page, patient: string): Promise<Locator> {
  await page.getByPlaceholder(/^Patient, procedure/).fill(patient);
  const row = page.getByRole('row').filter({ hasText: patient }).filter({ hasText: 'Hernia repair' });
  await button(row, /^View/).click();
  const record = page.getByRole('dialog').filter({ hasText: 'Safety Checklist' });
  await record.getByText('Nurse pre-op checks').waitFor();
  return record;
}

/**
 * Starts a pause of the checklist, ticks whatever boxes it has and completes it. The closing wait
 * for "Completed" keeps the next step from running into a phase that is still being saved.
 */
async function completePhase(record: Locator, name: string): Promise<void> {
  await button(record, `Start ${name}`).click();
  const phase = record.getByRole('region', { name, exact: true });
  // `all()` takes the boxes that are there at that moment and does not wait, so without this line
  // the loop could run over an empty list.
  await phase.getByRole('checkbox').first().waitFor();
  for (const box of await phase.getByRole('checkbox').all()) await box.check();
  await button(phase, `Complete ${name}`).click();
  await phase.getByText('Completed').waitFor();
}

/**
 * Records one count of swabs. The numbers stand in the order initial, added, final: ['30', '10',
 * '39'] fills Initial with 30, Added with 10 and Final with 39.
 */
async function count(record: Locator, phase: string, numbers: [string, string, string]): Promise<void> {
  await button(record, '+ Record Count').click();
  const section = record.getByRole('region', { name: 'Surgical Counts' });
  await button(section, phase).click();
  await button(section, 'Swab').click();
  for (const [at, name] of ['Initial', 'Added', 'Final'].entries())
    await section.getByRole('textbox', { name, exact: true }).fill(numbers[at]!);
  await button(section, 'Record').click();
  // The button comes back once the form has closed, and the next count needs it.
  await button(record, '+ Record Count').waitFor();
}

test('an operation from its booking to the bill: prepared, checked, every swab counted', {
  timeout: 240_000,
}, async () => {
  const { page, world, goTo, problems } = await begin({ page: 'doctor', as: 'doctor' });
  const stays = await world.records('ehr', 'encounters');
  // An inpatient with a bed is needed, because the operation ends with a return to the same bed.
  const stay = stays.find(each => each.type === 'IPD' && each.status === 'active' && each.bedId)!;
  const patients = await world.records('ehr', 'patients');
  // By day the others are busy.
  const [, theatre] = await world.records('ehr', 'operating-theatres');
  // A copy of an existing theatre under a new id keeps all the fields a theatre needs, but has no
  // bookings that could stand in the way.
  await world.put('ehr', 'operating-theatres', [{ ...theatre, _id: 'new', id: 'new', name: 'Theatre 9' }]);
  const patient = String(patients.find(each => each._id === stay.patientId)!.fullName);

  // The surgeon books a theatre, and asks a nurse to prepare the patient.
  await button(page, 'Theatre Bookings').click();
  await button(page, 'Book Theatre').click();
  const form = page.getByRole('dialog', { name: 'Book Theatre' });
  // Takes the patient field as a combobox or by its label, whichever is there; `first()` keeps it
  // to one element when both match.
  await form
    .getByRole('combobox', { name: 'Patient' })
    .or(form.getByLabel(/^Patient/))
    .first()
    .fill(patient);
  await page.getByRole('option', { name: patient }).first().click();
  await form.getByLabel(/^Procedure/).fill('Hernia repair, left');
  await form.getByLabel(/^Theatre/).click();
  await page.getByRole('option', { name: 'Theatre 9' }).click();
  const [year, month, day] = toIsoDay(new Date()).split('-');
  // The field takes bare digits, day first: 2025-03-07 is typed as 07032025.
  await form.getByLabel(/^Date/).fill(`${day}${month}${year}`);
  // The last minute of today, so that the booking lies ahead at whatever hour the test runs.
  await form.getByLabel(/^Time/).fill('2359');
  await button(form, 'Book theatre').click();
  await form.waitFor({ state: 'detached' });
  let record = await openCase(page, patient);
  await record.getByLabel('Written consent obtained').check();
  await openPart(record, 'Team');
  await button(record, 'Edit team').click();
  // The nurse put on the team here is the one whose name has to stand under the preparation
  // further down.
  await record.getByLabel('Nursing staff').fill('Anna Wari');
  await page.getByRole('option', { name: /Anna Wari/ }).click();
  await button(record, 'Save team').click();
  await button(record, 'Edit team').waitFor();
  await openPart(record, 'Overview');
  await button(record, 'Confirm').click();
  await button(record, 'Start Surgery').waitFor();

  // From here on `page` shows the nurse's screen, so the surgeon's `record` is of no use until the
  // case is opened again.
  await goTo('nurse', 'nurse');
  await button(page, 'Theatre Preparation').click();
  const card = page.getByRole('listitem').filter({ hasText: patient }).filter({ hasText: 'Hernia repair' });
  await button(card, 'Start Pre-op Checklist').click();
  // The boxes come with the patient's allergies.
  await card.getByRole('checkbox').first().waitFor();
  for (const box of await card.getByRole('checkbox').all()) await box.check();
  await button(card, 'Confirm Pre-op Ready').click();
  await card.getByText('Pre-op ready — Anna Wari').waitFor();

  // In theatre: three pauses, and a swab that is missing until somebody finds it.
  await goTo('doctor', 'doctor');
  await button(page, 'Theatre Bookings').click();
  record = await openCase(page, patient);
  await button(record, 'Start Surgery').click();
  const question = page.getByRole('dialog', { name: 'Start Surgery' });
  // A surgery can be started before Sign In is completed, but only past this warning. The test
  // goes that way and completes the phase afterwards.
  await question.getByText('Sign In is not completed').waitFor();
  await button(question, 'Start Surgery').click();
  await button(record, 'Mark Completed').waitFor();
  await openPart(record, 'Safety Checklist');
  await completePhase(record, 'Sign In');
  await completePhase(record, 'Time Out');
  // A count fits when initial plus added equals final. Here 30 + 0 = 30 fits, then 30 + 10 = 40
  // against 39 leaves one swab missing, and the third count finds all 40.
  await count(record, 'Time Out', ['30', '0', '30']);
  await count(record, 'Sign Out', ['30', '10', '39']);
  await record.getByText('Newest: Swab 1 missing').waitFor();
  await count(record, 'Additional', ['30', '10', '40']);
  // The line tells of the newest count, so the third one replaces the message about the missing
  // swab. The second count stays in the records as it was.
  await record.getByText('Newest: Swab fits').waitFor();
  await completePhase(record, 'Sign Out');
  await openPart(record, 'Overview');
  await button(record, 'Mark Completed').click();
  const completion = page.getByRole('dialog', { name: 'Mark Completed' });
  await button(completion, 'Successful').click();
  await completion.getByLabel('Return to the same bed').check();
  await button(completion, 'Complete surgery').click();
  await completion.waitFor({ state: 'detached' });

  // The patient wakes up and goes back to the ward.
  await openPart(record, 'Clinical Records');
  await openPart(record, 'Recovery (PACU)');
  await button(record, 'Admit to Recovery').click();
  await button(record, 'Admit').click();
  await button(record, '+ Add Observation').click();
  // The score chosen here has to come back twice: as 9/10 in the observation, and in the question
  // asked before the patient leaves recovery.
  await button(record.getByRole('group', { name: 'Aldrete Score (0-10)' }), '9').click();
  await button(record, 'Record Observation').click();
  await record.getByText('9/10').waitFor();
  await button(record, 'Discharge from Recovery').click();
  const leaving = page.getByRole('dialog', { name: 'Discharge from Recovery' });
  await leaving.getByText(/Aldrete 9\/10/).waitFor();
  await button(leaving, 'Discharge from Recovery').click();
  await record.getByText('Discharged At').waitFor();

  await button(record, 'Operative Report').click();
  const report = page.getByRole('dialog', { name: 'Operative Report' });
  await report.getByLabel('Post-operative diagnosis').fill('Left inguinal hernia');
  await button(report, 'Publish').click();
  // Publishing is asked about in a second dialog, and the report counts as published only after
  // that answer.
  await button(page.getByRole('dialog', { name: 'Publish this report?' }), 'Publish').click();
  await report
    .getByText(/^Published by Daniel Okuk/)
    .first()
    .waitFor();
  await button(report, 'Close').last().click();

  await openPart(record, 'Theatre Charge');
  await button(record, 'Finalize Charge').click();
  await button(page.getByRole('dialog', { name: 'Finalize Charge' }), 'Finalize Charge').click();
  await record.getByText('Finalized').waitFor();

  const bookings = await world.records('ehr', 'theatre-bookings');
  // The patient may have other bookings, so the one of this test is told by being completed and
  // having a report.
  const done = bookings.find(
    each => each.patientId === stay.patientId && each.status === 'completed' && each.report,
  )!;
  expect(done).toMatchObject({ procedureNameSnapshot: 'Hernia repair, left', nursePreOpReady: true });
  const counts = (await world.records('ehr', 'theatre-counts')).filter(each => each.bookingId === done._id);
  // The three counts in the order they were recorded: the middle one is the count that came to 39
  // instead of 40.
  expect(counts.map(each => each.isCorrect)).toEqual([true, false, true]);
  const [charge] = (await world.records('ehr', 'theatre-charges')).filter(
    each => each.bookingId === done._id,
  );
  // Each item of the bill carries the id of the charge at the start of its `sourceId`, which is
  // how the items of this operation are picked out.
  const owed = (await world.records('ehr', 'charge-items')).filter(each =>
    String(each.sourceId).startsWith(String(charge!._id)),
  );
  // The items together must come to exactly the total of the charge, so nothing is billed twice or
  // left out.
  expect(owed.reduce((sum, each) => sum + Number(each.netAmount), 0)).toBe(charge!.totalAmount);
  expect(problems).toEqual([]);
});
