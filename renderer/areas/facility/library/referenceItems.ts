import type { Fields } from '#core/kit/answers';
import { type RecordBy, recordReader, text } from '#core/kit/records';

export const KINDS = {
  diagnoses: { one: 'Diagnosis', many: 'Diagnoses' },
  symptoms: { one: 'Symptom', many: 'Symptoms' },
  categories: { one: 'Category', many: 'Complaint categories' },
} as const;
export type ReferenceKind = keyof typeof KINDS;

const status = text('status');
const names = text('synonyms', 'alsoKnownAs');

/** One entry of a list that clinicians pick from. */
export const referenceItem = recordReader('item', {
  name: text('name'),
  code: text('icdCode', 'code'),
  snomedCode: text('snomedCode'),
  sortOrder: text('sortOrder'),
  status: record => status(record) || (record.active === false ? 'Retired' : 'Active'),
  /** In how many records it stands, as the server counts them. */
  inUse: (record: Fields) =>
    text('inUse', 'usageCount', 'usage_count', 'usedCount', 'used_count', 'count')(record) || '0',
  changedAt: text('updatedAt', 'updated_at', 'modifiedAt', 'modified_at', 'createdAt', 'created_at'),
  synonyms: ({ synonyms, ...record }: Fields) =>
    Array.isArray(synonyms) && synonyms.length > 0 ? synonyms.join(', ') : names({ ...record, synonyms }),
});
export type ClinicalReferenceItem = RecordBy<typeof referenceItem>;
