import { localCache } from '#core/cache/localCache';
import { getUserDisplayName } from '#core/display/names';
import { emitDataChanged } from '#core/events/dataChanged';
import { apiClient, type PostOptions, type WriteOptions } from '#core/http/apiClient';
import { asOwnCopy, noteDeviceAnswer } from '#core/http/deviceAnswers';
import { serverNow } from '#core/http/serverTime';
import { waitingWrites } from '#core/http/waitingWrites';
import {
  asText,
  expectRecord,
  type Fields,
  isRecord,
  listOf,
  type Page,
  recordOrNone,
  writtenRecord,
} from '#core/kit/answers';
import { fillPath } from '#core/kit/paths';
import type { ReadRecord } from '#core/kit/records';
import { db, isRefused, promptly } from '#core/offline/database';
import { type ReadQuery, readAsSent, readOfFacility } from '#core/session/facilityReads';
import { getFacilityScope } from '#core/session/requestScope';
import { getCurrentUser } from '#core/session/sessionUser';
import { BOOKING_STATE_MACHINE, type BookingStateMachine } from './bookingStates';
import { START_NAMES, type TheatreBooking, type TheatreMoment, theatreBookingOf } from './theatreBooking';
import {
  type AnaesthesiaRecord,
  anaesthesiaOf,
  boardEntryOf,
  type ChecklistItem,
  type ChecklistPhaseRecord,
  chargeOf,
  checklistPhaseOf,
  countOf,
  type EmergencySlotResult,
  emergencySlotOf,
  type ImplantRecord,
  implantOf,
  type OperationPhoto,
  type OperativeNote,
  operationPhotoOf,
  operativeNoteOf,
  type PostOpOrder,
  type PreferenceCard,
  type PublishedReport,
  postOpOrderOf,
  preferenceCardOf,
  publishedReportOf,
  type RecoveryRecord,
  recoveryObservationOf,
  recoveryOf,
  type SpecimenRecord,
  type SurgicalCount,
  specimenOf,
  type TheatreCharge,
  type TheatreRecord,
  type TheatreSession,
  type TheatreStatusBoard,
  type TheatreUtilizationSummary,
  theatreOf,
  theatreSessionOf,
  utilizationOf,
} from './theatreRecords';
import { THEATRE_ROUTES as at } from './theatreRoutes';

export type { TheatreBooking } from './theatreBooking';

export const THEATRES = 'theatres';
export const BOOKINGS = 'theatreBookings';
/** What belongs to a booking has a name of its own on this device, or it would stand among the bookings. */
export const PARTS = {
  checklist: 'theatreChecklists',
  anaesthesia: 'theatreAnaesthesia',
  counts: 'theatreCounts',
  notes: 'theatreNotes',
  orders: 'theatreOrders',
  implants: 'theatreImplants',
  specimens: 'theatreSpecimens',
  photos: 'theatrePhotos',
  report: 'theatreReports',
  recovery: 'theatreRecovery',
  charge: 'theatreCharges',
} as const;
export const OBSERVATIONS = 'theatreObservations';
const SESSIONS = 'theatreSessions';
const CARDS = 'preferenceCards';

/** What a change of a booking says, besides the state that it moves to. */
export interface BookingStatusChange {
  status: string;
  cancelledReason?: string;
  postponedReason?: string;
  cancellationCode?: string;
  cancellationSource?: string;
  outcome?: string;
  postOpBedId?: string;
  postOpDestination?: string;
  keepSameBed?: boolean;
  /** When it was pressed: what waits on this device arrives later. */
  actualStartTime?: string;
  actualEndTime?: string;
}

/** A change of a booking is also one of the theatres' day: each open view of it looks again. */
async function changing<T>(work: Promise<T>, ...more: string[]): Promise<T> {
  try {
    return await work;
  } finally {
    emitDataChanged([BOOKINGS, ...more], 'update');
  }
}

const ofBooking = (id: string, more: WriteOptions = {}): PostOptions => ({
  collection: BOOKINGS,
  itemId: id,
  operation: 'update',
  ...more,
});

const change = async (route: string, id: string, body: object, more?: WriteOptions) =>
  theatreBookingOf.written(await changing(apiClient.patch(fillPath(route, id), body, ofBooking(id, more))));

/**
 * What an act rests on: a colleague may have cancelled the operation since. `isOfTime` for what is decided about its
 * time: they may have given it another one.
 */
const decidedOn = (booking: TheatreBooking | undefined, isOfTime = false): WriteOptions =>
  booking
    ? {
        decidedOn: {
          read: fillPath(at.booking, booking._id),
          facts: {
            'the state of the operation': [booking.status, 'status'],
            ...(isOfTime && { 'planned for': [booking.scheduledStart, ...START_NAMES] }),
          },
        },
      }
    : {};

/**
 * What was written here of a part and waits. It is the whole of it where the operation has come to this state here: nobody
 * else can have written any.
 */
async function waitingParts(id: string, collection: string): Promise<{ rows: Fields[]; isWhole: boolean }> {
  const { changes, byRecord } = await waitingWrites();
  const made = changes.filter(
    each =>
      each.kind === 'new' &&
      !each.refused &&
      each.collection === collection &&
      (each.owners.includes(id) || [each.fields.bookingId, each.fields.theatreBookingId].includes(id)),
  );
  const rows = made.map(each => {
    const later = (byRecord.get(each.id) ?? []).filter(({ kind, refused }) => kind === 'changed' && !refused);
    return Object.assign({}, each.fields, ...later.map(({ fields }) => fields)) as Fields;
  });
  const needed = AFTERWARDS.includes(collection) ? 'completed' : 'in_progress';
  const isWhole = (byRecord.get(id) ?? []).some(
    ({ fields, refused }) => !refused && fields.status === needed,
  );
  return { rows, isWhole };
}

const AFTERWARDS: readonly string[] = [PARTS.recovery, PARTS.charge];
/** May be written down before an operation begins. */
const BEFORE: readonly string[] = [PARTS.checklist, PARTS.counts];

async function partsOf<Found extends ReadRecord>(
  reader: ((record: Fields) => Found) & { list: (answer: unknown) => Found[] },
  route: string,
  id: string,
  collection: string,
  signal?: AbortSignal,
): Promise<Found[]> {
  try {
    return reader.list(await apiClient.get(fillPath(route, id), undefined, { collection, signal }));
  } catch (error) {
    const { rows, isWhole } = await waitingParts(id, collection);
    if (!isWhole || BEFORE.includes(collection)) throw error;
    return asOwnCopy(rows.map(reader));
  }
}

const add = (route: string, id: string, body: object, collection: string, more?: PostOptions) =>
  changing(
    apiClient.post(fillPath(route, id), body, { collection, operation: 'create', ...more }),
    collection,
  );

const alter = (route: string, id: string, body: object, collection: string, more?: WriteOptions) =>
  changing(apiClient.patch(fillPath(route, id), body, { collection, itemId: id, ...more }), collection);

/** The one record of its kind that an operation has, or null. */
async function onePart<Found extends ReadRecord>(
  reader: ((record: Fields) => Found) & { oneOrNone: (answer: unknown) => Found | undefined },
  route: string,
  id: string,
  collection: string,
  signal?: AbortSignal,
): Promise<Found | null> {
  try {
    const answer = await apiClient.get(fillPath(route, id), undefined, { collection, signal });
    const found = reader.oneOrNone(answer);
    if (found?._id) return found;
  } catch (error) {
    const { rows, isWhole } = await waitingParts(id, collection);
    if (rows.length === 0 && !isWhole) throw error;
    noteDeviceAnswer({ _onlyOwn: true });
    return rows.length > 0 ? reader(rows.at(-1)!) : null;
  }
  const newest = (await waitingParts(id, collection)).rows.at(-1);
  return newest ? reader(newest) : null;
}

/** One note may come alone. */
const noteReader = Object.assign((note: Fields) => operativeNoteOf(note), {
  list: (answer: unknown): OperativeNote[] => {
    const inner = isRecord(answer) && isRecord(answer.data) ? answer.data : answer;
    if (isRecord(inner) && (inner._id || inner.id)) return [operativeNoteOf(inner)];
    return operativeNoteOf.list(answer ?? []);
  },
});

/** A photo is no record of its own: only the queue itself tells which one is being deleted. */
async function leavingPhotos(): Promise<Set<string | null | undefined>> {
  const found = db.syncQueue
    .filter(row => row.collection === PARTS.photos && row.operation === 'delete' && !isRefused(row))
    .toArray();
  const rows = await promptly(found).catch(() => []);
  return new Set(rows.map(({ itemId }) => itemId));
}

const photosIn = (answer: unknown): OperationPhoto[] | undefined => {
  const inner = isRecord(answer) && answer.data !== undefined ? answer.data : answer;
  return Array.isArray(inner) ? inner.filter(isRecord).map(operationPhotoOf) : undefined;
};

/** Operating theatres, their bookings, and all that is written down about an operation. */
export const operatingTheatresService = {
  // Theatres and their day
  getTheatres: async (params: ReadQuery = {}, signal?: AbortSignal): Promise<TheatreRecord[]> =>
    theatreOf.list(await readOfFacility(at.theatres, params, { collection: THEATRES, signal })),
  getStatusBoard: async (signal?: AbortSignal): Promise<TheatreStatusBoard> => {
    const answer = expectRecord(await readAsSent(at.board, {}, signal));
    return {
      theatres: listOf(answer, 'theatres').map(boardEntryOf),
      allTheatresOccupied: answer.allTheatresOccupied === true,
    };
  },
  getTheatreById: async (id: string, signal?: AbortSignal): Promise<TheatreRecord> =>
    theatreOf.one(await apiClient.get(fillPath(at.theatre, id), undefined, { collection: THEATRES, signal })),
  createTheatre: async (theatre: object): Promise<TheatreRecord> =>
    theatreOf.written(
      await changing(
        apiClient.post(at.theatres, { ...getFacilityScope(), ...theatre }, { collection: THEATRES }),
        THEATRES,
      ),
    ),
  updateTheatre: async (id: string, changes: object): Promise<TheatreRecord> =>
    theatreOf.written(await alter(at.theatre, id, changes, THEATRES)),
  deleteTheatre: (id: string): Promise<unknown> =>
    changing(apiClient.delete(fillPath(at.theatre, id), { collection: THEATRES, itemId: id }), THEATRES),

  // Bookings and requests
  getBookings: async (params: ReadQuery = {}, signal?: AbortSignal): Promise<TheatreBooking[]> =>
    theatreBookingOf.list(await readAsSent(at.bookings, params, signal)),
  getBookingsPaged: async (params: ReadQuery = {}, signal?: AbortSignal): Promise<Page<TheatreBooking>> =>
    theatreBookingOf.page(await readAsSent(at.search, params, signal)),
  /**
   * All of one patient, who may have two identifiers on this device. Without a connection those count too that other
   * screens have seen.
   */
  getBookingsOfPatient: async (
    patientId: string,
    signal?: AbortSignal,
    ids: readonly string[] = [patientId],
  ): Promise<TheatreBooking[]> => {
    const answer = await readAsSent(at.search, { patientId, limit: 100, sort: 'desc' }, signal);
    if (!isRecord(answer) || !answer._offlineCache) return theatreBookingOf.list(answer);
    const found = listOf(answer, 'bookings').map(theatreBookingOf);
    const known = new Set(found.map(each => each._id));
    const others = localCache.getCollection(BOOKINGS).map(theatreBookingOf);
    return [...found, ...others.filter(each => ids.includes(each.patientId) && !known.has(each._id))];
  },
  getBookingById: async (id: string, signal?: AbortSignal): Promise<TheatreBooking> =>
    theatreBookingOf.one(
      await apiClient.get(fillPath(at.booking, id), undefined, { collection: BOOKINGS, signal }),
    ),
  /** A theatre is taken or it is not: this and all that gives one needs the server's answer. */
  createBooking: async (booking: object): Promise<TheatreBooking> =>
    theatreBookingOf.written(
      await changing(apiClient.post(at.bookings, booking, { collection: BOOKINGS, noOffline: true })),
    ),
  emergencyBook: async (booking: object): Promise<EmergencySlotResult> =>
    emergencySlotOf(
      writtenRecord(
        await changing(
          apiClient.post(at.emergency, booking, { collection: BOOKINGS, noOffline: true }),
          THEATRES,
          'beds',
          'allocations',
          'wards',
        ),
      ),
    ),
  /** `conflictWarning` says what else is planned for that time. */
  requestBooking: async (request: object): Promise<{ booking: TheatreBooking; conflictWarning: string }> => {
    const answer = await changing(
      apiClient.post(at.requests, request, { collection: BOOKINGS, noOffline: true }),
    );
    const warning = [writtenRecord<Fields>(answer), isRecord(answer) ? answer : {}].find(
      each => each.conflictWarning,
    );
    return {
      booking: theatreBookingOf.written(answer),
      conflictWarning: asText(warning?.conflictWarning),
    };
  },
  reviewBooking: (id: string, body: { reviewNote?: string } = {}) =>
    change(at.review, id, body, { localOnlyFields: { status: 'under_review' } }),
  approveBooking: (id: string, theatreId?: string) =>
    changing(change(at.approve, id, theatreId ? { theatreId } : {}, { noOffline: true }), 'beds'),
  rejectBooking: (id: string, body: { reason: string }) =>
    change(at.reject, id, body, {
      localOnlyFields: { status: 'cancelled', cancelledReason: body.reason, cancellationSource: 'facility' },
    }),
  /** `known` is the booking as its author saw it: where it has moved on since, they are asked. */
  updateBookingStatus: (id: string, body: BookingStatusChange, known?: TheatreBooking) => {
    const isEnd = ['completed', 'aborted'].includes(body.status);
    const sent = isEnd ? { actualEndTime: serverNow().toISOString(), ...body } : body;
    const work = change(at.status, id, sent, {
      ...decidedOn(known, ['cancelled', 'postponed'].includes(body.status)),
      // A bed that somebody else got meanwhile would leave the patient without one.
      noOffline: Boolean(body.postOpBedId),
    });
    return body.status === 'completed' ? changing(work, 'beds', 'allocations', 'wards') : work;
  },
  setPreOpReadiness: (id: string, body: { ready: true; checks: Record<string, boolean> }) =>
    change(at.readiness, id, body, {
      localOnlyFields: { nursePreOpReady: true, nursePreOpByName: getUserDisplayName(getCurrentUser()) },
    }),
  /** `lists` are the assistants and nurses as they were shown: whom a colleague has added since stays. */
  updateBookingStaff: (id: string, body: object, lists?: WriteOptions['lists']) =>
    change(at.staff, id, body, { lists }),
  rescheduleBooking: (
    id: string,
    body: { scheduledStart: string; durationMinutes: number; theatreId?: string },
    known?: TheatreBooking,
  ) => change(at.reschedule, id, body, { ...decidedOn(known, true), noOffline: true }),
  setConsent: (id: string, consentObtained: boolean) => change(at.consent, id, { consentObtained }),
  updateTimestamps: (id: string, stamps: Partial<Record<TheatreMoment, string>>) =>
    change(at.timestamps, id, stamps),
  /** `noOffline` where something else hangs on it: a cancellation that waits would come as a surprise. */
  cancelBooking: (id: string, reason?: string, more: WriteOptions = {}): Promise<unknown> =>
    changing(
      apiClient.delete(
        fillPath(at.booking, id),
        { collection: BOOKINGS, itemId: id, ...more },
        reason ? { reason } : undefined,
      ),
    ),
  /** The server's own rules; those that are built in until it has answered. */
  getStateMachine: async (signal?: AbortSignal): Promise<BookingStateMachine> => {
    const answer = expectRecord(await readAsSent(at.stateMachine, {}, signal));
    if (!isRecord(answer.transitions)) return BOOKING_STATE_MACHINE;
    const lists = Object.entries(answer.transitions).map(([from, to]) => [
      from,
      Array.isArray(to) ? to.map(asText) : [],
    ]);
    const terminal = Array.isArray(answer.terminal)
      ? answer.terminal.map(asText)
      : BOOKING_STATE_MACHINE.terminal;
    return { transitions: Object.fromEntries(lists), terminal };
  },
  getUtilizationReport: async (
    params: ReadQuery = {},
    signal?: AbortSignal,
  ): Promise<TheatreUtilizationSummary> =>
    utilizationOf(expectRecord(await readAsSent(at.utilization, params, signal))),

  // Safety checklist
  getChecklist: (id: string, signal?: AbortSignal): Promise<ChecklistPhaseRecord[]> =>
    partsOf(checklistPhaseOf, at.checklist, id, PARTS.checklist, signal),
  /** Those that were completed here and are not sent yet, where nobody knows the others. */
  getOwnChecklist: async (id: string): Promise<ChecklistPhaseRecord[]> =>
    (await waitingParts(id, PARTS.checklist)).rows.map(checklistPhaseOf),
  completeChecklistPhase: (
    id: string,
    body: { phase: string; items: ChecklistItem[]; notes?: string; completedAt?: string },
    shows: Fields = {},
  ) => add(at.checklist, id, body, PARTS.checklist, { localOnlyFields: shows }),

  // Recovery
  admitToRecovery: async (body: {
    bookingId: string;
    patientId?: string;
    postOpDestination: string;
  }): Promise<RecoveryRecord> =>
    recoveryOf.written(
      await changing(
        apiClient.post(
          at.newRecovery,
          { admittedAt: serverNow().toISOString(), ...body },
          {
            collection: PARTS.recovery,
            // Another unit has to know at once that somebody comes.
            noOffline: ['ICU', 'HDU', 'WARD'].includes(body.postOpDestination),
          },
        ),
        PARTS.recovery,
      ),
    ),
  getActiveRecovery: async (facilityId?: string, signal?: AbortSignal): Promise<RecoveryRecord[]> =>
    recoveryOf.list(
      await apiClient.get(at.activeRecovery, facilityId ? { facilityId } : undefined, {
        _noMerge: true,
        signal,
      }),
    ),
  getRecoveryByBooking: async (id: string, signal?: AbortSignal): Promise<RecoveryRecord | null> => {
    const found = await onePart(recoveryOf, at.recovery, id, PARTS.recovery, signal);
    if (!found) return null;
    const { changes } = await waitingWrites();
    const waiting = changes.filter(
      each => each.kind === 'new' && each.collection === OBSERVATIONS && each.owners.includes(found._id),
    );
    return {
      ...found,
      observations: [...found.observations, ...waiting.map(({ fields }) => recoveryObservationOf(fields))],
    };
  },
  /** `known` is what the screen showed: whoever got worse since stays until somebody has seen it. */
  dischargeRecovery: (
    recoveryId: string,
    body: object = {},
    known?: { bookingId: string; observations: number },
  ) =>
    alter(at.leaveRecovery, recoveryId, body, PARTS.recovery, {
      decidedOn: known && {
        read: fillPath(at.recovery, known.bookingId),
        facts: { observations: [known.observations, 'observations.length'] },
      },
      localOnlyFields: { status: 'discharged', dischargedAt: serverNow().toISOString() },
    }),
  addRecoveryObservation: (recoveryId: string, body: object) =>
    add(at.observations, recoveryId, body, OBSERVATIONS),

  // Anaesthesia
  createAnaesthesiaRecord: (id: string, body: object) => add(at.anaesthesia, id, body, PARTS.anaesthesia),
  getAnaesthesiaByBooking: (id: string, signal?: AbortSignal): Promise<AnaesthesiaRecord | null> =>
    onePart(anaesthesiaOf, at.anaesthesia, id, PARTS.anaesthesia, signal),
  /** `lists` holds the agents as they were shown. */
  updateAnaesthesiaRecord: (
    id: string,
    body: object,
    { recordId, lists }: { recordId?: string; lists?: WriteOptions['lists'] } = {},
  ) => alter(at.anaesthesia, id, body, PARTS.anaesthesia, { itemId: recordId ?? id, lists }),

  // Counts, notes, orders
  recordCount: (id: string, body: object) => add(at.counts, id, body, PARTS.counts),
  getCountsByBooking: (id: string, signal?: AbortSignal): Promise<SurgicalCount[]> =>
    partsOf(countOf, at.counts, id, PARTS.counts, signal),
  createOperativeNote: (id: string, body: object) => add(at.operativeNote, id, body, PARTS.notes),
  getOperativeNoteByBooking: (id: string, signal?: AbortSignal): Promise<OperativeNote[]> =>
    partsOf(noteReader, at.operativeNote, id, PARTS.notes, signal),
  createPostOpOrder: (id: string, body: object) => add(at.postOpOrders, id, body, PARTS.orders),
  getPostOpOrders: (id: string, signal?: AbortSignal): Promise<PostOpOrder[]> =>
    partsOf(postOpOrderOf, at.postOpOrders, id, PARTS.orders, signal),
  updatePostOpOrderStatus: (orderId: string, status: string) =>
    alter(at.postOpOrderStatus, orderId, { status }, PARTS.orders),

  // Implants and specimens
  recordImplant: (id: string, body: object) => add(at.implants, id, body, PARTS.implants),
  getImplantsByBooking: (id: string, signal?: AbortSignal): Promise<ImplantRecord[]> =>
    partsOf(implantOf, at.implants, id, PARTS.implants, signal),
  updateImplant: (implantId: string, body: object) => alter(at.implant, implantId, body, PARTS.implants),
  deleteImplant: (implantId: string): Promise<unknown> =>
    changing(
      apiClient.delete(fillPath(at.implant, implantId), { collection: PARTS.implants, itemId: implantId }),
      PARTS.implants,
    ),
  recordSpecimen: (id: string, body: object) => add(at.specimens, id, body, PARTS.specimens),
  getSpecimensByBooking: (id: string, signal?: AbortSignal): Promise<SpecimenRecord[]> =>
    partsOf(specimenOf, at.specimens, id, PARTS.specimens, signal),
  updateSpecimenStatus: (specimenId: string, status: string) =>
    alter(at.specimenStatus, specimenId, { status }, PARTS.specimens),

  // Charge
  generateCharge: (id: string, body: object = {}) => add(at.charges, id, body, PARTS.charge),
  getChargeByBooking: (id: string, signal?: AbortSignal): Promise<TheatreCharge | null> =>
    onePart(chargeOf, at.charges, id, PARTS.charge, signal),
  updateCharge: (chargeId: string, body: object, lists?: WriteOptions['lists']) =>
    alter(at.charge, chargeId, body, PARTS.charge, { lists }),
  /** `known` is what the screen showed: a colleague may add to the charge meanwhile. */
  finalizeCharge: (chargeId: string, known?: { bookingId: string; total?: number }) =>
    alter(at.finalizeCharge, chargeId, {}, PARTS.charge, {
      decidedOn: known && {
        read: fillPath(at.charges, known.bookingId),
        facts: { total: [known.total, 'totalAmount'] },
      },
      localOnlyFields: { status: 'finalized' },
    }),

  // Photos and report
  getPhotos: async (id: string, signal?: AbortSignal): Promise<OperationPhoto[]> => {
    const answer = await apiClient.get(fillPath(at.photos, id), undefined, { _noMerge: true, signal });
    const photos = photosIn(answer) ?? photosIn(expectRecord<Fields>(answer).photos) ?? [];
    const known = new Set(photos.map(({ key }) => key));
    const waiting = (await waitingParts(id, PARTS.photos)).rows.map(operationPhotoOf);
    const added = waiting.filter(({ key }) => !known.has(key));
    const leaving = await leavingPhotos();
    return [
      ...photos.map(photo => (leaving.has(photo.key) ? { ...photo, isLeaving: true } : photo)),
      ...added.map(photo => ({ ...photo, isWaiting: true })),
    ];
  },
  /** The whole new list, where the server tells it: what only waits here does not. */
  addPhoto: async (id: string, body: object): Promise<OperationPhoto[] | undefined> =>
    photosIn(await add(at.photos, id, body, PARTS.photos)),
  removePhoto: async (id: string, key: string): Promise<OperationPhoto[] | undefined> =>
    photosIn(
      await changing(
        apiClient.delete(fillPath(at.photos, id), { collection: PARTS.photos, itemId: key }, { key }),
        PARTS.photos,
      ),
    ),
  /** Never from a copy: a draft would take the place of a report that was published since. */
  getReport: async (id: string, signal?: AbortSignal): Promise<PublishedReport> =>
    publishedReportOf(
      recordOrNone(await apiClient.get(fillPath(at.report, id), undefined, { noOffline: true, signal })) ??
        {},
    ),
  publishReport: async (
    id: string,
    body: object,
  ): Promise<{ publishedAt: string; publishedByName: string }> => {
    const written = writtenRecord<Fields>(
      await changing(
        apiClient.patch(fillPath(at.report, id), body, {
          collection: PARTS.report,
          itemId: id,
          noOffline: true,
        }),
      ),
    );
    return {
      publishedAt: asText(written.publishedAt) || serverNow().toISOString(),
      publishedByName: asText(written.publishedByName),
    };
  },

  // Weekly lists
  createSession: (body: object) =>
    changing(apiClient.post(at.sessions, body, { collection: SESSIONS }), SESSIONS),
  getSessions: async (params: ReadQuery = {}, signal?: AbortSignal): Promise<TheatreSession[]> =>
    theatreSessionOf.list(await apiClient.get(at.sessions, params, { collection: SESSIONS, signal })),
  /** All lists of a week, which servers may group by day or theatre. */
  getWeekSchedule: async (facilityId?: string, signal?: AbortSignal): Promise<TheatreSession[]> => {
    const answer = await apiClient.get(at.week, facilityId ? { facilityId } : undefined, {
      collection: SESSIONS,
      signal,
    });
    const inner = isRecord(answer) && isRecord(answer.data) ? answer.data : answer;
    const isGrouped =
      isRecord(inner) && !inner._notCached && !['sessions', 'items', 'data'].some(name => name in inner);
    const rows = isGrouped
      ? Object.values(inner)
          .flat()
          .filter(each => isRecord(each) && Boolean(each.theatreId))
      : answer;
    return theatreSessionOf.list(rows);
  },
  updateSession: (sessionId: string, body: object) => alter(at.session, sessionId, body, SESSIONS),
  deleteSession: (sessionId: string): Promise<unknown> =>
    changing(
      apiClient.delete(fillPath(at.session, sessionId), { collection: SESSIONS, itemId: sessionId }),
      SESSIONS,
    ),

  // Preference cards
  createPreferenceCard: (body: object) =>
    changing(apiClient.post(at.cards, body, { collection: CARDS }), CARDS),
  getPreferenceCards: async (surgeonId?: string, signal?: AbortSignal): Promise<PreferenceCard[]> =>
    preferenceCardOf.list(
      await apiClient.get(at.cards, surgeonId ? { surgeonId } : undefined, { collection: CARDS, signal }),
    ),
  lookupPreferenceCard: async (
    surgeonId: string,
    procedureName: string,
    signal?: AbortSignal,
  ): Promise<PreferenceCard | undefined> =>
    preferenceCardOf.oneOrNone(
      await apiClient.get(at.cardLookup, { surgeonId, procedureName }, { _noMerge: true, signal }),
    ),
  updatePreferenceCard: (cardId: string, body: object) => alter(at.card, cardId, body, CARDS),
  deletePreferenceCard: (cardId: string): Promise<unknown> =>
    changing(apiClient.delete(fillPath(at.card, cardId), { collection: CARDS, itemId: cardId }), CARDS),
};
