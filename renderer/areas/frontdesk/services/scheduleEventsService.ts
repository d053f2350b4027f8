/*
 * Reads and changes calendar events and facility tasks. Lists go through readAsSent and come back
 * as pages; steps such as start, hold or accept all run through one helper, which patches an
 * address below the event and unwraps the event from the answer. Every write names the same
 * collection.
 */
import { apiClient, getBrowserTz } from '#core/http/apiClient';
import { expectPage, expectRecord, type Fields, type Page, recordOf } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { type ReadQuery, readAsSent } from '#core/session/facilityReads';

const collection = 'schedule-events';

/** An entry in a doctor's calendar, or a task of the facility. */
export interface ScheduleEvent {
  /**
   * All fields are optional and the rows are not normalised here, so callers must allow for either
   * identifier and for missing times.
   */
  _id?: string;
  id?: string;
  title?: string;
  status?: string;
  startTime?: string;
  endTime?: string;
  doctorId?: string;
  patientId?: string;
  [more: string]: unknown;
}

/**
 * An answer in which no record is found becomes an empty event instead of an error, so the result
 * of a write may lack even its identifier.
 */
const eventOf = (answer: unknown): ScheduleEvent => recordOf<ScheduleEvent>(answer, 'event') ?? {};

/**
 * The name is appended as it stands and must bring its own slash: "e1" with "/start" patches
 * /schedule-events/e1/start, and an empty name patches the event itself.
 */
const change = async (id: string, name: string, body: object): Promise<ScheduleEvent> =>
  eventOf(await apiClient.patch(`${path`/schedule-events/${id}`}${name}`, body, { collection, itemId: id }));

/**
 * The names are those under which an answer may carry its rows, since one reader serves events,
 * tasks and the agenda.
 */
const list =
  (address: string) =>
  async (query?: ReadQuery, signal?: AbortSignal): Promise<Page<ScheduleEvent>> =>
    expectPage<ScheduleEvent>(await readAsSent(address, query, signal), 'events', 'tasks', 'agenda');

/** Calendar events of doctors and the facility's tasks. */
export const scheduleEventsService = {
  create: async (body: ScheduleEvent): Promise<ScheduleEvent> =>
    eventOf(await apiClient.post('/schedule-events', body, { collection, operation: 'create' })),
  getDoctorList: list('/schedule-events/doctor/list'),
  getDoctorAgenda: list('/schedule-events/doctor/agenda'),
  /** By days and their hours, in `days`. */
  getDoctorTimeline: async (query?: ReadQuery, signal?: AbortSignal): Promise<Fields> =>
    expectRecord(await readAsSent('/schedule-events/doctor/timeline', query, signal)),
  // The browser's time zone comes first in the spread, so a tz in the query replaces it.
  getFacilityTasks: (query?: ReadQuery, signal?: AbortSignal) =>
    list('/schedule-events/facility/tasks')({ tz: getBrowserTz(), ...query }, signal),
  // Unlike the writes, this expects a record and does not fall back to an empty event.
  getById: async (id: string, signal?: AbortSignal): Promise<ScheduleEvent> =>
    expectRecord(
      await apiClient.get(path`/schedule-events/${id}`, undefined, { _noMerge: true, signal }),
      'event',
    ),

  update: (id: string, body: Partial<ScheduleEvent>) => change(id, '', body),
  delete: (id: string): Promise<void> =>
    apiClient.delete(path`/schedule-events/${id}`, { collection, itemId: id }),
  start: (id: string) => change(id, '/start', {}),
  hold: (id: string, body: { holdReason?: string } = {}) => change(id, '/hold', body),
  resume: (id: string) => change(id, '/resume', {}),
  complete: (id: string, body: { completedAt?: string; completionNotes?: string } = {}) =>
    change(id, '/complete', body),
  note: (id: string, body: { reason?: string } = {}) => change(id, '/note', body),
  // Sends only the id with an empty body, so no new time goes along.
  reschedule: (id: string) => change(id, '/reschedule', {}),
  requestReassignment: (id: string, body: { reason?: string } = {}) =>
    change(id, '/request-reassignment', body),
  snooze: (id: string, body: { snoozeUntil?: string } = {}) => change(id, '/snooze', body),
  decline: (id: string, body: { reason?: string } = {}) => change(id, '/decline', body),
  accept: (id: string) => change(id, '/accept', {}),
};
