/*
 * Follows one patient from a positive test in one clinic to treatment in another, then to her
 * contact, her child and the clinic's monthly return. Records read at the start choose a patient
 * whose state fits the journey, and her name finds her again on the screens. The referral links
 * the two clinics: it has to be sent before the second can accept her. The last part opens a
 * second journey on the same world, so that the department's account works with the data that the
 * doctor's steps have left.
 */
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Fields } from '#core/kit/answers';
import { addDays, today } from '#core/kit/dates';
import { begin, button, press } from './kit';

/**
 * Turns a day written as year-month-day into bare digits, day first: 2024-03-09 becomes 09032024.
 * The field is expected to put in its own separators.
 */
const typeDay = (field: Locator, day: string) => field.fill(day.split('-').reverse().join(''));

/** Opens a screen of a department in the sidebar. */
async function open(page: Page, department: string, screen: string | RegExp): Promise<void> {
  // The department's name can occur more than once, hence first(). The screen's button is looked
  // for only after its department has been clicked.
  await button(page, 'My departments').click();
  await button(page, department).first().click();
  await button(page, screen).click();
}

test('somebody tests positive, starts treatment, names a partner and a child, and is counted in the month', async () => {
  const { page, world, problems } = await begin({ page: 'doctor', as: 'doctor' });
  const main = page.getByRole('main');
  const records = (table: string) => world.records<Fields>('ehr', table);
  // The four tables are read once, before any step. Later changes don't show in these arrays,
  // which is why the tests and visits checked below are read again.
  const [patients, enrolments, departments, visits] = await Promise.all(
    ['patients', 'department-enrolments', 'departments', 'sti-visits'].map(records),
  );
  const [sti, art] = ['Sexual Health Clinic', 'ART Clinic'].map(
    name => departments!.find(each => each.name === name)!._id,
  );
  const isInCare = (patientId: unknown) =>
    enrolments!.some(each => each.patientId === patientId && each.departmentId === art);
  // She must be enrolled in the first clinic but not in the second, or there would be nothing to
  // refer her for. Her visit must be of today and unsigned, so that it can still be worked on.
  const { patientId } = enrolments!.find(
    each =>
      each.departmentId === sti &&
      !isInCare(each.patientId) &&
      patients!.some(({ _id, gender }) => _id === each.patientId && gender === 'female') &&
      visits!.some(visit => visit.enrolmentId === each._id && visit.visitDate === today() && !visit.signedAt),
  )!;
  const name = String(patients!.find(({ _id }) => _id === patientId)!.fullName);

  // The clinic for infections: three tests make the result, and nobody chooses it.
  await button(page, 'My Department').click();
  await button(page, 'Open Department dashboard').click();
  await open(page, 'Sexual Health Clinic', 'STI clinic');
  await main.getByRole('row', { name }).filter({ hasText: 'First visit' }).click();
  await button(main, /Education & PICT/).click();
  await button(main, /^HIV counselling & testing/).click();
  const session = page.getByRole('dialog', { name: 'HIV counselling & testing' });
  // The group narrows the search to one question, since answers such as Yes and Reactive recur
  // under several of them.
  const answer = (question: string, text: string) =>
    session.getByRole('group', { name: question }).getByText(text, { exact: true }).click();
  // Waits until the step named next is the current one. Otherwise the following answer could be
  // looked for on the step being left.
  const goOn = async (next: string) => {
    await button(session, 'Save and go on').click();
    await session.locator('[aria-current="step"]', { hasText: next }).waitFor();
  };
  await button(session, '+ New HCT session').click();
  await goOn('Risk');
  // Jumps ahead of the consent on purpose: saving a test result has to be refused while the
  // consent isn't recorded.
  await button(session, /Testing/).click();
  await answer('Test 1', 'Reactive');
  await button(session, 'Save and go on').click();
  await session.getByText('Record the signed consent before any test.').waitFor();
  await button(session, /Consent/).click();
  // Leaving the refused step asks what to do with the unsaved result. It is dropped, so Test 1 is
  // answered again below. The question is looked for on the page, not inside the session's dialog.
  await button(page, 'Discard').click();
  await answer('Consent signed', 'Yes');
  await goOn('Testing');
  for (const which of ['Test 1', 'Test 2', 'Test 3']) await answer(which, 'Reactive');
  await goOn('Finish');
  await answer('Post-test counselling given', 'Yes');
  await button(session, 'Save').click();
  await session.getByText('Finish saved.').waitFor();
  await button(session, 'Refer for ART').click();
  const referral = page.getByRole('dialog', { name: 'New referral' });
  await button(referral, 'Next').click();
  const department = referral.getByRole('combobox', { name: 'Department' });
  // The department is filled in by the application, perhaps a moment after the step appears. Going
  // on sooner could send the referral without it.
  await expect.poll(() => department.inputValue()).toBe('ART Clinic');
  await button(referral, 'Next').click();
  await button(referral, 'Send referral').click();
  await session.getByText('Referred.', { exact: false }).waitFor();
  await button(session, 'Complete session').click();
  await session
    .getByText(/completed/)
    .first()
    .waitFor();
  // The condition given to press is that the session is gone from view, because the clinic's
  // screen behind it is needed next.
  await press(button(session, 'Close').first(), async () => !(await session.isVisible()));
  const tests = await records('hct-records');
  // An array in toMatchObject must agree in length too, so this also proves that she has exactly
  // one record. The referral's id can't be known beforehand, so any string will do.
  expect(tests.filter(each => each.patientId === patientId)).toMatchObject([
    { finalResult: 'positive', status: 'completed', referralId: expect.any(String) },
  ]);

  // The clinic for treatment takes her, and begins.
  await open(page, 'ART Clinic', /^Referrals/);
  await main.getByRole('row', { name }).getByRole('button').first().click();
  const received = page.getByRole('dialog');
  await button(received, /^Accept/).click();
  await button(received, 'Accept').click();
  await button(received, 'Close').click();
  // This button stands outside the main area, so the search goes back to the whole page.
  await button(main.page(), 'ART clinic').click();
  await button(main, /not on ART yet/).click();
  await main.getByRole('row', { name }).click();
  await button(main, 'New visit').click();
  await main.getByLabel('Weight', { exact: true }).fill('58.5');
  await main.getByRole('combobox', { name: 'Regimen dispensed' }).click();
  await page.getByRole('option', { name: 'tenofovir, lamivudine, dolutegravir' }).click();
  await button(main, '30').click();
  await button(main, 'Record visit').click();
  await button(main, 'Send to pharmacy').click();
  const medicines = page.getByRole('dialog', { name: 'Send to pharmacy' });
  await button(medicines, 'Send for 30 days').click();
  await main
    .getByText(/^Sent to pharmacy/)
    .first()
    .waitFor();
  await button(main, 'Sign').click();
  await main.getByText('Signed', { exact: true }).first().waitFor();

  // Whom she may have infected is asked to come, and her child is followed.
  const dialog = page.getByRole('dialog');
  await main.getByText('Contacts (0)').click();
  await button(main, 'Elicit a contact').click();
  await dialog.getByLabel("Contact's name").fill('Peter Kila');
  await button(dialog, 'Add contact').click();
  await button(main, 'Notify / test / result').click();
  for (const question of ['Notified', 'Tested'])
    await dialog.getByRole('group', { name: question }).getByText('Yes').click();
  await dialog.getByRole('combobox', { name: 'Result' }).click();
  await page.getByRole('option', { name: 'Negative' }).click();
  await button(dialog, 'Save').click();
  await main.getByText('1 contact elicited · 1 tested or linked.').waitFor();
  await main.getByText('Infants (0)').click();
  await button(main, 'Add an exposed infant').click();
  await dialog.getByLabel("Child's name").fill('Ruth');
  // 50 days are 7 weeks and 1 day, so the child is past six weeks and the test added below is the
  // PCR at 6 weeks.
  await typeDay(dialog.getByLabel('Date of birth'), addDays(today(), -50));
  await button(dialog, 'Add infant').click();
  await button(main, 'Add a test').click();
  await dialog.getByText('Negative').click();
  await button(dialog, 'Save test').click();
  await main.getByRole('row', { name: 'PCR at 6 weeks' }).getByText('Negative').waitFor();

  // Somebody else's viral load has come back, and the clinic's figures follow.
  await button(main, 'ART clinic').first().click();
  // Takes the number with which the button's text begins: "12 without a viral load" would give 12.
  // A text that began with a word would give NaN.
  const missing = async () => Number.parseInt(await button(main, /without a viral load/).innerText(), 10);
  const before = await missing();
  await button(main, /without a viral load/).click();
  // Row 0 is the table's header, so index 1 is the first patient.
  await main.getByRole('row').nth(1).click();
  await main.getByText(/^Laboratory \(/).click();
  await button(main, 'Write in a result').click();
  // A result below the measuring limit is no plain number. The form has to show how it understood
  // the sign before the result is saved.
  await dialog.getByLabel(/^Viral load/).fill('<20');
  await dialog.getByText('This is saved as < 20: undetectable.').waitFor();
  await button(dialog, 'Save result').click();
  await button(main, 'ART clinic').first().click();
  // The figure is compared with the one read before, not with a fixed number, so the sample data
  // may change. One result must lower it by exactly 1.
  await expect.poll(missing).toBe(before - 1);

  // A visit that nobody signed last month is a gap in its return.
  const lastMonth = addDays(`${today().slice(0, 7)}-01`, -1).slice(0, 7);
  // The visit must belong to an active enrolment that began before it. The days are compared as
  // text, which gives the right order for year-month-day.
  const unsigned = (await records('hiv-visits')).find(
    ({ enrolmentId, visitDate }) =>
      String(visitDate).startsWith(lastMonth) &&
      enrolments!.some(
        each => each._id === enrolmentId && each.status === 'active' && each.enrolledAt! < visitDate!,
      ),
  )!;
  await world.put('ehr', 'hiv-visits', [{ _id: unsigned._id, signedAt: null }]);

  // Handing over the world makes this second page work on the same records, with the visit
  // unsigned just above among them.
  const office = await begin({ page: 'department', as: 'department', world });
  const desk = office.page.getByRole('main');
  await open(office.page, 'ART Clinic', 'ART clinic');
  await desk.getByText('Monthly return', { exact: true }).first().click();
  await desk.getByText('Visits that nobody has signed').waitFor();
  await desk.getByLabel('Submit with the gaps listed above').check();
  await button(desk, 'Submit').click();
  const submitted = await desk.getByText(/^Submitted as version/).innerText();
  // The match is an array of one text, which the template writes out plainly: "Submitted as
  // version 2" gives "version 2". The buttons and the final notice repeat it.
  const version = `version ${/\d+/.exec(submitted)}`;
  await button(desk, `Approve ${version}…`).click();
  const approval = office.page.getByRole('dialog');
  await approval.getByLabel('Your designation').fill('Officer in charge');
  await button(approval, `Approve ${version}`).click();
  await desk.getByText(`Approved ${version}.`, { exact: false }).waitFor();
  expect([...problems, ...office.problems]).toEqual([]);
});
