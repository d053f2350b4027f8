import { patientFields } from '#areas/patients/services/patient';
import { expectList, expectRecord, type Fields } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { type RecordBy, recordReader, text } from '#core/kit/records';
import { lisClient } from '#core/lab/lisClient';
import { laboratory } from './labCalls';

const { _id, firstName, lastName, name, gender, dateOfBirth, dateOfBirthEstimated } = patientFields;
const { veltoId, mrn, nationalId, phoneNumber, village, city, profilePhoto } = patientFields;

/** Somebody whom the laboratory knows, and under which names servers send it. */
export const labPatientOf = recordReader('patient', {
  _id,
  firstName,
  lastName,
  name,
  gender,
  dateOfBirth,
  dateOfBirthEstimated,
  veltoId,
  mrn,
  nationalId,
  phoneNumber,
  village,
  city,
  profilePhoto,
  /** The same person in the health records. */
  fhirPatientId: text('fhirPatientId'),
  /** By what a search has found them. */
  matchType: text('matchType'),
});
export type LabPatient = RecordBy<typeof labPatientOf>;

/** What only the laboratory's detail view asks for. */
export interface LabPatientDetails extends Fields {
  patientId?: string;
  age?: number;
  location?: string;
  gender?: string;
  ward?: string;
  /** What everybody has to know of them. */
  warnings?: unknown;
  bloodGroup?: string;
  height?: number | string;
  weight?: number | string;
  assignedDoctor?: string;
}

/** The people from whom the laboratory has taken samples. */
export const labPatientsService = {
  searchLabPatientsByDemographics: async (fields: Fields, signal?: AbortSignal): Promise<LabPatient[]> =>
    labPatientOf.list(await laboratory.readNow('searchLabPatientsByDemographics', [], fields, signal)),
  searchLabPatients: async (fields: Fields, signal?: AbortSignal): Promise<LabPatient[]> =>
    labPatientOf.list(await laboratory.readNow('searchLabPatients', [], fields, signal)),
  /** Those who have no number of the health records yet. */
  listUnregistered: async (signal?: AbortSignal): Promise<LabPatient[]> =>
    labPatientOf.list(await laboratory.read('listUnregisteredPatients', [], { _noMerge: true }, signal)),
  /** By the identifier that the laboratory or the health records have for somebody. */
  getById: async (id: string, signal?: AbortSignal): Promise<LabPatient> =>
    labPatientOf.one(await lisClient.get(path`/laboratory/patients/${id}`, undefined, { signal })),
  createLabPatient: async (patient: Fields): Promise<LabPatient> => {
    const answer = await laboratory.write('createLabPatient', [], patient, { collection: 'lab-patients' });
    const made = labPatientOf.written(answer);
    if (made._id) return made;
    // The server only said yes: registered once more, there would be two.
    const { firstName: first, lastName: last, dateOfBirth: born } = patient;
    const rows = await labPatientsService
      .searchLabPatients({ firstName: first, lastName: last, dateOfBirth: born })
      .catch(() => []);
    return rows.at(-1) ?? labPatientOf(patient);
  },
  /** All that was written down of somebody, for the health records. */
  getRecord: async (id: string): Promise<Fields> =>
    expectRecord(await lisClient.get(path`/laboratory/patients/${id}`)),
  /** From then on the laboratory's patient is that of the health records. */
  linkLabPatient: (id: string, veltoId: string): Promise<unknown> =>
    laboratory.write('linkLabPatient', [id], { veltoId }, { collection: 'lab-patients', noOffline: true }),
  /** Told at the counter by somebody who is known already: they come to those on record. */
  addAllergies: (id: string, allergies: readonly string[]): Promise<unknown> =>
    laboratory.write(
      'addLabPatientAllergies',
      [id],
      { allergies },
      { collection: 'lab-patients', operation: 'update', itemId: id },
    ),

  // By one of the patient's requests
  getPatientDetails: async (requestId: string, signal?: AbortSignal): Promise<LabPatientDetails> =>
    expectRecord<LabPatientDetails>(await laboratory.read('getPatientDetails', [requestId], {}, signal)),
  getPreviousResults: async (requestId: string, signal?: AbortSignal): Promise<Fields[]> =>
    expectList(await laboratory.read('getPreviousResults', [requestId], { _noMerge: true }, signal)),
  getResultSections: async (requestId: string, signal?: AbortSignal): Promise<Fields[]> =>
    expectList(await laboratory.read('getResultSections', [requestId], { _noMerge: true }, signal)),

  getPatientBills: async (patientId: string, signal?: AbortSignal): Promise<Fields[]> =>
    expectList(await laboratory.read('listLabInvoices', [], { patientId, limit: 100 }, signal), 'invoices'),
};
