import { beforeEach, expect, test, vi } from 'vitest';
import { localCache } from '#core/cache/localCache';
import { apiClient } from '#core/http/apiClient';
import { idOf } from '#core/kit/answers';
import { today } from '#core/kit/dates';
import { getFacilityId } from '#core/session/sessionStore';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import { appointmentOf, appointmentsService, type CallBooking, whileAsShown } from './appointmentsService';
import { encountersService } from './encountersService';

let world: TestWorld;
let facilityId: string;
let patientId: string;

beforeEach(async () => {
  ({ world, facilityId } = await startWork('frontdesk', { sample: false }));
  patientId = 'a0b7cfa1-0000-4000-8000-000000000001';
  await world.put('ehr', 'patients', [{ _id: patientId, firstName: 'Ada', lastName: 'Low', facilityId }]);
});

const lastQuery = async () => (await world.requests('ehr')).at(-1)?.query;
const booking = () => ({
  patientId,
  scheduledDate: `${today()}T09:00:00.000Z`,
  type: 'consultation',
  isWalkIn: false,
  durationMinutes: 30,
});
const caller = (callerFirstName: string): CallBooking => ({
  callerFirstName,
  callerLastName: 'Kila',
  callerGender: 'female',
  callerDob: '1990-04-02',
  callerPhone: '71234567',
  callerPhoneCountryCode: '+675',
  providerId: 'd1',
  scheduledDate: `${today()}T09:00:00.000Z`,
  bookingType: 'queue',
  durationMinutes: 15,
  department: 'Outpatients',
  clinic: 'Harbour',
});

test('lists are those of this facility and of the day as it is here, unless the caller says otherwise', async () => {
  await appointmentsService.getAllList({ status: 'cancelled', search: '' });
  expect(await lastQuery()).toEqual({
    facilityId: getFacilityId(),
    tz: expect.any(String),
    status: 'cancelled',
  });
  await appointmentsService.getAllList({ facilityId: 'other', tz: 'Pacific/Guam' });
  expect(await lastQuery()).toEqual({ facilityId: 'other', tz: 'Pacific/Guam' });
  await encountersService.getPatientEncounters(patientId, { facilityId: 'other', limit: 5 } as object);
  expect(await lastQuery()).toEqual({ facilityId: 'other' });
});

test('shifts are asked for only when there is a doctor and a day', async () => {
  const before = (await world.requests('ehr')).length;
  expect(await appointmentsService.getProviderShifts(['', ''], today())).toEqual({});
  expect(await appointmentsService.getProviderShifts('d1', '')).toEqual({});
  expect(await world.requests('ehr')).toHaveLength(before);
  await appointmentsService.getProviderShifts(['d1', '', 'd2'], today());
  expect(await lastQuery()).toEqual({ date: today(), providerIds: 'd1,d2' });
});

test('a morning without the server: each change shows on its own appointment and arrives once', async () => {
  const { _id: first } = await appointmentsService.create(booking());
  // Bookings of different people go side by side.
  const held = async () =>
    (await world.records('ehr', 'appointments'))
      .map(row => [row.callerFirstName ?? 'Ada', row.status])
      .sort();
  await world.fail({ server: 'ehr', mode: 'down' });

  await appointmentsService.checkIn(first);
  await appointmentsService.reschedule(first, { scheduledDate: `${today()}T11:00:00.000Z` });
  await appointmentsService.createCall(caller('Mary'));
  await appointmentsService.createCall(caller('Ruth'));

  const local = localCache.getCollection('appointments').map(appointmentOf);
  expect(local.find(({ _id }) => _id === first)).toMatchObject({
    scheduledDate: `${today()}T11:00:00.000Z`,
    status: 'checked_in',
  });
  expect(local).toHaveLength(3);

  await world.heal();
  await apiClient.syncPending({ force: true });
  // A pass that began by itself may still be at it.
  await vi.waitFor(async () =>
    expect(await held()).toEqual([
      ['Ada', 'scheduled'],
      ['Mary', 'scheduled'],
      ['Ruth', 'scheduled'],
    ]),
  );
});

test('without the server and without a copy, a list fails, and is not taken for an empty one', async () => {
  await world.fail({ server: 'ehr', mode: 'down' });
  await expect(appointmentsService.getAllList({ status: 'cancelled' })).rejects.toMatchObject({
    isOffline: true,
  });
});

test('nobody is cancelled or moved who has come meanwhile, whenever the line is back', async () => {
  const { _id } = await appointmentsService.create(booking());
  const shown = await appointmentsService.getById(_id);
  const state = async () => (await world.records('ehr', 'appointments'))[0]?.status;
  await world.fail({ mode: 'down' });
  await appointmentsService.cancel(_id, {}, whileAsShown(shown));
  await world.heal();
  await world.put('ehr', 'appointments', [{ _id, status: 'in_progress' }]);
  await apiClient.syncPending({ force: true });
  expect(await state()).toBe('in_progress');
  const moved = { scheduledDate: `${today()}T11:00:00.000Z` };
  await expect(appointmentsService.reschedule(_id, moved, {}, whileAsShown(shown))).rejects.toThrow(
    'This has changed meanwhile: status in progress',
  );
  expect(await state()).toBe('in_progress');
});

test('making a caller a patient changes the booking and adds none; who was missed before is expected again', async () => {
  const { _id: id } = await appointmentsService.createCall(caller('Mary'));
  await world.put('ehr', 'appointments', [{ _id: id, status: 'no_show' }]);
  const made = await appointmentsService.confirmPatient(id);
  expect([Boolean(made.patientId), made.status]).toEqual([true, 'scheduled']);
  expect(localCache.getCollection('appointments').map(each => [idOf(each), each.isProvisional])).toEqual([
    [id, false],
  ]);
  // Whoever comes days later is not expected on that day.
  const { _id: old } = await appointmentsService.createCall(caller('Ruth'));
  await world.put('ehr', 'appointments', [
    { _id: old, status: 'no_show', scheduledDate: '2026-03-02T09:00:00.000Z' },
  ]);
  expect((await appointmentsService.confirmPatient(old)).status).toBe('no_show');
});

test('who comes every other day finds the next appointment behind a hundred that are over', async () => {
  const { facilityId } = await world.signIn('frontdesk');
  const appointment = (_id: string, scheduledDate: string) => ({ _id, scheduledDate, patientId, facilityId });
  await world.put('ehr', 'appointments', [
    ...Array.from({ length: 110 }, (_, at) => appointment(`dialysis ${at}`, '2020-01-01T08:00:00.000Z')),
    appointment('next', '2031-01-01T08:00:00.000Z'),
  ]);
  expect((await appointmentsService.getByPatient(patientId)).map(idOf)).toContain('next');
});
