import { apiClient } from '#core/http/apiClient';
import { expectPage, expectRecord, type Fields, type Page } from '#core/kit/answers';
import { path } from '#core/kit/paths';

/** An examination that another facility ordered here. No field is certain. */
export interface RadiologyPortalItem extends Fields {
  itemId?: string;
  /** The other facility's order to which it belongs. */
  orderId?: string;
  patientName?: string;
  /** Shown as the patient's number. */
  patientId?: string;
  requestNumber?: string;
  modality?: string;
  priority?: string;
  status?: string;
  itemStatus?: string;
  scheduledAt?: string;
  assignedTechnologistId?: string;
  assignedTechnologistName?: string;
  roomLabel?: string;
  patientInstructions?: string;
  notes?: string;
  referringDoctorName?: string;
  verifiedBy?: string;
  resultedAt?: string;
  isCritical?: boolean;
  criticalAcknowledged?: boolean;
  dispatched?: boolean;
  findings?: string;
  impression?: string;
  recommendations?: string;
  /** "CRITICAL", "A" for abnormal; anything else is normal. */
  resultFlag?: string;
  studyInstanceUid?: string;
  timeline?: { status?: string; at?: string; note?: string }[];
}

export interface PortalBooking {
  itemId: string;
  scheduledAt: string;
  assignedTechnologistId?: string;
  roomLabel?: string;
  patientInstructions?: string;
}

export interface PortalResult {
  findings: string;
  resultStatus: string;
  impression?: string;
  recommendations?: string;
  studyInstanceUid?: string;
}

/** Something that happened to an examination of another facility. */
export interface PortalAuditEvent extends Fields {
  id?: string;
  at?: string;
  status?: string;
  note?: string;
  requestNumber?: string;
  patientName?: string;
}

const PORTAL = '/external-diagnostics/portal';
const REQUESTS = 'radiology-portal-requests';
const APPOINTMENTS = 'radiology-portal-appointments';
const RESULTS = 'radiology-portal-results';

type Query = Readonly<Record<string, unknown>>;

const list = async <T = RadiologyPortalItem>(
  name: string,
  query?: Query,
  signal?: AbortSignal,
): Promise<Page<T>> =>
  expectPage<T>(await apiClient.get(`${PORTAL}/${name}`, query, { _noMerge: true, signal }), 'items');

const change = (
  collection: string,
  itemId: string,
  address: string,
  body: object,
  localOnlyFields?: Fields,
): Promise<unknown> => apiClient.patch(PORTAL + address, body, { collection, itemId, localOnlyFields });

/** These act on an examination that exists, whatever their method says. */
const act = (itemId: string, address: string, body: object, collection = RESULTS): Promise<unknown> =>
  apiClient.post(PORTAL + address, body, { collection, itemId, operation: 'update' });

/** The imaging that other facilities order from this one. */
export const radiologyPortalService = {
  listPortalRequests: (query?: Query, signal?: AbortSignal) => list('requests', query, signal),
  getPortalRequest: async (itemId: string, signal?: AbortSignal): Promise<RadiologyPortalItem> =>
    expectRecord<RadiologyPortalItem>(
      await apiClient.get(PORTAL + path`/requests/${itemId}`, undefined, { signal }),
    ),
  acceptPortalRequest: (itemId: string) => change(REQUESTS, itemId, path`/requests/${itemId}/accept`, {}),
  rejectPortalRequest: (itemId: string, reason?: string) =>
    change(REQUESTS, itemId, path`/requests/${itemId}/reject`, { reason }),
  schedulePortalRequest: (booking: PortalBooking) =>
    act(booking.itemId, '/requests/schedule', booking, REQUESTS),

  listPortalAppointments: (query?: Query, signal?: AbortSignal) => list('appointments', query, signal),
  cancelPortalAppointment: (itemId: string, reason?: string) =>
    change(APPOINTMENTS, itemId, path`/appointments/${itemId}/cancel`, { reason }),
  markPortalNoShow: (itemId: string) =>
    change(APPOINTMENTS, itemId, path`/appointments/${itemId}/no-show`, {}),
  reschedulePortalAppointment: (itemId: string, scheduledAt: string) =>
    change(APPOINTMENTS, itemId, path`/appointments/${itemId}/reschedule`, { scheduledAt }),
  /** The patient has come: the examination is under way from here on. */
  completePortalAppointment: (itemId: string) =>
    change(APPOINTMENTS, itemId, path`/appointments/${itemId}/complete`, {}),

  listPortalResults: (query?: Query, signal?: AbortSignal) => list('results', query, signal),
  submitPortalResult: (itemId: string, result: PortalResult) =>
    act(itemId, path`/results/${itemId}/submit`, result),
  dispatchPortalResult: (itemId: string, details: Fields) =>
    act(itemId, path`/results/${itemId}/dispatch`, details),
  notifyPortalCritical: (itemId: string, details: Fields = {}) =>
    act(itemId, path`/results/${itemId}/notify-critical`, details),

  getPortalWorkload: async (signal?: AbortSignal): Promise<Fields> =>
    expectRecord(await apiClient.get(`${PORTAL}/workload`, undefined, { signal })),
  listPortalAuditEvents: async (days?: number, signal?: AbortSignal): Promise<PortalAuditEvent[]> =>
    (await list<PortalAuditEvent>('audit/events', days ? { days } : undefined, signal)).rows,
};
