/*
 * Runs two browser tests on appointments and compares what the screen shows with what the test
 * world holds. The first books a walk-in, checks it in and lets a second user change it through
 * the API, to see the open page follow without a click. The second stores its own bookings for
 * tomorrow and moves one of them by mouse, by keyboard and through its dialog. There each move
 * starts from the hour where the one before ended, so the steps cannot be reordered.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Fields } from '#core/kit/answers';
import { addDays, today } from '#core/kit/dates';
import type { TestWorld } from '#servers/kit/testWorld';
import { begin, press } from './kit';

/** Does something with an appointment as a colleague at another desk. */
async function asColleague(world: TestWorld, id: unknown, step: string): Promise<void> {
  // A sign-in of its own and a direct request keep the page under test out of it: it has to learn
  // of the change by itself.
  const { token } = await world.signIn('admin');
  const headers = { authorization: `Bearer ${token}`, 'content-type': 'application/json' };
  const address = `${world.settings.apiBaseUrl}/appointments/${id}/${step}`;
  const response = await fetch(address, { method: 'PATCH', headers, body: '{}' });
  // A refused step ends the test here and not later, as a text that never appears.
  expect(response.status).toBe(200);
}

const show = (page: Page, choice: string) =>
  page.locator('label').filter({ hasText: choice }).first().click();

test('a walk-in is booked and checked in; what a colleague does next shows by itself', async () => {
  const { page, world, goTo, problems } = await begin();
  // Somebody with other appointments would stand in the queue twice.
  const expected = new Set((await world.records<Fields>('ehr', 'appointments')).map(row => row.patientId));
  const patient = (await world.records<Fields>('ehr', 'patients')).find(
    row => !row.isDeceased && !expected.has(row._id),
  );
  const name = String(patient?.fullName);
  // Installed before the page is opened, so that timers set while it loads obey this clock too.
  // Time runs on normally until it is moved forward.
  await page.clock.install();
  await goTo('admin', 'frontdesk');
  await page.getByRole('button', { name: 'Appointments', exact: true }).click();

  await page.getByRole('button', { name: 'Book appointment' }).click();
  await page.getByRole('switch', { name: 'Walk-in' }).click({ force: true });
  await page.getByRole('combobox', { name: 'Patient' }).fill(String(patient?.veltoId));
  await page.getByRole('option').first().click();
  await page.getByRole('combobox', { name: 'Department' }).click();
  await page.getByRole('option', { name: 'Outpatients' }).click();
  await page.getByRole('button', { name: 'Book Appointment' }).click();
  await page.getByText(`${name} is booked for `).waitFor();

  await show(page, 'Queue');
  const booked = async () =>
    (await world.records<Fields>('ehr', 'appointments')).find(row => row.createdBy && row.isWalkIn);
  const row = page.getByRole('list', { name: 'Queue' }).getByRole('listitem').filter({ hasText: name });
  // Asks the stored record and not the screen, which is checked separately afterwards.
  const isIn = async () => (await booked())?.status === 'checked_in';
  await press(row.getByRole('button', { name: `Check-in: ${name}` }), isIn);
  await row.getByText('Checked In').waitFor();

  await asColleague(world, (await booked())?._id, 'start');
  // Jumps 16 seconds ahead, so that timers due by then fire without a real wait. Nothing is
  // clicked or reloaded in between.
  await page.clock.fastForward(16_000);
  await row.getByText('In Progress').waitFor();
  expect(problems).toEqual([]);
});

/**
 * The identifier and name that a booking gets when no doctor is given. Both named patients share
 * this doctor, which is what makes their hours collide.
 */
const OF_BOTH = ['doctor-of-both', 'Dr. Ila Moi'];

test('an appointment is moved on the schedule by mouse and by keyboard, and kept off taken hours', async () => {
  const { page, world, problems } = await begin({ page: 'admin', as: 'frontdesk' });
  const day = addDays(today(), 1);
  // A time without a zone is read as local time and then written in UTC: ten hours ahead of UTC, 7
  // becomes 21:00 of the day before.
  const at = (hour: number) => new Date(`${day}T${String(hour).padStart(2, '0')}:00:00`).toISOString();
  const booking = (_id: string, patientName: string, hour: number, [doctor, doctorName] = OF_BOTH) => ({
    _id,
    id: _id,
    patientName,
    doctorId: doctor,
    providerId: doctor,
    doctorName,
    status: 'scheduled',
    bookingType: 'timed',
    scheduledDate: at(hour),
    startTime: at(hour),
    endTime: at(hour + 1),
    durationMinutes: 60,
  });
  // At a weekend few doctors work, and nothing would have to be moved sideways.
  const others = Array.from({ length: 8 }, (_, index) =>
    booking(`wide-${index}`, `Cara ${index}`, 15, [`doctor-${index}`, `Dr. Vagi ${index}`]),
  );
  // The shared doctor is taken from 06:00 to 07:00 and from 09:00 to 10:00. That leaves 07:00 for
  // the mouse and 08:00 for the keyboard, and the next step down meets the taken hour.
  await world.put('ehr', 'appointments', [
    booking('moved', 'Ada Low', 6),
    booking('other', 'Ben Vele', 9),
    ...others,
  ]);
  const startsAt = async () =>
    (await world.records<Fields>('ehr', 'appointments')).find(row => row._id === 'moved')?.startTime;

  await page.getByRole('button', { name: 'Appointments', exact: true }).click();
  await show(page, 'Grid');
  await page.getByRole('button', { name: 'Next day' }).click();
  const card = page.getByRole('button', { name: 'Ada Low' });
  // Bounding boxes are measured from the visible area, so the scrolling has to come before both
  // are read.
  await card.scrollIntoViewIfNeeded();
  const slot = await page.getByRole('button', { name: 'Book Dr. Ila Moi at 07:00' }).boundingBox();
  const from = await card.boundingBox();
  if (!slot || !from) throw new Error('The schedule is not on screen.');
  await page.mouse.move(from.x + 40, from.y + from.height / 2);
  await page.mouse.down();
  // Several small movements instead of one jump, as a hand would make them. The button is released
  // only once a target is marked.
  await page.mouse.move(slot.x + 40, slot.y + slot.height / 2, { steps: 6 });
  await page.locator('[data-target]').waitFor();
  await page.mouse.up();
  await page.getByText(/^Ada Low moved to/).waitFor();
  expect(await startsAt()).toBe(at(7));

  // Moves the card down by a single row, so the hour must be the one right below it. The card is
  // dropped only after the target has reached that row.
  const moveTo = async (hour: string) => {
    await card.focus();
    await page.keyboard.press('Space');
    await page.locator('[data-target]').waitFor();
    // The arrow keys are listened to one turn after the card was picked up.
    await page.evaluate(() => new Promise(done => setTimeout(done)));
    await page.keyboard.press('ArrowDown');
    await page.locator('.sg-row', { hasText: hour }).locator('[data-target]').waitFor();
    await page.keyboard.press('Space');
  };
  await moveTo('08:00');
  await expect.poll(startsAt).toBe(at(8));
  await moveTo('09:00');
  await page.getByText(/Dr\. Ila Moi already has Ben Vele booked/).waitFor();
  // The refused move must leave the stored start where the last good move put it.
  expect(await startsAt()).toBe(at(8));

  const sideways = () => page.locator('.sg-body').evaluate(grid => grid.scrollLeft);
  // The wheel acts where the mouse is, so the mouse goes over the card first. It turns only
  // vertically, yet the grid has to move sideways.
  await card.hover();
  await page.mouse.wheel(0, 200);
  await expect.poll(sideways).toBe(70);

  await card.click();
  const dialog = page.getByRole('dialog');
  // The first button of this name opens the fields and the second one stores them. At 14:00 the
  // doctor is free; the bookings at 15:00 belong to others.
  await dialog.getByRole('button', { name: 'Reschedule' }).click();
  await dialog.getByLabel('From').fill('14:00');
  await dialog.getByRole('button', { name: 'Reschedule' }).click();
  await dialog.waitFor({ state: 'detached' });
  expect(await startsAt()).toBe(at(14));
  expect(problems).toEqual([]);
});
