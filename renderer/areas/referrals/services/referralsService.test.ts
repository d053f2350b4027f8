/*
 * Drives the referral and data-sharing services against a test world whose server records can be
 * read, written and made to fail. Each test plays a whole journey: `as` signs in one person after
 * another, and a service call then speaks for whoever signed in last. What one person sends, the
 * next finds again by the id that `idOf` takes from the answer. The order of the sign-ins
 * therefore decides which facility sends and which receives.
 */
import { beforeEach, expect, test } from 'vitest';
import { bedManagementService } from '#areas/inpatient/services/bedManagementService';
import { ApiError } from '#core/http/ApiError';
import { asText, idOf } from '#core/kit/answers';
import { db } from '#core/offline/database';
import type { TestWorld } from '#servers/kit/testWorld';
import { startPage, workAs } from '#ui/testing/startWork';
import { accessOf, dataSharingService } from './dataSharingService';
import { referralsService } from './referralsService';

/**
 * Assigned by the hook below before each test; `as` and `patientAt` read it when they are called,
 * so they work only inside a test.
 */
let world: TestWorld;

beforeEach(async () => {
  world = await startPage();
});

/** From here on somebody else sits at this computer, perhaps in another facility. */
const as = (person: string) => workAs(world, person);

/**
 * The first living patient whose record belongs to the facility. The `!` quiets the type checker
 * only: without a match the result is undefined, and the test breaks at `patient._id`.
 */
const patientAt = async (facilityId: string) =>
  (await world.records('ehr', 'patients')).find(each => each.facilityId === facilityId && !each.isDeceased)!;

/**
 * An emergency referral with the `episode` history, unless told otherwise. `more` is spread last
 * and replaces whole fields: `{ priority: 'routine' }` changes the priority alone, while a new
 * `historyScope` takes the place of the entire object.
 */
const newReferral = (patientId: string, toFacilityId: string, more: object = {}) => ({
  patientId,
  type: 'external',
  referralToFacility: toFacilityId,
  reasonForReferral: 'Needs an operation',
  referralDate: new Date().toISOString(),
  priority: 'emergency',
  historyScope: { preset: 'episode' },
  ...more,
});

test('two facilities see the same case, each with its own steps', async () => {
  // This sign-in only serves to learn the hospital's facility id. The doctor of the clinic signs
  // in last, so the referral below goes out from there.
  const hospital = await as('doctor');
  const clinic = await as('doctor2');
  const patient = await patientAt(clinic.facilityId);
  const sent = await referralsService.create(newReferral(patient._id, hospital.facilityId));
  const id = idOf(sent);
  expect(sent.availableActions).toEqual(['cancel']);

  await as('doctor');
  // Searching for its own number keeps other referrals out; the match below also fails if a second
  // row comes back.
  const inbox = await referralsService.getInbox({ q: sent.referralNumber });
  expect(inbox.rows).toMatchObject([{ referralNumber: sent.referralNumber, patientName: patient.fullName }]);
  expect((await referralsService.getById(id)).availableActions).toContain('accept');
  // A missing history would give undefined, which is not `false`, so this also shows that the
  // receiver got one.
  expect((await referralsService.getHistory(id))?.canChangeScope).toBe(false);
  await referralsService.act(id, { action: 'request_info', question: 'Since when?' });

  await as('doctor2');
  const asked = await referralsService.getById(id);
  expect(asked.availableActions).toEqual(['answer_info', 'cancel']);
  // The step is missing from the sender's list, and sending it all the same is refused: the list
  // is a rule of the server, not just a hint for the screen.
  await expect(referralsService.act(id, { action: 'accept' })).rejects.toThrow('not open to you');
  const events = await referralsService.getEvents(id);
  // Newest first. The refused `accept` has left no event.
  expect(events.map(each => each.action)).toEqual(['request_info', 'created']);
});

test('the way to a higher level is judged, and much history waits for an approval', async () => {
  const { facilityId } = await as('doctor2');
  const patient = await patientAt(facilityId);
  const { destinations, enforcing } = await referralsService.getDestinations({ priority: 'routine' });
  const blocked = destinations.find(each => each.routing?.effect === 'block')!;
  const far = destinations.find(each => each.routing?.effect === 'allow_with_reason')!;
  expect(enforcing).toBe(true);

  // The routing above was judged for a routine case, but `newReferral` says `emergency` by itself,
  // so the bodies have to repeat the priority.
  const routine = { priority: 'routine' };
  // Success becomes undefined and not a code, so a referral that wrongly goes through fails the
  // comparison.
  const refusal = (promise: Promise<unknown>) =>
    promise.then(
      () => undefined,
      (error: ApiError) => error.data?.code,
    );
  expect(await refusal(referralsService.create(newReferral(patient._id, blocked.id, routine)))).toBe(
    'ROUTING_BLOCKED',
  );
  expect(await refusal(referralsService.create(newReferral(patient._id, far.id, routine)))).toBe(
    'BYPASS_REASON_REQUIRED',
  );
  // The reason opens the route that was refused just before, which leaves the `full` history as
  // what holds the referral back.
  const all = { ...routine, bypassReasonCode: 'no_capacity', historyScope: { preset: 'full' } };
  const waiting = await referralsService.create(newReferral(patient._id, far.id, all));
  expect(waiting).toMatchObject({ status: 'pending_share_approval', availableActions: ['cancel'] });

  // The sending doctor was offered `cancel` alone, so the approval has to come from another
  // person.
  await as('admin2');
  const approved = await referralsService.act(idOf(waiting), { action: 'approve_share' });
  expect(approved).toMatchObject({ status: 'sent' });
  expect((await referralsService.getHistory(idOf(waiting)))?.packet?.version).toBe(1);
});

test('only what the sender holds goes along, and the sender can take it back', async () => {
  const hospital = await as('doctor');
  const clinic = await as('doctor2');
  const patient = await patientAt(clinic.facilityId);
  const visit = { patientId: patient._id, type: 'OPD', startedAt: new Date().toISOString() };
  // Same patient, same kind of visit, but another facility and diagnosis: the diagnosis found in
  // an answer tells whose record went along.
  await world.put('ehr', 'encounters', [
    { _id: 'own', ...visit, facilityId: clinic.facilityId, diagnosis: 'Fall from a tree' },
    { _id: 'foreign', ...visit, facilityId: 'elsewhere', diagnosis: 'Measles' },
  ]);
  const scope = { preset: 'episode', liveUpdates: true };
  // Searches the whole answer as text, however deep a diagnosis lies. With the `g` flag each
  // occurrence is listed, so equality with one entry also rules out `Measles` and a repeat.
  const seen = (history: unknown) => JSON.stringify(history).match(/Fall from a tree|Measles/g);
  expect(
    seen(await referralsService.previewHistory({ patientId: patient._id, historyScope: scope })),
  ).toEqual(['Fall from a tree']);
  const sent = await referralsService.create(
    newReferral(patient._id, hospital.facilityId, { historyScope: scope }),
  );

  await as('doctor');
  expect(seen(await referralsService.getHistory(idOf(sent)))).toEqual(['Fall from a tree']);
  // Nobody asked for a share in this test; the one found here came with the referral.
  const { shared } = accessOf(await dataSharingService.getForPatient(patient._id), hospital.facilityId);
  expect(shared).toMatchObject({ route: 'referral' });

  await as('admin2');
  const asked = await dataSharingService.getIncoming();
  const own = asked.find(each => each.referralId === idOf(sent));
  await dataSharingService.revoke(idOf(own));
  await as('doctor');
  expect(await referralsService.getHistory(idOf(sent))).toBeUndefined();
});

test('a bed is kept for the one who comes, by name, and not for ever', async () => {
  const { facilityId } = await as('doctor');
  const coming = (await referralsService.getExpecting())[0]!;
  const [free] = await bedManagementService.getAvailable();
  const id = asText(coming.id);
  await referralsService.reserveTransferBed(id, idOf(free));
  const bed = async () => (await world.records('ehr', 'beds')).find(each => each._id === idOf(free));
  expect(await bed()).toMatchObject({
    facilityId,
    reservation: { label: `${coming.patientName} · REF-400` },
  });
  expect(await referralsService.getExpecting()).toMatchObject([{ reservedBedId: idOf(free) }]);

  // Puts the end of the reservation in the past. Nobody releases the bed, yet the next read must
  // no longer show it as reserved.
  await world.put('ehr', 'beds', [{ _id: idOf(free), reservedUntil: '2026-01-01T00:00:00.000Z' }]);
  expect((await referralsService.getTransfer(id))?.reservedBed).toBeUndefined();
  // Only a time is saved, but the referral's status and the patient's current facilities follow
  // from it.
  await referralsService.saveTransfer(id, { arrivedAt: new Date().toISOString() });
  expect(await referralsService.getById(id)).toMatchObject({ status: 'arrived' });
  const patient = (await world.records('ehr', 'patients')).find(each => each._id === coming.patientId);
  expect(patient?.currentFacilityIds).toContain(facilityId);
});

test('without a connection a referral waits here, and a step fails at once', async () => {
  const { facilityId } = await as('doctor2');
  // Read while the server still answers, because the outbox is a live read and the step below
  // needs a referral that the server knows.
  const [first] = (await referralsService.getOutbox()).rows;
  await world.fail({ server: 'ehr', mode: 'down' });
  const waiting = await referralsService.create(newReferral('p1', facilityId));
  expect(idOf(waiting)).toMatch(/^local_/);
  await expect(referralsService.act(idOf(first), { action: 'cancel', notes: 'x' })).rejects.toBeInstanceOf(
    ApiError,
  );
  // The new referral is the one entry. The failed step was not queued, so it cannot be carried out
  // later by surprise.
  expect(await db.syncQueue.count()).toBe(1);
});

test('emergency access to records ends after three days', async () => {
  const hospital = await as('doctor');
  const patient = await patientAt(hospital.facilityId);
  const clinic = await as('doctor2');
  const ask = { patientId: patient._id, sourceFacilityId: hospital.facilityId, route: 'break_glass' };
  await expect(dataSharingService.requestShare(ask)).rejects.toThrow('emergency reason');
  await dataSharingService.requestShare({ ...ask, reason: 'Unconscious' });
  const { shared } = accessOf(await dataSharingService.getForPatient(patient._id), clinic.facilityId);
  // An hour has 3,600,000 ms, so three days make 72. Rounding absorbs the moments since the grant,
  // 71.99 giving 72; a missing expiry parses to NaN and fails.
  const hours = (Date.parse(shared?.expiresAt ?? '') - Date.now()) / 3_600_000;
  expect(Math.round(hours)).toBe(72);
});
