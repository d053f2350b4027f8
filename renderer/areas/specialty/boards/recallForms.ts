/*
 * Describes as data the forms for cervical screening, family planning, eye examinations and eye
 * operations. Each form is a list of sections with fields, and a field with a condition depends on
 * the answer to another field of the same form, named by its code. Choices come from the shared
 * vocabularies or from plain lists of words, and settings that several fields have in common are
 * spread in. The codes of the fields are the names under which answers are kept, so conditions and
 * readers depend on them.
 */
import { defineForm } from '#areas/forms/services/formDefinition';
import { ACUITIES } from '#core/clinical/eyesight';
import {
  CYTOLOGY_RESULTS,
  FAMILY_PLANNING_METHODS,
  SCREEN_RESULTS,
  SCREENING_METHODS,
  WAITLIST_STATUSES,
} from './boardWords';

/**
 * Spread into each field that is picked from a list. Without as const the type would widen to
 * string and no longer name one kind of field.
 */
const list = { type: 'select', look: 'list' } as const;
/**
 * The word is both what is shown and what is saved, so rewording such a choice also changes the
 * value in new records.
 */
const choice = (value: string) => ({ value, label: value });
const acuities = ACUITIES.map(choice);
/**
 * Shared by both eyes, so the limits cannot drift apart. A pressure of 0 lies outside the range;
 * an eye that was not measured is left empty.
 */
const pressure = { type: 'number', unit: 'mmHg', validation: { min: 1, max: 80 } } as const;

/**
 * With the method hpv and the result positive, the form asks for the date of treatment but not for
 * a cytology. That date is not required, since she may be treated later than she is screened.
 */
export const screenForm = defineForm({
  formCode: 'CERVICAL_SCREEN',
  formName: 'Cervical screen',
  sections: [
    {
      key: 'screen',
      title: 'Screen',
      fields: [
        { code: 'screenedOn', label: 'Screened on', type: 'date', required: true },
        { code: 'method', label: 'Method', ...list, required: true, options: SCREENING_METHODS.options },
        { code: 'result', label: 'Result', ...list, required: true, options: SCREEN_RESULTS.options },
        {
          ...{ code: 'cytology', label: 'Cytology', ...list, options: CYTOLOGY_RESULTS.options },
          conditional: { field: 'method', operator: 'equals', value: 'pap' },
        },
        {
          ...{ code: 'treatedOn', label: 'Treated on', type: 'date' },
          helpText: 'She comes for a control a year later.',
          conditional: { field: 'result', operator: 'in', value: ['positive', 'suspected_cancer'] },
        },
      ],
    },
  ],
});

/**
 * With the method none there is no next service to plan, so the date depends on any other answer.
 */
export const planningForm = defineForm({
  formCode: 'FAMILY_PLANNING',
  formName: 'Family planning',
  sections: [
    {
      key: 'method',
      title: 'Method',
      fields: [
        {
          code: 'method',
          label: 'Method',
          ...list,
          required: true,
          options: FAMILY_PLANNING_METHODS.options,
        },
        {
          ...{ code: 'nextDueOn', label: 'Next service on', type: 'date', required: true },
          conditional: { field: 'method', operator: 'not_equals', value: 'none' },
        },
      ],
    },
  ],
});

/**
 * Only the day is required: acuity and pressure can each be recorded for one eye alone.
 */
export const eyeExamForm = defineForm({
  formCode: 'EYE_EXAM',
  formName: 'Eye examination',
  sections: [
    {
      key: 'exam',
      title: 'Examination',
      fields: [
        { code: 'examinedOn', label: 'Examined on', type: 'date', required: true },
        { code: 'vaRight', label: 'Visual acuity, right eye', ...list, options: acuities },
        { code: 'vaLeft', label: 'Visual acuity, left eye', ...list, options: acuities },
        { code: 'iopRight', label: 'Pressure, right eye', ...pressure },
        { code: 'iopLeft', label: 'Pressure, left eye', ...pressure },
        { code: 'notes', label: 'Notes', type: 'textarea', wide: true },
      ],
    },
  ],
});

const PROCEDURES = ['Cataract surgery', 'Pterygium excision', 'Trabeculectomy', 'Other eye surgery'];
/**
 * Shared by the day of the operation and the acuity after it, so that both appear together.
 */
const isDone = { field: 'status', operator: 'equals', value: 'done' };

/**
 * The state decides which dates are asked for: scheduled brings the planned day, done brings the
 * day of the operation and the acuity afterwards, while waiting and removed bring neither.
 */
export const eyeOperationForm = defineForm({
  formCode: 'EYE_OPERATION',
  formName: 'Eye operation',
  sections: [
    {
      key: 'operation',
      title: 'Operation',
      fields: [
        { code: 'procedure', label: 'Procedure', ...list, required: true, options: PROCEDURES.map(choice) },
        {
          ...{ code: 'eye', label: 'Eye', type: 'select', look: 'buttons', required: true },
          options: ['Right eye', 'Left eye'].map(choice),
        },
        {
          ...{ code: 'priority', label: 'Priority', type: 'select', look: 'buttons' },
          options: [
            { value: 'routine', label: 'Routine' },
            { value: 'urgent', label: 'Urgent' },
          ],
        },
        { code: 'preOpVa', label: 'Visual acuity before', ...list, options: acuities },
      ],
    },
    {
      key: 'state',
      title: 'State',
      fields: [
        { code: 'status', label: 'State', ...list, required: true, options: WAITLIST_STATUSES.options },
        {
          ...{ code: 'scheduledFor', label: 'Planned for', type: 'date', required: true },
          conditional: { field: 'status', operator: 'equals', value: 'scheduled' },
        },
        { code: 'doneOn', label: 'Operated on', type: 'date', required: true, conditional: isDone },
        {
          ...{ code: 'postOpVa', label: 'Visual acuity after', ...list, options: acuities },
          conditional: isDone,
        },
      ],
    },
  ],
});
