/*
 * Defines the two oncology forms and picks out which answers of an edited record differ from what
 * it held. The tumour form is a function because its sites and morphologies come from the loaded
 * catalogue, while the course form needs nothing at run time. changesTo looks up the old value
 * under the answer's own name, so a field code that differs from the record's property would make
 * a filled answer count as changed. Null, undefined and empty text are equal there: a field
 * cleared from "IIB" is kept as a change, one that was blank before and after is dropped.
 */
import { defineForm } from '#areas/forms/services/formDefinition';
import type { Fields } from '#core/kit/answers';
import type { OncologyCatalogue } from './oncologyRecords';
import {
  DIAGNOSIS_BASES,
  DISEASE_STATUSES,
  LATERALITIES,
  TREATMENT_INTENTS,
  TREATMENT_MODALITIES,
  TREATMENT_PLAN_STATUSES,
} from './oncologyWords';

/** Of a record that is there already only what somebody has changed: what a colleague enters meanwhile stays. */
export const changesTo = (before: object, answers: Fields): Fields =>
  Object.fromEntries(
    Object.entries(answers).filter(([name, value]) => (value ?? '') !== ((before as Fields)[name] ?? '')),
  );

/**
 * Spread into each field that offers choices, so that they share one type and look. Without as
 * const both values would widen to string and no longer fit a field type that expects the
 * literals.
 */
const list = { type: 'select', look: 'list' } as const;

/** One tumour, as the cancer registry asks for it. */
export const tumourForm = ({ sites, morphologies }: OncologyCatalogue) =>
  defineForm({
    formCode: 'TUMOUR',
    formName: 'Tumour',
    sections: [
      {
        key: 'tumour',
        title: 'Tumour',
        fields: [
          { code: 'topography', label: 'Primary site', ...list, required: true, options: sites },
          { code: 'laterality', label: 'Side', ...list, required: true, options: LATERALITIES.options },
          { code: 'morphology', label: 'Morphology', ...list, options: morphologies },
        ],
      },
      {
        key: 'diagnosis',
        title: 'Diagnosis',
        fields: [
          { code: 'diagnosisDate', label: 'Diagnosed on', type: 'date' },
          { code: 'diagnosisBasis', label: 'Basis of diagnosis', ...list, options: DIAGNOSIS_BASES.options },
          { code: 'registryNumber', label: 'Registry number', type: 'text' },
        ],
      },
      {
        key: 'stage',
        title: 'Stage',
        fields: [
          { code: 'stage', label: 'Stage', type: 'text', placeholder: 'e.g. IIIB' },
          { code: 'tnmT', label: 'T', type: 'text', placeholder: 'e.g. 3' },
          { code: 'tnmN', label: 'N', type: 'text', placeholder: 'e.g. 1' },
          { code: 'tnmM', label: 'M', type: 'text', placeholder: 'e.g. 0' },
          { code: 'intent', label: 'Intent of treatment', ...list, options: TREATMENT_INTENTS.options },
          { code: 'diseaseStatus', label: 'Disease status', ...list, options: DISEASE_STATUSES.options },
        ],
      },
      {
        key: 'board',
        title: 'Tumour board',
        fields: [
          { code: 'mdtDecision', label: 'Decision', type: 'textarea', wide: true },
          { code: 'mdtDiscussion', label: 'Discussion', type: 'textarea', wide: true },
        ],
      },
    ],
  });

/**
 * Built once when the module loads, since its choices come from fixed vocabularies; tumourForm has
 * to be called with a catalogue instead. Planned cycles may stay blank, but a number entered is
 * bounded from 1 to 60, so 0 does not stand for "none planned".
 */
export const courseForm = defineForm({
  formCode: 'TREATMENT_COURSE',
  formName: 'Course of treatment',
  sections: [
    {
      key: 'course',
      title: 'Course',
      fields: [
        {
          code: 'modality',
          label: 'Treatment',
          ...list,
          required: true,
          options: TREATMENT_MODALITIES.options,
        },
        {
          code: 'regimen',
          label: 'Regimen',
          type: 'text',
          required: true,
          placeholder: 'e.g. cisplatin weekly',
        },
        { code: 'plannedCycles', label: 'Planned cycles', type: 'number', validation: { min: 1, max: 60 } },
        { code: 'status', label: 'Status', ...list, options: TREATMENT_PLAN_STATUSES.options },
      ],
    },
  ],
});
