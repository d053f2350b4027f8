/** What text recognition read from a patient's paper document, as the server sends it for review. */

export interface FieldOption {
  value: string;
  label: string;
}

export interface TemplateField {
  code: string;
  label: string;
  /** text, longtext, integer, number, date, datetime, time, boolean, choice, multichoice, phone or email. */
  type: string;
  required?: boolean;
  /** Another field that must be filled when this one is. */
  requires?: string;
  minLength?: number;
  maxLength?: number;
  min?: number;
  max?: number;
  minDigits?: number;
  options?: FieldOption[];
  /** The options come from a list outside the template. */
  optionsSource?: string;
  /** Any value is accepted. */
  allowNew?: boolean;
  unit?: string;
  section?: string;
}

export interface RecognitionTemplate {
  code: string;
  name: string;
  /** Where its values are written; "patients" for the patient's own details. */
  destination?: string;
  sections?: string[];
  fields: TemplateField[];
  atLeastOneOf?: string[];
}

/** A place on a page, as shares of its width and height. */
export interface PaperBox {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface ReadField {
  code: string;
  value?: unknown;
  /** How sure the recognition is, from 0 to 1. */
  confidence?: number;
  /** The text on paper. */
  snippet?: string;
  page?: number;
  /** Where the text stands, when the recognition says so. */
  box?: PaperBox;
}

/** One occurrence of a template in the document. */
export interface TemplateInstance {
  instanceId: string;
  templateCode: string;
  /** The reviewer keeps it. */
  included?: boolean;
  fields: ReadField[];
  registryChoice?: 'update' | 'new';
  /** The registration that it adds to. */
  registryUpdateOf?: string;
}

export interface ExtractedImage {
  imageId?: string;
  page?: number;
  /** Stored key of the picture. */
  s3Key?: string;
  suggestedCategory?: string;
  /** As it was typed. */
  takenAt?: string;
}

export interface ReviewDraft {
  documentCategory?: string;
  instances: TemplateInstance[];
  extractedImages?: ExtractedImage[];
  pages?: { page: number }[];
  /** Text on the paper that is shown but not saved. */
  additionalInfo?: { label?: string; snippet?: string; page?: number }[];
}

export interface CancerRegistration {
  id: string;
  site?: string;
  stage?: string;
  registeredOn?: string;
}

/** What the patient's record holds already. */
export interface OnRecord {
  /** By field of the patient's details. */
  patientFields?: Record<string, { onRecord?: unknown }>;
  /** By instance: the note of a line that is on record already. */
  repeats?: Record<string, string>;
  /** By instance: the registrations that it may belong to. */
  registrations?: Record<string, CancerRegistration[]>;
}

export interface ReviewPermissions {
  canEdit: boolean;
  /** May decide who reviews it. */
  canAssign: boolean;
}

export interface ReviewDocument {
  fileName?: string;
  fileKey?: string;
  pageCount?: number;
  /** Raised by the server on every accepted save. */
  revision?: number;
  draft: ReviewDraft;
  templates?: RecognitionTemplate[];
  extractionStatus?: string;
  assignResult?: AssignResult;
  permissions?: ReviewPermissions;
  assignedReviewerId?: string;
  assignedReviewerName?: string;
  patientChoice?: PatientChoice;
  onRecord?: OnRecord;
  /** By template: the rule that keeps a repeated line from being saved twice. */
  repeatRules?: Record<string, string>;
}

export type PatientChoice = 'existing' | 'new';

export interface ReviewQueueItem {
  documentId: string;
  revision?: number;
  fileName?: string;
  permissions: ReviewPermissions;
  assignedReviewerId?: string;
  assignedReviewerName?: string;
  /** Known from this device alone. */
  offline?: true;
}

export interface DraftSavePayload {
  /** The revision that the edits started from. */
  baseRevision: number;
  documentCategory: string | null;
  instances: {
    instanceId: string;
    included: boolean;
    registryChoice?: string;
    registryUpdateOf?: string;
    fields: { code: string; value: string }[];
  }[];
  imageCategories: Record<string, string>;
  imageDates: Record<string, string>;
}

/** Something that the paper and the record say differently. */
export interface PaperDifference {
  field?: string;
  label?: string;
  onPaper?: string;
  onRecord?: string;
}

export interface PossiblePatient {
  id: string;
  firstName?: string;
  lastName?: string;
  mrn?: string;
  dateOfBirth?: string;
}

/** Whether the paper belongs to the patient it was uploaded for. */
export interface PatientCheck {
  patientChoice?: PatientChoice;
  patient?: PossiblePatient & {
    middleName?: string;
    gender?: string;
    village?: string;
    phoneLast4?: string;
  };
  identity?: { matches?: boolean; hard?: PaperDifference[]; soft?: PaperDifference[] };
  possibleDuplicates?: PossiblePatient[];
  problem?: string;
}

/** What became of a document that was written into the patient's record. */
export interface AssignResult {
  /** Every part was saved. */
  complete?: boolean;
  registered?: boolean;
  filledPatientFields?: string[];
  patientConflicts?: { field?: string; onPaper?: string }[];
  items?: { instanceId?: string; templateCode?: string; status?: string; message?: string }[];
  files?: { category?: string }[];
  filesError?: string;
  doctorAssignment?: { status?: string; doctorName?: string; message?: string };
}
