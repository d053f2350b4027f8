import { apiClient, getBrowserTz, type PostOptions } from '#core/http/apiClient';
import { asText, expectPage, expectRecord, type Fields, type Page, recordOf } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { type ReadQuery, readAsSent, readOfFacility } from '#core/session/facilityReads';
import type { AppointmentStatus } from '../vocabulary';
import {
  type CallBooking,
  type DoctorAvailability,
  type DoctorSession,
  type NewAppointment,
  type SentAppointment,
  writtenAppointment,
} from './appointment';

export * from './appointment';

const collection = 'appointments';
type Body = object;

/** The appointment's next step. Offline, the copy on this device shows the state that the step leads to. */
const step =
  (name: string, status?: AppointmentStatus, more: () => Partial<SentAppointment> = () => ({})) =>
  async (
    id: string,
    body: Body = {},
    options: Pick<PostOptions, 'noOffline'> = {},
  ): Promise<SentAppointment> => {
    const answer = await apiClient.patch(`${path`/appointments/${id}`}/${name}`, body, {
      ...options,
      collection,
      itemId: id,
      ...(status && { localOnlyFields: { status, ...more() } }),
    });
    return writtenAppointment(answer);
  };

const pageOf = async <Row = SentAppointment>(
  answer: Promise<unknown>,
  ...names: string[]
): Promise<Page<Row>> => expectPage<Row>(await answer, 'appointments', ...names);

const facilityList =
  <Row = SentAppointment>(address: string, ...names: string[]) =>
  (query?: ReadQuery, signal?: AbortSignal) =>
    pageOf<Row>(readAsSent(address, query, signal), ...names);

/** By calendar day: the server must know where the day begins here. */
const ofDays = (query?: ReadQuery): ReadQuery => ({ tz: getBrowserTz(), ...query });

const figures =
  (address: string) =>
  async (query?: ReadQuery, signal?: AbortSignal): Promise<Fields> =>
    expectRecord(await readAsSent(address, query, signal));

/** How much there is on one day. */
export interface DayCount extends Fields {
  date?: string;
  count?: number;
  types?: string[];
}

/** The blocks that doctors work on one day, by doctor. Only the server knows them. */
async function getProviderShifts(
  providerIds: readonly string[] | string,
  date: string,
): Promise<Record<string, DoctorSession[] | { blocks?: DoctorSession[] }>> {
  const wanted = typeof providerIds === 'string' ? providerIds : providerIds.filter(Boolean).join(',');
  if (!wanted || !date) return {};
  const query = { date, providerIds: wanted };
  return recordOf(await apiClient.get('/appointments/provider-shifts', query, { noOffline: true })) ?? {};
}

/** Appointments: booking, lists, figures, the queue, and each appointment's way from booked to done. */
export const appointmentsService = {
  create: async (body: NewAppointment, options: PostOptions = {}): Promise<SentAppointment> =>
    writtenAppointment(await apiClient.post('/appointments', body, { collection, ...options })),
  createCall: async (body: CallBooking, options: PostOptions = {}): Promise<SentAppointment> =>
    writtenAppointment(
      await apiClient.post('/appointments/call', body, { collection, operation: 'create', ...options }),
    ),

  /** With the bookings that wait on this device. */
  getAll: (query?: ReadQuery, signal?: AbortSignal) =>
    pageOf(readOfFacility('/appointments/all', query, { signal })),
  getById: async (id: string, signal?: AbortSignal): Promise<SentAppointment> =>
    expectRecord(await apiClient.get(path`/appointments/${id}`, undefined, { signal }), 'appointment'),
  getAllList: (query?: ReadQuery, signal?: AbortSignal) =>
    pageOf(readAsSent('/appointments/all/list', ofDays(query), signal)),
  /** The same list with what waits on this device, as far as it belongs there. */
  getShownList: (query: ReadQuery, fits: (row: SentAppointment) => boolean, signal?: AbortSignal) =>
    pageOf(readOfFacility('/appointments/all/list', ofDays(query), { collection, fits, signal })),
  /** The signed-in doctor's, with what waits on this device. */
  getShownDoctorList: (query: ReadQuery, fits: (row: SentAppointment) => boolean, signal?: AbortSignal) =>
    pageOf(readOfFacility('/appointments/doctor/list', ofDays(query), { collection, fits, signal })),
  getCalendarSummary: facilityList<DayCount>('/appointments/calendar-summary'),
  getDoctorList: facilityList('/appointments/doctor/list'),
  getFacilityStatistics: (query?: ReadQuery, signal?: AbortSignal) =>
    figures('/appointments/facility/statistics')(ofDays(query), signal),
  getDoctorStatistics: figures('/appointments/doctor/statistics'),
  getWalkInQueue: facilityList('/appointments/walk-in', 'queue'),
  getDoctorAvailability: facilityList<DoctorAvailability>('/appointments/doctor-availability', 'doctors'),
  getProviderSchedule: (providerId: string, query?: ReadQuery, signal?: AbortSignal) =>
    pageOf(readAsSent(path`/appointments/provider/${providerId}/schedule`, query, signal), 'schedule'),
  getNurseSchedule: (nurseId: string, query?: ReadQuery, signal?: AbortSignal) =>
    pageOf(readAsSent(path`/appointments/nurse/${nurseId}/schedule`, query, signal), 'schedule'),
  getByPatient: (patientId: string, query?: ReadQuery, signal?: AbortSignal) =>
    pageOf(readAsSent(path`/appointments/patient/${patientId}`, query, signal)),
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
  update: async (id: string, body: Body): Promise<SentAppointment> =>
    writtenAppointment(await apiClient.patch(path`/appointments/${id}`, body, { collection, itemId: id })),
  reschedule: async (
    id: string,
    body: Body,
    localOnlyFields?: Partial<SentAppointment>,
  ): Promise<SentAppointment> => {
    const options = { collection, operation: 'update', itemId: id, localOnlyFields } as const;
    return writtenAppointment(await apiClient.post(path`/appointments/${id}/reschedule`, body, options));
  },
  /** Makes the caller of a call-in booking a patient. */
  confirmPatient: async (id: string): Promise<SentAppointment> => {
    const options = { collection, operation: 'update', itemId: id } as const;
    const answer = await apiClient.post(path`/appointments/${id}/confirm-patient`, {}, options);
    const appointment = writtenAppointment(answer);
    // Some servers name the new patient beside the appointment only.
    const patientId = asText(appointment.patientId) || asText(recordOf(answer, 'patient')?.patientId);
    return { ...appointment, ...(patientId && { patientId }) };
  },
  delete: (id: string): Promise<void> =>
    apiClient.delete(path`/appointments/${id}`, { collection, itemId: id }),
  deleteProvisional: (id: string): Promise<void> =>
    apiClient.delete(path`/appointments/${id}/provisional`, { collection, itemId: id }),
};
