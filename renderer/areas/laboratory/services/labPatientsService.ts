import { expectList, expectRecord, type Fields, idOf, writtenRecord } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { lisClient } from '#core/lab/lisClient';
import { labAt } from './labRoutes';

/** Somebody whom the laboratory knows. No field is certain. */
export interface LabPatient extends Fields {
  _id?: string;
  id?: string;
  /** The same person in the health records. */
  fhirPatientId?: string;
  veltoId?: string;
  mrn?: string;
  firstName?: string;
  lastName?: string;
  name?: string;
  dateOfBirth?: string;
  gender?: string;
  phoneNumber?: string;
  nationalId?: string;
  village?: string;
  matchType?: string;
}

/** What only the laboratory's detail view asks for. */
export interface LabPatientDetails extends Fields {
  patientId?: string;
  age?: number;
  location?: string;
  gender?: string;
  ward?: string;
  bloodGroup?: string;
  height?: number | string;
  weight?: number | string;
  assignedDoctor?: string;
}

const onlineOnly = (signal?: AbortSignal) => ({ noOffline: true, signal });

/** The people from whom the laboratory has taken samples. */
export const labPatientsService = {
  searchLabPatientsByDemographics: async (fields: Fields, signal?: AbortSignal): Promise<LabPatient[]> =>
    expectList<LabPatient>(
      await lisClient.get(labAt('patientsByDemographics'), fields, onlineOnly(signal)),
      'patients',
    ),
  searchLabPatients: async (fields: Fields, signal?: AbortSignal): Promise<LabPatient[]> =>
    expectList<LabPatient>(await lisClient.get(labAt('patients'), fields, onlineOnly(signal)), 'patients'),
  /** By the identifier that the laboratory or the health records have for somebody. */
  getById: async (id: string, signal?: AbortSignal): Promise<LabPatient> =>
    expectRecord<LabPatient>(
      await lisClient.get(path`/laboratory/patients/${id}`, undefined, { signal }),
      'patient',
    ),
  createLabPatient: async (patient: Fields): Promise<LabPatient> => {
    const answer = await lisClient.post(labAt('patients'), patient, { collection: 'lab-patients' });
    const made = writtenRecord<LabPatient>(answer, 'patient');
    if (idOf(made)) return made;
    // The server only said yes: registered once more, there would be two.
    const { firstName, lastName, dateOfBirth } = patient;
    const rows = await labPatientsService
      .searchLabPatients({ firstName, lastName, dateOfBirth })
      .catch(() => []);
    return { ...patient, ...rows.at(-1) };
  },

  // By one of the patient's requests
  getPatientDetails: async (requestId: string, signal?: AbortSignal): Promise<LabPatientDetails> =>
    expectRecord<LabPatientDetails>(
      await lisClient.get(labAt('patientDetails', requestId), undefined, { signal }),
    ),
  getPreviousResults: async (requestId: string, signal?: AbortSignal): Promise<Fields[]> =>
    expectList(await lisClient.get(labAt('previousResults', requestId), { _noMerge: true }, { signal })),
  getResultSections: async (requestId: string, signal?: AbortSignal): Promise<Fields[]> =>
    expectList(await lisClient.get(labAt('resultSections', requestId), { _noMerge: true }, { signal })),

  getPatientBills: async (patientId: string, signal?: AbortSignal): Promise<Fields[]> =>
    expectList(await lisClient.get(labAt('invoices'), { patientId, limit: 100 }, { signal }), 'invoices'),
};
