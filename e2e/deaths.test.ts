/*
 * Follows one death through two sessions on the same world: the admin registers it for a patient
 * still in a bed, a doctor examines the body partly offline, and the admin takes over the
 * findings, issues the certificate and releases the body. The steps depend on each other, as the
 * certificate stays closed until the autopsy has been applied and finalized. The stored death is
 * read at the end and has to show what the autopsy found, not what was registered first.
 */
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { toIsoDay } from '#core/kit/dates';
import { begin, button, press } from './kit';

/** A moment as its two fields take it: the day, and the time. */
function typed(date: Date): [string, string] {
  // For 5 March 2027 at 9:07 this gives 05032027 and 0907.
  const [year, month, day] = toIsoDay(date).split('-');
  const two = (part: number) => String(part).padStart(2, '0');
  return [`${day}${month}${year}`, two(date.getHours()) + two(date.getMinutes())];
}

/**
 * The options are searched for on the whole page, not inside the field. A pattern such as /^Bay/
 * fits several of them, and the first is taken.
 */
async function choose(page: Page, field: Locator, option: string | RegExp): Promise<void> {
  await field.click();
  await page.getByRole('option', { name: option }).first().click();
}

async function sign(page: Page): Promise<void> {
  // The mouse works in page coordinates, so the stroke starts from the place of the canvas. A
  // canvas that is not visible has no box, and the line then throws.
  const { x, y } = (await page.locator('canvas').boundingBox())!;
  await page.mouse.move(x + 40, y + 40);
  await page.mouse.down();
  // Six steps send several move events along the way, so that a line is drawn and not just one
  // jump.
  await page.mouse.move(x + 160, y + 80, { steps: 6 });
  await page.mouse.up();
}

test('a death from its registration to the release of the body, with an autopsy examined offline', {
  timeout: 240_000,
}, async () => {
  const admin = await begin({ page: 'admin', as: 'admin' });
  const { page, world } = admin;
  const stays = await world.records('ehr', 'encounters');
  // The patient must still hold a bed, or there would be no stay for the registration to end.
  const stay = stays.find(each => each.type === 'IPD' && each.status === 'active' && each.bedId)!;
  const patients = await world.records('ehr', 'patients');
  const { fullName, mrn } = patients.find(each => each._id === stay.patientId)!;
  const name = String(fullName);
  // Looks the autopsy up anew at each call, so it can be polled while the doctor's page is still
  // sending.
  const autopsy = async () =>
    (await world.records('ehr', 'postmortems')).find(each => each.patientId === stay.patientId);
  const rowOf = (place: Page) => place.getByRole('row').filter({ hasText: name });

  // The admin registers the death of somebody who still lies in a bed; the stay cannot be ended at first.
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/discharge-by-patient', times: 1 });
  await button(page, /^Deceased Management/).click();
  await button(page, 'Register death').click();
  await page.getByLabel('Who has died?').fill(String(mrn));
  await page.getByRole('option', { name: new RegExp(name) }).click();
  const form = page.getByRole('dialog', { name: /^Register a death/ });
  // Ten minutes ago, with day and time from one moment, so that both fit together just after
  // midnight too.
  const [day, time] = typed(new Date(Date.now() - 600_000));
  await form.getByLabel('Date of death').fill(day);
  await form.getByLabel('Time of death').fill(time);
  // A manner left open, to be replaced by Natural from the autopsy.
  await choose(page, form.getByLabel('Manner of death'), 'Pending Investigation');
  await form.getByLabel('Certifying doctor').fill('Okuk');
  await page.getByRole('option', { name: /Daniel Okuk/ }).click();
  await form.getByLabel('Immediate cause').fill('Cardiac arrest');
  await form.getByLabel('Immediate cause').press('Tab');
  await form.getByLabel('Full Name').fill('Sione Kila');
  await choose(page, form.getByLabel('Relation'), 'Child');
  await form.getByLabel('Phone Number').fill('72140091');
  await choose(page, form.getByLabel('Morgue bay'), /^Bay/);
  await form.getByLabel('Order an autopsy').check();
  await choose(page, form.getByLabel('Examining doctor'), /Daniel Okuk/);
  await button(form, 'Register death').click();
  await button(page.getByRole('dialog', { name: /^Register the death of/ }), 'Register death').click();
  await page.getByText('The hospital stay goes on').waitFor();
  // The failure set up above counts for one request, so the death is registered without ending the
  // stay, and this second try succeeds.
  await button(page, 'End the stay').click();
  await page.getByText('Hospital stay ended').waitFor();
  // The button is there but closed while the autopsy is outstanding.
  expect(await button(page, 'Death certificate').isDisabled()).toBe(true);

  // The doctor examines without a line; what was found is sent once it is back.
  const { page: doctor } = await begin({ page: 'doctor', as: 'doctor', world });
  await button(doctor, /^Post-mortem/).click();
  await button(rowOf(doctor), /^Start examination/).click();
  await doctor.getByLabel('Examination date').fill(day);
  // A first draft is saved with the line up, so that the offline one adds to an examination
  // already under way.
  await button(doctor, 'Save draft').click();
  await doctor.getByText('Draft saved.').waitFor();
  await doctor.context().setOffline(true);
  await button(doctor, /Internal examination/).click();
  await button(doctor, /^Cranial cavity/).click();
  await doctor.getByLabel('Brain weight').fill('1400');
  await button(doctor, 'Save draft').click();
  await doctor.getByText(/^Saved offline/).waitFor();
  await doctor.context().setOffline(false);
  // Nobody presses anything for the sending, so it gets up to 30 seconds. Searching the
  // examination as text makes the test independent of where the weight is kept in it.
  await expect
    .poll(async () => JSON.stringify((await autopsy())?.internalExamination), { timeout: 30_000 })
    .toContain('1400');
  await button(doctor, /Cause of death/).click();
  await doctor.getByLabel('Primary cause of death').fill('Pulmonary embolism');
  await doctor.getByRole('option', { name: /^Pulmonary embolism/ }).click();
  await choose(doctor, doctor.getByRole('combobox', { name: 'Manner' }), 'Natural');
  await doctor.getByLabel('Autopsy summary').fill('A saddle embolus.');
  await button(doctor, /Review and sign/).click();
  await sign(doctor);
  await button(doctor, 'Submit & notify admin').click();
  await doctor.getByText(/^This autopsy is completed/).waitFor();

  // The admin takes the findings over; only then the certificate may be issued, and the body leaves.
  await button(page, /^Open case/).click();
  // Each key is a button on the page and each value the button that confirms it in the dialog. An
  // empty value means that both have the same name, as with Finalize. The entries are run through
  // in the order written here.
  const steps = { Review: 'Mark as reviewed', 'Apply to death record': 'Update death record', Finalize: '' };
  for (const [step, done] of Object.entries(steps)) {
    const answer = button(page.getByRole('dialog'), done || step);
    // The step counts as begun when its dialog shows the confirming button.
    await press(button(page, step), () => answer.isVisible());
    await answer.click();
    // The next step's button lies on the page behind, so the dialog has to be gone first.
    await answer.waitFor({ state: 'detached' });
  }
  await page.getByText(/hold released$/).waitFor();
  await button(page, 'Open record').click();
  await button(page, 'Death certificate').click();
  await button(page, 'Issue certificate').click();
  const paper = page.getByRole('dialog', { name: 'Death Certificate Preview' });
  await paper.waitFor();
  await page.keyboard.press('Escape');
  await button(page, 'Release body').click();
  // Page and dialog use the same words, so the second click is confined to the dialog.
  await button(page.getByRole('dialog'), 'Release body').click();
  await page.getByText('The body has left the hospital').waitFor();

  const death = (await world.records('ehr', 'deaths')).find(each => each.deceasedId === stay.patientId);
  // Manner and code come from the doctor's choices of Natural and Pulmonary embolism. The
  // registration had said Pending Investigation and Cardiac arrest.
  expect(death).toMatchObject({
    bodyStatus: 'Released',
    certificateStatus: 'issued',
    certificateWithheld: false,
    mannerOfDeath: 'Natural',
    causeOfDeathIcdCode: 'I26.9',
  });
  expect(admin.problems).toEqual([]);
});
