/*
 * Describes, for each kind of entry that can be read from a patient's papers, which fields to look
 * for, what values they may take and where the result goes. The table is plain data: limits,
 * required fields and dependencies are declared here, not checked. Systolic and diastolic pressure
 * each require the other, so the list of vital signs of which one must be present can do with
 * systolic alone. Other code finds a template by its code, the same text that the sample letters
 * pass when they begin a section.
 */
import type { RecognitionTemplate, TemplateField } from '#areas/patients/services/documentReviewRecord';

type More = Partial<TemplateField>;
/**
 * The extras are spread into a new object, so fields given the same extras do not share one. They
 * come last and would win over code, label or type if they named them.
 */
const field = (code: string, label: string, type: string, more: More = {}): TemplateField => ({
  code,
  label,
  type,
  ...more,
});
/**
 * Makes the stored value from the label: 'Hormone therapy' becomes 'hormone_therapy', and stage
 * 'II' becomes 'ii'. Changing a label therefore changes the value as well, and a label cannot
 * itself contain a comma followed by a space.
 */
const options = (labels: string) =>
  labels.split(', ').map(label => ({ value: label.toLowerCase().replaceAll(' ', '_'), label }));

/**
 * Shared by first and last name, which are both required; the middle name does without it and is
 * optional.
 */
const name = { required: true, minLength: 2, maxLength: 80, section: 'Identity' };

/** What the recognition looks for in a patient's papers, and where each is written. */
export const RECOGNITION_TEMPLATES: RecognitionTemplate[] = [
  {
    code: 'PATIENT_DETAILS',
    name: 'Patient details',
    destination: 'patients',
    sections: ['Identity', 'Contact'],
    fields: [
      field('firstName', 'First name', 'text', name),
      field('middleName', 'Middle name', 'text', { section: 'Identity' }),
      field('lastName', 'Last name', 'text', name),
      field('dateOfBirth', 'Date of birth', 'date', { required: true, section: 'Identity' }),
      field('gender', 'Sex', 'choice', {
        required: true,
        options: options('Male, Female, Other'),
        section: 'Identity',
      }),
      field('nationalId', 'National ID', 'text', { maxLength: 30, section: 'Identity' }),
      field('phoneNumber', 'Phone', 'phone', { section: 'Contact' }),
      field('email', 'Email', 'email', { section: 'Contact' }),
      field('village', 'Village', 'text', { section: 'Contact' }),
      field('address', 'Address', 'longtext', { maxLength: 300, section: 'Contact' }),
    ],
  },
  {
    code: 'VITALS',
    name: 'Vital signs',
    destination: 'vitals',
    fields: [
      field('recordedAt', 'Measured', 'datetime', { required: true }),
      field('temperature', 'Temperature', 'number', { min: 30, max: 45, unit: '°C' }),
      field('systolic', 'Systolic pressure', 'integer', {
        min: 40,
        max: 300,
        unit: 'mmHg',
        requires: 'diastolic',
      }),
      field('diastolic', 'Diastolic pressure', 'integer', {
        min: 20,
        max: 200,
        unit: 'mmHg',
        requires: 'systolic',
      }),
      field('heartRate', 'Heart rate', 'integer', { min: 20, max: 300, unit: 'bpm' }),
      field('respiratoryRate', 'Respiratory rate', 'integer', { min: 4, max: 100, unit: '/min' }),
      field('oxygenSaturation', 'Oxygen saturation', 'integer', { min: 40, max: 100, unit: '%' }),
      field('onOxygen', 'On oxygen', 'boolean'),
      field('weight', 'Weight', 'number', { min: 0.3, max: 400, unit: 'kg' }),
    ],
    atLeastOneOf: ['temperature', 'systolic', 'heartRate', 'respiratoryRate', 'oxygenSaturation', 'weight'],
  },
  {
    code: 'ALLERGY',
    name: 'Allergy',
    destination: 'allergies',
    fields: [
      field('allergen', 'Allergic to', 'text', { required: true, maxLength: 120 }),
      field('type', 'Kind', 'choice', { options: options('Medication, Food, Environmental') }),
      field('reaction', 'Reaction', 'text'),
      field('severity', 'Severity', 'choice', { options: options('Mild, Moderate, Severe') }),
    ],
  },
  {
    code: 'CONDITION',
    name: 'Condition',
    destination: 'conditions',
    fields: [
      field('condition', 'Condition', 'choice', { required: true, optionsSource: 'diagnosis-codes' }),
      field('diagnosedOn', 'Diagnosed on', 'date'),
      field('status', 'State', 'choice', { options: options('Active, Resolved') }),
      field('notes', 'Notes', 'longtext'),
    ],
  },
  {
    code: 'CANCER_REGISTRATION',
    name: 'Cancer registration',
    destination: 'registrations',
    sections: ['Tumour', 'Treatment'],
    fields: [
      field('site', 'Site', 'text', { required: true, section: 'Tumour' }),
      field('stage', 'Stage', 'choice', { options: options('I, II, III, IV'), section: 'Tumour' }),
      field('diagnosedOn', 'Diagnosed on', 'date', { required: true, section: 'Tumour' }),
      field('treatment', 'Treatment so far', 'multichoice', {
        options: options('Surgery, Chemotherapy, Radiotherapy, Hormone therapy'),
        section: 'Treatment',
      }),
    ],
  },
  {
    code: 'CLINICAL_FORM:DISCHARGE_SUMMARY',
    name: 'Discharge summary',
    destination: 'clinical-forms',
    sections: ['Stay', 'Afterwards'],
    fields: [
      field('admittedOn', 'Admitted on', 'date', { required: true, section: 'Stay' }),
      field('dischargedOn', 'Discharged on', 'date', { required: true, section: 'Stay' }),
      field('diagnosis', 'Main diagnosis', 'text', { required: true, section: 'Stay' }),
      field('course', 'Course in hospital', 'longtext', { section: 'Stay' }),
      field('medicines', 'Medicines to take home', 'longtext', { section: 'Afterwards' }),
      field('followUp', 'Follow-up', 'text', { section: 'Afterwards' }),
      field('reviewTime', 'Review at', 'time', { section: 'Afterwards' }),
    ],
  },
];

/**
 * The code must match in full and in case: 'DISCHARGE_SUMMARY' without its 'CLINICAL_FORM:' prefix
 * finds nothing and gives undefined, so callers have to deal with that.
 */
export const templateOf = (code: string): RecognitionTemplate | undefined =>
  RECOGNITION_TEMPLATES.find(template => template.code === code);

/**
 * Keyed by template code. These are only the sentences that state the rule; nothing here compares
 * an entry with the record. Templates without a line, such as VITALS, give undefined when looked
 * up, although the type promises a string.
 */
export const REPEAT_RULES: Record<string, string> = {
  ALLERGY: 'An allergy that the record already holds is not saved again.',
  CONDITION: 'A condition that the record already holds is not saved again.',
};
