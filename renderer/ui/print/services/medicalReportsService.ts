/*
 * Sends and reads medical reports through the shared API client. Two small factories turn a kind's
 * path segment into a create or a list function under a patient's path. Once a report has an id,
 * its kind no longer matters: reading, changing, signing and publishing all go by that id. Writes
 * carry the collection name, reads carry the `live` options instead.
 */
import { apiClient } from '#core/http/apiClient';
import type { Fields } from '#core/kit/answers';
import { path } from '#core/kit/paths';

/** A formal report about a patient, as the server keeps it. */
export interface MedicalReportPayload {
  title: string;
  summary: string;
  /** The kind's own fields. */
  formData: Fields;
  encounterId?: string;
  admissionId?: string | null;
  /** The author's drawn signature, as a picture. */
  signatureDataUrl?: string;
  notes?: string;
}

const collection = 'medical-reports';
/**
 * Shared by the lists and `getById`, so that all reads here behave alike.
 */
const live = { noOffline: true, _noMerge: true };

/**
 * Called once per kind, it returns the function that callers use. No `itemId` is passed, since a
 * new report has no id yet.
 */
const create = (kind: string) => (patientId: string, report: MedicalReportPayload) =>
  apiClient.post(`${path`/patients/${patientId}`}/${kind}`, report, { collection });
const list = (kind: string) => (patientId: string) =>
  apiClient.get(`${path`/patients/${patientId}`}/${kind}`, undefined, live);

/** Medical reports of every kind. New ones wait on the device without a connection; lists are never a copy. */
export const medicalReportsService = {
  createCasualty: create('casualty-reports'),
  createInterim: create('interim-reports'),
  createFinal: create('final-reports'),
  createIncident: create('incident-reports'),
  createMortality: create('mortality-reports'),
  createTrauma: create('trauma-reports'),
  createMedicalBill: create('medical-bill-reports'),
  createFitnessToTravel: create('fitness-to-travel-reports'),
  createNextOfKin: create('next-of-kin-reports'),
  createSurgeonOpLog: create('surgeon-op-log-reports'),
  listCasualty: list('casualty-reports'),
  listInterim: list('interim-reports'),
  listFinal: list('final-reports'),
  listIncident: list('incident-reports'),
  listMortality: list('mortality-reports'),
  listTrauma: list('trauma-reports'),
  listMedicalBill: list('medical-bill-reports'),
  listFitnessToTravel: list('fitness-to-travel-reports'),
  listNextOfKin: list('next-of-kin-reports'),
  listSurgeonOpLog: list('surgeon-op-log-reports'),

  getById: (id: string) => apiClient.get(path`/medical-reports/${id}`, undefined, live),
  // Takes any part of a report, so callers send just the fields that change.
  update: (id: string, changes: Partial<MedicalReportPayload>) =>
    apiClient.patch(path`/medical-reports/${id}`, changes, { collection, itemId: id }),
  // A POST to a report that already exists: `itemId` and `operation` mark it as a change to that
  // one, where a plain POST here creates.
  sign: (id: string, signatureDataUrl: string) =>
    apiClient.post(
      path`/medical-reports/${id}/sign`,
      { signatureDataUrl },
      { collection, itemId: id, operation: 'update' },
    ),
  publish: (id: string) =>
    apiClient.post(path`/medical-reports/${id}/publish`, {}, { collection, itemId: id, operation: 'update' }),
};
