import { getUserDisplayName } from '#core/display/names';
import { asText, type Fields, idOf, inside, isRecord, recordsIn } from '#core/kit/answers';
import {
  code,
  flag,
  number,
  person,
  type RecordBy,
  recordReader,
  reference,
  text,
  texts,
} from '#core/kit/records';

/** Somebody of the team; `id` is their account. */
export interface TheatrePerson {
  id: string;
  name: string;
}

interface TheatreTeamMember {
  role: string;
  name: string;
  isLead: boolean;
}

/** People are sent as records or by their names alone. */
const people =
  (name: string) =>
  (booking: Fields): TheatrePerson[] =>
    (Array.isArray(booking[name]) ? booking[name] : [])
      .map((each: unknown) =>
        isRecord(each)
          ? { id: asText(each.id) || idOf(each), name: asText(each.name) || getUserDisplayName(each) }
          : { id: '', name: asText(each) },
      )
      .filter(({ id, name: called }) => id || called);

const status = code('status');

/** The moments of an operation that are recorded one after the other. */
const moments = {
  sentForTime: text('sentForTime'),
  inTheatreTime: text('inTheatreTime'),
  anaesthesiaStartTime: text('anaesthesiaStartTime'),
  incisionTime: text('incisionTime'),
  closureTime: text('closureTime'),
  outOfTheatreTime: text('outOfTheatreTime'),
};
export type TheatreMoment = keyof typeof moments;

/** The names under which servers send when an operation begins. */
export const START_NAMES = ['scheduledStart', 'scheduledDate', 'scheduledAt', 'date'] as const;

/** What screens know of an operation that is asked for, planned, under way or done. */
export const theatreBookingOf = recordReader(
  'booking',
  {
    ...moments,
    bookingNumber: text('bookingNumber'),
    /** "HDU-11 stays kept for them until 3:10 AM.", where an operation was stopped. */
    bedKept: text('bedKept'),
    facilityId: reference('facilityId', 'facility'),
    patientId: reference('patientId', 'patient'),
    /** What the booking itself tells of the patient, for as long as their record can't be read. */
    patientFacts: (booking): Fields => {
      // Allergies are asked for, never remembered.
      const { allergies, ...identity } = inside(booking.patient);
      return identity;
    },
    patientNameSnapshot: person('patientNameSnapshot', 'patientName', 'patient'),
    procedureNameSnapshot: text('procedureNameSnapshot', 'procedureName', 'procedure.name', 'procedure'),
    theatreId: reference('theatreId', 'theatre'),
    theatreName: text('theatreName', 'theatre.name'),
    theatreCategory: code('theatre.category', 'theatreCategory', 'category'),
    scheduledStart: text(...START_NAMES),
    durationMinutes: number('durationMinutes'),
    urgency: code('urgency'),
    isEmergency: flag('isEmergency'),
    isMajorCase: flag('isMajorCase'),
    plannedPostOpBedId: reference('plannedPostOpBedId'),
    consentObtained: flag('consentObtained'),
    notes: text('notes'),
    requirements: (booking): Fields => inside(booking.requirements),
    preOpDiagnosis: text('preOpDiagnosis', 'provisionalDiagnosis'),
    indications: text(
      'requirements.preOpNote',
      'preOpNote',
      'clinicalIndication',
      'indication',
      'clinicalNotes',
    ),
    surgeonId: reference('surgeonId', 'surgeon'),
    surgeonNameSnapshot: person('surgeonNameSnapshot', 'surgeonName', 'surgeon'),
    anesthetistId: reference('anesthetistId', 'anesthetist'),
    anesthetistNameSnapshot: person('anesthetistNameSnapshot', 'anesthetistName', 'anesthetist'),
    assistingSurgeons: people('assistingSurgeons'),
    nursingStaff: people('nursingStaff'),
    team: (booking): TheatreTeamMember[] =>
      recordsIn(booking.team).map(each => ({
        role: asText(each.role).toLowerCase(),
        name: asText(each.name),
        isLead: each.isLead === true,
      })),
    requestedBy: reference('requestedBy'),
    requestedByName: person('requestedByName', 'requestedBy'),
    requestedByRole: text('requestedByRole'),
    requestedAt: text('requestedAt'),
    reviewNote: text('reviewNote'),
    /** "In progress" and "in-progress" are "in_progress". */
    status: booking => status(booking).replace(/[\s-]+/g, '_'),
    /** The keys of what still stands in its way. */
    blockers: (booking): string[] =>
      Object.entries(inside(booking.blockers)).flatMap(([key, isOpen]) => (isOpen === true ? key : [])),
    /** Whom it lacks, and where they are: "Dr Kila: Theatre 2 until 11:30 AM". */
    missingStaff: text('missingStaff'),
    /** Where its surgeon operates at this minute, in the same words. */
    surgeonNow: text('surgeonNow'),
    /** The types of which something is missing by their newest count. */
    openCounts: (booking): string[] =>
      (Array.isArray(booking.openCounts) ? booking.openCounts : []).map(asText).filter(Boolean),
    /** "High risk of suicide": who must not be left alone. */
    suicideWarnings: texts('suicideWarnings'),
    cancelledReason: text('cancelledReason'),
    postponedReason: text('postponedReason'),
    cancellationCode: code('cancellationCode'),
    cancellationSource: code('cancellationSource'),
    actualStartTime: text('actualStartTime'),
    actualEndTime: text('actualEndTime', 'completedAt'),
    outcome: code('outcome'),
    postOpBedId: reference('postOpBedId'),
    postOpDestination: code('postOpDestination'),
    keepSameBed: flag('keepSameBed'),
    nursePreOpReady: flag('nursePreOpReady'),
    nursePreOpByName: person('nursePreOpByName'),
    /** There is an operative report to read. */
    reportPublishedAt: text('reportPublishedAt'),
    reportPublishedByName: person('reportPublishedByName'),
    createdAt: text('createdAt'),
  },
  'theatreBookings',
);
export type TheatreBooking = RecordBy<typeof theatreBookingOf>;

/** When an operation really began and how long it took; as planned until then. */
export function timesOf(booking: TheatreBooking): { start: string; minutes: number | undefined } {
  const { actualStartTime, actualEndTime, scheduledStart, durationMinutes } = booking;
  const took = (Date.parse(actualEndTime) - Date.parse(actualStartTime)) / 60_000;
  return { start: actualStartTime || scheduledStart, minutes: took > 0 ? Math.round(took) : durationMinutes };
}
