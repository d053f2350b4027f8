import { apiClient, type GetOptions, getBrowserTz, type PostOptions } from '#core/http/apiClient';
import type { DecidedOn } from '#core/http/decisions';
import { readAllPages } from '#core/kit/allPages';
import { asText, expectPage, expectRecord, type Fields, type Page, recordOf } from '#core/kit/answers';
import { timeNow } from '#core/kit/dates';
import { path } from '#core/kit/paths';
import { type ReadQuery, readAsSent, readOfFacility } from '#core/session/facilityReads';
import type { AppointmentStatus } from '../vocabulary';
import {
  type Appointment,
  appointmentOf,
  type CallBooking,
  type DoctorAvailability,
  type DoctorSession,
  doctorAvailabilityOf,
  type NewAppointment,
  writtenAppointment,
} from './appointment';

export * from './appointment';

const collection = 'appointments';
type Body = object;

/**
 * What ends, moves or deletes an appointment is sent only while it stands as it was shown: whoever was cancelled may have
 * come by then.
 */
export const whileAsShown = ({
  _id,
  status,
}: Pick<Appointment, '_id' | 'status'>): { decidedOn?: DecidedOn } =>
  status ? { decidedOn: { read: path`/appointments/${_id}`, facts: { status: [status, 'status'] } } } : {};

/** The appointment's next step. Offline, the copy on this device shows the state that the step leads to. */
const step =
  (name: string, status?: AppointmentStatus, more: () => Fields = () => ({})) =>
  async (
    id: string,
    body: Body = {},
    options: Pick<PostOptions, 'noOffline' | 'decidedOn'> = {},
  ): Promise<Appointment> => {
    const answer = await apiClient.patch(`${path`/appointments/${id}`}/${name}`, body, {
      ...options,
      collection,
      itemId: id,
      ...(status && { localOnlyFields: { status, ...more() } }),
    });
    return writtenAppointment(answer);
  };

/** By calendar day: the server must know where the day begins here. */
const ofDays = (query?: ReadQuery): ReadQuery => ({ tz: getBrowserTz(), ...query });

const pageOf = async (answer: Promise<unknown>): Promise<Page<Appointment>> =>
  appointmentOf.page(await answer);

const list = (address: string) => (query?: ReadQuery, signal?: AbortSignal) =>
  pageOf(readAsSent(address, query, signal));

/** With what waits on this device, as far as it belongs there. */
const shownList =
  (address: string) =>
  (query: ReadQuery, fits: (row: Appointment) => boolean, signal?: AbortSignal, isPart?: boolean) => {
    const options = { collection, fits: (row: Fields) => fits(appointmentOf(row)), signal, isPart };
    return pageOf(readOfFacility(address, ofDays(query), options));
  };

const rowsAt =
  <Row>(address: string, ...names: string[]) =>
  async (query?: ReadQuery, signal?: AbortSignal) =>
    expectPage<Row>(await readAsSent(address, query, signal), ...names);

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
  create: async (body: NewAppointment, options: PostOptions = {}): Promise<Appointment> =>
    writtenAppointment(await apiClient.post('/appointments', body, { collection, ...options })),
  createCall: async (body: CallBooking, options: PostOptions = {}): Promise<Appointment> =>
    writtenAppointment(
      await apiClient.post('/appointments/call', body, { collection, operation: 'create', ...options }),
    ),

  /** With the bookings that wait on this device. */
  getAll: (query?: ReadQuery, signal?: AbortSignal) =>
    pageOf(readOfFacility('/appointments/all', query, { signal })),
  getById: async (id: string, signal?: AbortSignal): Promise<Appointment> =>
    appointmentOf.one(await apiClient.get(path`/appointments/${id}`, undefined, { signal })),
  getAllList: (query?: ReadQuery, signal?: AbortSignal) =>
    pageOf(readAsSent('/appointments/all/list', ofDays(query), signal)),
  getShownList: shownList('/appointments/all/list'),
  /** The signed-in doctor's. */
  getShownDoctorList: shownList('/appointments/doctor/list'),
  getCalendarSummary: rowsAt<DayCount>('/appointments/calendar-summary'),
  getDoctorList: list('/appointments/doctor/list'),
  getFacilityStatistics: (query?: ReadQuery, signal?: AbortSignal) =>
    figures('/appointments/facility/statistics')(ofDays(query), signal),
  getDoctorStatistics: figures('/appointments/doctor/statistics'),
  getWalkInQueue: list('/appointments/walk-in'),
  getDoctorAvailability: async (query?: ReadQuery, signal?: AbortSignal): Promise<DoctorAvailability[]> =>
    doctorAvailabilityOf.list(await readAsSent('/appointments/doctor-availability', query, signal)),
  getProviderSchedule: (providerId: string, query?: ReadQuery, signal?: AbortSignal) =>
    pageOf(readAsSent(path`/appointments/provider/${providerId}/schedule`, query, signal)),
  getNurseSchedule: (nurseId: string, query?: ReadQuery, signal?: AbortSignal) =>
    pageOf(readAsSent(path`/appointments/nurse/${nurseId}/schedule`, query, signal)),
  /** Every one of them: what is to come may stand behind a hundred that are over. */
  getByPatient: async (
    patientId: string,
    signal?: AbortSignal,
    { noOffline }: Pick<GetOptions, 'noOffline'> = {},
  ): Promise<Appointment[]> => {
    const read = (page: number, limit: number) => {
      const query = { limit, ...(page > 1 && { page }) };
      const options = { _noMerge: true, noOffline, signal };
      return pageOf(readOfFacility(path`/appointments/patient/${patientId}`, query, options));
    };
    return (await readAllPages<Appointment>(read, { keys: ['rows'] })).rows;
  },
  getProviderShifts,

  checkIn: step('check-in', 'checked_in'),
  start: step('start', 'in_progress'),
  pause: step('pause'),
  resume: step('resume', 'in_progress'),
  complete: step('complete', 'completed'),
  noShow: step('no-show', 'no_show'),
  cancel: step('cancel', 'cancelled'),
  requeue: step('requeue', 'scheduled', () => ({ requeuedAt: timeNow().toISOString() })),
  suggestFollowUp: step('suggest-follow-up'),
  assignDoctor: step('assign'),
  update: async (id: string, body: Body): Promise<Appointment> =>
    writtenAppointment(await apiClient.patch(path`/appointments/${id}`, body, { collection, itemId: id })),
  reschedule: async <Change extends { scheduledDate?: string }>(
    id: string,
    body: Change,
    shown?: Partial<Appointment>,
    known: Pick<PostOptions, 'decidedOn'> = {},
  ): Promise<Appointment> => {
    // The copy on this device may hold its start under both names.
    const { scheduledDate } = body;
    const localOnlyFields = { ...shown, ...(scheduledDate && { scheduledDate, startTime: scheduledDate }) };
    const options = { ...known, collection, operation: 'update', itemId: id, localOnlyFields } as const;
    return writtenAppointment(await apiClient.post(path`/appointments/${id}/reschedule`, body, options));
  },
  /** Makes the caller of a call-in booking a patient. */
  confirmPatient: async (id: string): Promise<Appointment> => {
    const options = { collection, operation: 'update', itemId: id } as const;
    const answer = await apiClient.post(path`/appointments/${id}/confirm-patient`, {}, options);
    const appointment = writtenAppointment(answer);
    // Some servers name the new patient beside the appointment only.
    const patientId = appointment.patientId || asText(recordOf(answer, 'patient')?.patientId);
    return { ...appointment, patientId };
  },
  delete: (id: string, options: Pick<PostOptions, 'decidedOn'> = {}): Promise<void> =>
    apiClient.delete(path`/appointments/${id}`, { ...options, collection, itemId: id }),
  deleteProvisional: (id: string): Promise<void> =>
    apiClient.delete(path`/appointments/${id}/provisional`, { collection, itemId: id }),
};
