import { getUserDisplayName, patientNumber } from '#core/display/names';
import { asText, type Fields, idOf, inside, isRecord } from '#core/kit/answers';
import {
  code,
  flag,
  many,
  number,
  person,
  type RecordBy,
  recordReader,
  reference,
  text,
} from '#core/kit/records';

export {
  ACTIVE_POSTMORTEM_STATUSES,
  DOCTOR_EDITABLE_STATUSES,
  PRE_REVIEW_POSTMORTEM_STATUSES,
} from './postmortemStatuses';

export const POSTMORTEM_IMAGE_TYPES = ['image/jpeg', 'image/png'];
export const POSTMORTEM_IMAGE_MAX_BYTES = 10_485_760;
export const POSTMORTEM_IMAGE_MAX_COUNT = 40;

/** A photo as it stands beside its finding; the picture itself lies in the storage under `key`. */
export interface AutopsyPhoto {
  id: string;
  key: string;
  caption: string;
  region?: string;
  fileName: string;
  uploadedAt: string;
  uploadedBy: string | null;
}

const historyEntryOf = (record: Fields) => ({
  id: idOf(record),
  action: code('action')(record),
  toStatus: code('toStatus')(record),
  details: inside(record.details),
  changedAt: text('changedAt', 'createdAt')(record),
  changedByName: person('changedByName', 'changedBy')(record),
  changedByRole: text('changedByRole')(record),
  note: text('note')(record),
});
export type PostmortemHistoryEntry = ReturnType<typeof historyEntryOf>;

const deathRecordOf = (value: Fields) => ({
  _id: idOf(value),
  dateOfDeath: text('dateOfDeath')(value),
  placeOfDeath: text('placeOfDeath')(value),
  causeOfDeath: text('causeOfDeath')(value),
  causeOfDeathIcdCode: text('causeOfDeathIcdCode')(value),
  mannerOfDeath: text('mannerOfDeath')(value),
  /** Nothing more can be taken from a body that has left. */
  isReleased: code('bodyStatus')(value) === 'released',
  certificateWithheld: flag('certificateWithheld')(value),
  certificateWithheldReason: text('certificateWithheldReason')(value),
});
export type DeathRecordOfCase = ReturnType<typeof deathRecordOf>;

/** The parts of an examination as the doctor fills them in; each is saved whole. */
export const EXAMINATION_SECTIONS = [
  'examinerInfo',
  'externalExamination',
  'internalExamination',
  'ancillaryStudies',
  'findings',
] as const;
export type ExaminationSection = (typeof EXAMINATION_SECTIONS)[number];

const section = (name: ExaminationSection) => (record: Fields) => inside(record[name]);

/** The examination of one death by a doctor, from the order to the report. */
export const postmortemOf = recordReader(
  'postmortem',
  {
    caseNumber: text('caseNumber'),
    status: code('status'),
    priority: (record): string => code('priority')(record) || 'routine',
    reason: text('reason'),
    requestedAt: text('requestedAt', 'createdAt'),
    requestedByName: person('requestedByName', 'requestedBy'),
    assignedDoctorId: reference('assignedDoctorId', 'assignedDoctor'),
    assignedDoctorName: person('assignedDoctorName', 'assignedDoctor'),
    assignedAt: text('assignedAt'),
    previousDoctorName: person('previousDoctorName', 'previousDoctor'),
    patientId: (record): string => idOf(record.patient) || reference('patientId', 'deceasedId')(record),
    patient: (record): Fields => inside(record.patient),
    name: (record): string => getUserDisplayName(inside(record.patient)) || 'Unknown patient',
    number: (record): string => patientNumber(inside(record.patient)),
    picture: text(...['patient.avatar', 'patient.profilePhoto', 'patient.profilePicture', 'patient.photo']),
    deathRecordId: reference('deathRecordId', 'deathRecord'),
    deathRecord: (record): DeathRecordOfCase => deathRecordOf(inside(record.deathRecord)),

    examinerInfo: section('examinerInfo'),
    externalExamination: section('externalExamination'),
    internalExamination: section('internalExamination'),
    ancillaryStudies: section('ancillaryStudies'),
    findings: section('findings'),
    primaryCauseOfDeath: text('primaryCauseOfDeath'),
    primaryCauseIcdCode: text('primaryCauseIcdCode'),
    mannerOfDeath: text('mannerOfDeath'),
    /** Null as long as the doctor has not answered. */
    causeChangedByAutopsy: ({ causeChangedByAutopsy: changed }): boolean | null =>
      typeof changed === 'boolean' ? changed : null,
    doctorNotes: text('doctorNotes'),
    doctorSignature: text('doctorSignature'),
    doctorSignedAt: text('doctorSignedAt'),
    completedAt: text('completedAt'),

    reviewedAt: text('reviewedAt'),
    adminNotes: text('adminNotes'),
    attachedToPatientProfile: flag('attachedToPatientProfile'),
    reportDocumentId: reference('reportDocumentId', 'reportDocument'),
    cancelledAt: text('cancelledAt'),
    cancelledReason: text('cancelledReason'),
    updatedAt: text('updatedAt'),
    /** The oldest entry first. */
    history: many(historyEntryOf, 'history'),
  },
  'cases',
);
export interface PostmortemCase extends RecordBy<typeof postmortemOf> {
  _isLocal?: boolean;
  _offlineQueued?: boolean;
}

/** What was given to a colleague since stays to be read, and waits for nobody here. */
export const isTheirs =
  (userId: string) =>
  ({ assignedDoctorId }: PostmortemCase): boolean =>
    !assignedDoctorId || assignedDoctorId === userId;

const FIGURES = {
  total: number('total'),
  pending: number('pending'),
  assigned: number('assigned'),
  inProgress: number('inProgress', 'in_progress'),
  completed: number('completed'),
  reviewed: number('reviewed'),
  finalized: number('finalized'),
  cancelled: number('cancelled'),
  avgTurnaroundHours: number('avgTurnaroundHours'),
};
/** How many cases are in which state; what the server does not count is missing. */
export type PostmortemStats = Partial<Record<keyof typeof FIGURES, number>>;
export const statsOf = (record: Fields): PostmortemStats =>
  Object.fromEntries(Object.entries(FIGURES).map(([name, read]) => [name, read(record)]));

/** A case as it was when its report was issued, under the number of the document. */
export const autopsyReportOf = recordReader('report', {
  documentNumber: text('documentNumber'),
  generatedAt: text('generatedAt', 'createdAt'),
  content: (record): Fields => inside(record.content),
});
export type AutopsyReport = RecordBy<typeof autopsyReportOf>;

/** A doctor to whom a case can be given. */
export const assignableDoctorOf = (record: Fields) => ({
  id: asText(record.userId) || idOf(record.user) || idOf(record),
  name: getUserDisplayName(record) || text('doctorName')(record),
  specialization: text('specializationDisplay', 'specialization', 'department')(record),
  /** Cases that the doctor has open now. */
  openCases: number('openCases', 'activeCases')(record),
});
export type AssignableDoctor = ReturnType<typeof assignableDoctorOf>;

const WITH_PHOTOS = ['externalExamination', 'internalExamination', 'ancillaryStudies'] as const;
export type PhotoSection = (typeof WITH_PHOTOS)[number];

const isPhoto = (value: unknown): value is AutopsyPhoto => isRecord(value) && Boolean(value.key);

function photosIn(value: unknown): AutopsyPhoto[] {
  if (Array.isArray(value)) return value.flatMap(photosIn);
  if (!isRecord(value)) return [];
  return Object.entries(value).flatMap(([name, inner]) =>
    name === 'images' && Array.isArray(inner) ? inner.filter(isPhoto) : photosIn(inner),
  );
}

/** The photos of a case or of a report, in the order of its findings. Only these three parts hold any. */
export const collectPostmortemImages = (record: Partial<Record<PhotoSection, unknown>>): AutopsyPhoto[] =>
  WITH_PHOTOS.flatMap(name => photosIn(record[name]));
