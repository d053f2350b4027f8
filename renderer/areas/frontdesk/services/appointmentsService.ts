import { apiClient, getBrowserTz, type PostOptions } from '#core/http/apiClient';
import { path } from '#core/kit/paths';
import { type ReadQuery, readAsSent, readOfFacility } from '#core/session/facilityReads';
import type { AppointmentStatus } from '../vocabulary';
import type { Appointment, CallBooking, NewAppointment } from './appointment';

export * from './appointment';

const collection = 'appointments';
type Body = object;

/** The appointment's next step. Offline, the copy on this device shows the state that the step leads to. */
const step =
  (name: string, status?: AppointmentStatus, more: () => Partial<Appointment> = () => ({})) =>
  (id: string, body: Body = {}, options: Pick<PostOptions, 'noOffline'> = {}): Promise<unknown> =>
    apiClient.patch(`${path`/appointments/${id}`}/${name}`, body, {
      ...options,
      collection,
      itemId: id,
      ...(status && { localOnlyFields: { status, ...more() } }),
    });

const facilityList = (address: string) => (query?: ReadQuery, signal?: AbortSignal) =>
  readAsSent(address, query, signal);

/** Lists by calendar day: the server must know where the day begins here. */
const dayList = (address: string) => (query?: ReadQuery, signal?: AbortSignal) =>
  readAsSent(address, { tz: getBrowserTz(), ...query }, signal);

/** The blocks that doctors work on one day, by doctor. Only the server knows them. */
async function getProviderShifts(providerIds: readonly string[] | string, date: string): Promise<unknown> {
  const wanted = typeof providerIds === 'string' ? providerIds : providerIds.filter(Boolean).join(',');
  if (!wanted || !date) return {};
  return apiClient.get('/appointments/provider-shifts', { date, providerIds: wanted }, { noOffline: true });
}

/** Appointments: booking, lists, figures, the queue, and each appointment's way from booked to done. */
export const appointmentsService = {
  create: (body: NewAppointment, options: PostOptions = {}): Promise<unknown> =>
    apiClient.post('/appointments', body, { collection, ...options }),
  createCall: (body: CallBooking, options: PostOptions = {}): Promise<unknown> =>
    apiClient.post('/appointments/call', body, { collection, operation: 'create', ...options }),

  /** With the bookings that wait on this device. */
  getAll: (query?: ReadQuery, signal?: AbortSignal): Promise<unknown> =>
    readOfFacility('/appointments/all', query, { signal }),
  getById: (id: string, signal?: AbortSignal): Promise<unknown> =>
    apiClient.get(path`/appointments/${id}`, undefined, { signal }),
  getAllList: dayList('/appointments/all/list'),
  /** The same list with what waits on this device, as far as it belongs there. */
  getShownList: (query: ReadQuery, fits: (row: Appointment) => boolean, signal?: AbortSignal) =>
    readOfFacility('/appointments/all/list', { tz: getBrowserTz(), ...query }, { collection, fits, signal }),
  /** The signed-in doctor's, with what waits on this device. */
  getShownDoctorList: (query: ReadQuery, fits: (row: Appointment) => boolean, signal?: AbortSignal) =>
    readOfFacility(
      '/appointments/doctor/list',
      { tz: getBrowserTz(), ...query },
      { collection, fits, signal },
    ),
  getCalendarSummary: facilityList('/appointments/calendar-summary'),
  getDoctorList: facilityList('/appointments/doctor/list'),
  getFacilityStatistics: dayList('/appointments/facility/statistics'),
  getDoctorStatistics: facilityList('/appointments/doctor/statistics'),
  getWalkInQueue: facilityList('/appointments/walk-in'),
  getDoctorAvailability: facilityList('/appointments/doctor-availability'),
  getProviderSchedule: (providerId: string, query?: ReadQuery, signal?: AbortSignal): Promise<unknown> =>
    readAsSent(path`/appointments/provider/${providerId}/schedule`, query, signal),
  getNurseSchedule: (nurseId: string, query?: ReadQuery, signal?: AbortSignal): Promise<unknown> =>
    readAsSent(path`/appointments/nurse/${nurseId}/schedule`, query, signal),
  getByPatient: (patientId: string, query?: ReadQuery, signal?: AbortSignal): Promise<unknown> =>
    readAsSent(path`/appointments/patient/${patientId}`, query, signal),
  getProviderShifts,

  checkIn: step('check-in', 'checked_in'),
  start: step('start', 'in_progress'),
  pause: step('pause'),
  resume: step('resume', 'in_progress'),
  complete: step('complete', 'completed'),
  noShow: step('no-show', 'no_show'),
  cancel: step('cancel', 'cancelled'),
  requeue: step('requeue', 'scheduled', () => ({ requeuedAt: new Date().toISOString() })),
  suggestFollowUp: step('suggest-follow-up'),
  assignDoctor: step('assign'),
  update: (id: string, body: Body): Promise<unknown> =>
    apiClient.patch(path`/appointments/${id}`, body, { collection, itemId: id }),
  reschedule: (id: string, body: Body, localOnlyFields?: Partial<Appointment>): Promise<unknown> =>
    apiClient.post(path`/appointments/${id}/reschedule`, body, {
      collection,
      operation: 'update',
      itemId: id,
      localOnlyFields,
    }),
  /** Makes the caller of a call-in booking a patient. */
  confirmPatient: (id: string): Promise<unknown> =>
    apiClient.post(
      path`/appointments/${id}/confirm-patient`,
      {},
      {
        collection,
        operation: 'update',
        itemId: id,
      },
    ),
  delete: (id: string): Promise<unknown> =>
    apiClient.delete(path`/appointments/${id}`, { collection, itemId: id }),
  deleteProvisional: (id: string): Promise<unknown> =>
    apiClient.delete(path`/appointments/${id}/provisional`, { collection, itemId: id }),
};
