import type {
  ClinicalFormContext,
  ClinicalFormDefinition,
  FormAnswers,
  FormRow,
} from '../services/formDefinition';

export interface FormToPrint {
  definition: ClinicalFormDefinition;
  /** None: an empty form, to be filled in by hand. */
  answers?: FormAnswers | null;
  rows?: Readonly<Record<string, readonly FormRow[]>>;
  context?: ClinicalFormContext | null;
  /** At the foot of the last sheet: who filled and signed it, and when. */
  signature?: string;
}

/** Prints a form from this device, under the facility's letterhead; the server is not needed. */
export async function printForm(_form: FormToPrint): Promise<void> {
  throw new Error('Forms cannot be printed yet.');
}
