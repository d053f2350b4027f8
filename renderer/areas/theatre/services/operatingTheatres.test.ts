/*
 * Takes the theatre service through whole operations against the test servers: booking, checklist,
 * counts, recovery and charge, then the same work without a connection, and the rights and
 * refusals around it. A test acts through the service and then looks either at what the service
 * reads back or directly at the server's records through `world`. Records are also put there
 * directly, to stand for what a colleague did meanwhile. Connection failures are switched on with
 * `world.fail` and last until `world.heal`, unless `times` limits them.
 */
import { beforeEach, expect, test } from 'vitest';
import { apiClient } from '#core/http/apiClient';
import { type Fields, recordOf } from '#core/kit/answers';
import { db } from '#core/offline/database';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork, workAs } from '#ui/testing/startWork';
import { plannedBy } from '../administration/theatreFormRules';
import { mayStart } from '../case/checklistRules';
import { CHECKLIST_ORDER, PREOP_READINESS_CHECKS } from './checklists';
import { operatingTheatresService as theatres } from './operatingTheatresService';

let world: TestWorld;

// Every test starts as the admin and with the world that `startWork` returns. Most of them book
// the same theatre for the same time, so a booking left over from an earlier test would make them
// fail with THEATRE_TAKEN.
beforeEach(async () => {
  ({ world } = await startWork('admin'));
});
/**
 * Changes who is signed in within the same world, so what was booked before stays. It reads
 * `world` when called, because that is assigned only before each test.
 */
const as = (username: string) => workAs(world, username);

/**
 * Takes fractions and negative numbers too: 0.05 is 72 minutes and -0.1 is 2 hours 24 minutes ago.
 * Two calls with the same number differ by the time between them, so a moment that is compared
 * later has to be kept in a constant.
 */
const inDays = (days: number) => new Date(Date.now() + days * 86_400_000).toISOString();
/**
 * Takes the first active inpatient stay that has a bed. Two calls name the same patient as long as
 * the stays haven't changed, and the test for PATIENT_TAKEN rests on that.
 */
const somebody = async () => {
  const stays = await world.records('ehr', 'encounters');
  return String(stays.find(stay => stay.type === 'IPD' && stay.status === 'active' && stay.bedId)!.patientId);
};

/** A theatre of its own: by day the others are busy. */
const OWN = 'own-theatre';

/**
 * Books an hour in the own theatre thirty days ahead. `more` is spread last and so replaces any of
 * these values, the theatre included. Called twice without it, it asks for the same theatre at the
 * same time, which is how THEATRE_TAKEN is brought about.
 */
async function book(more: Fields = {}) {
  const [, theatre] = await world.records('ehr', 'operating-theatres');
  // A copy of an existing theatre under its own id, so that it has all the fields a theatre needs.
  await world.put('ehr', 'operating-theatres', [{ ...theatre, _id: OWN, id: OWN, name: 'Theatre 9' }]);
  return theatres.createBooking({
    theatreId: OWN,
    patientId: await somebody(),
    procedureNameSnapshot: 'Hernia repair, left',
    scheduledStart: inDays(30),
    durationMinutes: 60,
    consentObtained: true,
    ...more,
  });
}

/**
 * Turns the outcome into a word to compare: the server's code, else the message of the error, and
 * "done" where nothing failed. A refusal that doesn't come thus shows up as "done" instead of the
 * code.
 */
const codeOfFailure = (work: Promise<unknown>) =>
  work.then(
    () => 'done',
    error => error.data?.code ?? error.message,
  );

test('six theatres have their day, and every state of a booking is there', async () => {
  const { theatres: board } = await theatres.getStatusBoard();
  expect(board).toHaveLength(6);
  const running = board.find(each => each.currentBooking);
  expect(running).toMatchObject({ status: 'occupied' });
  // The case that is under way stands apart and must not be listed a second time among the day's
  // cases.
  expect(running!.cases.map(each => each._id)).not.toContain(running!.currentBooking!._id);
  const bookings = await world.records('ehr', 'theatre-bookings');
  expect(bookings.length).toBeGreaterThan(380);
  // Nine are the four states with a way out, the three final ones and the two of a request, as in
  // bookingStates.ts.
  expect(new Set(bookings.map(each => each.status)).size).toBe(9);
  const search = String(bookings[7]!.bookingNumber);
  const { rows } = await theatres.getBookingsPaged({ search, page: 1, limit: 10 });
  expect(rows.map(each => each.bookingNumber)).toEqual([search]);
});

test('an operation goes from booking to charge, and the server holds each step once', async () => {
  const { _id, patientId } = await book();
  // The first booking still holds the hour, so the same one again is refused.
  expect(await codeOfFailure(book())).toBe('THEATRE_TAKEN');
  await theatres.updateBookingStatus(_id, { status: 'confirmed' });
  await theatres.updateBookingStatus(_id, { status: 'in_progress' });

  // The phases are completed in their order, and the checklist is read anew for each. Completing
  // one a second time has to be refused, or a repeated write would replace what the team has
  // confirmed.
  for (const phase of CHECKLIST_ORDER) {
    const open = (await theatres.getChecklist(_id)).find(each => each.phase === phase)!;
    const items = open.items.map(item => ({ ...item, checked: true }));
    await theatres.completeChecklistPhase(_id, { phase, items });
    expect(await codeOfFailure(theatres.completeChecklistPhase(_id, { phase, items }))).toBe(
      'PHASE_COMPLETED',
    );
  }
  // 30 and 10 added make 40, and 39 were counted at the end: one swab is missing. The count is
  // saved all the same, and the booking then lists the swabs as an open count.
  await theatres.recordCount(_id, {
    phase: 'sign_out',
    countType: 'swab',
    initialCount: 30,
    addedCount: 10,
    finalCount: 39,
    isCorrect: false,
    discrepancy: 'Looked everywhere',
  });
  expect(await theatres.getCountsByBooking(_id)).toMatchObject([{ finalCount: 39, isCorrect: false }]);
  const { rows } = await theatres.getBookingsPaged({ patientId, status: 'in_progress' });
  expect(rows).toMatchObject([{ _id, openCounts: ['swab'] }]);
  // Null means that the server was asked and has no record yet; the same call rejects where that
  // can't be known, as the test without a connection shows.
  expect(await theatres.getAnaesthesiaByBooking(_id)).toBeNull();
  await theatres.createAnaesthesiaRecord(_id, { technique: 'general', agents: [] });
  expect(await theatres.getAnaesthesiaByBooking(_id)).toMatchObject({ technique: 'general' });

  await theatres.updateBookingStatus(_id, {
    status: 'completed',
    outcome: 'successful',
    keepSameBed: true,
    postOpDestination: 'same_bed',
  });
  // Completing the operation has also written its name into the patient's history, without a
  // further call.
  const summary = recordOf(await apiClient.get(`/patient-medical-history/${patientId}/summary`));
  expect(summary).toMatchObject({ clinicalSummary: { recentProcedure: 'Hernia repair, left' } });
  await theatres.admitToRecovery({ bookingId: _id, patientId, postOpDestination: 'RECOVERY' });
  const recovery = await theatres.getRecoveryByBooking(_id);
  await theatres.addRecoveryObservation(recovery!._id, {
    painScore: 2,
    aldreteScore: 9,
    vitalSigns: { systolicBP: '118', diastolicBP: '70', heartRate: '' },
    recordedAt: new Date().toISOString(),
  });
  // Somebody who saw no observation yet decides anew.
  const leaves = (observations: number) =>
    theatres.dischargeRecovery(recovery!._id, {}, { bookingId: _id, observations });
  // The last argument is how many observations the caller has seen. One has been added, so a
  // discharge decided on none is refused, and the same discharge with 1 goes through.
  await expect(leaves(0)).rejects.toThrow(/observations 1 \(before: none\)/);
  await leaves(1);
  // The blood pressure of the observation is also a reading among the patient's vitals. Once that
  // reading is marked as a slip, the observation loses its pressure but keeps its pain score,
  // which was not part of it.
  const readings = await world.records('ehr', 'patient-vitals');
  const pressure = readings.find(each => each.patientId === patientId && each.value === '118/70')!;
  await apiClient.post(`/patient-vitals/${patientId}/slips/${pressure._id}`, { reason: 'Cuff too wide' });
  const [observed] = (await theatres.getRecoveryByBooking(_id))!.observations;
  expect([observed?.systolicBP, observed?.painScore]).toEqual([undefined, 2]);

  await theatres.generateCharge(_id);
  const charge = await theatres.getChargeByBooking(_id);
  expect(charge).toMatchObject({ status: 'draft', currency: 'PGK', tariffAmount: 1180 });
  // One line costs less than its numbers say: so it was agreed, and so it goes on the account.
  const held = (await world.records('ehr', 'theatre-charges')).find(each => each._id === charge!._id)!;
  // 2 at 50 would be 100, but the line already held says 80, and that is kept. The line added
  // below claims 7 for 1 at 50 and is charged at 50, so the total is 1180 + 80 + 50 = 1310.
  const mesh = { category: 'other', description: 'Mesh', quantity: 2, unitCost: 50, total: 80 };
  await world.put('ehr', 'theatre-charges', [{ ...held, costItems: [mesh] }]);
  await theatres.updateCharge(charge!._id, { costItems: [mesh, { ...mesh, quantity: 1, total: 7 }] });
  const { totalAmount } = (await theatres.getChargeByBooking(_id))!;
  expect(totalAmount).toBe(1180 + 80 + 50);
  // Finalizing names the total that was seen. 1180 is the tariff without the items, so it is
  // refused and nothing is posted on an outdated sum.
  await expect(theatres.finalizeCharge(charge!._id, { bookingId: _id, total: 1180 })).rejects.toThrow(
    /total/,
  );
  await theatres.finalizeCharge(charge!._id, { bookingId: _id, total: totalAmount });
  // The charge may be posted as several items, whose source ids begin with the id of the charge;
  // together they must come to the 1310.
  const posted = (await world.records('ehr', 'charge-items')).filter(each =>
    String(each.sourceId).startsWith(charge!._id),
  );
  expect(posted.reduce((sum, each) => sum + Number(each.netAmount), 0)).toBe(totalAmount);
});

test('without a connection an operation begins and is written down; a theatre is not given away', async () => {
  const { _id } = await book();
  await theatres.updateBookingStatus(_id, { status: 'confirmed' });
  // Read while there is still a connection and handed to the status change below, which can't ask
  // the server for the booking then.
  const known = await theatres.getBookingById(_id);
  await world.fail({ server: 'ehr', mode: 'down' });
  await theatres.updateBookingStatus(_id, { status: 'in_progress', actualStartTime: inDays(0) }, known);
  await theatres.updateTimestamps(_id, { sentForTime: inDays(0) });
  expect(await theatres.getBookingById(_id)).toMatchObject({ status: 'in_progress' });
  // Nobody else can have begun a record of it.
  expect(await theatres.getAnaesthesiaByBooking(_id)).toBeNull();
  await theatres.createAnaesthesiaRecord(_id, { technique: 'regional', agents: [] });
  // For an operation begun on this device an empty answer is a fact. For the booking "of a
  // colleague" further down, nothing is known here, so the calls reject instead of claiming that
  // there is nothing.
  expect(await theatres.getPostOpOrders(_id)).toEqual([]);
  await theatres.createOperativeNote(_id, { findings: 'Sac' });
  expect(await theatres.getOperativeNoteByBooking(_id)).toMatchObject([{ findings: 'Sac' }]);
  await expect(theatres.getPostOpOrders('of a colleague')).rejects.toThrow();
  await expect(theatres.getAnaesthesiaByBooking('of a colleague')).rejects.toThrow();
  expect(await theatres.getAnaesthesiaByBooking(_id)).toMatchObject({ technique: 'regional' });
  await theatres.recordCount(_id, { phase: 'time_out', countType: 'swab', initialCount: 30, finalCount: 30 });
  // Whether a theatre is free is for the server to say, so a booking is not put aside for later
  // but fails at once, an emergency too.
  await expect(book({ scheduledStart: inDays(31) })).rejects.toThrow();
  await expect(theatres.emergencyBook({ patientId: 'p' })).rejects.toThrow();

  await world.heal();
  // Everything written meanwhile is sent now. The queue must be empty, and the one count must be
  // there once, not doubled by the sending.
  await apiClient.syncPending({ force: true });
  expect(await db.syncQueue.count()).toBe(0);
  expect(await theatres.getCountsByBooking(_id)).toHaveLength(1);
  expect(await theatres.getAnaesthesiaByBooking(_id)).toMatchObject({ technique: 'regional' });
});

test('an operation whose beginning was saved and never answered is not told as "not saved"', async () => {
  const { _id } = await book();
  await theatres.updateBookingStatus(_id, { status: 'confirmed' });
  const known = await theatres.getBookingById(_id);
  // The next status write reaches the server, but its answer is lost, once. The call must still
  // resolve, and the sync that follows must leave nothing waiting although the server already has
  // the new state.
  await world.fail({ server: 'ehr', mode: 'cut', path: '/status', times: 1 });
  await theatres.updateBookingStatus(_id, { status: 'in_progress', actualStartTime: inDays(0) }, known);
  await apiClient.syncPending({ force: true });
  expect(await db.syncQueue.count()).toBe(0);
});

test('a theatre closes once what is planned in it has another one', async () => {
  const { _id } = await book();
  const close = () => theatres.updateTheatre(OWN, { status: 'closed' });
  // The refusal is caught as a value, because `plannedBy` reads from it which operations stand in
  // the way.
  const refusal = await close().catch(error => error);
  expect(refusal).toMatchObject({ status: 409, message: expect.stringContaining('1 operation planned') });
  expect(plannedBy(refusal)).toMatchObject([{ _id, procedureNameSnapshot: 'Hernia repair, left' }]);
  const other = (await theatres.getTheatres()).find(each => each._id !== OWN)!;
  // Another theatre is what frees this one; after that the same call to close it succeeds.
  const move = { scheduledStart: inDays(45), durationMinutes: 60, theatreId: other._id };
  expect(await theatres.rescheduleBooking(_id, move)).toMatchObject({ theatreId: other._id });
  expect(await close()).toMatchObject({ status: 'closed' });
});

test('a checklist that this device has never seen can be filled in without a connection', async () => {
  const { _id } = await book();
  await world.fail({ server: 'ehr', mode: 'down' });
  await expect(theatres.getChecklist(_id)).rejects.toMatchObject({ isOffline: true });
  const items = [{ key: 'a', label: 'A', checked: true }];
  await theatres.completeChecklistPhase(_id, { phase: 'time_out', items, completedAt: inDays(0) });
  // The server's checklist can't be read, so this list holds just what was completed here. It has
  // no sign_in, and sign_out may start all the same; time_out is in it and may not start again.
  const own = await theatres.getOwnChecklist(_id);
  expect(own).toMatchObject([{ phase: 'time_out', items }]);
  expect(mayStart(own, 'sign_out', 'in_progress', true)).toBe(true);
  expect(mayStart(own, 'time_out', 'in_progress', true)).toBe(false);
  await world.heal();
});

test('a team that waits here is joined with whom a colleague has added meanwhile', async () => {
  const { _id } = await book();
  const [ana, ben] = [
    { id: 'a', name: 'Ana' },
    { id: 'b', name: 'Ben' },
  ];
  await world.fail({ server: 'ehr', mode: 'cut' });
  await theatres.updateBookingStaff(_id, { nursingStaff: [ana] }, { nursingStaff: [] });
  await world.heal();
  const booking = (await world.records('ehr', 'theatre-bookings')).find(each => each._id === _id)!;
  // Stands for the colleague: the server's team is now Ben alone. Sending what waits must add Ana
  // to it instead of putting the list of this device in its place, and Ben, who is there already,
  // comes first.
  await world.put('ehr', 'theatre-bookings', [{ ...booking, nursingStaff: [ben] }]);
  await apiClient.syncPending({ force: true });
  expect((await theatres.getBookingById(_id)).nursingStaff).toEqual([ben, ana]);
});

test('a specimen never goes back, and a photo that waits is among the others', async () => {
  const { _id } = await book();
  await theatres.recordSpecimen(_id, { specimenType: 'Sac' });
  const [specimen] = await theatres.getSpecimensByBooking(_id);
  const mark = (status: string) => theatres.updateSpecimenStatus(specimen!._id, status);
  await mark('dispatched');
  await mark('received');
  // Received is further than dispatched, so the step back is refused.
  expect(await codeOfFailure(mark('dispatched'))).toBe('ALREADY_DECIDED');

  const [booking] = (await world.records('ehr', 'theatre-bookings')).filter(each => each._id === _id);
  await world.put('ehr', 'theatre-bookings', [{ ...booking!, photos: [{ key: 'mesh.jpg' }] }]);
  expect(await theatres.getPhotos(_id)).toMatchObject([{ key: 'mesh.jpg' }]);
  await world.fail({ server: 'ehr', mode: 'down' });
  // Neither change has reached the server. The new photo is shown as waiting, and the removed one
  // stays in the list, marked as leaving, until its removal is sent.
  await theatres.addPhoto(_id, { key: 'sac.jpg' });
  await theatres.removePhoto(_id, 'mesh.jpg');
  expect(await theatres.getPhotos(_id)).toMatchObject([
    { key: 'mesh.jpg', isLeaving: true },
    { key: 'sac.jpg', isWaiting: true },
  ]);
  await world.heal();
});

// Three people take part: the nurse may not book, the doctor may ask but not approve, and the head
// nurse approves. The request is then scheduled, so rejecting it comes too late.
test('whoever may only ask for a theatre is refused one, and a request is decided on once', async () => {
  await as('nurse');
  expect(await codeOfFailure(book())).toBe('NO_RIGHT');
  await as('doctor');
  const [, theatre] = await theatres.getTheatres();
  const { booking } = await theatres.requestBooking({
    theatreId: theatre!._id,
    patientId: await somebody(),
    procedureNameSnapshot: 'Thyroidectomy',
    scheduledStart: inDays(40),
  });
  expect(await codeOfFailure(theatres.approveBooking(booking._id))).toBe('NO_RIGHT');
  await as('headnurse');
  expect(await theatres.approveBooking(booking._id)).toMatchObject({ status: 'scheduled' });
  expect(await codeOfFailure(theatres.rejectBooking(booking._id, { reason: 'Late' }))).toBe(
    'ALREADY_DECIDED',
  );
});

test('nobody is in two theatres, and the dead get no bed, no recovery and no other operation', async () => {
  const { _id, patientId } = await book();
  const [, , other] = await theatres.getTheatres();
  expect(await codeOfFailure(book({ theatreId: other!._id }))).toBe('PATIENT_TAKEN');
  // Far enough from the first operation to be accepted. The death during that one must cancel it
  // without anybody asking for it.
  const later = await book({ scheduledStart: inDays(32) });
  await theatres.updateBookingStatus(_id, { status: 'confirmed' });
  await theatres.updateBookingStatus(_id, { status: 'in_progress' });
  await theatres.updateBookingStatus(_id, {
    status: 'completed',
    outcome: 'death_on_table',
    keepSameBed: true,
  });
  expect(await theatres.getBookingById(later._id)).toMatchObject({ status: 'cancelled' });
  const patients = await world.records('ehr', 'patients');
  expect(patients.find(each => each._id === patientId)).toMatchObject({ isDeceased: true });
  const admit = theatres.admitToRecovery({ bookingId: _id, patientId, postOpDestination: 'RECOVERY' });
  expect(await codeOfFailure(admit)).toBe('STATE_CHANGED');
});

test('moved to another day, the patient is prepared anew and the bed held until then', async () => {
  const beds = await world.records('ehr', 'beds');
  const bed = beds.find(each => each.status === 'available')!;
  const { _id } = await book({ isMajorCase: true, plannedPostOpBedId: bed._id });
  const checks = Object.fromEntries(PREOP_READINESS_CHECKS.map(({ key }) => [key, true]));
  await theatres.setPreOpReadiness(_id, { ready: true, checks });
  const moveTo = async (days: number) => {
    await theatres.rescheduleBooking(_id, { scheduledStart: inDays(days), durationMinutes: 60 });
    return theatres.getBookingById(_id);
  };
  // 72 minutes later the preparation still holds; a week later it is taken back, together with the
  // name of whoever confirmed it.
  expect(await moveTo(30.05)).toMatchObject({ nursePreOpReady: true });
  expect(await moveTo(37)).toMatchObject({ nursePreOpReady: false, nursePreOpByName: '' });
  const held = (await world.records('ehr', 'beds')).find(each => each._id === bed._id)!;
  expect(held).toMatchObject({ status: 'reserved', reservedForBookingId: _id });
  // ISO times in UTC sort as text in the order of time, so comparing the strings is enough. The
  // bed has to stay reserved beyond the new beginning, not just up to the old one.
  expect(String(held.reservedUntil) > inDays(37)).toBe(true);
});

test('an operation that ended without a connection ended when it was said', async () => {
  const { _id } = await book();
  await theatres.updateBookingStatus(_id, { status: 'confirmed' });
  await theatres.updateBookingStatus(_id, { status: 'in_progress', actualStartTime: inDays(-0.2) });
  // Kept in a constant, since a second call would give another millisecond. The server must store
  // this moment and not the one at which it received the write.
  const actualEndTime = inDays(-0.1);
  await theatres.updateBookingStatus(_id, {
    status: 'completed',
    outcome: 'successful',
    keepSameBed: true,
    actualEndTime,
  });
  expect(await theatres.getBookingById(_id)).toMatchObject({ actualEndTime });
});

test('whoever stops an operation reads how long the bed for afterwards stays kept', async () => {
  const bed = (await world.records('ehr', 'beds')).find(each => each.status === 'available')!;
  const { _id } = await book({ isMajorCase: true, plannedPostOpBedId: bed._id });
  // One after the other, because a scheduled operation can't go straight to in_progress.
  for (const status of ['confirmed', 'in_progress']) await theatres.updateBookingStatus(_id, { status });
  const stopped = await theatres.updateBookingStatus(_id, {
    status: 'aborted',
    cancelledReason: 'Arrhythmia',
  });
  expect(stopped.bedKept).toMatch(new RegExp(`^${String(bed.bedNumber)} stays kept for them until `));
});

test('after a major operation the patient gets the bed that was kept for them, and nobody else does', async () => {
  const beds = await world.records('ehr', 'beds');
  const [own, others] = beds.filter(each => each.status === 'available');
  const { _id, patientId } = await book({ isMajorCase: true, plannedPostOpBedId: own!._id });
  // Both beds were free; this one is now held for another operation. Going there is refused and
  // leaves the operation in progress, so it can still be completed with the patient's own bed,
  // which then changes from reserved to occupied.
  const kept = { status: 'reserved', reservedForBookingId: 'another operation' };
  await world.put('ehr', 'beds', [{ ...others!, ...kept }]);
  await theatres.updateBookingStatus(_id, { status: 'confirmed' });
  await theatres.updateBookingStatus(_id, { status: 'in_progress' });
  const goTo = (bed: Fields) =>
    theatres.updateBookingStatus(_id, {
      status: 'completed',
      outcome: 'successful',
      postOpBedId: String(bed._id),
    });
  expect(await codeOfFailure(goTo(others!))).toBe('BED_TAKEN');
  await goTo(own!);
  const now = (await world.records('ehr', 'beds')).find(each => each._id === own!._id);
  expect(now).toMatchObject({ status: 'occupied', patientId });
});
