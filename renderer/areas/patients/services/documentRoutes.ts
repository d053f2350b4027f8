/** What a scanned document is, in the server's words. */
export const DOCUMENT_PURPOSE = { patient: 'patient_document', general: 'general_document' } as const;

export type DocumentPurposeCode = (typeof DOCUMENT_PURPOSE)[keyof typeof DOCUMENT_PURPOSE];

/** The addresses of the review, with the document in the place of ":id". */
export const REVIEW_ROUTES = {
  queue: ['get', '/document-ocr/reviews'],
  reviewers: ['get', '/document-ocr/reviewers'],
  review: ['get', '/document-ocr/:id/review'],
  saveDraft: ['patch', '/document-ocr/:id/review/draft'],
  chooseReviewer: ['patch', '/document-ocr/:id/review/reviewer'],
  patientCheck: ['get', '/document-ocr/:id/review/patient-check'],
  changePatient: ['patch', '/document-ocr/:id/review/patient'],
  assign: ['post', '/document-ocr/:id/review/assign'],
} as const;
