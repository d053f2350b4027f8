import { getUserDisplayName } from '#core/display/names';
import { type Fields, inside } from '#core/kit/answers';
import { code, flag, number, type RecordBy, recordReader, reference, text, texts } from '#core/kit/records';

/** What triage found, besides the vital signs. */
export interface TriageAssessment {
  /** Only what was assessed: the total stands there once all three are. */
  gcs?: { eye?: number; verbal?: number; motor?: number; total?: number };
  avpu?: string;
  /** In seconds. */
  capillaryRefill?: number;
  /** In kg. */
  weight?: number;
  clinicalSigns?: { airwayBreathing?: string[]; circulatory?: string[]; disability?: string[] };
  /** A code of `TRIAGE_CATEGORIES`. */
  triageCategory?: string;
  cat3Actions?: string[];
  presentingComplaint?: string;
}

export interface TriageVitals {
  temperature?: number;
  bloodPressureSystolic?: number;
  bloodPressureDiastolic?: number;
  heartRate?: number;
  respiratoryRate?: number;
  oxygenSaturation?: number;
  painScore?: number;
  consciousnessLevel?: string;
}

const patientName = text('patientName');
const [firstName, lastName] = [text('firstName'), text('lastName')];
const unidentified = flag('unidentified', 'patient.isUnknownPatient');

const [complaint, symptoms] = [text('chiefComplaint'), text('presentingSymptoms')];
/** "Chest pain: crushing, sweating": what was chosen at the registration, and what somebody wrote beside it. */
export const complaintOf = (visit: Fields): string =>
  [complaint(visit), symptoms(visit)].filter(Boolean).join(': ');

const notes = text('notes');
/** For which department somebody was registered: it stands before what they came with, and has no field of its own. */
export function meantFor(visit: Fields): string {
  const [written, end] = [notes(visit), `: ${symptoms(visit)}`];
  const department = end.length > 2 && written.endsWith(end) ? written.slice(0, -end.length) : '';
  return department === 'Emergency' ? '' : department;
}

/** What triage saw and still holds, as the server judges it; nothing after a triage that waits on this device. */
export const triageSignsIn = ({ triageSigns }: Fields): string[] | undefined =>
  Array.isArray(triageSigns) ? triageSigns.map(String) : undefined;

/** What screens know of an attendance at the emergency department, and under which names servers send it. */
export const emergencyVisitOf = recordReader('visit', {
  _id: text('_id', 'id', 'emergencyId'),
  visitNumber: text('visitNumber'),
  patientId: reference('patientId', 'patient'),
  /** A quick registration that waits on this device has only what was typed. */
  patientName: visit =>
    getUserDisplayName(inside(visit.patient)) ||
    patientName(visit) ||
    [firstName(visit), lastName(visit)].filter(Boolean).join(' ') ||
    (unidentified(visit) ? 'Unidentified person' : ''),
  patient: visit => inside(visit.patient),
  mrn: text('patient.mrn', 'mrn'),
  /** See `OPEN_ED_VISIT_STATUSES`. */
  status: code('status'),
  /** "Theatre 1" or "Recovery", while they are there. */
  away: text('away'),
  arrivalDate: text('arrivalDate', 'arrivalTime', 'createdAt', '_createdAt'),
  endedAt: text('endedAt', 'closedAt'),
  chiefComplaint: complaintOf,
  meantFor,
  /** A key of `TRIAGE_LEVELS`; a quick registration carries it under the name that the server asks for. */
  priority: code('priority', 'triageLevel'),
  bedNumber: text('bedNumber', 'bed.bedNumber'),
  wardId: reference('wardId', 'ward._id', 'ward.id'),
  ward: text('ward.name', 'wardName', 'ward'),
  doctorId: reference('doctorId', 'assignedDoctorId', 'doctor'),
  doctorName: text('doctorName', 'doctor.name'),
  triageTime: text('triageTime'),
  /** Those of the triage at `triageTime` alone. */
  triageVitals: (visit): TriageVitals => inside(visit.triageVitals),
  /** Of each thing the newest since they came, also what was measured without a triage. */
  latestVitals: (visit): TriageVitals & { recordedAt?: string; measuredAt?: Record<string, string> } =>
    inside(visit.latestVitals),
  triageAssessment: (visit): TriageAssessment => inside(visit.triageAssessment),
  /** An earlier triage may have looked at more than the last one. */
  assessedAt: text('assessedAt', 'triageTime'),
  triageSigns: triageSignsIn,
  mewsScore: number('mewsScore'),
  /** Who must not be left alone, whatever they came for. */
  suicideWarnings: texts('suicideWarnings'),
  /** Of laboratory and imaging. */
  criticalResults: texts('criticalResults'),
});

export interface EmergencyVisit extends RecordBy<typeof emergencyVisitOf> {
  /** Registered or changed on this device, and not sent yet. */
  _isLocal?: boolean;
}
