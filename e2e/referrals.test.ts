/*
 * Plays two long referral journeys, each with two people signed in to separate sessions over one
 * shared world. In the first, a small hospital sends a patient to a large one, which asks,
 * accepts, holds a bed, treats and replies; the sender then closes the case. In the second, an
 * office records the decision and funding for treatment abroad, and a doctor arranges the travel.
 * Control passes back and forth between the sessions, so before one side acts, the test waits for
 * what the other side did or for the screen that shows it.
 */
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Fields } from '#core/kit/answers';
import { begin, button } from './kit';

const DAY = 86_400_000;
const ago = (days: number) => new Date(Date.now() - days * DAY).toISOString();
/**
 * Digits as a date field takes them, from the local calendar day. Months count from zero, hence
 * the added one; padding keeps the length at eight: 5 March 2031 gives 05032031.
 */
const typed = (date: Date) =>
  [date.getDate(), date.getMonth() + 1, date.getFullYear()]
    .map(part => String(part).padStart(2, '0'))
    .join('');

/**
 * The box is looked up within its place, the options on the whole page, because an opened list
 * need not lie inside the dialog that it belongs to.
 */
const choose = async (place: Locator, page: Page, field: string, option: string | RegExp) => {
  await place.getByRole('combobox', { name: field }).click();
  await page.getByRole('option', { name: option }).click();
};

/** Opens a referral out of the list that is on screen, once it is there. */
const openCase = async (page: Page, patient: string) => {
  await button(page, `Open ${patient}`).first().click();
  const detail = page.getByRole('dialog');
  // The dialog can stand there before its content does; the heading shows that the case has been
  // loaded.
  await detail.getByRole('heading', { name: 'What happened' }).waitFor();
  return detail;
};

/** Opens a step, fills it in and takes it. */
const take = async (detail: Locator, step: RegExp, fill?: () => Promise<void>) => {
  // The button that opens a step and the one that sends its form share a name. The first match
  // opens it; the second search is confined to the form, so the pattern has to fit both. Steps
  // without a form are clicked directly by the tests.
  await button(detail, step).first().click();
  await fill?.();
  await detail.locator('form').getByRole('button', { name: step }).click();
};

test('a patient goes from the small hospital to the large one and back, with three months of history', {
  timeout: 300_000,
}, async () => {
  const clinic = await begin({ page: 'doctor', as: 'doctor2' });
  const { world } = clinic;
  const facilities = await world.records<Fields>('ehr', 'facilities');
  const hilltop = facilities.find(each => each.name === 'Hilltop District Hospital')!;
  // Patients who already have a referral are passed over, so that her name leads to one case in
  // the lists of both hospitals.
  const referred = (await world.records<Fields>('ehr', 'referrals')).map(each => each.patientId);
  const her = (await world.records<Fields>('ehr', 'patients')).find(
    each => each.facilityId === hilltop._id && !each.isDeceased && !referred.includes(each._id),
  )!;
  const name = String(her.fullName);
  const visit = { patientId: her._id, type: 'OPD', status: 'completed', facilityId: hilltop._id };
  // One visit on either side of the limit that is set later: 30 days ago falls within the 92 days,
  // 200 days ago does not.
  await world.put('ehr', 'encounters', [
    { _id: 'lately', ...visit, startedAt: ago(30), diagnosis: 'Fall from a tree' },
    { _id: 'long ago', ...visit, startedAt: ago(200), diagnosis: 'Measles' },
  ]);

  const { page } = clinic;
  await button(page, 'Referrals').click();
  await button(page, 'New referral').click();
  // Searched by number and then picked by name, since names may occur more than once.
  await page.getByRole('combobox', { name: 'Patient' }).fill(String(her.mrn));
  await page.getByRole('option', { name }).click();
  const writing = page.getByRole('dialog');
  await writing.getByText('Emergency', { exact: true }).click();
  await writing.getByLabel('In a few words').fill('Ruptured spleen');
  await writing.getByLabel('Reason for referral').fill('Ruptured spleen after a fall, needs theatre.');
  await button(writing, 'Next').click();
  await writing.getByText('Velto facilities', { exact: true }).click();
  await button(writing, /^Harbour General Hospital/).click();
  await choose(writing, page, 'Department', 'Surgery');
  await button(writing, 'Next').click();
  await writing.getByText('Custom', { exact: true }).click();
  // About three months. The end is left as it is, so visits up to today belong to the history.
  await writing.getByLabel('From (leave empty for all dates)').fill(typed(new Date(Date.now() - 92 * DAY)));
  await button(writing, /^Visits/).click();
  await writing.getByText(/Fall from a tree/).waitFor();
  // Counting does not wait. It proves something here because the visit that belongs in the list
  // has already appeared.
  expect(await writing.getByText(/Measles/).count()).toBe(0);
  await button(writing, 'Next').click();
  await writing.getByLabel('Spoke to').fill('Dr Ravu');
  await choose(writing, page, 'Mode', 'Ambulance');
  await button(writing, 'Next').click();
  await button(writing, 'Send referral').click();
  await page.getByText(/^Referral REF-\d+ sent\.$/).waitFor();

  const held = async (table: string) => world.records<Fields>('ehr', table);
  const sent = (await held('referrals')).find(each => each.reasonShort === 'Ruptured spleen')!;
  // Reads the referral again by its id at each call, to follow its status while both sides work on
  // it.
  const now = async () => (await held('referrals')).find(each => each._id === sent._id)!;
  // Looks at what was really handed over. The preview could hide the old visit while the packet
  // still carried it.
  const packet = (await held('referral-packets')).find(each => each.referralId === sent._id) as {
    snapshot: { sections: { encounters: Fields[] } };
  };
  const shared = packet.snapshot.sections.encounters.map(each => each.diagnosis);
  expect(shared).toContain('Fall from a tree');
  expect(shared).not.toContain('Measles');

  // Given the same world, the second session sees what the first one has sent.
  const hospital = await begin({ page: 'doctor', as: 'doctor', world });
  await button(hospital.page, 'Referrals').click();
  const coming = await openCase(hospital.page, name);
  await coming.getByText('Dr Ravu').waitFor();
  await take(coming, /^Ask a question/, () => coming.getByLabel('Question').fill('Which blood group?'));
  await hospital.page.getByText('Question asked').first().waitFor();

  await page.getByText('Outbox', { exact: true }).click();
  // The question has to reach the sender through the server and show up in the case opened from
  // the Outbox.
  const asked = await openCase(page, name);
  await asked.getByText('“Which blood group?”').first().waitFor();
  await take(asked, /^Answer the question/, () =>
    asked.getByRole('textbox', { name: 'Answer' }).fill('O positive'),
  );
  await page.getByText('Question answered').first().waitFor();
  await button(asked, 'Close').click();

  // Closed and opened anew, so that the case is read with the answer in it.
  await button(coming, 'Close').click();
  const deciding = await openCase(hospital.page, name);
  await deciding.getByText('“O positive”').waitFor();
  await take(deciding, /^Accept/);
  await hospital.page.getByText('Accepted', { exact: true }).first().waitFor();
  await button(deciding, 'Hold a bed').click();
  // The start of a bed name narrows the list; whichever bed comes first will do, and the checks
  // below do not depend on its number.
  await deciding.getByRole('textbox', { name: 'Available bed' }).fill('SW-');
  await hospital.page.getByRole('option').first().click();
  await button(deciding, 'Hold this bed').click();
  await deciding.getByText(/Surgical Ward · bed SW-/).waitFor();
  // The transfer bears the id of its referral. From there the bed is followed and must point back
  // to the same referral, so the hold is recorded on both sides.
  const transfer = (await held('referral-transfers')).find(each => each._id === sent._id)!;
  const bed = (await held('beds')).find(each => each._id === transfer.reservedBedId);
  expect(bed).toMatchObject({ status: 'reserved', reservedForReferralId: sent._id });

  await take(deciding, /^Patient has arrived/);
  // Starting treatment has no form to send, so one click is enough.
  await button(deciding, /^Start treatment/).click();
  await take(deciding, /^Complete and reply/, async () => {
    await deciding.getByLabel('Final diagnosis').fill('Ruptured spleen, removed');
    await deciding.getByLabel('Follow-up plan').fill('Vaccinate and review in two weeks');
  });
  await hospital.page.getByText('Completed with a reply').first().waitFor();
  // The reply completes the referral but does not close it. That is left to the sender, who has to
  // read the outcome and acknowledge it first.
  expect(await now()).toMatchObject({ status: 'completed' });

  const replied = await openCase(page, name);
  await replied.getByText('Ruptured spleen, removed').waitFor();
  await take(replied, /^Acknowledge and close/);
  await page.getByText('Closed', { exact: true }).first().waitFor();
  expect(await now()).toMatchObject({ status: 'closed' });
  expect([...clinic.problems, ...hospital.problems]).toEqual([]);
});

test('a patient is treated abroad: decided, paid for, travelled, back', { timeout: 240_000 }, async () => {
  const office = await begin({ page: 'admin', as: 'admin' });
  const { world } = office;
  // Finds the case by its destination, which the journey never changes, and returns the whole row
  // as it stands now.
  const stage = async () =>
    (await world.records<Fields>('ehr', 'overseas-cases')).find(
      each => each.destination === 'Long White Cloud Kidney Unit, Auckland',
    );
  // Takes the page as an argument because both sessions reach the case by the same path.
  const open = async (page: Page) => {
    await button(page, 'Referrals').click();
    await page.getByText('Overseas', { exact: true }).click();
    await page.getByRole('row').filter({ hasText: 'Long White Cloud' }).getByRole('button').click();
    return page.getByRole('dialog');
  };
  const committee = await open(office.page);
  // As with the other steps here, the first press opens the form and the second, after filling in,
  // sends it.
  await button(committee, 'Committee decision').click();
  await choose(committee, office.page, 'Decision', 'Approve');
  await button(committee, 'Committee decision').click();
  await button(committee, 'Record funding').click();
  await choose(committee, office.page, 'Funding source', /^Government/);
  await committee.getByLabel('Approved cost').fill('52000');
  // Entered in small letters on purpose: the screen and the stored row must both show NZD. The
  // cost typed as 52000 is shown as 52,000.
  await committee.getByLabel('Currency').fill('nzd');
  await button(committee, 'Record funding').click();
  await committee.getByText(/approved 52,000 NZD/).waitFor();
  expect(await stage()).toMatchObject({ stage: 'coordination', currency: 'NZD' });

  const doctor = await begin({ page: 'doctor', as: 'doctor', world });
  const travel = await open(doctor.page);
  await button(travel, 'Patient travelled').click();
  // Sent with no coordinator assigned, so this must be refused. Cancel then leaves the form, the
  // travel is arranged, and the same two presses go through.
  await button(travel, 'Patient travelled').click();
  await travel.getByText('Assign the coordinator before the patient travels.').waitFor();
  await button(travel, 'Cancel').click();
  await button(travel, 'Arrange travel').click();
  await choose(travel, doctor.page, 'Coordinator', 'Daniel Okuk');
  await travel.getByLabel('Passport ready').check();
  await button(travel, 'Arrange travel').click();
  await travel.getByText('passport ready').waitFor();
  await button(travel, 'Patient travelled').click();
  await button(travel, 'Patient travelled').click();
  await button(travel, 'Patient back home').click();
  await button(travel, 'Patient back home').click();
  await travel.getByText('The patient is back: record the outcome of the referral.').waitFor();
  // Coming home ends in the stage "returned" and not in a closed case, because the outcome has yet
  // to be recorded.
  expect(await stage()).toMatchObject({ stage: 'returned', coordinatorName: 'Daniel Okuk' });
  expect([...office.problems, ...doctor.problems]).toEqual([]);
});
