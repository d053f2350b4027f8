/** What somebody answered, by the codes of the questions. Codes come from outside: read them with `answerOf`. */
export type FormAnswers = Readonly<Record<string, unknown>>;

/** One line of a grid or of a repeating section; `_key` tells it from the others, `_saved` keeps it as it is. */
export type FormRow = FormAnswers & { readonly _key?: string; readonly _saved?: boolean };

/** A condition of a show/hide rule: it reads the answer to another question. */
export interface FormCondition {
  field: string;
  /** A code of `RULE_OPERATORS`; one that is not known holds. */
  operator: string;
  value?: unknown;
}

/** One condition, or several of which all (or any) must hold. */
export type ShowRule = Partial<FormCondition> & {
  all?: readonly FormCondition[];
  any?: readonly FormCondition[];
};

export interface FieldOption {
  value: string;
  label: string;
  /** The points that this choice adds to a score. */
  weight?: number;
}

export interface FieldValidation {
  min?: number;
  max?: number;
  minLength?: number;
  maxLength?: number;
  pattern?: string;
  /** In place of every generated message about these limits. */
  errorMessage?: string;
}

export interface ScoreBand {
  min: number;
  max: number;
  label: string;
  /** What the band means, for assessments whose definition stands in code. */
  tone?: 'critical' | 'urgent' | 'warning' | 'good' | 'info' | 'neutral';
}

export type FormFieldType =
  | 'text'
  | 'textarea'
  | 'number'
  | 'date'
  | 'time'
  | 'datetime'
  | 'boolean'
  | 'select'
  | 'radio'
  | 'checkbox'
  | 'multiselect'
  | 'heading'
  | 'static_text'
  | 'safety_note'
  | 'signature'
  | 'attachment'
  | 'grid'
  | 'calculated'
  | 'score'
  | 'coded';

export interface FieldBinding {
  kind: 'payload' | 'derived' | 'column';
  source?: string;
  column?: string;
  group?: string;
  readOnly?: boolean;
}

export interface FormField {
  code: string;
  label: string;
  /** A type that is not known is asked for as a line of text, or by the renderer's own `inputs`. */
  type: FormFieldType | (string & {});
  section?: string;
  order?: number;
  required?: boolean;
  sensitive?: boolean;
  helpText?: string;
  placeholder?: string;
  unit?: string;
  options?: readonly FieldOption[];
  validation?: FieldValidation;
  conditional?: ShowRule | null;
  formula?: string;
  scoreOf?: readonly string[];
  scoreBands?: readonly ScoreBand[];
  prefill?: string;
  columns?: readonly FormField[];
  codeSystem?: string;
  lookup?: string;
  binding?: FieldBinding;
  /** Worked out from answers that whoever looks may not read: it stays as it was saved. */
  asSaved?: boolean;
  locked?: boolean;
  /**
   * How a question of an assessment in code is drawn, where the type leaves it open: a boolean as "Yes" and "No"
   * (nothing chosen is no answer), several choices as chips, one choice as a list or as buttons in a row.
   */
  look?: 'yes_no' | 'chips' | 'list' | 'buttons';
  /** Of a date in such an assessment: today is the latest. */
  past?: boolean;
  /** Takes the whole width. */
  wide?: boolean;
}

export interface FormSection {
  key: string;
  title: string;
  note?: string;
  locked?: boolean;
  /** Its fields are the columns of a table of rows. */
  repeating?: boolean;
}

/** One form at one version: all that is needed to fill it in, to show it and to print it. */
export interface ClinicalFormDefinition {
  formCode: string;
  version: number;
  formName: string;
  /** "custom" works out calculated fields and scores here; the server does it for the built-in forms. */
  source?: string;
  /** "submission" keeps the answers whole; otherwise they live in the record's columns. */
  storageStrategy?: string;
  sections: readonly FormSection[];
  fields: readonly FormField[];
}

/** The facts that come with a form for one patient. */
export interface ClinicalFormContext {
  patient?: {
    id?: string | null;
    fullName?: string | null;
    hospitalNumber?: string | null;
    gender?: string | null;
    ageDisplay?: string | null;
    dateOfBirth?: string | null;
  };
  admission?: {
    id?: string | null;
    wardName?: string | null;
    bedNumber?: string | null;
    provisionalDiagnosis?: string | null;
  };
  letterhead?: {
    name?: string | null;
    subtitle?: string | null;
    address?: string | null;
    localFormNumber?: string | null;
  };
  /** What the record itself knows: who records, when, where. */
  core?: FormAnswers;
  prefill?: FormAnswers;
  /** When each of them was measured, where it was. */
  prefillDays?: Readonly<Record<string, string>>;
  /** Made up on this device, without the server. */
  offline?: boolean;
  prefillAt?: string | null;
}

/** What a filled form hands on; the caller saves it. */
export interface ClinicalFormEntry {
  formCode: string;
  formVersion: number;
  patientId?: string;
  admissionId: string | null;
  data: Record<string, unknown>;
  rows: Record<string, readonly FormRow[]>;
}

/** The answer of a coded question. */
export interface CodedValue {
  system: 'icd10' | 'supply_item';
  code: string;
  display: string;
}

export interface SectionInCode extends FormSection {
  fields: readonly FormField[];
}

interface FormInCode extends Pick<ClinicalFormDefinition, 'formCode' | 'formName' | 'storageStrategy'> {
  version?: number;
  sections: readonly SectionInCode[];
}

/**
 * A form that stands in code: its questions are written inside their sections, in the order in which they are asked.
 *
 * `const fallRisk = defineForm({ formCode: 'FALL_RISK', formName: 'Fall risk', sections: [{ key: 'history',
 * title: 'History', fields: [{ code: 'fell', label: 'Fell before', type: 'boolean', look: 'yes_no' }] }] })`
 */
export function defineForm({ version = 1, sections, ...form }: FormInCode): ClinicalFormDefinition {
  return {
    ...form,
    version,
    source: 'custom',
    sections: sections.map(({ fields: _, ...section }) => section),
    fields: sections.flatMap(({ key, fields }) =>
      fields.map((field, order) => ({ order, ...field, section: key })),
    ),
  };
}
