import { type Fields, inside } from '#core/kit/answers';
import {
  code,
  flag,
  many,
  number,
  person,
  type RecordBy,
  recordReader,
  reference,
  text,
} from '#core/kit/records';

/** One of the two records that may be one person. */
const PATIENT_SIDE = {
  name: text('name', 'fullName', 'full_name'),
  dateOfBirth: text('dateOfBirth', 'dob', 'date_of_birth'),
  gender: text('gender'),
  /** The national number, else whatever names the record. */
  identifier: text('nhiNumber', 'nhi_number', 'patientId', 'patient_id', 'id'),
  /** What a record without a name is called by. */
  recordId: text('patientId', 'patient_id', 'id'),
  phone: text('phone', 'phoneNumber', 'phone_number'),
  village: text('village', 'address'),
  facility: text('facilityName', 'facility_name', 'facilityId', 'facility_id'),
  /** As it came: "ehr" and "EHR" are two spellings that screens tell apart. */
  source: text('source'),
};
const patientSide = recordReader('patient', PATIENT_SIDE);
export type PatientSide = RecordBy<typeof patientSide>;

const eventSummary = recordReader('event', {
  programCode: text('programCode', 'program_code'),
  indicatorCode: text('indicatorCode', 'indicator_code'),
  eventDate: text('eventDate', 'event_date'),
  regionCode: text('regionCode', 'region_code'),
  facilityId: reference('facilityId', 'facility_id'),
});
export type EventSummary = RecordBy<typeof eventSummary>;

const summaryIn = (event: unknown) => {
  const fields = inside(event);
  return Object.keys(fields).length > 0 ? eventSummary(fields) : undefined;
};

const version = recordReader('version', {
  versionLabel: text('versionLabel'),
  authorName: text('authorName'),
  authorRole: text('authorRole'),
  patientName: text('patientName'),
  patientAge: text('patientAge'),
  patientLocation: text('patientLocation'),
  timeStamp: text('timeStamp', 'timestamp'),
  fields: many(
    recordReader('difference', {
      field: text('field', 'name'),
      before: text('before'),
      after: text('after'),
      changed: flag('changed'),
    }),
    'fields',
  ),
});
export type RecordVersion = RecordBy<typeof version>;

const [anyScore, status, matchClass] = [
  number('matchScore', 'match_score', 'confidence', 'score'),
  code('status'),
  code('matchClass', 'match_class'),
];

/** The server sends a percentage or a fraction; screens only know per cent. */
function scoreOf(pair: Fields): number | undefined {
  const score = anyScore(pair);
  return score !== undefined && score <= 1 ? score * 100 : score;
}

const namesIn = (value: unknown) =>
  Array.isArray(value) ? value.filter((name): name is string => typeof name === 'string') : [];

/** What screens know of two records that may be one person, and under which names the server sends it. */
export const PATIENT_IDENTITY_PAIR = {
  patientA: (pair: Fields) => patientSide(inside(pair.patientA ?? pair.patient_a)),
  patientB: (pair: Fields) => patientSide(inside(pair.patientB ?? pair.patient_b)),
  /** How alike the index finds them, in per cent. */
  score: scoreOf,
  /** The fields that the index took for equal, in its own spelling. */
  matchedFields: (pair: Fields) => namesIn(pair.matchedFields ?? pair.matched_fields),
  /** pending, auto_matched, accepted, resolved, deferred, rejected */
  status: (pair: Fields) => status(pair) || 'pending',
  flaggedAt: text('flaggedAt', 'flagged_at', 'createdAt', 'created_at'),
  createdAt: text('createdAt', 'created_at'),
  /** possible, probable */
  matchClass: (pair: Fields) => matchClass(pair) || 'possible',
  sourceEvent: (pair: Fields) => summaryIn(pair.sourceEvent ?? pair.source_event),
  candidateEvent: (pair: Fields) => summaryIn(pair.candidateEvent ?? pair.candidate_event),
  sourceEventId: text('sourceEventId', 'source_event_id'),
  candidateEventId: text('candidateEventId', 'candidate_event_id'),
  versions: many(version, 'versions', 'candidates'),
  patientName: text('patientName'),
  location: text('location'),
  /** Who decided about it, and when. */
  resolvedBy: person('resolvedByName', 'resolvedBy', 'reviewedByName', 'reviewedBy'),
  resolvedAt: text('resolvedAt', 'reviewedAt'),
  notes: text('notes', 'note'),
};

export const patientIdentityPairOf = recordReader('pair', PATIENT_IDENTITY_PAIR, 'conflicts');
export type PatientIdentityPair = RecordBy<typeof patientIdentityPairOf>;

/** Whether somebody has decided about it for good. What was rejected or put off can be looked at again. */
export const isPairDecided = (pair: PatientIdentityPair): boolean =>
  ['accepted', 'resolved', 'auto_matched'].includes(pair.status);
