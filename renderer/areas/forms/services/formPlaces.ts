import type { ClinicalFormDefinition, FormAnswers, FormField, FormSection } from './formDefinition';

/** The points of care at which forms are offered, in the order in which a patient meets them. */
export const FORM_TOUCHPOINTS: Readonly<Record<string, string>> = {
  'patient.chart': 'Patient chart',
  'patient.registration': 'Registration',
  'opd.consultation': 'OPD consultation',
  'opd.triage': 'OPD triage',
  'ed.triage': 'ED triage',
  'ed.assessment': 'ED assessment',
  'ipd.admission': 'Admission',
  'ipd.ward_round': 'Ward round',
  'ipd.nursing': 'Nursing',
  'ipd.discharge': 'Discharge',
  'department.workspace': 'Department',
};

/** The points of care that somebody passes in such an encounter. */
export const placesOfEncounter = (encounterType?: string): string[] =>
  Object.keys(FORM_TOUCHPOINTS).filter(code => code.startsWith(`${(encounterType || '-').toLowerCase()}.`));

/** Forms may be placed there, but no screen shows them yet. */
export const TOUCHPOINTS_WITHOUT_SCREEN: ReadonlySet<string> = new Set([
  'lab.request',
  'imaging.request',
  'blood.transfusion',
  'outreach.visit',
  'tele.consultation',
  'research.crf',
]);

/** How strongly a form is asked for at its place, and how often it may be filled there. */
export const FORM_REQUIREMENTS = {
  requirement: { optional: 'Optional', recommended: 'Recommended', required: 'Required' },
  frequency: {
    unlimited: 'Any number of times',
    once_per_encounter: 'Once per visit / admission',
    once_per_day: 'Once a day',
    once_per_patient: 'Once per patient',
  },
} as const;

export type FormRequirement = keyof typeof FORM_REQUIREMENTS.requirement;
export type FormFrequency = keyof typeof FORM_REQUIREMENTS.frequency;

/** For whom a form is meant; what is left out admits everyone. */
export interface FormAudience {
  sex?: readonly string[];
  ageMinMonths?: number;
  ageMaxMonths?: number;
  pregnant?: boolean;
  encounterTypes?: readonly string[];
}

/** A recorded entry that meets the condition gives the department a follow-up. */
export interface FollowUpRule {
  key: string;
  /** In the language of formulas. */
  when: string;
  title?: string;
  type?: 'visit' | 'call' | 'home_visit' | 'result_review';
  dueInDays?: number;
  preset?: string;
}

/** One place where one form is offered. */
export interface FormPlacement {
  placementId?: string;
  touchpoint: string;
  formCode?: string;
  formName?: string;
  version?: number;
  departmentIds?: readonly string[];
  /** The tab of the department workspace; "specialty" when left out. */
  workspaceTab?: string;
  offInDepartments?: readonly string[];
  roles?: readonly string[];
  requirement?: FormRequirement;
  frequency?: FormFrequency;
  audience?: FormAudience;
  actions?: readonly FollowUpRule[];
  isActive?: boolean;
  suspendedReason?: string;
}

/** What the form builder works on, and saves as a form's next version. */
export interface FormDraft {
  sections: readonly FormSection[];
  fields: readonly FormField[];
  placements: readonly FormPlacement[];
  /** Standard blocks, with those of their optional questions that this form leaves out. */
  blocks?: readonly { code: string; version: number; optionalOff?: readonly string[] }[];
  /** Entries are read by the department's team alone. */
  restrictedToDepartment?: true;
  /** Such entries are still shared with other facilities. */
  restrictedSharing?: true;
  /** Each entry goes on as a request to another department. */
  requestTo?: {
    departmentId: string;
    priority?: 'routine' | 'urgent' | 'emergency';
    /** The question whose answer is the reason; the form's name when left out. */
    reasonField?: string;
  };
}

/** Where a form is about to be filled: what a screen knows of patient, encounter and department. */
export interface FormPlaceContext {
  touchpoint: string;
  patientId: string;
  encounterId?: string;
  /** "OPD", "IPD", "ED", or the screen's own word such as "ENROLMENT", "ICU" or "PREGNANCY". */
  encounterType?: string;
  departmentId?: string;
  enrolmentId?: string;
  workspaceTab?: string;
}

/** A form that a place offers for a patient, with what was filled so far. */
export interface AvailableForm {
  formCode: string;
  name: string;
  /** Where it is offered, if not at the place that was asked for. */
  touchpoint?: string;
  version?: number;
  placementId?: string;
  requirement?: FormRequirement;
  frequency?: FormFrequency;
  /** A code of `FORM_ENTRY_STATES`. */
  state?: string;
  canAddAnother?: boolean;
  /** This person may see the place, but not fill its forms. */
  readOnly?: boolean;
  count?: number;
  last?: { id: string; submittedAt?: string; submittedByName?: string; isSigned?: boolean } | null;
  offline?: boolean;
}

export interface AvailableForms {
  touchpoint?: string;
  forms: AvailableForm[];
  requiredMissing: readonly Partial<AvailableForm>[];
  /** The device's copy of the forms answered. */
  offline?: boolean;
  cachedAt?: string;
}

/** The state of a form at its place for a patient. A device without a connection does not know it. */
export const FORM_ENTRY_STATES: Readonly<Record<string, { label: string; isDone: boolean }>> = {
  not_started: { label: 'Not done', isDone: false },
  done: { label: 'Done', isDone: true },
  done_today: { label: 'Done today', isDone: true },
  unknown: { label: '', isDone: false },
};

/** A facility's live forms and their places, as the device keeps them for work without a connection. */
export interface OfflineFormsBundle {
  bundleVersion: string;
  /** The version that was asked with is still the newest; nothing else is in the answer. */
  unchanged?: boolean;
  generatedAt?: string;
  placements?: readonly FormPlacement[];
  forms?: readonly BundledForm[];
  /** Kept by this device: versions that are not live any more. */
  former?: readonly BundledForm[];
}

export interface BundledForm {
  formCode: string;
  version: number;
  definition: ClinicalFormDefinition;
}

/** What the record said about a patient when their forms were last offered online. */
export interface OfflinePatientSnapshot {
  encounterId?: string | null;
  admission?: Record<string, unknown>;
  letterhead?: Record<string, unknown>;
  core?: FormAnswers;
  prefillBySource?: FormAnswers;
  /** When each of them was measured, where it was. */
  prefillDaysBySource?: Readonly<Record<string, string>>;
  at?: string;
}
