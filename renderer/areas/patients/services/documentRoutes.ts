/** What a scanned document is, in the server's words. */
export const DOCUMENT_PURPOSE = { patient: 'patient_document', general: 'general_document' } as const;

export type DocumentPurposeCode = (typeof DOCUMENT_PURPOSE)[keyof typeof DOCUMENT_PURPOSE];

/** The addresses of the review, with the document in the place of ":id". */
export const REVIEW_ROUTES = {
  queue: '/document-ocr/reviews',
  reviewers: '/document-ocr/reviewers',
  review: '/document-ocr/:id/review',
  draft: '/document-ocr/:id/review/draft',
  reviewer: '/document-ocr/:id/review/reviewer',
  patientCheck: '/document-ocr/:id/review/patient-check',
  patient: '/document-ocr/:id/review/patient',
  assign: '/document-ocr/:id/review/assign',
} as const;
