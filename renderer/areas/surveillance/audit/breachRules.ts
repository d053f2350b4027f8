import { asNumber } from '#core/kit/answers';

export const BREACH_DATA_CATEGORIES = [
  { label: 'Patient Identifiers (PII)', value: 'patient_identifiers' },
  { label: 'Clinical Records', value: 'clinical_records' },
  { label: 'Lab Results', value: 'lab_results' },
  { label: 'Medication Records', value: 'medication_records' },
  { label: 'Surveillance Aggregates', value: 'surveillance_aggregates' },
  { label: 'Staff / System Credentials', value: 'staff_system_credentials' },
];

export const BREACH_SEVERITIES = [
  { value: 'critical', label: 'Critical' },
  { value: 'high', label: 'High' },
  { value: 'medium', label: 'Medium' },
  { value: 'low', label: 'Low' },
] as const;

/** Choices that the register keeps as people read them. */
export const BREACH_CHOICES = {
  breachType: [
    'Unauthorised access',
    'Lost or stolen device',
    'Sent to the wrong recipient',
    'Malware or hacking',
    'Published by mistake',
    'Improper disposal',
    'Other',
  ],
  recordsType: ['Patient records', 'Laboratory results', 'Aggregated figures', 'Staff accounts', 'Mixed'],
  dataSensitivityLevel: ['Public', 'Internal', 'Confidential', 'Highly confidential'],
  containmentStatus: ['Not contained', 'Partly contained', 'Contained'],
};

export const EMPTY_BREACH = {
  breachType: '',
  severity: '',
  discoveredAt: '',
  facility: '',
  dataCategories: [] as string[],
  affectedRecords: '' as number | '',
  recordsType: '',
  dataSensitivityLevel: '',
  scopeDescription: '',
  incidentDescription: '',
  containmentStatus: '',
  actionInitiatedDate: '',
  actionsTaken: '',
};
export type BreachForm = typeof EMPTY_BREACH;
export type BreachErrors = Partial<Record<keyof BreachForm, string>>;

const REQUIRED: readonly (keyof BreachForm)[][] = [
  ['breachType', 'severity', 'discoveredAt', 'facility'],
  ['recordsType', 'dataSensitivityLevel', 'scopeDescription', 'incidentDescription'],
  ['containmentStatus', 'actionInitiatedDate', 'actionsTaken'],
];

/** What is missing in a step, counted from 0; the last one only repeats what is declared. */
export function breachStepErrors(step: number, form: BreachForm): BreachErrors {
  const errors: BreachErrors = {};
  for (const name of REQUIRED[step] ?? []) if (!String(form[name]).trim()) errors[name] = 'Required';
  if (step === 0 && form.dataCategories.length === 0) errors.dataCategories = 'Select at least one';
  if (step === 1 && !((asNumber(form.affectedRecords) ?? -1) >= 0))
    errors.affectedRecords = 'Required (0 or more)';
  return errors;
}
