import { type Patient, patientOf } from '#areas/patients/services/patient';
import { apiClient } from '#core/http/apiClient';
import { asText, expectList, expectRecord, type Fields, idOf, inside, isRecord } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { code, type RecordBy, recordReader, reference, text, texts } from '#core/kit/records';
import { moving } from './placeChanges';

type Query = Readonly<Record<string, unknown>>;

/** One set of bedside readings. */
export interface IcuVitalsReading extends Fields {
  _id?: string;
  id?: string;
  icuAdmissionId?: string;
  recordedAt?: string;
  createdAt?: string;
  /** Where the newest of them was measured, if not in the unit: "emergency". */
  takenIn?: string;
  heartRate?: number;
  systolicBP?: number;
  diastolicBP?: number;
  /** Mean arterial pressure. */
  map?: number;
  respiratoryRate?: number;
  spo2?: number;
  temperature?: number;
  /** Glasgow coma scale. */
  gcs?: number;
  isCriticalAlert?: boolean;
  criticalReason?: string;
  alertReason?: string;
}

const patientId = reference('patientId', 'patient');
const patientName = text('patientName');
const status = code('status');

/** A stay in intensive or high-dependency care. */
export const icuAdmissionOf = recordReader('admission', {
  admissionNumber: text('admissionNumber'),
  patientId,
  /** Who it is, as bars and cells read it. */
  patient: (stay): Patient => {
    const patient = patientOf({
      dateOfBirth: stay.dateOfBirth,
      ...inside(stay.patient),
      _id: patientId(stay),
    });
    return { ...patient, name: patientName(stay) || patient.name };
  },
  /** As somebody stated it, where no day of birth is known. */
  age: text('patient.age', 'age'),
  /** "active" or "admitted" while in the unit; "discharged", "transferred". */
  status: stay => status(stay) || 'active',
  bedNumber: text('bedNumber', 'bed.bedNumber'),
  wardName: text('wardName', 'ward.name'),
  admittedAt: text('admittedAt', 'createdAt'),
  diagnosis: text('admissionDiagnosis', 'diagnosis'),
  attendingDoctorName: text('attendingDoctorName'),
  latestVitals: ({ latestVitals, lastVitals }): IcuVitalsReading | undefined =>
    [latestVitals, lastVitals].find(isRecord),
  endedAt: text('endedAt', 'dischargedAt'),
  dischargeSummary: text('dischargeSummary'),
  followUpInstructions: text('followUpInstructions'),
  /** What was found and nobody has answered yet: "Potassium 6.9 mmol/L". */
  criticalResults: texts('criticalResults'),
});
export type IcuAdmission = RecordBy<typeof icuAdmissionOf>;

/** Which units the signed-in person looks after; "none" comes with its reason. */
export interface IcuCoverage {
  scope?: string;
  reason?: string;
  units?: { id?: string; name?: string }[];
  unitIds?: string[];
  /** Every such unit of the facility, covered or not. */
  facilityUnits?: { id?: string; name?: string }[];
}

export interface IcuVentilatorSetting extends Fields {
  icuAdmissionId?: string;
  recordedAt?: string;
  mode?: string;
}

/** The organ systems of the SOFA score, each from 0 to 4. */
export const SOFA_COMPONENTS = [
  'respiration',
  'coagulation',
  'liver',
  'cardiovascular',
  'cns',
  'renal',
] as const;
export type SofaScores = Partial<Record<(typeof SOFA_COMPONENTS)[number], number>>;

export interface SeverityScoreEntry {
  _id?: string;
  id?: string;
  icuAdmissionId?: string;
  recordedAt?: string;
  createdAt?: string;
  componentScores?: SofaScores;
  /** 0 to 24, worked out by the server. */
  totalScore?: number;
}

const stay = (id: string) => ({ collection: 'icuAdmissions', itemId: id });
const under = (id: string) => path`/icu/admissions/${id}`;
const ofStay = (id: string) => (row: Fields) => row.icuAdmissionId === id;

async function listOf<T extends object>(
  address: string,
  options: { query?: Query; collection?: string; fits?: (row: Fields) => boolean; signal?: AbortSignal },
  ...names: string[]
): Promise<T[]> {
  const { query, ...rest } = options;
  return expectList<T>(await apiClient.get(address, query, rest), ...names);
}

/** Stays in intensive and high-dependency care, with what is measured and set at the bedside. */
export const icuAdmissionsService = {
  /** The active ones unless asked otherwise; `wardId` or `scope` ("mine", "unit") narrow them. */
  getActiveAdmissions: async (query: Query = {}, signal?: AbortSignal): Promise<IcuAdmission[]> =>
    icuAdmissionOf.list(
      await apiClient.get('/icu/admissions', { status: 'active', ...query }, { _noMerge: true, signal }),
    ),
  /** All stays of one patient, also those that are over. */
  getByPatient: async (patientId: string, signal?: AbortSignal): Promise<IcuAdmission[]> => {
    const stays = await icuAdmissionsService.getActiveAdmissions({ status: undefined, patientId }, signal);
    // Servers may not know how to ask for one alone.
    return stays.filter(stay => stay.patientId === patientId);
  },
  getMyCoverage: async (signal?: AbortSignal): Promise<IcuCoverage> =>
    expectRecord<IcuCoverage>(
      await apiClient.get('/icu/admissions/my-coverage', undefined, { _noMerge: true, signal }),
    ),
  getAdmissionById: async (id: string, signal?: AbortSignal): Promise<IcuAdmission> =>
    icuAdmissionOf.one(await apiClient.get(under(id), undefined, { signal })),
  admitPatient: (body: Fields): Promise<unknown> =>
    moving(apiClient.post('/icu/admissions', body, { collection: 'icuAdmissions' }), 'create'),
  setAttendingDoctor: (id: string, attendingDoctorId: string): Promise<unknown> =>
    apiClient.patch(`${under(id)}/attending`, { attendingDoctorId }, stay(id)),
  /** Whoever was moved out of the unit since stays where they are. */
  dischargePatient: (
    admission: Pick<IcuAdmission, '_id'> & Partial<Pick<IcuAdmission, 'bedNumber'>>,
    body: Fields,
  ): Promise<unknown> =>
    moving(
      apiClient.patch(`${under(idOf(admission))}/discharge`, body, {
        ...stay(idOf(admission)),
        decidedOn: {
          read: under(idOf(admission)),
          facts: { bed: [admission.bedNumber || undefined, 'bedNumber', 'bed.bedNumber'] },
          done: { summary: [asText(body.dischargeSummary), 'dischargeSummary'] },
        },
        localOnlyFields: { status: 'discharged' },
      }),
    ),
  transferOut: (id: string, body: Fields): Promise<unknown> =>
    moving(
      apiClient.patch(`${under(id)}/transfer`, body, {
        ...stay(id),
        localOnlyFields: { status: 'transferred' },
      }),
    ),

  /** The reading carries the time at which a person saved it. */
  recordVitals: (id: string, reading: IcuVitalsReading & { recordedAt: string }): Promise<unknown> =>
    apiClient.post(`${under(id)}/vitals`, { icuAdmissionId: id, ...reading }, { collection: 'icuVitals' }),
  getVitalsHistory: (id: string, signal?: AbortSignal) =>
    listOf<IcuVitalsReading>(
      `${under(id)}/vitals`,
      { collection: 'icuVitals', fits: ofStay(id), signal },
      'vitals',
    ),
  /** The same; of whoever has just come, what was measured on the way there, such as in emergency. */
  getReadings: async (of: IcuAdmission, signal?: AbortSignal): Promise<readonly IcuVitalsReading[]> => {
    const readings = await icuAdmissionsService.getVitalsHistory(idOf(of), signal);
    const { latestVitals } = of;
    return readings.length === 0 && latestVitals?.takenIn ? [latestVitals] : readings;
  },
  /** Only the server can judge whether a reading may still be corrected: this never waits on the device. */
  correctVitals: (id: string, vitalsId: string, changes: Fields): Promise<unknown> =>
    apiClient.patch(`${under(id)}${path`/vitals/${vitalsId}`}`, changes, {
      collection: 'icuVitals',
      itemId: vitalsId,
      noOffline: true,
    }),

  recordVentilatorSettings: (
    id: string,
    settings: IcuVentilatorSetting & { recordedAt: string },
  ): Promise<unknown> =>
    apiClient.post(
      `${under(id)}/ventilator-settings`,
      { icuAdmissionId: id, ...settings },
      { collection: 'ventilatorSettings' },
    ),
  getVentilatorHistory: (id: string, signal?: AbortSignal) =>
    listOf<IcuVentilatorSetting>(`${under(id)}/ventilator-settings`, {
      collection: 'ventilatorSettings',
      fits: ofStay(id),
      signal,
    }),

  recordSeverityScore: (
    id: string,
    score: { componentScores: SofaScores; recordedAt: string },
  ): Promise<unknown> =>
    apiClient.post(
      `${under(id)}/severity-score`,
      { icuAdmissionId: id, ...score },
      { collection: 'icuSeverityScores' },
    ),
  getSeverityScoreTrend: (id: string, signal?: AbortSignal) =>
    listOf<SeverityScoreEntry>(
      `${under(id)}/severity-score`,
      { collection: 'icuSeverityScores', fits: ofStay(id), signal },
      'scores',
    ),

  getDischargeSummaryPdfBlob: (id: string): Promise<Blob> =>
    apiClient.getBlob(`${under(id)}/discharge-summary-pdf`),
};
