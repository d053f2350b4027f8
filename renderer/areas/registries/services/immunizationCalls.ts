import { readOfPatient } from '#areas/patients/services/patientReads';
import { expectRecord, type Fields, isRecord } from '#core/kit/answers';
import { routeCalls } from '#core/kit/routeCalls';
import type { ReadQuery } from '#core/session/facilityReads';
import { IMMUNIZATION_ROUTES } from './immunizationRoutes';
import {
  type ImmunizationRecord,
  immunizationRecordOf,
  isVoidedRecord,
  type PlannedDose,
  plannedDoseOf,
} from './plannedDose';

/** A vaccination that was given, refused or not given. No field is certain. */
export interface Immunization extends Fields {
  _id?: string;
  id?: string;
  status?: string;
  fhirStatus?: string;
  administeredDate?: string;
  occurrenceDateTime?: string;
  createdAt?: string;
  vaccineName?: string;
  vaccineCode?: string;
  doseNumber?: number | string;
  seriesTotal?: number | string;
  manufacturer?: string;
  lotNumber?: string;
  batchNumber?: string;
  expirationDate?: string;
  route?: string;
  site?: string;
  administeredBy?: string | { name?: string; role?: string };
  hasAdverseReaction?: boolean;
  adverseReactions?: string;
  nextDueDate?: string;
  notes?: string;
}

const collection = 'immunization';
const { addressOf, read, write, online } = routeCalls(IMMUNIZATION_ROUTES, { collection, changes: [] });
/** What was changed on this device and waits stands in it. */
const WITH_WAITING = { _noMerge: false } as const;
/** Several doses that wait in one write, and a dose that was only planned: they stand in the plan. */
const isOfPlan = (record: unknown) =>
  isRecord(record) &&
  Boolean(record._isLocal) &&
  (Array.isArray(record.items) || (Boolean(record.dueDate) && !record.administeredDate));
const withoutVoided = (list: unknown[]) =>
  list.filter(record => !isVoidedRecord(record) && !isOfPlan(record));

/** The vaccinations and the vaccine plan of one child. */
export const immunizationCalls = {
  recordImmunization: (record: Fields): Promise<unknown> => write('addRecord', [], record),
  listImmunization: async (query?: ReadQuery, signal?: AbortSignal): Promise<ImmunizationRecord[]> =>
    immunizationRecordOf.list(await read('records', [], query, signal, { collection })),
  searchImmunization: async (query?: ReadQuery, signal?: AbortSignal): Promise<ImmunizationRecord[]> =>
    immunizationRecordOf.list(await read('search', [], query, signal, WITH_WAITING)),
  getImmunizationById: async (id: string, signal?: AbortSignal): Promise<ImmunizationRecord> =>
    immunizationRecordOf.one(await read('record', [id], {}, signal, WITH_WAITING)),
  /** With what waits on this device, without what was entered in error. */
  async getPatientImmunizationHistory(
    patientId: string,
    query?: ReadQuery,
    signal?: AbortSignal,
  ): Promise<unknown> {
    const address = (id: string) => addressOf('ofPatient', [id]);
    const answer = await readOfPatient(patientId, address, { query, signal, collection });
    if (Array.isArray(answer)) return withoutVoided(answer);
    return isRecord(answer) && Array.isArray(answer.data)
      ? { ...answer, data: withoutVoided(answer.data) }
      : answer;
  },
  /** The same, read. */
  getRecordedDoses: async (patientId: string, signal?: AbortSignal): Promise<ImmunizationRecord[]> =>
    immunizationRecordOf.list(
      await immunizationCalls.getPatientImmunizationHistory(patientId, undefined, signal),
    ),
  /** Without what waits here: doses of the plan wait under names of their own. */
  getPatientVaccineSchedule: async (patientId: string, signal?: AbortSignal): Promise<PlannedDose[]> =>
    plannedDoseOf.list(await readOfPatient(patientId, id => addressOf('plan', [id]), { signal })),
  /** Needs the server: what waited would read as a plan that is complete. */
  generatePatientVaccineSchedule: (patientId: string): Promise<unknown> => online('makePlan', [patientId]),
  addCustomVaccine: (patientId: string, dose: Fields): Promise<unknown> =>
    write('addDose', [patientId], dose),
  administerScheduledVaccine: (scheduleId: string, body: Fields): Promise<unknown> =>
    write('administer', [scheduleId], body),
  deferScheduledVaccine: (scheduleId: string, body: Fields): Promise<unknown> =>
    write('defer', [scheduleId], body, { itemId: scheduleId, operation: 'update' }),
  recordImmunizationReaction: (recordId: string, body: Fields): Promise<unknown> =>
    write('reportReaction', [recordId], body, { itemId: recordId }),
  lookupImmunizationFhir: async (id: string, signal?: AbortSignal): Promise<Fields> =>
    expectRecord(await read('fhir', [id], {}, signal, WITH_WAITING)),
  importImmunizationFhir: (id: string, body: Fields = {}): Promise<unknown> =>
    write('importFhir', [id], body),
};
