import { apiClient, getBrowserTz } from '#core/http/apiClient';
import { path } from '#core/kit/paths';
import { type ReadQuery, readAsSent } from '#core/session/facilityReads';

const collection = 'schedule-events';

/** An entry in a doctor's calendar, or a task of the facility. */
export interface ScheduleEvent {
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

const change = (id: string, name: string, body: object): Promise<unknown> =>
  apiClient.patch(`${path`/schedule-events/${id}`}${name}`, body, { collection, itemId: id });

/** Calendar events of doctors and the facility's tasks. */
export const scheduleEventsService = {
  create: (body: ScheduleEvent): Promise<unknown> =>
    apiClient.post('/schedule-events', body, { collection, operation: 'create' }),
  getDoctorList: (query?: ReadQuery, signal?: AbortSignal): Promise<unknown> =>
    readAsSent('/schedule-events/doctor/list', query, signal),
  getDoctorAgenda: (query?: ReadQuery, signal?: AbortSignal): Promise<unknown> =>
    readAsSent('/schedule-events/doctor/agenda', query, signal),
  getDoctorTimeline: (query?: ReadQuery, signal?: AbortSignal): Promise<unknown> =>
    readAsSent('/schedule-events/doctor/timeline', query, signal),
  getFacilityTasks: (query?: ReadQuery, signal?: AbortSignal): Promise<unknown> =>
    readAsSent('/schedule-events/facility/tasks', { tz: getBrowserTz(), ...query }, signal),
  getById: (id: string, signal?: AbortSignal): Promise<unknown> =>
    apiClient.get(path`/schedule-events/${id}`, undefined, { _noMerge: true, signal }),

  update: (id: string, body: Partial<ScheduleEvent>) => change(id, '', body),
  delete: (id: string): Promise<unknown> =>
    apiClient.delete(path`/schedule-events/${id}`, { collection, itemId: id }),
  start: (id: string) => change(id, '/start', {}),
  hold: (id: string, body: { holdReason?: string } = {}) => change(id, '/hold', body),
  resume: (id: string) => change(id, '/resume', {}),
  complete: (id: string, body: { completedAt?: string; completionNotes?: string } = {}) =>
    change(id, '/complete', body),
  note: (id: string, body: { reason?: string } = {}) => change(id, '/note', body),
  reschedule: (id: string) => change(id, '/reschedule', {}),
  requestReassignment: (id: string, body: { reason?: string } = {}) =>
    change(id, '/request-reassignment', body),
  snooze: (id: string, body: { snoozeUntil?: string } = {}) => change(id, '/snooze', body),
  decline: (id: string, body: { reason?: string } = {}) => change(id, '/decline', body),
  accept: (id: string) => change(id, '/accept', {}),
};
