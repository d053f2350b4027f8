import 'fake-indexeddb/auto';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { MemoryStorage } from '#core/cache/memoryStorage';
import { applySettings } from '#core/config/settings';
import { ApiError } from '#core/http/ApiError';
import { setApiFacilityIdGetter, setAuthToken } from '#core/http/request';
import { idOf } from '#core/kit/answers';
import { db } from '#core/offline/database';
import { getFacilityId } from '#core/session/sessionStore';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';
import { accessOf, dataSharingService } from './dataSharingService';
import { referralsService } from './referralsService';

let world: TestWorld;

beforeEach(async () => {
  vi.stubGlobal('localStorage', new MemoryStorage());
  await db.syncQueue.clear();
  world = await openWorld({ sample: true });
  applySettings(world.settings);
  setApiFacilityIdGetter(getFacilityId);
});
afterEach(() => world.close());

/** From here on somebody else sits at this computer, perhaps in another facility. */
async function workAs(person: string) {
  const signedIn = await world.signIn(person);
  setAuthToken(signedIn.token);
  localStorage.setItem('velto_facility_id', signedIn.facilityId);
  localStorage.setItem('velto_auth_user', JSON.stringify(signedIn.user));
  return signedIn;
}

const patientAt = async (facilityId: string) =>
  (await world.records('ehr', 'patients')).find(each => each.facilityId === facilityId && !each.isDeceased)!;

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
  const hospital = await workAs('doctor');
  const clinic = await workAs('doctor2');
  const patient = await patientAt(clinic.facilityId);
  const sent = await referralsService.create(newReferral(patient._id, hospital.facilityId));
  const id = idOf(sent);
  expect(sent.availableActions).toEqual(['cancel']);

  await workAs('doctor');
  const inbox = await referralsService.getInbox({ q: sent.referralNumber });
  expect(inbox.rows).toMatchObject([{ referralNumber: sent.referralNumber, patientName: patient.fullName }]);
  expect((await referralsService.getById(id)).availableActions).toContain('accept');
  expect((await referralsService.getHistory(id))?.canChangeScope).toBe(false);
  await referralsService.act(id, { action: 'request_info', question: 'Since when?' });

  await workAs('doctor2');
  const asked = await referralsService.getById(id);
  expect(asked.availableActions).toEqual(['answer_info', 'cancel']);
  await expect(referralsService.act(id, { action: 'accept' })).rejects.toThrow('not open to you');
  const events = await referralsService.getEvents(id);
  expect(events.map(each => each.action)).toEqual(['request_info', 'created']);
});

test('the way to a higher level is judged, and much history waits for an approval', async () => {
  const { facilityId } = await workAs('doctor2');
  const patient = await patientAt(facilityId);
  const { destinations, enforcing } = await referralsService.getDestinations({ priority: 'routine' });
  const blocked = destinations.find(each => each.routing?.effect === 'block')!;
  const far = destinations.find(each => each.routing?.effect === 'allow_with_reason')!;
  expect(enforcing).toBe(true);

  const routine = { priority: 'routine' };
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
  const all = { ...routine, bypassReasonCode: 'no_capacity', historyScope: { preset: 'full' } };
  const waiting = await referralsService.create(newReferral(patient._id, far.id, all));
  expect(waiting).toMatchObject({ status: 'pending_share_approval', availableActions: ['cancel'] });

  await workAs('admin2');
  const approved = await referralsService.act(idOf(waiting), { action: 'approve_share' });
  expect(approved).toMatchObject({ status: 'sent' });
  expect((await referralsService.getHistory(idOf(waiting)))?.packet?.version).toBe(1);
});

test('without a connection a referral waits here, and a step fails at once', async () => {
  const { facilityId } = await workAs('doctor2');
  const [first] = (await referralsService.getOutbox()).rows;
  await world.fail({ server: 'ehr', mode: 'down' });
  const waiting = await referralsService.create(newReferral('p1', facilityId));
  expect(idOf(waiting)).toMatch(/^local_/);
  await expect(referralsService.act(idOf(first), { action: 'cancel', notes: 'x' })).rejects.toBeInstanceOf(
    ApiError,
  );
  expect(await db.syncQueue.count()).toBe(1);
});

test('emergency access to records ends after three days', async () => {
  const hospital = await workAs('doctor');
  const patient = await patientAt(hospital.facilityId);
  const clinic = await workAs('doctor2');
  const ask = { patientId: patient._id, sourceFacilityId: hospital.facilityId, route: 'break_glass' };
  await expect(dataSharingService.requestShare(ask)).rejects.toThrow('emergency reason');
  await dataSharingService.requestShare({ ...ask, reason: 'Unconscious' });
  const { shared } = accessOf(await dataSharingService.getForPatient(patient._id), clinic.facilityId);
  const hours = (Date.parse(shared?.expiresAt ?? '') - Date.now()) / 3_600_000;
  expect(Math.round(hours)).toBe(72);
});
