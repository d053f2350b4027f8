/*
 * Works through three clinics in the browser, for hearing, pregnancy and mental health, each from
 * the patient list to a stored record. The tests type values that the page must question or
 * refuse, correct them, and compare the result with the records of the test world. The hearing
 * test also leaves the page to act as the coordinator through the server, and comes back to see
 * the change arrive. At the end of each test the problems gathered since begin must be none.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { begin, button } from './kit';

/**
 * The booking id is missing until a theatre has been requested; from then on it ties the entry to
 * its booking.
 */
interface Waiting {
  _id: string;
  patientId: string;
  procedureLabel: string;
  side: string;
  theatreBookingId?: string;
}

interface Booking {
  _id: string;
  status: string;
  procedureNameSnapshot: string;
  scheduledStart: string;
}

/**
 * Department and clinic can have nearly the same name, as 'Mental Health' and 'Mental health' do:
 * the first match is taken for the department, the last for the clinic.
 */
async function openClinic(page: Page, department: string, clinic: string) {
  await button(page, department).first().click();
  await button(page, clinic).last().click();
}

test('a hearing is measured and drawn, an operation requested, slotted, and withdrawn with its entry', async () => {
  const { page, world, problems } = await begin({ page: 'department', as: 'department' });
  await openClinic(page, 'Ear, Nose & Throat', 'Audiology & ENT');
  await page.getByRole('grid', { name: 'Waiting list' }).getByRole('row').nth(1).click();

  await button(page, 'New audiogram').click();
  // Finds one cell of the form by its full name, such as 'Left air, 4000 Hz, dB HL'.
  const level = (row: string, hertz: number) =>
    page.getByRole('textbox', { name: `${row}, ${hertz} Hz, dB HL` });
  // By air the left ear is 30 dB worse than the right (40 against 10), well over the 15 dB from
  // which the page calls it asymmetric. Its bone values stay at 10.
  for (const hertz of [500, 1000, 2000, 4000]) {
    await level('Right air', hertz).fill('10');
    await level('Left air', hertz).fill('40');
    await level('Left bone', hertz).fill('10');
  }
  // A level of 400 is out of range: it must neither be drawn nor get saved, and the form must stay
  // open so that it can be put right.
  await level('Left air', 4000).fill('400');
  await button(page, 'Save audiogram').click();
  const sheet = page.getByRole('img', { name: 'Audiogram as typed so far' });
  expect(await sheet.locator('[data-point="left-air-4000"]').count()).toBe(0);
  await level('Left air', 4000).fill('40');
  await sheet.locator('[data-point="left-air-4000"]').waitFor();
  await button(page, 'Save audiogram').click();
  await page.getByText('Asymmetric (≥ 15 dB) — refer').first().waitFor();
  // Read after the finding has appeared, so the last audiogram is the one just saved. Its patient
  // id is kept to find the waiting list entry later.
  const tests = await world.records<{ thresholds: object; patientId: string }>('ehr', 'ent-audiograms');
  const { patientId, thresholds } = tests.at(-1)!;
  expect(thresholds).toMatchObject({ left: { air: { 4000: 40 } } });

  await page.getByText(/^Waiting list/).click();
  await button(page, '+ List for surgery').click();
  await page.getByRole('combobox', { name: 'Procedure' }).click();
  await page.getByRole('option', { name: 'Grommet insertion' }).click();
  await page.getByRole('combobox', { name: /^Urgency/ }).click();
  await page.getByRole('option', { name: /^Urgent/ }).click();
  // Sent without a side at first: the form has to ask for it and add nothing yet.
  await button(page, 'Add to waiting list').click();
  await page.getByText('Which side?').waitFor();
  await page.getByRole('combobox', { name: 'Side' }).click();
  // An operation on one of two ears never has no side.
  await expect.poll(() => page.getByRole('option').allInnerTexts()).toEqual(['Left', 'Right', 'Both sides']);
  await page.getByRole('option', { name: 'Left' }).click();
  await button(page, 'Add to waiting list').click();
  const entry = page.getByRole('listitem').filter({ hasText: 'Grommet insertion · Left' }).last();
  await entry.getByRole('button', { name: 'Request theatre' }).click();
  await button(page, 'Request theatre slot').click();
  await entry.getByText('Theatre: requested').waitFor();

  // Reads the list afresh at each call and takes the last match, since the patient may have older
  // entries for the same procedure.
  const held = async () => {
    const rows = await world.records<Waiting>('ehr', 'surgical-waitlist');
    return rows.findLast(
      each => each.patientId === patientId && each.procedureLabel === 'Grommet insertion',
    )!;
  };
  // Goes from the entry to its booking by id, again from fresh records, so the same call shows the
  // booking as requested and, at the end, as cancelled.
  const booking = async () => {
    const { theatreBookingId } = await held();
    const rows = await world.records<Booking>('ehr', 'theatre-bookings');
    return rows.find(({ _id }) => _id === theatreBookingId)!;
  };
  // The side belongs to the name that the theatre receives, not only to the clinic's own list.
  expect(await booking()).toMatchObject({
    status: 'requested',
    procedureNameSnapshot: 'Grommet insertion · Left',
  });

  // The coordinator gives it a theatre.
  const { token, facilityId } = await world.signIn('admin');
  const [theatre] = await world.records<{ _id: string }>('ehr', 'operating-theatres');
  const { _id, scheduledStart } = await booking();
  // In three weeks nobody else has the theatre, at whatever hour this runs.
  const later = new Date(Date.parse(scheduledStart) + 21 * 86_400_000).toISOString();
  // 21 times 86,400,000 ms is 21 days, so the booking keeps its hour in UTC. It has to be moved
  // before the approval, which could otherwise meet another booking.
  await world.put('ehr', 'theatre-bookings', [{ _id, scheduledStart: later }]);
  const approved = await fetch(`${world.settings.apiBaseUrl}/operating-theatres/bookings/${_id}/approve`, {
    method: 'PATCH',
    headers: {
      authorization: `Bearer ${token}`,
      'x-facility-id': facilityId,
      'content-type': 'application/json',
    },
    body: JSON.stringify({ theatreId: theatre!._id }),
  });
  expect(approved.status).toBe(200);
  // The approval went past the browser, so the page doesn't know of it yet. It reads its data
  // again when the window gets the focus, and this event stands in for that.
  await page.evaluate(() => dispatchEvent(new Event('focus')));
  await entry.getByText('Theatre: scheduled').waitFor();

  await entry.getByRole('button', { name: 'Remove' }).click();
  const question = page.getByRole('dialog', { name: 'Remove from the waiting list' });
  await question.getByText('The theatre has it as scheduled').waitFor();
  await question.getByRole('textbox', { name: 'Reason' }).fill('Hears well again');
  await question.getByRole('button', { name: 'Remove' }).click();
  await entry.getByText('Hears well again').waitFor();
  // Removing the entry has to withdraw the theatre's booking too, even one that was already
  // scheduled.
  expect(await booking()).toMatchObject({ status: 'cancelled' });
  expect(problems).toEqual([]);
});

test('a pregnancy is counted by the date that somebody chose, and a raised pressure is seen on her ward', async () => {
  const { page, world, problems } = await begin({ page: 'department', as: 'department' });
  await openClinic(page, 'Obstetrics & Gynaecology', 'Obstetrics');
  await page.getByRole('grid', { name: 'Pregnancies' }).getByRole('row').nth(2).click();
  // The running pregnancy has to be closed before another can be registered for the same woman.
  await button(page, 'Close pregnancy…').click();
  await page.getByRole('combobox', { name: 'Outcome' }).click();
  await page.getByRole('option', { name: /^Delivered elsewhere/ }).click();
  await page.getByRole('textbox', { name: 'What happened' }).fill('Born at home');
  await button(page, 'Close pregnancy').click();
  await page.getByRole('dialog').getByRole('button', { name: 'Close pregnancy' }).click();

  await button(page, '+ Register pregnancy').click();
  // Gives the day that lies the stated number of days from today, negative for the past, as eight
  // digits with day and month first. Months count from zero, hence the plus one, and the padding
  // turns 5 March into '0503' before the year.
  const day = (back: number) => {
    const date = new Date();
    date.setDate(date.getDate() + back);
    return [date.getDate(), date.getMonth() + 1, date.getFullYear()]
      .map(part => String(part).padStart(2, '0'))
      .join('');
  };
  await page.getByRole('textbox', { name: 'LMP' }).fill(day(-140));
  // The dates disagree on purpose. 140 days since the LMP make 20 weeks; a delivery 168 days
  // ahead, out of 280, makes 112 days or 16 weeks. The gap is the 28 days in the question.
  await page.getByRole('textbox', { name: 'or EDD' }).fill(day(280 - 112));
  await page.getByText('The two dates differ by 28 days. Which one counts?').waitFor();
  // The choice goes to the delivery date, so the pregnancy counts as 16 weeks and not 20.
  await button(page, 'Expected delivery: 16 weeks today').click();
  await button(page, 'Register pregnancy').click();
  // She has just given birth, by the record: whoever registers it is asked.
  await button(page, 'Register it anyway').click();
  await page.getByText('No ANC visits yet.').waitFor();

  await button(page, 'Record ANC visit').click();
  await page.getByRole('textbox', { name: 'Systolic' }).fill('170');
  await page.getByRole('textbox', { name: 'Diastolic' }).fill('110');
  await page.getByText(/^BP 140\/90 or above/).waitFor();
  await button(page, 'Save visit').click();
  await page.getByText('170/110 ↑').waitFor();
  // The visit must also leave a reading among the patient's general vitals, which is where a ward
  // would find it; its source says that it came from the clinic.
  const readings = await world.records<{ value: string; source?: string }>('ehr', 'patient-vitals');
  expect(readings.at(-1)).toMatchObject({ value: '170/110', source: 'clinic' });
  expect(problems).toEqual([]);
});

test('whoever thinks of harming themselves is assessed before they leave, by somebody who judged it', async () => {
  const { page, world, problems } = await begin({ page: 'department', as: 'department' });
  await openClinic(page, 'Mental Health', 'Mental health');
  await page
    .getByRole('listitem')
    .filter({ hasText: 'PHQ-9 item 9 positive' })
    .first()
    .getByRole('button')
    .click();
  await button(page, '+ PHQ-9').click();
  const items = page.getByRole('form', { name: 'PHQ-9' }).getByRole('group');
  // Answers the first eight of nine questions with their first choice, worth 0 points, so the
  // total stays at 0 and only the last one is open.
  for (let item = 0; item < 8; item += 1) await items.nth(item).getByRole('radio').first().check();
  await page.getByText('Total so far 0 / 27').waitFor();
  // isDisabled doesn't wait; the total awaited above makes sure that the eight answers have been
  // counted.
  expect(await button(page, 'Save (8/9 answered)').isDisabled()).toBe(true);
  // Index 8 is the ninth question. A single answer above the lowest there must raise the warning,
  // however small the total is.
  await items.nth(8).getByRole('radio').nth(1).check();
  await page.getByText(/^Question 9 is positive: assess suicide risk today/).waitFor();

  // The list can't be read again: the warning stands all the same.
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/psychiatry', method: 'GET' });
  // Only reading is broken, so the answers are still saved. The warning must come from what was
  // just entered and not depend on the list being loaded again.
  await button(page, 'Save (9/9 answered)').click();
  await page.getByText('Assess the suicide risk before the patient leaves.').waitFor();
  await world.heal();

  await button(page, 'Assess risk').click();
  // Nothing is judged yet, and saving must be refused: an unanswered risk may not pass for a low
  // one.
  await button(page, 'Save risk assessment').click();
  await page.getByText('Judge each of the three risks.').waitFor();
  const choose = (risk: string, level: string) =>
    page.getByRole('group', { name: risk }).getByRole('button', { name: level }).click();
  await choose('Risk to self', 'High');
  await choose('Risk to others', 'None');
  await choose('Self-neglect', 'Low');
  await button(page, 'Save risk assessment').click();
  await page.getByText('High risk', { exact: true }).waitFor();
  // Polled because the warnings go only after the page has read its data again; the pattern
  // ignores case to catch each wording of question 9.
  await expect.poll(() => page.getByText(/question 9/i).count()).toBe(0);
  const assessed = await world.records<{ overall: string; nextReviewOn?: string }>(
    'ehr',
    'psych-risk-assessments',
  );
  // One high risk beside 'None' and 'Low' makes the whole high. The day of the next review is
  // there although the test never typed one.
  expect(assessed.at(-1)).toMatchObject({ overall: 'high', nextReviewOn: expect.any(String) });
  expect(problems).toEqual([]);
});
