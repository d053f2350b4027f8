import { localCache } from '#core/cache/localCache';
import { getUserDisplayName } from '#core/display/names';
import type { WriteOptions } from '#core/http/apiClient';
import type { Facts } from '#core/http/decisions';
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
import type { ReadRecord } from '#core/kit/records';
import { type Ids, routeCalls, type WriteRules } from '#core/kit/routeCalls';
import { db, isRefused, promptly } from '#core/offline/database';
import type { ReadQuery } from '#core/session/facilityReads';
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
import { THEATRE_ROUTES, type TheatreRoute } from './theatreRoutes';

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

/** A change of a booking, or of what belongs to one, is also one of the theatres' day: each open view of it looks again. */
const { addressOf, read, readNow, write, online } = routeCalls(THEATRE_ROUTES, { collection: BOOKINGS });

const ofFacility = (params: ReadQuery): ReadQuery => ({ ...getFacilityScope(), ...params });

const change = async (route: TheatreRoute, id: string, body: object, more?: WriteRules) =>
  theatreBookingOf.written(await write(route, [id], body, { itemId: id, operation: 'update', ...more }));

/**
 * What an act rests on: a colleague may have cancelled the operation since. `isOfTime` for what is decided about its
 * time: they may have given it another one.
 */
const decidedOn = (booking: TheatreBooking | undefined, done: Facts, isOfTime = false): WriteRules =>
  booking
    ? {
        decidedOn: {
          read: addressOf('getBookingById', [booking._id]),
          facts: {
            'the state of the operation': [booking.status, 'status'],
            ...(isOfTime && { 'planned for': [booking.scheduledStart, ...START_NAMES] }),
          },
          done,
        },
      }
    : {};

const MARKS = [
  ...(['status', 'outcome', 'actualStartTime', 'actualEndTime'] as const),
  ...(['cancelledReason', 'postponedReason'] as const),
];

/** What a change of the state leaves in the booking: where its answer was lost, it was saved all the same. */
const leftBy = (change: BookingStatusChange): Facts =>
  Object.fromEntries(MARKS.filter(name => change[name]).map(name => [name, [change[name], name] as const]));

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
  const needed = AFTERWARDS.includes(collection) ? ['completed', 'aborted'] : ['in_progress'];
  const isWhole = (byRecord.get(id) ?? []).some(
    ({ fields, refused }) => !refused && needed.includes(asText(fields.status)),
  );
  return { rows, isWhole };
}

const AFTERWARDS: readonly string[] = [PARTS.recovery, PARTS.charge];
/** May be written down before an operation begins. */
const BEFORE: readonly string[] = [PARTS.checklist, PARTS.counts];

async function partsOf<Found extends ReadRecord>(
  reader: ((record: Fields) => Found) & { list: (answer: unknown) => Found[] },
  route: TheatreRoute,
  id: string,
  collection: string,
  signal?: AbortSignal,
): Promise<Found[]> {
  try {
    return reader.list(await read(route, [id], {}, signal, { collection }));
  } catch (error) {
    const { rows, isWhole } = await waitingParts(id, collection);
    if (!isWhole || BEFORE.includes(collection)) throw error;
    return asOwnCopy(rows.map(reader));
  }
}

/** `collection` is a part's own name, under which it waits. */
const add = (
  route: TheatreRoute,
  ids: Ids,
  body: object | undefined,
  collection: string,
  more?: WriteRules,
) => write(route, ids, body, { collection, changes: [BOOKINGS, collection], ...more });

const alter = (
  route: TheatreRoute,
  id: string,
  body: object | undefined,
  collection: string,
  more?: WriteRules,
) => add(route, [id], body, collection, { itemId: id, ...more });

/** The one record of its kind that an operation has, or null. */
async function onePart<Found extends ReadRecord>(
  reader: ((record: Fields) => Found) & { oneOrNone: (answer: unknown) => Found | undefined },
  route: TheatreRoute,
  id: string,
  collection: string,
  signal?: AbortSignal,
): Promise<Found | null> {
  try {
    const answer = await read(route, [id], {}, signal, { collection });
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
    theatreOf.list(await read('getTheatres', [], ofFacility(params), signal, { collection: THEATRES })),
  getStatusBoard: async (signal?: AbortSignal): Promise<TheatreStatusBoard> => {
    const answer = expectRecord(await read('getStatusBoard', [], ofFacility({}), signal));
    return {
      theatres: listOf(answer, 'theatres').map(boardEntryOf),
      allTheatresOccupied: answer.allTheatresOccupied === true,
    };
  },
  getTheatreById: async (id: string, signal?: AbortSignal): Promise<TheatreRecord> =>
    theatreOf.one(await read('getTheatreById', [id], {}, signal, { collection: THEATRES })),
  createTheatre: async (theatre: object): Promise<TheatreRecord> =>
    theatreOf.written(await add('createTheatre', [], ofFacility({ ...theatre }), THEATRES)),
  updateTheatre: async (id: string, changes: object): Promise<TheatreRecord> =>
    theatreOf.written(await alter('updateTheatre', id, changes, THEATRES)),
  deleteTheatre: (id: string): Promise<unknown> => alter('deleteTheatre', id, undefined, THEATRES),

  // Bookings and requests
  getBookings: async (params: ReadQuery = {}, signal?: AbortSignal): Promise<TheatreBooking[]> =>
    theatreBookingOf.list(await read('getBookings', [], ofFacility(params), signal)),
  getBookingsPaged: async (params: ReadQuery = {}, signal?: AbortSignal): Promise<Page<TheatreBooking>> =>
    theatreBookingOf.page(await read('searchBookings', [], ofFacility(params), signal)),
  /**
   * All of one patient, who may have two identifiers on this device. Without a connection those count too that other
   * screens have seen.
   */
  getBookingsOfPatient: async (
    patientId: string,
    signal?: AbortSignal,
    ids: readonly string[] = [patientId],
  ): Promise<TheatreBooking[]> => {
    const answer = await read(
      'searchBookings',
      [],
      ofFacility({ patientId, limit: 100, sort: 'desc' }),
      signal,
    );
    if (!isRecord(answer) || !answer._offlineCache) return theatreBookingOf.list(answer);
    const seen = localCache.getCollection(BOOKINGS).map(theatreBookingOf);
    const own = seen.filter(each => ids.includes(each.patientId));
    // Only a copy of the very list can say that there are none.
    const found =
      own.length > 0 ? listOf(answer, 'bookings').map(theatreBookingOf) : theatreBookingOf.list(answer);
    const known = new Set(found.map(each => each._id));
    return [...found, ...own.filter(each => !known.has(each._id))];
  },
  getBookingById: async (id: string, signal?: AbortSignal): Promise<TheatreBooking> =>
    theatreBookingOf.one(await read('getBookingById', [id], {}, signal, { collection: BOOKINGS })),
  /** A theatre is taken or it is not: this and all that gives one needs the server's answer. */
  createBooking: async (booking: object): Promise<TheatreBooking> =>
    theatreBookingOf.written(await online('createBooking', [], booking)),
  emergencyBook: async (booking: object): Promise<EmergencySlotResult> =>
    emergencySlotOf(
      writtenRecord(
        await online('emergencyBook', [], booking, {
          changes: [BOOKINGS, THEATRES, 'beds', 'allocations', 'wards'],
        }),
      ),
    ),
  /** `conflictWarning` says what else is planned for that time. */
  requestBooking: async (request: object): Promise<{ booking: TheatreBooking; conflictWarning: string }> => {
    const answer = await online('requestBooking', [], request);
    const warning = [writtenRecord<Fields>(answer), isRecord(answer) ? answer : {}].find(
      each => each.conflictWarning,
    );
    return {
      booking: theatreBookingOf.written(answer),
      conflictWarning: asText(warning?.conflictWarning),
    };
  },
  reviewBooking: (id: string, body: { reviewNote?: string } = {}) =>
    change('reviewBooking', id, body, { localOnlyFields: { status: 'under_review' } }),
  approveBooking: (id: string, theatreId?: string) =>
    change('approveBooking', id, theatreId ? { theatreId } : {}, {
      noOffline: true,
      changes: [BOOKINGS, 'beds'],
    }),
  rejectBooking: (id: string, body: { reason: string }) =>
    change('rejectBooking', id, body, {
      localOnlyFields: { status: 'cancelled', cancelledReason: body.reason, cancellationSource: 'facility' },
    }),
  /** `known` is the booking as its author saw it: where it has moved on since, they are asked. */
  updateBookingStatus: (id: string, body: BookingStatusChange, known?: TheatreBooking) => {
    const isEnd = ['completed', 'aborted'].includes(body.status);
    const sent = isEnd ? { actualEndTime: serverNow().toISOString(), ...body } : body;
    return change('updateBookingStatus', id, sent, {
      ...decidedOn(known, leftBy(sent), ['cancelled', 'postponed'].includes(body.status)),
      // A bed that somebody else got meanwhile would leave the patient without one.
      noOffline: Boolean(body.postOpBedId),
      changes: [BOOKINGS, ...(body.status === 'completed' ? ['beds', 'allocations', 'wards'] : [])],
    });
  },
  setPreOpReadiness: (id: string, body: { ready: true; checks: Record<string, boolean> }) =>
    change('setPreOpReadiness', id, body, {
      localOnlyFields: { nursePreOpReady: true, nursePreOpByName: getUserDisplayName(getCurrentUser()) },
    }),
  /** `lists` are the assistants and nurses as they were shown: whom a colleague has added since stays. */
  updateBookingStaff: (id: string, body: object, lists?: WriteOptions['lists']) =>
    change('updateBookingStaff', id, body, { lists }),
  rescheduleBooking: (
    id: string,
    body: { scheduledStart: string; durationMinutes: number; theatreId?: string },
    known?: TheatreBooking,
  ) => {
    const done: Facts = { 'planned for': [body.scheduledStart, ...START_NAMES] };
    return change('rescheduleBooking', id, body, { ...decidedOn(known, done, true), noOffline: true });
  },
  setConsent: (id: string, consentObtained: boolean) => change('setConsent', id, { consentObtained }),
  updateTimestamps: (id: string, stamps: Partial<Record<TheatreMoment, string>>) =>
    change('updateTimestamps', id, stamps),
  /** `noOffline` where something else hangs on it: a cancellation that waits would come as a surprise. */
  cancelBooking: (id: string, reason?: string, more: WriteOptions = {}): Promise<unknown> =>
    write('cancelBooking', [id], reason ? { reason } : undefined, { itemId: id, ...more }),
  /** The server's own rules; those that are built in until it has answered. */
  getStateMachine: async (signal?: AbortSignal): Promise<BookingStateMachine> => {
    const answer = expectRecord(await read('getStateMachine', [], ofFacility({}), signal));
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
    utilizationOf(expectRecord(await read('getUtilizationReport', [], ofFacility(params), signal))),

  // Safety checklist
  getChecklist: (id: string, signal?: AbortSignal): Promise<ChecklistPhaseRecord[]> =>
    partsOf(checklistPhaseOf, 'getChecklist', id, PARTS.checklist, signal),
  /** Those that were completed here and are not sent yet, where nobody knows the others. */
  getOwnChecklist: async (id: string): Promise<ChecklistPhaseRecord[]> =>
    (await waitingParts(id, PARTS.checklist)).rows.map(checklistPhaseOf),
  completeChecklistPhase: (
    id: string,
    body: { phase: string; items: ChecklistItem[]; notes?: string; completedAt?: string },
    shows: Fields = {},
  ) => add('completeChecklistPhase', [id], body, PARTS.checklist, { localOnlyFields: shows }),

  // Recovery
  admitToRecovery: async (body: {
    bookingId: string;
    patientId?: string;
    postOpDestination: string;
  }): Promise<RecoveryRecord> =>
    recoveryOf.written(
      await add(
        'admitToRecovery',
        [],
        { admittedAt: serverNow().toISOString(), ...body },
        PARTS.recovery,
        // Another unit has to know at once that somebody comes.
        { noOffline: ['ICU', 'HDU', 'WARD'].includes(body.postOpDestination) },
      ),
    ),
  getActiveRecovery: async (facilityId?: string, signal?: AbortSignal): Promise<RecoveryRecord[]> =>
    recoveryOf.list(await read('getActiveRecovery', [], { facilityId }, signal)),
  getRecoveryByBooking: async (id: string, signal?: AbortSignal): Promise<RecoveryRecord | null> => {
    const found = await onePart(recoveryOf, 'getRecoveryByBooking', id, PARTS.recovery, signal);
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
    alter('dischargeRecovery', recoveryId, body, PARTS.recovery, {
      decidedOn: known && {
        read: addressOf('getRecoveryByBooking', [known.bookingId]),
        facts: { observations: [known.observations, 'observations.length'] },
      },
      localOnlyFields: { status: 'discharged', dischargedAt: serverNow().toISOString() },
    }),
  addRecoveryObservation: (recoveryId: string, body: object) =>
    add('addRecoveryObservation', [recoveryId], body, OBSERVATIONS),

  // Anaesthesia
  createAnaesthesiaRecord: (id: string, body: object) =>
    add('createAnaesthesiaRecord', [id], body, PARTS.anaesthesia),
  getAnaesthesiaByBooking: (id: string, signal?: AbortSignal): Promise<AnaesthesiaRecord | null> =>
    onePart(anaesthesiaOf, 'getAnaesthesiaByBooking', id, PARTS.anaesthesia, signal),
  /** `lists` holds the agents as they were shown. */
  updateAnaesthesiaRecord: (
    id: string,
    body: object,
    { recordId, lists }: { recordId?: string; lists?: WriteOptions['lists'] } = {},
  ) => alter('updateAnaesthesiaRecord', id, body, PARTS.anaesthesia, { itemId: recordId ?? id, lists }),

  // Counts, notes, orders
  recordCount: (id: string, body: object) => add('recordCount', [id], body, PARTS.counts),
  getCountsByBooking: (id: string, signal?: AbortSignal): Promise<SurgicalCount[]> =>
    partsOf(countOf, 'getCountsByBooking', id, PARTS.counts, signal),
  createOperativeNote: (id: string, body: object) => add('createOperativeNote', [id], body, PARTS.notes),
  getOperativeNoteByBooking: (id: string, signal?: AbortSignal): Promise<OperativeNote[]> =>
    partsOf(noteReader, 'getOperativeNoteByBooking', id, PARTS.notes, signal),
  createPostOpOrder: (id: string, body: object) => add('createPostOpOrder', [id], body, PARTS.orders),
  getPostOpOrders: (id: string, signal?: AbortSignal): Promise<PostOpOrder[]> =>
    partsOf(postOpOrderOf, 'getPostOpOrders', id, PARTS.orders, signal),
  updatePostOpOrderStatus: (orderId: string, status: string) =>
    alter('updatePostOpOrderStatus', orderId, { status }, PARTS.orders),

  // Implants and specimens
  recordImplant: (id: string, body: object) => add('recordImplant', [id], body, PARTS.implants),
  getImplantsByBooking: (id: string, signal?: AbortSignal): Promise<ImplantRecord[]> =>
    partsOf(implantOf, 'getImplantsByBooking', id, PARTS.implants, signal),
  updateImplant: (implantId: string, body: object) => alter('updateImplant', implantId, body, PARTS.implants),
  deleteImplant: (implantId: string): Promise<unknown> =>
    alter('deleteImplant', implantId, undefined, PARTS.implants),
  recordSpecimen: (id: string, body: object) => add('recordSpecimen', [id], body, PARTS.specimens),
  getSpecimensByBooking: (id: string, signal?: AbortSignal): Promise<SpecimenRecord[]> =>
    partsOf(specimenOf, 'getSpecimensByBooking', id, PARTS.specimens, signal),
  updateSpecimenStatus: (specimenId: string, status: string) =>
    alter('updateSpecimenStatus', specimenId, { status }, PARTS.specimens),

  // Charge
  generateCharge: (id: string, body: object = {}) => add('generateCharge', [id], body, PARTS.charge),
  getChargeByBooking: (id: string, signal?: AbortSignal): Promise<TheatreCharge | null> =>
    onePart(chargeOf, 'getChargeByBooking', id, PARTS.charge, signal),
  updateCharge: (chargeId: string, body: object, lists?: WriteOptions['lists']) =>
    alter('updateCharge', chargeId, body, PARTS.charge, { lists }),
  /** `known` is what the screen showed: a colleague may add to the charge meanwhile. */
  finalizeCharge: (chargeId: string, known?: { bookingId: string; total?: number }) =>
    alter('finalizeCharge', chargeId, {}, PARTS.charge, {
      decidedOn: known && {
        read: addressOf('getChargeByBooking', [known.bookingId]),
        facts: { total: [known.total, 'totalAmount'] },
      },
      localOnlyFields: { status: 'finalized' },
    }),

  // Photos and report
  getPhotos: async (id: string, signal?: AbortSignal): Promise<OperationPhoto[]> => {
    const answer = await read('getPhotos', [id], {}, signal);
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
    photosIn(await add('addPhoto', [id], body, PARTS.photos)),
  removePhoto: async (id: string, key: string): Promise<OperationPhoto[] | undefined> =>
    photosIn(await add('removePhoto', [id], { key }, PARTS.photos, { itemId: key })),
  /** Never from a copy: a draft would take the place of a report that was published since. */
  getReport: async (id: string, signal?: AbortSignal): Promise<PublishedReport> =>
    publishedReportOf(recordOrNone(await readNow('getReport', [id], {}, signal)) ?? {}),
  publishReport: async (
    id: string,
    body: object,
  ): Promise<{ publishedAt: string; publishedByName: string }> => {
    const written = writtenRecord<Fields>(
      await online('publishReport', [id], body, { collection: PARTS.report, itemId: id }),
    );
    return {
      publishedAt: asText(written.publishedAt) || serverNow().toISOString(),
      publishedByName: asText(written.publishedByName),
    };
  },

  // Weekly lists
  createSession: (body: object) => add('createSession', [], body, SESSIONS),
  getSessions: async (params: ReadQuery = {}, signal?: AbortSignal): Promise<TheatreSession[]> =>
    theatreSessionOf.list(await read('getSessions', [], params, signal, { collection: SESSIONS })),
  /** All lists of a week, which servers may group by day or theatre. */
  getWeekSchedule: async (facilityId?: string, signal?: AbortSignal): Promise<TheatreSession[]> => {
    const answer = await read('getWeekSchedule', [], { facilityId }, signal, { collection: SESSIONS });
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
  updateSession: (sessionId: string, body: object) => alter('updateSession', sessionId, body, SESSIONS),
  deleteSession: (sessionId: string): Promise<unknown> =>
    alter('deleteSession', sessionId, undefined, SESSIONS),

  // Preference cards
  createPreferenceCard: (body: object) => add('createPreferenceCard', [], body, CARDS),
  getPreferenceCards: async (surgeonId?: string, signal?: AbortSignal): Promise<PreferenceCard[]> =>
    preferenceCardOf.list(await read('getPreferenceCards', [], { surgeonId }, signal, { collection: CARDS })),
  lookupPreferenceCard: async (
    surgeonId: string,
    procedureName: string,
    signal?: AbortSignal,
  ): Promise<PreferenceCard | undefined> =>
    preferenceCardOf.oneOrNone(await read('lookupPreferenceCard', [], { surgeonId, procedureName }, signal)),
  updatePreferenceCard: (cardId: string, body: object) => alter('updatePreferenceCard', cardId, body, CARDS),
  deletePreferenceCard: (cardId: string): Promise<unknown> =>
    alter('deletePreferenceCard', cardId, undefined, CARDS),
};
