import { apiClient } from '#core/http/apiClient';
import { path } from '#core/kit/paths';
import { type PatientReadOptions, readOfPatient } from './patientReads';

export interface SoapNote {
  patientId: string;
  subjective?: string;
  objective?: string;
  assessment?: string;
  plan?: string;
  painScore?: number;
}

export interface NextOfKin {
  _id?: string;
  id?: string;
  name: string;
  relationship?: string;
  phone?: string;
  alternatePhone?: string;
  address?: string;
  isPrimary?: boolean;
  notes?: string;
}

const part =
  (what: string, options?: Pick<PatientReadOptions, 'collection' | 'marksRemoved'>) =>
  (patientId: string, signal?: AbortSignal): Promise<unknown> =>
    readOfPatient(patientId, id => path`/patient-medical-history/${id}/${what}`, { signal, ...options });

const condition = (id: string) => path`/patient-medical-history/conditions/${id}`;
const ofPatient = (patientId: string) => ({ localOnlyFields: { patientId } });

/** The pieces of a patient's clinical record. */
export const patientChart = {
  // Ended and removed ones are among them: the patient's own record may still name those.
  getAllergies: part('allergies', { collection: 'allergies', marksRemoved: true }),
  createAllergy: (patientId: string, allergen: string) =>
    apiClient.post(
      path`/patient-medical-history/${patientId}/allergies`,
      { allergen },
      { collection: 'allergies', ...ofPatient(patientId) },
    ),
  deleteAllergy: (id: string) =>
    apiClient.delete(path`/patient-medical-history/allergies/${id}`, { collection: 'allergies', itemId: id }),

  getConditions: part('conditions', { collection: 'conditions', marksRemoved: true }),
  createCondition: (patientId: string, name: string, icdCode?: string) =>
    apiClient.post(
      path`/patient-medical-history/${patientId}/conditions`,
      { condition: name, ...(icdCode && { icdCode }) },
      { collection: 'conditions', ...ofPatient(patientId) },
    ),
  deleteCondition: (id: string) => apiClient.delete(condition(id), { collection: 'conditions', itemId: id }),
  setConditionCode: (id: string, icdCode: string) =>
    apiClient.patch(condition(id), { icdCode }, { collection: 'conditions', itemId: id }),
  /** How the patient is, in a word such as "critical"; not one of their illnesses. */
  updateCondition: (patientId: string, word: string) =>
    apiClient.patch(
      path`/patients/${patientId}/condition`,
      { condition: word },
      { collection: 'patients', itemId: patientId },
    ),

  getMedicalNotes: part('notes'),
  getPatientNotes: (patientId: string, signal?: AbortSignal): Promise<unknown> =>
    readOfPatient(patientId, id => path`/patients/${id}/notes`, { signal, collection: 'patient-notes' }),
  createMedicalNote: (patientId: string, { note }: { note: string }) =>
    apiClient.post(
      path`/patients/${patientId}/notes`,
      { note },
      { collection: 'patient-notes', ...ofPatient(patientId) },
    ),
  createSoapNote: ({ patientId, ...note }: SoapNote) =>
    apiClient.post(
      path`/patients/${patientId}/notes`,
      { type: 'soap', ...note },
      { collection: 'patient-notes', ...ofPatient(patientId) },
    ),
  getChartEntries: part('chart-entries'),
  getMedicalTimeline: part('timeline'),
  getMedicalVisits: part('visits'),
  getMedicalLabResults: part('lab-results'),

  addNextOfKin: (patientId: string, kin: NextOfKin) =>
    apiClient.post(
      path`/patients/${patientId}/next-of-kin`,
      { relationship: 'other', ...kin },
      { collection: 'next-of-kin', ...ofPatient(patientId) },
    ),
  updateNextOfKin: (patientId: string, kinId: string, kin: NextOfKin) =>
    apiClient.patch(
      path`/patients/${patientId}/next-of-kin/${kinId}`,
      { relationship: 'other', ...kin },
      { collection: 'next-of-kin', itemId: kinId },
    ),
  getNextOfKin: (patientId: string, signal?: AbortSignal): Promise<unknown> =>
    readOfPatient(patientId, id => path`/patients/${id}/next-of-kin`, { signal, collection: 'next-of-kin' }),
};
