import { apiClient } from '#core/http/apiClient';
import { asOwnCopy } from '#core/http/deviceAnswers';
import { serverNow } from '#core/http/serverTime';
import { asNumber, expectList, type Fields, isRecord, recordOf } from '#core/kit/answers';
import { timeNow } from '#core/kit/dates';
import { path } from '#core/kit/paths';
import { type HistoryResult, historyResultsOf } from './historyResult';
import { type PatientReadOptions, readOfPatient } from './patientReads';
import { type PatientVisit, patientVisitOf } from './patientVisit';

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
  (what: string, keys: string[] = [], options?: Pick<PatientReadOptions, 'collection' | 'marksRemoved'>) =>
  async (patientId: string, signal?: AbortSignal): Promise<Fields[]> => {
    const address = (id: string) => path`/patient-medical-history/${id}/${what}`;
    return expectList(await readOfPatient(patientId, address, { signal, ...options }), ...keys);
  };

/** A list put together from several answers; partial when one of them could not be had. */
export interface MergedList<T> {
  rows: T[];
  isPartial: boolean;
}

const HISTORY_PAGE = 100;

const pagesIn = (answer: unknown): number =>
  Math.floor(asNumber(isRecord(answer) && isRecord(answer.meta) ? answer.meta.totalPages : 1) ?? 1);

/** To the last page, or it fails: an older result that is missing looks like one that never was. */
async function getMedicalLabResults(patientId: string, signal?: AbortSignal): Promise<HistoryResult[]> {
  const read = (page: number) =>
    readOfPatient(patientId, id => path`/patient-medical-history/${id}/lab-results`, {
      query: { limit: HISTORY_PAGE, page },
      signal,
    });
  const first = await read(1);
  const others = Array.from({ length: Math.max(0, pagesIn(first) - 1) }, (_, at) => read(at + 2));
  return [first, ...(await Promise.all(others))].flatMap(answer => historyResultsOf(answer));
}

/** The visits of all pages, which are asked for together. */
async function getMedicalVisits(patientId: string, signal?: AbortSignal): Promise<MergedList<PatientVisit>> {
  const read = (page: number) =>
    readOfPatient(patientId, id => path`/patient-medical-history/${id}/visits`, {
      query: { limit: HISTORY_PAGE, page },
      signal,
      collection: 'visits',
    });
  const first = await read(1);
  const others = await Promise.allSettled(
    Array.from({ length: Math.max(0, pagesIn(first) - 1) }, async (_, at) =>
      expectList(await read(at + 2), 'visits'),
    ),
  );
  const came = others.filter(result => result.status === 'fulfilled').map(result => result.value);
  return {
    rows: [expectList(first, 'visits'), ...came].flat().map(patientVisitOf),
    isPartial: came.length < others.length,
  };
}

/** The answer to a write: the record as the server keeps it, or as it waits on this device. */
const written = async (answer: Promise<unknown>): Promise<Fields> => recordOf(await answer) ?? {};

/** Taken when the person saves: a note that waits on this device may reach the server hours later. */
const now = () => ({ createdAt: timeNow().toISOString() });

const condition = (id: string) => path`/patient-medical-history/conditions/${id}`;
const ofPatient = (patientId: string) => ({ localOnlyFields: { patientId } });

const readConditions = part('conditions', [], { collection: 'conditions', marksRemoved: true });

/** The pieces of a patient's clinical record. */
export const patientChart = {
  // Ended and removed ones are among them: the patient's own record may still name those.
  // They are written with the patient's own list, by `update`.
  getAllergies: part('allergies', [], { collection: 'allergies', marksRemoved: true }),

  getConditions: async (patientId: string, signal?: AbortSignal) =>
    asOwnCopy(await readConditions(patientId, signal)),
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
      // It may reach the server hours later, also where the line breaks only while it is sent.
      { condition: word, conditionAt: serverNow().toISOString() },
      { collection: 'patients', itemId: patientId },
    ),

  getMedicalNotes: part('notes', ['notes']),
  getPatientNotes: async (patientId: string, signal?: AbortSignal): Promise<Fields[]> => {
    const address = (id: string) => path`/patients/${id}/notes`;
    return expectList(
      await readOfPatient(patientId, address, { signal, collection: 'patient-notes' }),
      'notes',
    );
  },
  createMedicalNote: (patientId: string, { note }: { note: string }) =>
    written(
      apiClient.post(
        path`/patients/${patientId}/notes`,
        { note, ...now() },
        { collection: 'patient-notes', ...ofPatient(patientId) },
      ),
    ),
  createSoapNote: ({ patientId, ...note }: SoapNote) =>
    written(
      apiClient.post(
        path`/patients/${patientId}/notes`,
        { type: 'soap', ...note, ...now() },
        { collection: 'patient-notes', ...ofPatient(patientId) },
      ),
    ),
  getChartEntries: part('chart-entries'),
  getMedicalTimeline: part('timeline', ['timeline', 'events']),
  getMedicalVisits,
  getMedicalLabResults,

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
  getNextOfKin: async (patientId: string, signal?: AbortSignal): Promise<NextOfKin[]> => {
    const address = (id: string) => path`/patients/${id}/next-of-kin`;
    return expectList(await readOfPatient(patientId, address, { signal, collection: 'next-of-kin' }));
  },
};
