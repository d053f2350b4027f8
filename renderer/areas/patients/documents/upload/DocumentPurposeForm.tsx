/*
 * Asks up to three questions in a row: what the document is, whether its patient is registered
 * and, if so, who it is. The form keeps no state of its own: each answer goes to the parent as a
 * whole new selection, and the next question appears once that selection comes back. Answers that
 * no longer fit are dropped on the way, so a general document carries no patient.
 */
import { Radio, Stack } from '@mantine/core';
import type { PatientChoice } from '../../services/documentReviewRecord';
import { DOCUMENT_PURPOSE, type DocumentPurposeCode } from '../../services/documentRoutes';
import { UploadPatientSearch } from '../search/UploadPatientSearch';
import type { PurposeSelection } from './purposeRules';

/**
 * Value ties the options to the type of the answer, so an option outside that type does not
 * compile.
 */
interface Choice<Value> {
  value: Value;
  label: string;
  detail: string;
}

const PURPOSES: Choice<DocumentPurposeCode>[] = [
  {
    value: DOCUMENT_PURPOSE.patient,
    label: 'About a patient',
    detail: 'Medical records, reports, discharge summaries, referral letters…',
  },
  {
    value: DOCUMENT_PURPOSE.general,
    label: 'General document',
    detail: 'Not about one patient — processed normally (converted to CSV).',
  },
];

/**
 * UploadPatientSearch quotes the label of the second option when it finds nobody, so the two texts
 * have to change together.
 */
const PATIENTS: Choice<PatientChoice>[] = [
  { value: 'existing', label: 'Yes — find the patient', detail: 'The data is added to their record.' },
  {
    value: 'new',
    label: 'No — new patient',
    detail: 'They are registered from the document when it is assigned.',
  },
];

interface DocumentPurposeFormProps {
  selection: PurposeSelection;
  onChange: (selection: PurposeSelection) => void;
  disabled?: boolean;
}

/** Asks what a document is and, if it is a patient's, whose. */
export function DocumentPurposeForm({ selection, onChange, disabled }: DocumentPurposeFormProps) {
  // With a patient found, a switch to "new" gives patientChoice "new" and patient undefined. Going
  // back to "existing" therefore starts with an empty search. A switch to general leaves nothing
  // but the purpose.
  const { purpose, patientChoice, patient } = selection;
  return (
    <Stack gap="md">
      <Choices
        label="What is this document?"
        choices={PURPOSES}
        value={purpose}
        disabled={disabled}
        // What was said about a patient goes with another answer.
        onChange={next =>
          onChange(next === DOCUMENT_PURPOSE.general ? { purpose: next } : { ...selection, purpose: next })
        }
      />
      {purpose === DOCUMENT_PURPOSE.patient && (
        <Choices
          label="Is this patient already registered?"
          choices={PATIENTS}
          value={patientChoice}
          disabled={disabled}
          onChange={next =>
            onChange({ purpose, patientChoice: next, patient: next === 'new' ? undefined : patient })
          }
        />
      )}
      {purpose === DOCUMENT_PURPOSE.patient && patientChoice === 'existing' && (
        <UploadPatientSearch
          selected={patient}
          disabled={disabled}
          onSelect={next => onChange({ purpose, patientChoice, patient: next })}
        />
      )}
    </Stack>
  );
}

interface ChoicesProps<Value extends string> {
  label: string;
  choices: readonly Choice<Value>[];
  /**
   * Undefined until the question has been answered.
   */
  value?: Value;
  disabled?: boolean;
  onChange: (value: Value) => void;
}

function Choices<Value extends string>({ label, choices, value, disabled, onChange }: ChoicesProps<Value>) {
  // The empty string stands for no answer and keeps the group controlled from the first render on.
  // The cast holds because the cards take their values from the choices.
  return (
    <Radio.Group label={label} value={value ?? ''} onChange={next => onChange(next as Value)}>
      <div className="du-choices">
        {choices.map(choice => (
          <Radio.Card key={choice.value} value={choice.value} disabled={disabled} className="du-choice">
            <Radio.Indicator disabled={disabled} />
            <span>
              <b>{choice.label}</b>
              <small>{choice.detail}</small>
            </span>
          </Radio.Card>
        ))}
      </div>
    </Radio.Group>
  );
}
