/*
 * Walks through three departments and a monthly return in one session, and after each part
 * compares the stored records with what was entered. Patients are not named in the test but
 * searched for in the stored enrolments, each with the conditions its part needs. The tables read
 * at the start serve that search, while later reads fetch the records afresh to see what the
 * screens have written. The dental part comes before the return, which is opened from the dental
 * chart again.
 */
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Fields } from '#core/kit/answers';
import { addDays, today } from '#core/kit/dates';
import { begin, button } from './kit';

const answer = (page: Page, label: string) => button(page.getByRole('dialog'), label).click();
/**
 * Turns 2027-03-05 into 05032027, the day first and without separators, as the date fields take
 * it.
 */
const typeDay = (field: Locator, day: string) => field.fill(day.split('-').reverse().join(''));

/** Opens a screen of a department in the sidebar. */
async function open(page: Page, department: string, screen: string): Promise<void> {
  await button(page, 'My departments').click();
  await button(page, department).first().click();
  await button(page, screen).click();
}

test('a dentist charts and prices a tooth, a diabetic is reviewed, a cycle is delayed, and the month is returned', {
  timeout: 180_000,
}, async () => {
  const { page, world, problems } = await begin({ page: 'department', as: 'department' });
  // Rows and fields are searched within the main area, so that equal words in the sidebar do not
  // match. Dialogs are looked up on the page instead.
  const main = page.getByRole('main');
  const records = (table: string) => world.records<Fields>('ehr', table);
  const [patients, enrolments, departments] = await Promise.all(
    ['patients', 'department-enrolments', 'departments'].map(records),
  );
  /** A grown-up who comes to a department and has not died. */
  const patientOf = (department: string, isAsked: (enrolment: Fields) => boolean = () => true) => {
    // The name alone does not settle the department, as several facilities may have one called the
    // same. The facility of the first patient decides.
    const { _id: departmentId } = departments!.find(
      each => each.name === department && each.facilityId === patients![0]!.facilityId,
    )!;
    for (const enrolment of enrolments!) {
      const patient = patients!.find(each => each._id === enrolment.patientId);
      if (enrolment.departmentId !== departmentId || enrolment.status !== 'active' || !patient) continue;
      // As text, 1995-01-01 sorts after 1995, so the youngest accepted are born in 1994. `isAsked`
      // adds what the calling part needs, such as an open cycle.
      if (patient.isDeceased || String(patient.dateOfBirth) > '1995' || !isAsked(enrolment)) continue;
      return { enrolmentId: enrolment._id, name: String(patient.fullName), mrn: String(patient.mrn) };
    }
    // Ends the test with the name of the department, where an undefined patient would fail later
    // in some search field.
    throw new Error(`Nobody comes to ${department}`);
  };

  // The dentist: a tooth is chosen, and named in words before anything happens to it.
  const dental = await records('dental-entries');
  // Somebody without dental entries, because the chart is later expected to hold just the two
  // entries made here.
  const moses = patientOf('Dental', each => !dental.some(entry => entry.enrolmentId === each._id));
  await open(page, 'Dental', 'Dental chart');
  await main.getByRole('searchbox').fill(moses.mrn);
  await main.getByRole('row', { name: moses.mrn }).click();
  await button(main, /^(Tooth )?36/).click();
  const tooth = main.getByRole('region', { name: 'Tooth 36' });
  await tooth.getByText('lower left first molar').waitFor();
  await button(tooth, 'Record a finding').click();
  await button(tooth, /^occlusal/).click();
  await tooth.getByText('Caries', { exact: true }).click();
  await button(tooth, 'Record caries on 36 O').click();
  await button(tooth, 'Plan a procedure').click();
  await tooth.getByText('Filling', { exact: true }).click();
  // The hole that was found is what is filled.
  await button(tooth, 'Plan filling on 36 O').click();

  const plan = main.getByRole('region', { name: 'Treatment plan' });
  await plan.getByLabel(/^Cost for/).fill('120');
  await plan.getByLabel(/^Visit for/).fill('1');
  await button(plan, 'Record consent').click();
  await page.getByRole('dialog', { name: `${moses.name} agrees to K120?` }).waitFor();
  await answer(page, 'Record consent');
  await plan.getByText('Consent recorded', { exact: false }).waitFor();
  // Matching against an array also checks its length, so a third entry or another order would
  // fail.
  const charted = (await records('dental-entries')).filter(each => each.enrolmentId === moses.enrolmentId);
  expect(charted).toMatchObject([
    { kind: 'finding', code: 'caries', toothNumber: 36 },
    { kind: 'procedure', code: 'filling', toothNumber: 36, estimatedCost: 120, visitNumber: 1 },
  ]);

  // The diabetic: a pressure above target, a glucose in the wrong unit, and a day for the next visit.
  const conditions = await records('ncd-conditions');
  // Takes a condition and returns a test for an enrolment, so that two of them can be joined for
  // one patient.
  const has = (condition: string) => (each: Fields) =>
    conditions.some(
      one => one.enrolmentId === each._id && one.condition === condition && one.status === 'active',
    );
  const clare = patientOf('Outpatients', each => has('diabetes_type2')(each) && has('hypertension')(each));
  await open(page, 'Outpatients', 'Patients');
  await main.getByPlaceholder(/^Search name, MRN/).fill(clare.mrn);
  await button(main.getByRole('row', { name: clare.mrn }), /^View/).click();
  await page.getByRole('tab', { name: 'NCD register' }).click();
  await button(main, 'Record review').click();
  const review = main.getByRole('form', { name: 'Chronic care review' });
  await review.getByLabel('Systolic').fill('152');
  await review.getByLabel('Diastolic').fill('94');
  await button(review, /Glucose and airways/).click();
  // A value of 15 typed into the field is taken for mmol/L once the button is pressed, and is
  // stored in the other unit: 15 × 18 = 270, as checked below.
  await review.getByLabel('Fasting glucose').fill('15');
  await button(review, '15 mmol/L').click();
  await button(review, /Checks, advice, plan/).click();
  const next = addDays(today(), 60);
  await typeDay(review.getByLabel('Next review'), next);
  await button(review, 'Save review').click();
  await main.getByText('BP 152/94', { exact: false }).first().waitFor();
  // The patient may have earlier reviews. ISO times sort as text, so the descending order puts the
  // one just saved first.
  const [written] = (await records('ncd-reviews'))
    .filter(each => each.enrolmentId === clare.enrolmentId)
    .sort((a, b) => String(b.reviewedAt).localeCompare(String(a.reviewedAt)));
  expect(written).toMatchObject({ systolicBP: 152, diastolicBP: 94, fastingGlucose: 270 });
  // Gives the days of the visits still due. The Swedish format writes a local day as 2027-03-05,
  // the form in which `addDays` gives the days they are compared with.
  const visits = (enrolmentId: unknown) =>
    records('enrolment-follow-ups').then(all =>
      all
        .filter(each => each.enrolmentId === enrolmentId && each.status === 'due')
        .map(({ dueAt }) => new Date(String(dueAt)).toLocaleDateString('sv-SE')),
    );
  expect(await visits(clare.enrolmentId)).toContain(next);

  // The cancer clinic: a cycle that has to wait a week.
  const cycles = await records('treatment-cycles');
  // A scheduled cycle is needed, because that is what gets delayed.
  const ruth = patientOf('Cancer Clinic', each =>
    cycles.some(cycle => cycle.enrolmentId === each._id && cycle.status === 'scheduled'),
  );
  await open(page, 'Cancer Clinic', 'Tumour registry');
  await main.getByPlaceholder('Name, number or site').fill(ruth.name);
  await main.getByRole('row', { name: ruth.name }).first().click();
  await button(main, 'Delay').first().click();
  const later = addDays(today(), 9);
  await typeDay(main.getByLabel('New cycle date'), later);
  await button(main, /^Delay cycle/).click();
  // Nothing on the screen is waited for after the click, so the stored visits are read until the
  // new day is among them.
  await expect.poll(() => visits(ruth.enrolmentId)).toContain(later);
  // A colleague gives it while somebody delays it once more: it would be given twice.
  await button(main, 'Delay').first().click();
  // The form is filled before the record changes behind it, so the page still holds the cycle as
  // delayed when it sends the second delay.
  await typeDay(main.getByLabel('New cycle date'), addDays(later, 7));
  const ofRuth = async () =>
    (await records('treatment-cycles')).filter(({ enrolmentId }) => enrolmentId === ruth.enrolmentId);
  const delayed = (await ofRuth()).find(({ status }) => status === 'delayed')!;
  // Writes straight into the stored records, past the page, as a colleague on another screen
  // would.
  await world.put('ehr', 'treatment-cycles', [{ _id: delayed._id, status: 'given', givenDate: today() }]);
  await button(main, /^Delay cycle/).click();
  await main.getByText('was recorded meanwhile: given', { exact: false }).waitFor();
  // The refusal must also leave the record alone: the cycle stays given and is not set back to
  // delayed.
  expect((await ofRuth()).find(({ _id }) => _id === delayed._id)).toMatchObject({ status: 'given' });

  // And the month, with the gaps that somebody has looked at.
  await open(page, 'Dental', 'Dental chart');
  await main.getByText('Monthly return', { exact: true }).first().click();
  await main.getByLabel('Reporting officer').fill('Clare Siaguru');
  await main.getByLabel('Designation').fill('Dentist');
  await main.getByRole('checkbox').check();
  await button(main, /^Submit/).click();
  await main.getByText('Submitted version 1', { exact: false }).first().waitFor();
  await button(main, /^Approve/).click();
  const approval = page.getByRole('dialog');
  await approval.getByLabel('Your designation').fill('Officer in charge');
  await button(approval, 'Approve version 1').click();
  await approval.waitFor({ state: 'detached' });
  // Filtered by the officer's name typed above, which leaves returns of other officers out of the
  // exact match.
  const returns = (await records('clinic-returns')).filter(
    each => each.clinic === 'dental' && each.reportingOfficerName === 'Clare Siaguru',
  );
  expect(returns).toMatchObject([{ version: 1, approvedAt: expect.any(String) }]);
  expect(problems).toEqual([]);
});
