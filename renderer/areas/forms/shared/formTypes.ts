import type { ComponentType, ReactNode } from 'react';
import type { Unsaved } from '#ui/dialogs/unsaved';
import type {
  ClinicalFormContext,
  ClinicalFormDefinition,
  ClinicalFormEntry,
  FormAnswers,
  FormField,
  FormRow,
} from '../services/formDefinition';
import type { FormulaValue } from '../services/formula';

/** What the input of one question gets. */
export interface FormInputProps {
  field: FormField;
  value: unknown;
  error?: string;
  disabled?: boolean;
  /** The word for a score's total. */
  band?: string | null;
  onChange: (code: string, answer: unknown) => void;
  /** Only in a row: several answers of that row at once. */
  onPatch?: (answers: FormAnswers) => void;
}

/** An assessment of the same kind that was made before. */
export interface EarlierEntry {
  id: string;
  /** When it was made. */
  at?: string | null;
  by?: string | null;
  /** "Signed", "Not signed", "Corrected". */
  state?: string;
  /** The version of the form that was filled: totals of another one may be on another scale. */
  version?: number;
  /** The total of the score that is followed, with its band. */
  total?: number | null;
  band?: string | null;
  /** Replaced or withdrawn: it no longer counts. */
  isOld?: boolean;
  /** Waits on this device. */
  _isLocal?: boolean;
  /** The server did not take it. */
  _syncFailed?: boolean;
}

export interface EarlierEntries {
  title?: string;
  entries: readonly EarlierEntry[];
  /** The score field whose total is compared; the form's first one when left out. */
  score?: string;
  /** The entry that is open. */
  present?: string;
  onOpen?: (id: string) => void;
  /** Below the list, such as a filter; or in place of the list while it loads or has failed. */
  children?: ReactNode;
}

export interface CustomFormRendererProps {
  /** A built-in form to load; needs no `definition`. */
  formCode?: string;
  patientId?: string;
  admissionId?: string;
  version?: number;
  facilityId?: string;
  /** Answers to begin with: an entry that is corrected or looked at. */
  initialValues?: FormAnswers | null;
  /** Entered earlier and not saved yet, such as a draft: laid over the others, and guarded like what is typed now. */
  enteredValues?: FormAnswers | null;
  /** Names what is filled in for whom: with it the answers outlive the end of a session, for their author. */
  keepAs?: string;
  /** Rows to begin with, of repeating sections, by the section's key. */
  initialRows?: Readonly<Record<string, readonly FormRow[]>>;
  /** Shows the answers without inputs to change them. */
  readOnly?: boolean;
  /** When they were given: what hangs on the patient's age is worked out for that day, not for today. */
  recordedAt?: string;
  /** Who signed them, and when: a signature field of a saved entry says it. */
  signature?: string;
  /**
   * Saves it. Waited for; when it fails, the form says why and everything that was typed stays. To close or to lead
   * away afterwards use `onSaved`, or the person is asked about unsaved work.
   */
  onSubmit?: (entry: ClinicalFormEntry) => Promise<unknown>;
  onSaved?: (result: unknown) => void;
  /** Said after saving: "Assessment saved"; `false` where the caller says it, also of what only waits here. */
  done?: string | false;
  /** Said when saving failed and the server gave no reason. */
  failed?: string;
  onCancel?: () => void;
  /** From the server or from code, see `defineForm`. Once given, even empty, nothing is loaded. */
  definition?: ClinicalFormDefinition | null;
  context?: ClinicalFormContext | null;
  submitLabel?: string;
  onValuesChange?: (
    answers: FormAnswers,
    worked: {
      computed: Readonly<Record<string, FormulaValue>>;
      bands: Readonly<Record<string, string | null>>;
    },
  ) => void;
  /** Shows what rules hide too, greyed. */
  showHidden?: boolean;
  /** Leaves out what is marked as sensitive. */
  hideSensitive?: boolean;

  /** What no definition can say: problems by the question's code, beside those of the definition. */
  check?: (answers: FormAnswers) => Readonly<Record<string, string>>;
  /** Inputs of the caller's own, by field type: `{ photos: PhotoField }`. */
  inputs?: Readonly<Record<string, ComponentType<FormInputProps>>>;
  /** Earlier assessments, beside the form. */
  earlier?: EarlierEntries;
  /** Told whether something was entered that leaving would lose; the form asks by itself before another view opens. */
  onUnsaved?: (isUnsaved: boolean) => void;
  /** Gets the same question for whoever closes what stands around the form. */
  onGuard?: (leave: Unsaved['leave']) => void;
  /** Told while it saves: what stands around it must not be closed then. */
  onBusy?: (isBusy: boolean) => void;
  /** Beside the buttons: what follows from saving. */
  footNote?: ReactNode;
  /** Filled in to try it: nothing is kept, and leaving it never asks. */
  isTrial?: boolean;
  /** False where the place around the form names the patient already. */
  withHeader?: boolean;
}
