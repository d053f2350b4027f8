import { asNumber, asText, type Fields, firstOf } from '#core/kit/answers';
import { dayAndMonth, parseMoment } from '#core/kit/dates';
import { flag, number, type RecordBy, recordReader, reference, text } from '#core/kit/records';

/** "5 Mar 2025"; a text that is no date stays as it is. */
export function formatMappingDate(value: unknown): string {
  const given = asText(value);
  const date = parseMoment(given);
  return date ? `${dayAndMonth(date)} ${date.getFullYear()}` : given;
}

const status = text('status');

/** Which diagnosis code counts for which programme, under the names that the server has for it. */
export const SYNDROME_MAPPING = {
  id: (mapping: Fields) => asText(firstOf(mapping.id, mapping._id, mapping.uuid)) || null,
  code: text('icd10Code', 'code'),
  description: text('description'),
  /** One of `SYNDROME_CATEGORIES`, or empty. */
  syndromeTag: text('syndromeCategory', 'syndromeTag'),
  syndrome: text('syndrome'),
  programCode: text('programCode'),
  indicatorCode: text('indicatorCode'),
  /** active, review, unmapped, archived */
  status: (mapping: Fields) => (status(mapping) === 'under_review' ? 'review' : status(mapping) || 'active'),
  updated: (mapping: Fields) =>
    formatMappingDate(firstOf(mapping.updatedAt, mapping.updated_at, mapping.updated)),
  caseDefinition: text('caseDefinition'),
  /** In per cent. */
  confidence: (mapping: Fields) => asNumber(mapping.confidence) ?? 0,
  mohNotifiable: flag('mohNotifiable'),
  isEnabled: flag('isEnabled'),
};

export const normalizeSyndromeMapping = recordReader('mapping', SYNDROME_MAPPING);
export type SyndromeMapping = RecordBy<typeof normalizeSyndromeMapping>;

/** A diagnosis as somebody wrote it, which no code fits. */
export const UNMATCHED_DIAGNOSIS = {
  diagnosisText: text('diagnosisText', 'diagnosis_text'),
  occurrenceCount: number('occurrenceCount', 'occurrence_count'),
  firstSeen: text('firstSeen', 'first_seen'),
  lastSeen: text('lastSeen', 'last_seen'),
  facilityName: text('facilityName', 'facility.name'),
  facilityId: reference('facilityId', 'facility'),
  isReviewed: flag('isReviewed', 'is_reviewed'),
  resolvedIcd10Code: text('resolvedIcd10Code', 'resolved_icd10_code'),
};

export const unmatchedDiagnosisOf = recordReader('diagnosis', UNMATCHED_DIAGNOSIS, 'diagnoses');
export type UnmatchedDiagnosis = RecordBy<typeof unmatchedDiagnosisOf>;
