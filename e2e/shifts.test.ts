/*
 * Plays one roster story in the browser, with a nurse, her colleague and a manager taking turns on
 * the same page. The stage is set by writing roster records straight into the test world; after
 * that the steps are clicked, and checked on the page or in the stored records. The order matters:
 * the colleague agrees to the night before a manager can approve it, and the sick call is what
 * leaves the open shift that the colleague later works. The two shifts are found again by their
 * fixed ids, 'soon' and 'night'.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { toIsoDay } from '#core/kit/dates';
import type { Held, TestWorld } from '#servers/kit/testWorld';
import { begin, button } from './kit';

const list = (page: Page, name: string) => page.getByRole('list', { name, exact: true });

const HOUR = 3_600_000;

/**
 * Only the roster fields that this test reads are typed; other fields of a stored record are
 * carried along by the spreads below.
 */
interface Place extends Held {
  assignedNurseId?: string;
  shiftDate: string;
  roleRequired: string;
  unitType: string;
}

/** Anna has a shift that is about to begin and a night in four days; her colleague has nothing at all. */
async function prepare(world: TestWorld) {
  const [staff, places, leaves, { user }] = await Promise.all([
    world.records<Held>('ehr', 'staff'),
    world.records<Place>('ehr', 'roster-shifts'),
    world.records<Held>('ehr', 'leave-requests'),
    world.signIn('nurse'),
  ]);
  const anna = staff.find(each => each.userId === user.id)!;
  // One leave request, whatever its state or dates, rules a candidate out, so that no absence can
  // stand in the way of the swap or the open shift.
  const colleague = staff.find(
    each =>
      each.title === 'Nurse' &&
      each.departmentId === anna.departmentId &&
      each.userId !== user.id &&
      !leaves.some(leave => leave.staffId === each._id),
  )!;
  const theirs = places.filter(each => [anna._id, colleague._id].includes(each.assignedNurseId ?? ''));
  // Shifts of both nurses are cancelled, old ones too, so that the two written below are their
  // only live ones. A leftover shift could clash with the night, and the manager would not read
  // 'No conflicts.'
  await world.put(
    'ehr',
    'roster-shifts',
    theirs.map(each => ({ ...each, status: 'cancelled' })),
  );
  // Of the roster that runs: former ones are closed.
  const isOfNow = (each: Place) => each.unitType === 'ward' && each.shiftDate >= toIsoDay(new Date());
  // ISO days sort as text in the order of time, so the string comparison holds. If the nurse has
  // no ward shift from today on, this is undefined in spite of the exclamation mark, and the
  // shifts built from it would lack the copied fields.
  const model = theirs.find(each => each.assignedNurseId === anna._id && isOfNow(each))!;
  // The day can be given apart from the start, for a shift that counts to another day than the one
  // it begins on. 'Night' gives the code 'N' and isNight true, 'Extra' gives 'E' and false.
  const place = (_id: string, label: string, start: Date, day = toIsoDay(start)) => ({
    ...model,
    _id,
    id: _id,
    assignedNurseId: anna._id,
    status: 'assigned',
    roleRequired: 'Nurse',
    shiftDate: day,
    shiftStart: start.toISOString(),
    shiftEnd: new Date(start.getTime() + 8 * HOUR).toISOString(),
    shiftDefinitionId: label,
    shiftDefinition: { label, code: label.slice(0, 1), isNight: label === 'Night' },
  });
  const night = new Date();
  // A day past the end of the month rolls over: the 29th plus four in a month of 30 days is the
  // 3rd of the next.
  night.setDate(night.getDate() + 4);
  night.setHours(22, 0, 0, 0);
  // At 23:45 the first shift would start at 00:15 tomorrow and still be today's, which the sick
  // call for today relies on.
  await world.put('ehr', 'roster-shifts', [
    // It counts to today, also in a run at a minute to midnight.
    place('soon', 'Extra', new Date(Date.now() + HOUR / 2), toIsoDay(new Date())),
    place('night', 'Night', night),
  ]);
  return { colleague: { id: colleague._id, name: String(colleague.name), email: String(colleague.email) } };
}

test('a nurse swaps a night and calls in sick; a colleague takes the open shift, clocks in and out', async () => {
  const { page, world, goTo, problems } = await begin({ page: 'nurse' });
  const { colleague } = await prepare(world);
  const place = async (id: string) =>
    (await world.records<Place>('ehr', 'roster-shifts')).find(each => each._id === id);
  const myShifts = async (as: string) => {
    await goTo('nurse', as);
    await button(page, 'My Shifts').click();
    await page.getByRole('heading', { name: 'Coming shifts' }).waitFor();
  };

  // Anna asks for the night, and is ill today.
  await myShifts('nurse');
  await button(
    list(page, 'Coming shifts').getByRole('listitem').filter({ hasText: 'Night' }),
    'Swap',
  ).click();
  const asking = page.getByRole('dialog', { name: 'Ask a colleague to take this shift' });
  await asking.getByPlaceholder('Search by name').fill(colleague.name);
  await page.getByRole('option', { name: colleague.name }).first().click();
  await button(asking, 'Send request').click();
  await list(page, 'Coming shifts').getByText('Waiting for the other person').waitFor();
  await button(page, 'Call in sick today').click();
  const sick = page.getByRole('dialog', { name: 'Report yourself unavailable today?' });
  await sick.getByText('Extra').waitFor();
  await button(sick, 'Call in sick').click();
  await page.getByText('The charge nurse has been notified.').waitFor();
  // Calling in sick takes the nurse off the shift but keeps the record, which is what can be
  // offered later.
  expect(await place('soon')).toMatchObject({ assignedNurseId: null, status: 'vacated' });

  // Her colleague agrees to the night; then a manager decides, and offers the open shift.
  await myShifts(colleague.email);
  await button(page, 'Agree to take the shift of Anna Wari').click();
  await button(page, 'Agree to take the shift of Anna Wari').waitFor({ state: 'detached' });
  // Agreeing alone moves nothing: the night changes hands only once the manager has approved it,
  // as checked further down.
  expect(await place('night')).not.toHaveProperty('assignedNurseId', colleague.id);
  await goTo('nurse', 'headnurse');
  await button(page, 'Command Centre').click();
  const swap = page.getByRole('listitem').filter({ hasText: `Anna Wari wants to swap` });
  await swap.getByText('No conflicts.').waitFor();
  await button(swap, 'Approve').click();
  await swap.waitFor({ state: 'detached' });
  expect(await place('night')).toHaveProperty('assignedNurseId', colleague.id);
  await button(page, /^Fill .* Extra$/).click();
  await button(page.getByRole('dialog', { name: /^Fill/ }), 'Offer as open shift').click();
  // The next step changes user, so the offer has to be through before the page is left.
  await page.getByRole('dialog', { name: /^Fill/ }).waitFor({ state: 'detached' });

  // The colleague takes it, works it, and leaves with a reason in place of a handover.
  await myShifts(colleague.email);
  const offer = list(page, 'Open shifts').getByRole('listitem').filter({ hasText: 'Extra' });
  await button(offer, 'Take this shift').click();
  await button(page.getByRole('dialog', { name: /^Take the Extra shift/ }), 'Take this shift').click();
  const now = page.getByRole('region', { name: 'Next shift' });
  await button(now, 'Clock in').click();
  await button(now, 'Clock out').click();
  const unhanded = page.getByRole('dialog', { name: 'Clock out without a handover?' });
  await unhanded.getByRole('textbox').fill('Handed over at the bedside');
  await button(unhanded, 'Clock out anyway').click();
  await page.getByText('Clocked out.').waitFor();
  // If no record fits both the shift and the colleague, this is undefined and the match below
  // fails.
  const [attended] = (await world.records<Held>('ehr', 'roster-attendance')).filter(
    each => each.slotId === 'soon' && each.staffId === colleague.id,
  );
  expect(attended).toMatchObject({
    clockInAt: expect.any(String),
    clockOutAt: expect.any(String),
    handoverOverrideReason: 'Handed over at the bedside',
  });
  expect(problems).toEqual([]);
});
