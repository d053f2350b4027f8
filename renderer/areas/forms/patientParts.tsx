/*
 * Adds a Forms section to the patient record, placed after the notes, and passes the open patient
 * and encounter on to the form pages.
 */
import type { PatientParts } from '#areas/patients/services/patientParts';
import { lazyDialog } from '#ui/dialogs/lazyDialog';

/**
 * The import gives a promise of the module, so the named export is picked out here.
 */
const PatientForms = lazyDialog(() =>
  import('./shared/PatientFormsPages').then(module => module.PatientFormsPages),
);

export const parts: PatientParts = {
  sections: [
    {
      id: 'forms',
      label: 'Forms',
      group: 'record',
      after: 'notes',
      // Without a visit, encounterId is undefined.
      draw: ({ patientId, patient, encounter, visit, readOnly, Observations }) => (
        <PatientForms
          patientId={patientId}
          patient={patient}
          patientGender={patient.gender}
          encounterId={visit?.id}
          encounterType={encounter.type}
          admissionId={encounter.admissionId}
          readOnly={readOnly}
          observations={Observations}
        />
      ),
    },
  ],
};
