import { apiClient } from '#core/http/apiClient';
import { readAllPages } from '#core/kit/allPages';
import { expectList, expectRecord, type Fields } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import type { ReadQuery } from '#core/session/facilityReads';

/** A complaint category or a symptom that clinicians pick from. */
export interface ClinicalTerm extends Fields {
  id?: string;
  _id?: string;
  name?: string;
  code?: string;
  sortOrder?: number;
}

export interface DiagnosisTerm extends Fields {
  id?: string;
  _id?: string;
  name?: string;
  icdCode?: string;
  snomedCode?: string;
  sortOrder?: number;
}

/** A medicine, a frequency, a duration, a route, a place: what forms offer beside free text. */
export interface ReferenceEntry extends Fields {
  id?: string;
  code?: string;
  name?: string;
  label?: string;
  value?: unknown;
}

const ROOT = '/clinical-master-data';

const list =
  <Row extends Fields>(address: string, ...names: string[]) =>
  async (query?: ReadQuery, signal?: AbortSignal): Promise<Row[]> =>
    expectList<Row>(await apiClient.get(address, query, { _noMerge: true, signal }), ...names);

/** One list of the library: reading it, searching it, what is used much now, and keeping it. */
function libraryList<Row extends Fields>(name: string, collection: string) {
  const address = `${ROOT}/${name}`;
  const names = [name.slice(name.indexOf('-') + 1), 'suggestions', 'data'];
  const get = list<Row>(address, ...names);
  const trending = list<Row>(`${ROOT}/trending/${name}`, ...names);
  return {
    get,
    /** The whole list with what is retired and what waits on this device, for those who keep it. */
    all: (signal?: AbortSignal) =>
      readAllPages<Row>(
        (page, limit) =>
          apiClient.get(address, { status: 'all', page, limit }, { collection, fits: () => true, signal }),
        { keys: names, limit: 500 },
      ),
    search: (search: string, signal?: AbortSignal) => get({ search }, signal),
    trending: (signal?: AbortSignal) => trending(undefined, signal),
    create: (entry: Partial<Row>): Promise<unknown> => apiClient.post(address, entry, { collection }),
    update: (id: string, changes: Partial<Row>): Promise<unknown> =>
      apiClient.patch(`${address}${path`/${id}`}`, changes, { collection, itemId: id }),
    delete: (id: string): Promise<unknown> =>
      apiClient.delete(`${address}${path`/${id}`}`, { collection, itemId: id }),
  };
}

const categories = libraryList<ClinicalTerm>('complaint-categories', 'complaintCategories');
const symptoms = libraryList<ClinicalTerm>('symptoms', 'clinicalSymptoms');
const diagnoses = libraryList<DiagnosisTerm>('diagnoses', 'clinicalDiagnoses');

const reference = (name: string) => {
  const read = list<ReferenceEntry>(`/outpatient/reference-data/${name}`);
  return (signal?: AbortSignal) => read(undefined, signal);
};

/** What clinicians pick from: complaints, symptoms, diagnoses, and the words of prescriptions and follow-ups. */
export const clinicalMasterDataService = {
  getComplaintCategories: categories.get,
  getAllComplaintCategories: categories.all,
  searchComplaintCategories: categories.search,
  getTrendingComplaintCategories: categories.trending,
  createComplaintCategory: categories.create,
  updateComplaintCategory: categories.update,
  deleteComplaintCategory: categories.delete,

  getSymptoms: symptoms.get,
  getAllSymptoms: symptoms.all,
  searchSymptoms: symptoms.search,
  getTrendingSymptoms: symptoms.trending,
  createSymptom: symptoms.create,
  updateSymptom: symptoms.update,
  deleteSymptom: symptoms.delete,

  /** By a search (`search`, `limit`), or by what is known of the case (`diagnosis`, `icdCode`, `patientId`). */
  getDiagnosisSuggestions: diagnoses.get,
  getAllDiagnoses: diagnoses.all,
  searchDiagnoses: diagnoses.search,
  getTrendingDiagnoses: diagnoses.trending,
  createDiagnosis: diagnoses.create,
  updateDiagnosis: diagnoses.update,
  deleteDiagnosis: diagnoses.delete,
  /** The diagnoses that a free text names; only the server can read it. */
  detectDiagnoses: async (text: string, signal?: AbortSignal): Promise<DiagnosisTerm[]> =>
    expectList<DiagnosisTerm>(
      await apiClient.get(`${ROOT}/diagnoses/detect`, { text }, { _noMerge: true, noOffline: true, signal }),
      'diagnoses',
    ),
  getLibraryHealth: async (signal?: AbortSignal): Promise<Fields> =>
    expectRecord(await apiClient.get(`${ROOT}/library-health`, undefined, { _noMerge: true, signal })),

  searchDrugs: list<ReferenceEntry>('/outpatient/reference-data/drugs/search', 'drugs'),
  getMedicationFrequencies: reference('medication/frequencies'),
  getMedicationDurations: reference('medication/durations'),
  getMedicationRoutes: reference('medication/routes'),
  getFollowUpDurations: reference('follow-up/durations'),
  getFollowUpLocations: reference('follow-up/locations'),
};
