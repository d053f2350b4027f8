import { vocabulary } from '#ui/badges/vocabulary';

/** What documents from elsewhere are filed under, in the order in which they are listed. */
export const previousUploadCategory = vocabulary({
  lab_report: ['Lab Reports'],
  pacs_radiology_report: ['Radiology / X-ray'],
  discharge_summary: ['Discharge Summaries'],
  prescription: ['Prescriptions'],
  referral_letter: ['Referral Letters'],
  previous_medical_record: ['Previous Medical Records'],
  insurance_document: ['Insurance'],
  other: ['Other'],
});

export const PREVIOUS_UPLOAD_CATEGORIES = previousUploadCategory.options;

/** A category that nobody has a word for counts as "Other". */
export const previousUploadLabel = (category: unknown): string =>
  previousUploadCategory.label(previousUploadCategory.has(category) ? category : 'other');
