import { type Fields, inside } from '#core/kit/answers';
import { code, flag, number, person, type RecordBy, recordReader, reference, text } from '#core/kit/records';

const count = number('countValue', 'count_value');
const source = code('sourceType', 'source_type');

/** What screens know of one event that a facility reported, and under which names the server sends it. */
export const SURVEILLANCE_EVENT = {
  /** The system that it came from; what names none came from the health record. */
  sourceType: (event: Fields) => source(event) || 'ehr',
  programCode: text('programCode', 'program_code'),
  indicatorCode: text('indicatorCode', 'indicator_code'),
  eventDate: text('eventDate', 'event_date'),
  /** Missing is not zero: each screen says itself what an event without a count stands for. */
  countValue: count,
  severityFlag: flag('severityFlag', 'severity_flag'),
  facilityId: reference('facilityId', 'facility_id', 'facility'),
  facilityName: text('facilityName', 'facility_name', 'facility.name'),
  regionCode: text('regionCode', 'region_code'),
  districtCode: text('districtCode', 'district_code'),
  countryCode: text('countryCode', 'country_code'),
  patientFingerprint: text('patientFingerprint', 'patient_fingerprint'),
  pmiStatus: text('pmiStatus', 'pmi_status'),
  ageGroupSplit: (event: Fields) => inside(event.ageGroupSplit ?? event.age_group_split),
  dedupKey: text('dedupKey', 'dedup_key'),
  duplicateOf: reference('duplicateOf', 'duplicate_of'),
  status: code('status'),
  notes: text('notes'),
  submittedBy: person('submittedBy', 'submitted_by'),
  createdAt: text('createdAt', 'created_at'),
  /** What the source sent along, such as `icd10Code`, `syndrome` and `captureMode`. */
  payload: (event: Fields) => inside(event.payload),
};

export const surveillanceEventOf = recordReader('event', SURVEILLANCE_EVENT);
export type SurveillanceEvent = RecordBy<typeof surveillanceEventOf>;
