/*
 * Shows the outpatient visit form with a visit already begun, on the data of the sample hospital.
 * `somebody` signs in and fetches a patient, `Loaded` waits for that, and the form then opens with
 * the fixed `draft`.
 */
import { patientService } from '#areas/patients/services/patientService';
import { applySettings } from '#core/config/settings';
import { listOf } from '#core/kit/answers';
import { sessionStore } from '#core/session/sessionStore';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { emptyDraft } from '../prescribing/prescriptionDraft';
import type { OrderPatient } from '../shared/orderTypes';
import { OutpatientVisitForm } from './OutpatientVisitForm';

/** Signs in to the sample hospital and takes an outpatient. */
async function somebody(): Promise<OrderPatient> {
  // The order counts: settings and session scope are in place before the sign-in, and the
  // directory is asked only once that has succeeded.
  applySettings({});
  sessionStore.setSessionScope('doctor');
  await sessionStore.loginWithPassword({ emailOrUsername: 'doctor', password: 'Hospital1!' });
  const [patient] = listOf<OrderPatient>(
    await patientService.getPatientDirectory({ type: 'OPD', limit: 20 }),
  );
  // With an empty directory the load fails here with a clear message, instead of handing the form
  // an undefined patient.
  if (!patient) throw new Error('The sample hospital has no outpatients.');
  return patient;
}

/**
 * A partial draft: it has no categories, symptoms or plan. The form takes drafts as `unknown`, so
 * the compiler does not compare this shape with the real one. Measurements are text, as typed into
 * their fields.
 */
const draft = {
  notes: {
    complaint: 'Cough with green sputum and fever for 4 days.',
    diagnosisText: 'Right lower lobe pneumonia, hypertension.',
    diagnoses: [{ id: 'd1', label: 'Pneumonia, unspecified', code: 'J18.9', icdCode: 'J18.9' }],
    subjective: 'No chest pain.',
  },
  vitals: { systolicBP: '148', diastolicBP: '92', heartRate: '104', temperature: '38.6' },
  medicines: [
    {
      id: '1',
      data: {
        ...emptyDraft(),
        drug: 'Doxycycline (100 mg)',
        dosageForm: 'capsule',
        route: 'oral',
        dose: '100',
        frequency: 'twice_daily',
        duration: '7',
        isChecked: true,
      },
    },
  ],
};

export function OutpatientVisitExample() {
  const patient = useLoaded({ load: somebody });
  return (
    <main style={{ padding: 20 }}>
      <Loaded from={patient}>
        {row => <OutpatientVisitForm patient={row} openVisit={{ id: 'v1', draft }} onClose={() => {}} />}
      </Loaded>
    </main>
  );
}
