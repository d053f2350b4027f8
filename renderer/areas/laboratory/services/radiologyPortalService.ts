/*
 * Reads and changes the imaging that other facilities order here, through three server lists that
 * are each kept on this device under a collection of their own. Lists are read through one helper,
 * and a single examination falls back to the kept lists when there is no connection. Changes to an
 * examination go out as a PATCH or a POST that names its collection and item and carries, apart
 * from the body, the fields that the device's copy takes on. Where the caller passes the
 * appointment as it knew it, the change also carries that as the state on which it was decided.
 */
import { localCache } from '#core/cache/localCache';
import { isOfflineError } from '#core/http/ApiError';
import { apiClient } from '#core/http/apiClient';
import { noteDeviceAnswer } from '#core/http/deviceAnswers';
import {
  asText,
  expectList,
  expectPage,
  expectRecord,
  type Fields,
  firstOf,
  type Page,
} from '#core/kit/answers';
import { timeNow } from '#core/kit/dates';
import { path } from '#core/kit/paths';
import { appointmentKnown, type KnownAppointment } from './imagingRequestsService';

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
  /**
   * Submitting a result sets it on the device together with `status`, so that the two agree.
   */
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
  /**
   * True on this device once notifyPortalCritical is called, and false again with the next
   * submitted report.
   */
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
  /**
   * It travels in the body too, because the address for scheduling names no examination.
   */
  itemId: string;
  scheduledAt: string;
  assignedTechnologistId?: string;
  roomLabel?: string;
  patientInstructions?: string;
}

export interface PortalResult {
  findings: string;
  /**
   * "critical" gives the flag "CRITICAL" and "abnormal" gives "A"; any other text gives "N".
   */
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
/** Under these names the lists are kept; an examination is furthest in the first that has it. */
export const PORTAL_LISTS = { results: RESULTS, appointments: APPOINTMENTS, requests: REQUESTS } as const;

type Query = Readonly<Record<string, unknown>>;

/**
 * The name is both the last part of the address and the key of the collection: "results" is read
 * from /external-diagnostics/portal/results and kept as radiology-portal-results. A key of
 * PORTAL_LISTS can't be renamed without changing the address.
 */
const list = async (
  name: keyof typeof PORTAL_LISTS,
  query?: Query,
  signal?: AbortSignal,
): Promise<Page<RadiologyPortalItem>> =>
  expectPage<RadiologyPortalItem>(
    await apiClient.get(`${PORTAL}/${name}`, query, { collection: PORTAL_LISTS[name], signal }),
    'items',
  );

/** What the lists of this device hold of an examination that was never opened by itself. */
function listedHere(itemId: string): RadiologyPortalItem | undefined {
  // Rows may carry their id under any of three names, and upper or lower case makes no difference.
  const isIt = ({ id, _id, itemId: own }: RadiologyPortalItem) =>
    asText(firstOf(id, _id, own)).toLowerCase() === itemId.toLowerCase();
  // The order of PORTAL_LISTS matters here. An examination that is kept both as a request and as a
  // result is returned as the result, which is further along.
  for (const collection of Object.values(PORTAL_LISTS)) {
    const item = localCache.getCollection<RadiologyPortalItem>(collection).find(isIt);
    if (item) return item;
  }
  return undefined;
}

async function getPortalRequest(itemId: string, signal?: AbortSignal): Promise<RadiologyPortalItem> {
  try {
    return expectRecord(await apiClient.get(PORTAL + path`/requests/${itemId}`, undefined, { signal }));
  } catch (error) {
    // Only a missing connection leads to the kept lists. A refusal by the server is thrown on even
    // if a copy exists, and so is the failure of a read that the caller has aborted.
    const item = isOfflineError(error) && !signal?.aborted ? listedHere(itemId) : undefined;
    if (!item) throw error;
    noteDeviceAnswer(item);
    return item;
  }
}

/**
 * Undefined without `known`, and then the change carries no earlier state to compare. `next` joins
 * the new status with what is sent: moving an appointment gives { status: 'scheduled', scheduledAt
 * }.
 */
const decidedAt = (itemId: string, next: KnownAppointment, known?: KnownAppointment) =>
  known && appointmentKnown(PORTAL + path`/requests/${itemId}`, known, next);

/**
 * The status is kept out of the body, since the address already says what happens. Cancelling
 * sends { reason } and gives only the device's copy the status "cancelled".
 */
const change = (
  collection: string,
  itemId: string,
  address: string,
  body: object,
  status: string,
  known?: KnownAppointment,
): Promise<unknown> =>
  apiClient.patch(PORTAL + address, body, {
    collection,
    itemId,
    localOnlyFields: { status },
    decidedOn: decidedAt(itemId, { status, ...body }, known),
  });

/** These act on an examination that exists, whatever their method says. */
const act = (
  itemId: string,
  address: string,
  body: object,
  localOnlyFields: Fields,
  collection: string = RESULTS,
  known?: KnownAppointment,
): Promise<unknown> =>
  apiClient.post(PORTAL + address, body, {
    collection,
    itemId,
    operation: 'update',
    localOnlyFields,
    decidedOn: decidedAt(itemId, { ...localOnlyFields, ...body }, known),
  });

/** The imaging that other facilities order from this one. */
export const radiologyPortalService = {
  listPortalRequests: (query?: Query, signal?: AbortSignal) => list('requests', query, signal),
  getPortalRequest,
  // Takes no `known`, so nothing is compared with an earlier appointment.
  acceptPortalRequest: (itemId: string) =>
    change(REQUESTS, itemId, path`/requests/${itemId}/accept`, {}, 'accepted'),
  rejectPortalRequest: (itemId: string, reason?: string) =>
    change(REQUESTS, itemId, path`/requests/${itemId}/reject`, { reason }, 'rejected'),
  // Filed with the requests and not the appointments, so the request that is already listed turns
  // to "scheduled" there, also while the change waits.
  schedulePortalRequest: (booking: PortalBooking, known?: KnownAppointment) =>
    act(booking.itemId, '/requests/schedule', booking, { status: 'scheduled' }, REQUESTS, known),

  listPortalAppointments: (query?: Query, signal?: AbortSignal) => list('appointments', query, signal),
  // Pass `known` wherever the decision rests on an appointment somebody has seen, as it may have
  // changed since.
  cancelPortalAppointment: (itemId: string, reason?: string, known?: KnownAppointment) =>
    change(APPOINTMENTS, itemId, path`/appointments/${itemId}/cancel`, { reason }, 'cancelled', known),
  markPortalNoShow: (itemId: string, known?: KnownAppointment) =>
    change(APPOINTMENTS, itemId, path`/appointments/${itemId}/no-show`, {}, 'no_show', known),
  // With `known`, the move is refused if the examination has gone on meanwhile, for example from
  // "scheduled" to "in_progress". The caller has to handle that rejection.
  reschedulePortalAppointment: (itemId: string, scheduledAt: string, known?: KnownAppointment) =>
    change(
      APPOINTMENTS,
      itemId,
      path`/appointments/${itemId}/reschedule`,
      { scheduledAt },
      'scheduled',
      known,
    ),
  /** The patient has come: the examination is under way from here on. */
  completePortalAppointment: (itemId: string, pregnancyAnswer?: string) =>
    change(
      APPOINTMENTS,
      itemId,
      path`/appointments/${itemId}/complete`,
      pregnancyAnswer ? { pregnancyAnswer } : {},
      'in_progress',
    ),

  listPortalResults: (query?: Query, signal?: AbortSignal) => list('results', query, signal),
  // Serves for the first report and for each amendment. It is filed with the results, so an
  // examination that was in progress stands there as "resulted" even before the server has the
  // report.
  submitPortalResult: (itemId: string, result: PortalResult) =>
    act(itemId, path`/results/${itemId}/submit`, result, {
      status: 'resulted',
      itemStatus: 'resulted',
      resultedAt: timeNow().toISOString(),
      // An amended report leaves again.
      dispatched: false,
      criticalAcknowledged: false,
      resultFlag: { critical: 'CRITICAL', abnormal: 'A' }[result.resultStatus] ?? 'N',
    }),
  // Holds for the report as it stands: submitting again sets `dispatched` back, and this has to be
  // called once more.
  dispatchPortalResult: (itemId: string, details: Fields) =>
    act(itemId, path`/results/${itemId}/dispatch`, details, { dispatched: true }),
  // Like dispatching, it has to be repeated after an amendment, because that clears the
  // acknowledgement.
  notifyPortalCritical: (itemId: string, details: Fields = {}) =>
    act(itemId, path`/results/${itemId}/notify-critical`, details, { criticalAcknowledged: true }),

  getPortalWorkload: async (signal?: AbortSignal): Promise<Fields> =>
    expectRecord(await apiClient.get(`${PORTAL}/workload`, undefined, { signal })),
  // Without `days`, or with 0, no span is sent and the choice is left to the server.
  listPortalAuditEvents: async (days?: number, signal?: AbortSignal): Promise<PortalAuditEvent[]> =>
    expectList<PortalAuditEvent>(
      await apiClient.get(`${PORTAL}/audit/events`, days ? { days } : undefined, { _noMerge: true, signal }),
    ),
};
