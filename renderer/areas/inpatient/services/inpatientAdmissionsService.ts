import { apiClient } from '#core/http/apiClient';
import type { DecidedOn } from '#core/http/decisions';
import { asText, type Fields, isRecord, recordOf, recordOrNone } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { type ReadQuery, readOfFacility } from '#core/session/facilityReads';
import { moving } from './placeChanges';
import { type Stay, stayOf } from './stay';

export type { Stay } from './stay';

/** What an admission begins with. */
export interface NewAdmission extends Fields {
  patientId: string;
  /** Now, as the person saves it. */
  admissionDate: string;
  admissionType: 'emergency' | 'elective';
  /** As somebody has judged it; left out by whoever has not. */
  condition?: string;
  department: string;
  ward: string;
  wardId?: string;
  bedNumber: string;
  bedId?: string;
  provisionalDiagnosis: string;
  chiefComplaint: string;
  admittingDoctorId?: string;
  admissionNotes?: string;
  facilityId?: string;
}

/** A move to another bed: at once, or a request that an administrator decides about. */
export interface NewTransfer extends Fields {
  admissionId: string;
  toWardId: string;
  toBedId?: string;
  reason: string;
  notes?: string;
  isRequest: boolean;
}

/** A doctor's wish for a bed. */
export interface NewAdmissionRequest extends Fields {
  patientId: string;
  toWardId: string;
  toBedId?: string;
  reason: string;
  notes?: string;
  requestMeta: Fields;
}

/** Whom a write places, where its body does not say it: so the bed shows them while the write waits here. */
export interface PlacedPatient {
  patientId: string;
  patientName: string;
  condition?: string;
}

export interface Discharge {
  dischargingDoctorId?: string;
  dischargeSummary?: string;
  followUpInstructions?: string;
  /** A code of `DISCHARGE_OUTCOMES`. */
  dischargeOutcome?: string;
  finalDiagnosis?: string;
  finalDiagnosisCode?: string;
  finalDiagnosisCodeSet?: string;
  isInfectious?: boolean;
  continueAsOutpatient?: boolean;
}

/** A discharge summary as it was published, or that there is none yet. */
export interface PublishedSummary {
  published: boolean;
  fields?: Record<string, string>;
  publishedAt: string;
  publishedByName: string;
}

interface Sending {
  noOffline?: true;
}

const collection = 'admissions';
const place = (address: string, body: Fields, patient: PlacedPatient | undefined) =>
  moving(apiClient.post(address, body, { collection, localOnlyFields: { ...patient } }), 'create');
const one = (id: string) => ({ collection, itemId: id });
const PRESENT_STAY = '/appointments/patient-admission-summary';

export const liesIn = (id: string, bedNumber: string): DecidedOn => ({
  read: path`/inpatient/admissions/${id}`,
  facts: { bed: [bedNumber, 'bedNumber', 'bed.bedNumber', 'bed.number', 'bed'] },
});
/** For whoever knows the patient only: somebody may have admitted, moved or sent them home since. */
export const lyingIn = (patientId: string, bedNumber: string): DecidedOn => ({
  read: `${PRESENT_STAY}?${new URLSearchParams({ patientId })}`,
  facts: { bed: [bedNumber, 'admission.bedNumber', 'bedNumber', 'admission.bed.bedNumber'] },
});
const movedFrom = ({ admissionId, toBedId }: NewTransfer, fromBed: string): DecidedOn => ({
  ...liesIn(admissionId, fromBed),
  done: toBedId ? { bed: [toBedId, 'bedId', 'bed'] } : undefined,
});
const decidedIn = (id: string, bedNumber: string, { dischargeSummary }: Discharge): DecidedOn => ({
  ...liesIn(id, bedNumber),
  done: dischargeSummary
    ? { state: ['discharged', 'status'], summary: [dischargeSummary, 'dischargeSummary'] }
    : undefined,
});

const list =
  (address: string, fixed: ReadQuery = {}) =>
  async (query?: ReadQuery, signal?: AbortSignal): Promise<Stay[]> =>
    stayOf.list(await readOfFacility(address, { ...query, ...fixed }, { signal }));

const getAll = list('/inpatient/admissions/v2');

const isEmpty = (record: unknown) => isRecord(record) && Object.keys(record).length === 0;

/**
 * The stay that a patient has now. Nothing only where the server says that they are not admitted; a failed look-up
 * fails. Its `_id` is empty where the server knows only the number that people read out.
 */
async function getPresentStay(patientId: string, signal?: AbortSignal): Promise<Stay | undefined> {
  const answer = await apiClient.get(PRESENT_STAY, { patientId }, { _noMerge: true, signal });
  if (isEmpty(recordOf(answer))) return undefined;
  const summary = recordOrNone(answer, 'admission');
  // Appointments may put a number of their own beside that of the stay.
  return summary && stayOf({ ...summary, _id: summary.admissionId ?? summary.id ?? summary._id });
}

const publishedSummaryOf = (record: Fields): PublishedSummary => ({
  published: record.published === true,
  fields: recordOf(record.report, 'fields'),
  publishedAt: asText(record.publishedAt),
  publishedByName: asText(record.publishedByName),
});

/** Fails where it can't be read: publishing over a summary that only could not be loaded would replace it. */
async function getDischargeSummary(id: string, signal?: AbortSignal): Promise<PublishedSummary> {
  const answer = await apiClient.get(path`/inpatient/admissions/${id}/discharge-summary`, undefined, {
    noOffline: true,
    signal,
  });
  return publishedSummaryOf(recordOrNone(answer) ?? {});
}

/** Stays in wards, from the request for a bed to the discharge summary. */
export const inpatientAdmissionsService = {
  create: async (admission: NewAdmission, patient?: PlacedPatient): Promise<Stay> =>
    stayOf.written(await place('/inpatient/admissions', admission, patient)),
  getAll,
  getActive: list('/inpatient/admissions/v2', { status: 'active' }),
  getByDoctor: list('/inpatient/admissions/by-doctor/v2'),
  getByPatient: (patientId: string, query?: ReadQuery, signal?: AbortSignal) =>
    getAll({ ...query, search: patientId }, signal),
  getById: async (id: string, signal?: AbortSignal): Promise<Stay> =>
    stayOf.one(await apiClient.get(path`/inpatient/admissions/${id}`, undefined, { signal })),
  update: (id: string, changes: Fields): Promise<unknown> =>
    apiClient.patch(path`/inpatient/admissions/${id}`, changes, one(id)),
  /**
   * With `noOffline` it fails where it would wait here: for whoever gives the bed to somebody else at once. Whoever was
   * moved out of `bedNumber` since is not sent home.
   */
  discharge: (
    id: string,
    body: Discharge = {},
    { bedNumber, ...options }: Sending & { bedNumber?: string } = {},
  ): Promise<unknown> =>
    moving(
      apiClient.patch(path`/inpatient/admissions/${id}/discharge`, body, {
        ...one(id),
        ...options,
        decidedOn: bedNumber ? decidedIn(id, bedNumber, body) : undefined,
      }),
    ),
  dischargeByPatient: (
    patientId: string,
    body: Discharge = {},
    { bedNumber, ...options }: Sending & { bedNumber?: string } = {},
  ): Promise<unknown> =>
    moving(
      apiClient.patch(
        '/inpatient/admissions/discharge-by-patient',
        { patientId, ...body },
        { collection, ...options, decidedOn: bedNumber ? lyingIn(patientId, bedNumber) : undefined },
      ),
    ),
  admitFromEmergency: (body: Fields, patient?: PlacedPatient): Promise<unknown> =>
    place('/inpatient/admissions/from-emergency', body, patient),
  admitFromOutpatient: (body: Fields, patient?: PlacedPatient): Promise<unknown> =>
    place('/inpatient/admissions/from-outpatient', body, patient),
  /** Whoever was moved out of `fromBed` since stays where they are; a bed that somebody asks for is decided on later. */
  createTransfer: (transfer: NewTransfer, patient?: PlacedPatient, fromBed?: string): Promise<unknown> =>
    moving(
      apiClient.post('/inpatient/transfers', transfer, {
        collection: 'transfers',
        localOnlyFields: { ...patient },
        decidedOn: transfer.isRequest || fromBed === undefined ? undefined : movedFrom(transfer, fromBed),
      }),
      'create',
    ),
  /** Whoever was given a bed since the doctor looked needs none; `bedNumber` is the one that the doctor knows of. */
  createAdmissionRequest: (request: NewAdmissionRequest, bedNumber = ''): Promise<unknown> =>
    moving(
      apiClient.post(
        '/inpatient/transfers',
        { ...request, requestType: 'admission', isRequest: true },
        { collection: 'transfers', decidedOn: lyingIn(request.patientId, bedNumber) },
      ),
      'create',
    ),
  getPresentStay,
  getDischargeSummary,
  publishDischargeSummary: (id: string, body: { report: Fields; publishedByName?: string }) =>
    apiClient
      .patch<unknown>(path`/inpatient/admissions/${id}/discharge-summary`, body, one(id))
      .then(answer => publishedSummaryOf(recordOf(answer) ?? {})),
};
