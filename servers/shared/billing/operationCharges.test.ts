/*
 * Runs operations against a freshly opened sample world and checks which surgery charges end up on
 * the patient's stay. Before a test starts, the setup picks an admitted stay without charges and
 * prepares an authorised request helper; both are shared variables that are set anew for the next
 * test. A test completes a booking over HTTP, edits the operation's cost items or bills the stay,
 * then compares the stored charge items with exact text lines. Requests go through the server,
 * while fixtures and checks reach the stored records directly.
 */
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';

type Held = Record<string, unknown> & { _id: string };

const MINUTE = 60_000;
const theatres = '/operating-theatres/bookings';

let world: TestWorld;
let stay: Held;
let ask: (method: string, path: string, body?: object) => Promise<{ status: number } & Record<string, never>>;

beforeEach(async () => {
  world = await openWorld({ sample: true });
  // Registered before signing in, so the world is closed even when the rest of the setup or the
  // test itself fails.
  onTestFinished(async () => {
    await world.close();
  });
  const { token, facilityId } = await world.signIn('admin');
  ask = async (method, path, body) => {
    const response = await fetch(world.settings.apiBaseUrl + path, {
      method,
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: body && JSON.stringify(body),
    });
    // The HTTP code is spread last and so wins over a "status" in the answer's body; a record's
    // own status is read from data instead.
    return { ...(await response.json()), status: response.status };
  };
  // account() lists the surgery lines of the whole stay, so a stay that already carried charges
  // would upset the exact comparisons.
  const charged = new Set((await world.records('ehr', 'charge-items')).map(each => each.encounterId));
  stay = (await world.records('ehr', 'encounters')).find(
    each =>
      each.type === 'IPD' &&
      each.status === 'active' &&
      each.facilityId === facilityId &&
      !charged.has(each._id),
  ) as Held;
});

/** An operation of an hour that began so many minutes ago, and is completed now. */
async function operate(
  procedureNameSnapshot: string,
  minutes: number,
  more: object = {},
  outcome = 'successful',
): Promise<string> {
  const [, theatre] = await world.records('ehr', 'operating-theatres');
  // The hourly rate of 400 gives the sums below: 90 minutes make 600, 30 make 200. As the caller's
  // fields come later, hourlyRate: 0 replaces it.
  await world.put('ehr', 'operating-theatres', [{ ...theatre, hourlyRate: 400, ...more }]);
  const [booking] = await world.records('ehr', 'theatre-bookings');
  // The start lies half a minute later than asked: for 90 minutes, 89.5 have passed when the
  // request goes out. That leaves the request up to 30 seconds before the elapsed time would
  // exceed 90 minutes.
  const actualStartTime = new Date(Date.now() - minutes * MINUTE + MINUTE / 2).toISOString();
  const own = { theatreId: theatre!._id, patientId: stay.patientId, procedureNameSnapshot, actualStartTime };
  // Built from name and minutes, so two calls with the same pair in one test would write to the
  // same booking.
  const _id = `operation ${procedureNameSnapshot} ${minutes}`;
  // Clears the times that the sample booking may carry, so that the length follows from the start
  // above and the moment of completion.
  const times = {
    inTheatreTime: null,
    outOfTheatreTime: null,
    actualEndTime: null,
    scheduledStart: actualStartTime,
  };
  const running = { _id, id: _id, status: 'in_progress', durationMinutes: 60, plannedPostOpBedId: null };
  await world.put('ehr', 'theatre-bookings', [{ ...booking, ...own, ...times, ...running }]);
  const over = { status: 'completed', outcome, keepSameBed: true };
  expect((await ask('PATCH', `${theatres}/${_id}/status`, over)).status).toBe(200);
  return _id;
}

const chargeOf = async (id: string) =>
  (await ask('GET', `${theatres}/${id}/charges`)).data as unknown as Held;

/**
 * Voided charges are left out, and the lines are sorted as text: expected lists must be
 * alphabetical, with "billed" ahead of "posted".
 */
const account = async () =>
  (await world.records('ehr', 'charge-items'))
    .filter(each => each.encounterId === stay._id && each.category === 'surgery' && each.status !== 'voided')
    .map(each => `${each.status} ${each.description} ${each.netAmount}`)
    .sort();

test('an operation stands on the account once it is over, and the account follows its charge until it is billed', async () => {
  const id = await operate('Hernia repair, left', 90);
  const charge = await chargeOf(id);
  // The price list says "Hernia repair" without a side, and its 1180 still applies; 600 is an hour
  // and a half at 400.
  expect(charge).toMatchObject({ status: 'draft', totalAmount: 1180 + 600 });
  expect(await account()).toEqual(['posted Hernia repair, left 1180', 'posted Theatre time 600']);
  // Pressed on a screen that has not heard of it.
  expect((await ask('POST', `${theatres}/${id}/charges`, {})).data).toMatchObject({ _id: charge._id });

  const item = (description: string, quantity: number, unitCost: number) => ({
    description,
    quantity,
    unitCost,
  });
  const save = (...costItems: object[]) => ask('PATCH', `${theatres}/charges/${charge._id}`, { costItems });
  const time = item('Theatre time', 1, 500);
  // Spinal anaesthesia is sent twice on purpose: two equal cost items must stay two charges of 3
  // and not be taken for a repeat.
  const [mesh, spinal] = [item('Mesh', 2, 45), item('Spinal anaesthesia', 1, 3)];
  await save(time);
  await save(time, mesh, spinal, spinal);
  const all = [
    'Hernia repair, left 1180',
    'Mesh 90',
    'Spinal anaesthesia 3',
    'Spinal anaesthesia 3',
    'Theatre time 500',
  ];
  expect(await account()).toEqual(all.map(each => `posted ${each}`));

  expect((await ask('POST', `/invoicing/encounters/${stay._id}/consolidate`)).status).toBe(201);
  const billed = all.map(each => `billed ${each}`);
  // One mesh instead of two would lower a line that is already billed. The whole save is refused,
  // so both the account and the operation's own total, 1180 + 500 + 90 + 6, stay as they were.
  expect(await save(time, { ...mesh, quantity: 1 }, spinal, spinal)).toMatchObject({
    code: 'ALREADY_BILLED',
  });
  expect(await account()).toEqual(billed);
  expect(await chargeOf(id)).toMatchObject({ totalAmount: 1180 + 500 + 90 + 6 });
  // What was forgotten comes on the next invoice; nothing of something is no line of it.
  expect((await save(time, mesh, spinal, spinal, spinal, item('Drain', 0, 20))).status).toBe(200);
  expect((await ask('PATCH', `${theatres}/charges/${charge._id}/finalize`, {})).status).toBe(200);
  expect(await account()).toEqual([...billed, 'posted Spinal anaesthesia 3']);
});

test('what a cashier has voided stays so, and comes back only where the theatre charges it anew', async () => {
  const charge = await chargeOf(await operate('Hernia repair, left', 60));
  const [time] = (await world.records('ehr', 'charge-items')).filter(
    each => each.encounterId === stay._id && each.description === 'Theatre time',
  );
  await ask('POST', `/invoicing/charge-items/${time!._id}/void`, { reason: 'Waited for the surgeon' });
  const save = (costItems: unknown) => ask('PATCH', `${theatres}/charges/${charge._id}`, { costItems });
  // Saving the same items again must not bring back the voided theatre time; only removing the
  // item and then adding it makes a new charge.
  await save(charge.costItems);
  expect(await account()).toEqual(['posted Hernia repair, left 1180']);
  await save([]);
  await save(charge.costItems);
  expect(await account()).toEqual(['posted Hernia repair, left 1180', 'posted Theatre time 400']);
});

test('of an operation that was given up only the time in theatre is charged', async () => {
  await operate('Hernia repair, left', 30, {}, 'abandoned');
  expect(await account()).toEqual(['posted Theatre time 200']);
});

test('nobody pays for the hours in which an operation was forgotten, nor for another hospital’s price', async () => {
  const prices = await world.records('ehr', 'fee-schedule');
  const hernia = prices.find(each => each.description === 'Hernia repair')!;
  // Matches the operation's name exactly, side included, so it would win at 9000 if prices were
  // not kept to their own hospital.
  const other = {
    ...hernia,
    description: 'Hernia repair, left',
    standardPrice: 9000,
    facilityId: 'elsewhere',
  };
  await world.put('ehr', 'fee-schedule', [{ ...other, _id: 'other', id: 'other' }]);
  // Ten hours at 400 would be 4000; the expected 400 is one hour, the length for which the booking
  // was planned.
  await operate('Hernia repair, left', 600);
  expect(await account()).toEqual(['posted Hernia repair, left 1180', 'posted Theatre time 400']);
});

test('an operation of which nobody knows the price waits for the billing office, until the theatre names one', async () => {
  // Without an hourly rate there is no line for theatre time, which leaves the unpriced operation
  // alone on the account at 0.
  const charge = await chargeOf(await operate('Rib resection', 60, { hourlyRate: 0 }));
  expect(await account()).toEqual(['posted Rib resection 0']);
  const consolidate = () => ask('POST', `/invoicing/encounters/${stay._id}/consolidate`);
  // A posted charge at 0 holds up the bill for the whole stay until the cost item below gives it a
  // price of 150.
  expect(await consolidate()).toMatchObject({ code: 'PRICE_MISSING' });
  const costItems = [{ description: 'Rib resection', quantity: 1, unitCost: 150 }];
  await ask('PATCH', `${theatres}/charges/${charge._id}`, { costItems });
  expect((await consolidate()).status).toBe(201);
  expect(await account()).toEqual(['billed Rib resection 150']);
});

test('an older operation is charged when somebody asks for it, and the billing office hears what the list lacks', async () => {
  const id = await operate('Rib resection', 60);
  const told = async () =>
    (await world.records('ehr', 'notifications')).filter(each => each.title === 'Operation without a price');
  expect(await told()).toMatchObject([{ patientId: stay.patientId }]);
  const older = (await world.records('ehr', 'theatre-bookings')).find(each => each._id === id)!;
  // Stored as already completed, this copy never passes through the status change that posts
  // charges, so the account gets its lines only by the request below.
  await world.put('ehr', 'theatre-bookings', [
    { ...older, _id: 'older', procedureNameSnapshot: 'Hernia repair' },
  ]);
  // Asked twice, it is charged once. The two lines of theatre time belong to the two operations,
  // and the notification count stays at one because the list has a price for this one.
  for (const _ of [1, 2])
    expect((await ask('POST', `${theatres}/older/charges`, {})).status).toBeLessThan(300);
  expect(await account()).toEqual([
    'posted Hernia repair 1180',
    'posted Theatre time 400',
    'posted Theatre time 400',
  ]);
  expect(await told()).toHaveLength(1);
});

test('the billing office hears of an operation on somebody who has no visit', async () => {
  const patientId = 'from home';
  await world.put('ehr', 'patients', [{ _id: patientId, fullName: 'Ada Low', facilityId: stay.facilityId }]);
  // operate() takes the patient from the shared stay, so replacing it points the booking at
  // somebody without any encounter.
  stay = { ...stay, _id: '', patientId };
  await operate('Hernia repair, left', 60);
  const told = (await world.records('ehr', 'notifications')).filter(each => each.patientId === patientId);
  expect(told.filter(each => each.type === 'billing')).toMatchObject([
    { title: 'Operation without a visit' },
  ]);
});

test('an operation that was completed after they had gone home is charged to that stay, not to the next visit', async () => {
  const { patientId, facilityId } = stay;
  const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * MINUTE).toISOString();
  // The operation began 90 minutes ago, the stay ended 20 minutes ago and this visit began 5
  // minutes ago. At completion the clinic visit is the active one, yet the charges belong to the
  // stay during which the operation started.
  const clinic = { _id: 'clinic', type: 'OPD', status: 'active', startedAt: minutesAgo(5) };
  await world.put('ehr', 'encounters', [
    { _id: stay._id, status: 'discharged', endedAt: minutesAgo(20) },
    { ...clinic, patientId, facilityId },
  ]);
  await operate('Hernia repair, left', 90);
  expect(await account()).toEqual(['posted Hernia repair, left 1180', 'posted Theatre time 600']);
});
