/*
 * Runs two stretches of a nurse's work and checks them against the server's records. In the first
 * she takes patients over, flags one, hands them all on and ends her shift, after which the next
 * nurse takes them up in the same world. The second prepares a round of four medicines and records
 * each in a different way: plainly, with a second nurse, held for an allergy, and while the server
 * is down.
 */
import { expect, test } from 'vitest';
import { getCurrentShift } from '#areas/nursing/services/shifts';
import type { Fields } from '#core/kit/answers';
import { SAMPLE_PIN } from '#servers/sample/people';
import { begin, button } from './kit';

test('a nurse takes her patients over, flags one to the doctor, hands over and ends her shift', async () => {
  const { page, world, problems } = await begin({ page: 'nurse', as: 'nurse' });
  // This sign-in gives her user id, by which the handovers she writes are later told from those
  // she received.
  const { user } = await world.signIn('nurse');
  const handovers = async () => (await world.records('ehr', 'handover')) as Record<string, string>[];

  await button(page, 'Take over').click();
  const taking = page.getByRole('dialog', { name: /^Take over \d+ patients/ });
  await taking
    .getByText(/^Written .+ \d\d:\d\d$/)
    .first()
    .waitFor();
  await button(taking, /^Take over \d+ patients/).click();
  await taking.waitFor({ state: 'detached' });
  await button(page, 'Take over').waitFor({ state: 'detached' });
  const taken = await handovers();
  // `every` is also true for an empty list, so the number of handovers has to be checked before
  // their status.
  expect(taken.length).toBeGreaterThan(5);
  expect(taken.every(each => each.status === 'acknowledged' && each.acknowledgedByName === 'Anna Wari')).toBe(
    true,
  );

  // This patient is followed through the rest of the test: flagged, given a note, handed on, and
  // found on the next nurse's list.
  const name = taken[0]!.patientName!;
  await page
    .getByRole('row')
    .filter({ hasText: name })
    .getByRole('button', { name: /^More actions/ })
    .click();
  await page.getByRole('menuitem', { name: 'Flag for doctor' }).click();
  const flag = page.getByRole('dialog', { name: 'Flag for Doctor' });
  await flag.getByLabel('Message').fill('Breathes faster than an hour ago');
  await button(flag, /^Send to \d doctors?/).click();
  await flag.waitFor({ state: 'detached' });
  const told = async () => {
    const notifications = await world.records<Fields>('ehr', 'notifications');
    // While no such notification exists this gives the text "undefined", so the poll below tries
    // again instead of failing on a missing value.
    return String(notifications.find(each => String(each.title).startsWith('Patient Flagged'))?.message);
  };
  await expect.poll(told).toContain(`flagged ${name}: Breathes faster`);

  await button(page, 'Hand over shift').click();
  const dialog = page.getByRole('dialog', { name: 'Hand over shift' });
  await button(dialog, 'Continue').click();
  await dialog.getByLabel(`Nurse notes for ${name}`).fill('Watch the breathing');
  await button(dialog, /^Hand over \d+ patients? and end shift/).click();
  // The next shift has not begun.
  await button(page, 'End my shift now').click();
  await page.getByText('Handover submitted successfully! Shift ended.').waitFor();
  await page.getByRole('heading', { name: 'No shift now' }).waitFor();

  const given = (await handovers()).filter(each => each.handoverFrom === user.id);
  // The handovers may be stored in another order, so both sides are sorted. What counts is that
  // the patients handed on are the same as those taken over, with none missing or doubled.
  expect(given.map(each => each.patientId).toSorted()).toEqual(taken.map(each => each.patientId).toSorted());
  expect(given.find(each => each.patientName === name)?.assessment).toContain(
    'Nurse notes: Watch the breathing',
  );
  const covers = (await world.records('ehr', 'nurse-ward-assignments')) as Record<string, unknown>[];
  // Exactly one assignment in the whole table may carry an end, so ending her shift must leave the
  // cover of the other nurses open.
  expect(covers.filter(each => each.endedAt).length).toBe(1);
  expect(problems).toEqual([]);

  // Whoever takes them over covers other beds: none of them may be left on nobody's list.
  const staff = await world.records<Fields>('ehr', 'staff');
  // `handoverTo` holds a user id and not a staff id, so the next nurse is looked up by `userId` to
  // get the address she signs in with.
  const next = staff.find(each => each.userId === given[0]!.handoverTo)!;
  // Passing `world` on lets the second page meet the handovers that were just written.
  const { page: hers } = await begin({ page: 'nurse', as: String(next.email), world });
  await button(hers, 'Take over').click();
  await button(hers.getByRole('dialog'), /^Take over \d+ patients/).click();
  const outside = hers.getByRole('dialog', { name: 'Not in your beds' });
  await outside.getByText(name).waitFor();
  await button(outside, 'Put them on my list').click();
  await outside.waitFor({ state: 'detached' });
  await hers.getByRole('row').filter({ hasText: name }).waitFor();
});

/**
 * The position of each medicine becomes part of its order id, `round-0` to `round-3`, and the
 * results are sorted by that id. Reordering this list means reordering the expected rows at the
 * end of the test.
 */
const MEDICINES = [
  { medicationName: 'paracetamol', dosage: '1', dosageUnit: 'g', route: 'oral' },
  { medicationName: 'insulin glargine', dosage: '14', dosageUnit: 'units', route: 'subcutaneous' },
  { medicationName: 'amoxicillin', dosage: '500', dosageUnit: 'mg', route: 'oral' },
  { medicationName: 'amlodipine', dosage: '5', dosageUnit: 'mg', route: 'oral' },
];

test('the medicine round: a second nurse signs, an allergy stops a dose, and a lost line loses none', {
  timeout: 240_000,
}, async () => {
  const { page, world, problems } = await begin({ page: 'nurse', as: 'nurse' });
  const rows = (table: string) => world.records<Fields>('ehr', table);
  // Ward assignments name the nurse by the `_id` of her staff record, so that record is needed
  // here and not just her user.
  const nurse = (await rows('staff')).find(each => each.email === 'nurse@velto.example')!;
  const beds = (await rows('beds')).filter(each => each.patientId && each.wardName === 'Surgical Ward');
  const patientId = beds[0]!.patientId;
  const patient = (await rows('patients')).find(each => each._id === patientId)!;
  // Uses the application's own reckoning of the current shift, so that the assignment fits at
  // whatever hour the test runs.
  const shift = { ...getCurrentShift(), wardId: beds[0]!.wardId };
  const others = (await rows('nurse-ward-assignments')).filter(each => each.nurseId === nurse._id);
  // Her earlier assignments are given an end, which leaves "round" as her one open cover. It takes
  // up to six occupied beds, and the chosen patient's is the first of them.
  await world.put('ehr', 'nurse-ward-assignments', [
    ...others.map(each => ({ ...each, endedAt: new Date().toISOString() })),
    { _id: 'round', nurseId: nurse._id, ...shift, bedIds: beds.slice(0, 6).map(bed => bed._id) },
  ]);
  // Amoxicillin is a penicillin, so this record is what the warning at the third medicine rests
  // on.
  await world.put('ehr', 'allergies', [
    { _id: 'penicillin', patientId, allergen: 'Penicillin', reaction: 'anaphylaxis', status: 'active' },
  ]);
  const own = (await rows('orders')).filter(each => each.patientId === patientId);
  // At some hours one of these medicines was given a moment ago, and the form asks whether it is meant.
  const before = (await rows('medication-administrations')).filter(each => each.patientId === patientId);
  await world.put(
    'ehr',
    'medication-administrations',
    before.map(each => ({ ...each, status: 'missed', reasonCode: 'away' })),
  );
  // The patient's own orders are closed, so that the four below are the ones left to give. Their
  // dose time lies 5 × 60,000 ms back, which makes them due already when the page opens.
  await world.put('ehr', 'orders', [
    ...own.map(each => ({ ...each, status: 'completed' })),
    ...MEDICINES.map((medicine, at) => ({
      ...medicine,
      _id: `round-${at}`,
      kind: 'medication',
      frequency: 'once_daily',
      doseTimes: [new Date(Date.now() - 5 * 60_000).toISOString()],
      status: 'dispensed',
      patientId,
      facilityId: patient.facilityId,
      createdAt: new Date().toISOString(),
    })),
  ]);

  await button(page, 'Medications').click();
  await page.getByRole('heading', { name: String(patient.fullName) }).waitFor();
  const open = page.getByRole('region', { name: 'To give now' });
  const done = page.getByRole('region', { name: 'Recorded this shift' });

  // Two actions a dose.
  await button(page, 'Administer paracetamol 1 g, oral').click();
  await button(page, 'Record 1 g given').click();
  await done
    .getByRole('listitem')
    .filter({ hasText: 'paracetamol' })
    .getByText(/^Given/)
    .waitFor();
  // `count()` answers at once, so the entry among the recorded ones is awaited first. By then the
  // dose must have left the open list.
  expect(await open.getByText('paracetamol').count()).toBe(0);

  await button(page, 'Administer insulin glargine 14 units, under the skin').click();
  // Insulin needs a second nurse: the button stays off until she has been chosen and her PIN
  // entered.
  expect(await button(page, 'Record 14 units given').isDisabled()).toBe(true);
  await page.getByRole('combobox', { name: 'Second nurse' }).click();
  await page.getByRole('option', { name: 'Helen Sios' }).click();
  await page.getByRole('textbox', { name: 'PIN of the second nurse' }).fill(SAMPLE_PIN);
  await button(page, 'Record 14 units given').click();
  await done.getByText('insulin glargine').waitFor();

  await button(page, 'Administer amoxicillin 500 mg, oral').click();
  await page
    .getByRole('alert')
    .getByText(/Penicillin allergy/)
    .waitFor();
  await button(page, 'Hold the dose').click();
  await done.getByRole('listitem').filter({ hasText: 'amoxicillin' }).getByText(/^Held/).waitFor();

  // The whole server fails here, not a single path, so the entry has to be kept on the device.
  // After `heal` it must be sent without another press.
  await world.fail({ server: 'ehr', mode: 'down' });
  await button(page, 'Administer amlodipine 5 mg, oral').click();
  await button(page, 'Record 5 mg given').click();
  await done
    .getByRole('listitem')
    .filter({ hasText: 'amlodipine' })
    .getByText('On this device, not sent yet')
    .waitFor();
  // Its form stays in its place until the entry is kept.
  await expect.poll(() => open.getByText('amlodipine').count()).toBe(0);
  await world.heal();

  // Keeps the rows that belong to the four orders of this round and passes over the older ones
  // that were set to missed above.
  const given = async () =>
    (await rows('medication-administrations'))
      .filter(each => String(each.medicationOrderId).startsWith('round-'))
      .sort((a, b) => String(a.medicationOrderId).localeCompare(String(b.medicationOrderId)));
  // Four rows are three doses given and one held. The poll leaves time for the entry kept on the
  // device to arrive.
  await expect.poll(async () => (await given()).length).toBe(4);
  expect(await given()).toMatchObject([
    { status: 'given', patientId, recordedByName: 'Anna Wari' },
    { status: 'given', coSignedByName: 'Helen Sios' },
    { status: 'held', reasonCode: 'safety_warning' },
    { status: 'given' },
  ]);
  // The PIN confirms the second nurse but must not be stored with the dose; searching the whole
  // text covers every field of these rows.
  expect(JSON.stringify(await given())).not.toContain(SAMPLE_PIN);
  expect(problems).toEqual([]);
});
