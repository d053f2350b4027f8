import { getUserDisplayName, withDoctorTitle } from '#core/display/names';
import { asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { texts } from '#core/kit/records';
import { isWaiting } from '#ui/messaging/conversation/conversationRules';
import type { TimelineEvent } from '#ui/page/Timeline';
import type { IdentifiedPatient } from '#ui/people/patientIdentity';
import type { ImagingAuditEvent, ImagingRequest } from '../services/imagingRequestsService';
import { magnetDoubt } from '../services/magnet';
import { pregnancyAnswerOf, radiationDoubt, reachesWomb } from '../services/radiation';
import type { PortalAuditEvent, RadiologyPortalItem } from '../services/radiologyPortalService';
import { withSide } from '../services/studySide';
import { IMAGING_REQUEST_STATUSES } from '../shared/imaging/imagingWords';

/** One examination, whoever asked for it: the facility's own clinicians, or another facility. */
export interface WorklistRow {
  /** Both kinds may use the same identifiers: never compare them without `origin`. */
  id: string;
  origin: 'in-house' | 'referred';
  /** Its place on the list that is shown, as people call it out: "007". */
  number?: string;
  patient: IdentifiedPatient & { _id?: string };
  patientName: string;
  /** Who must not be left alone, also while they wait: "High risk of suicide". */
  suicideWarnings: readonly string[];
  /** "Contact precautions" */
  isolation: string;
  /** "Medical Ward, MW-02"; empty for who is not in the hospital. */
  place: string;
  /** Rays would reach a child, and nobody knows whether there is one. */
  isPregnancyOpen: boolean;
  /** Who asked for it. */
  sourceLabel: string;
  refId: string;
  modality: string;
  bodyPart: string;
  /** What was ordered besides: its views, what is suspected, whether somebody has to bring the patient. */
  ordered: string[];
  priority: string;
  status: string;
  requestedAt?: string;
  scheduledAt?: string;
  performedAt?: string;
  /** They are in the archive. */
  hasPictures: boolean;
  clinicalNotes: string;
  room: string;
  technologistName: string;
  patientInstructions: string;
  requiresContrast: boolean;
  timeline: TimelineEvent[];
  verifiedBy?: string;
  resultedAt?: string;
  /** See `IMAGING_RESULTS`; nothing before it is reported. */
  result?: string;
  /** Of what is critical: somebody was told, or has taken note of it. */
  isAcknowledged: boolean;
  isDispatched: boolean;
  /** Something about it waits on this device. */
  isUnsent: boolean;
}

export const rowKey = ({ origin, id }: WorklistRow): string => `${origin} ${id}`;
/** Nothing where a dash stands for what the request leaves out. */
export const known = (text: string): string => text.replace(/^[-—]+$/, '');
export const isReferred = ({ origin }: Pick<WorklistRow, 'origin'>): boolean => origin === 'referred';

/** Why the rays of an examination may harm an unborn child; empty where they don't. */
export const raysDoubtOf = ({ modality, bodyPart, ordered, patient }: WorklistRow): string =>
  radiationDoubt({ modality, bodyPart, studyDescription: ordered.join(' ') }, patient.pregnancy);

export const magnetDoubtOf = ({ modality, patient }: WorklistRow): string =>
  magnetDoubt({ modality }, texts('implants')({ ...patient }));

const joined = (person: Fields) => [person.firstName, person.lastName].map(asText).filter(Boolean).join(' ');

/** "Dr. Daniel Okuk", an address where there is no name. */
function clinicianOf({ requestingClinicianName, requestingClinician }: ImagingRequest): string {
  const person = isRecord(requestingClinician) ? requestingClinician : {};
  return withDoctorTitle(requestingClinicianName || joined(person)) || asText(person.email) || '—';
}

const MOMENTS: [field: keyof ImagingRequest & string, title: string][] = [
  ['requestedAt', 'Request submitted'],
  ['scheduledAt', 'Appointment scheduled'],
  ['performedAt', 'Procedure started'],
  ['reportedAt', 'Report published'],
];

/** Who has called it off, and why: whoever expected the patient wants to know. */
function calledOff({ status, cancelledAt, cancelledByName, cancelReason }: ImagingRequest): TimelineEvent[] {
  if (status !== 'cancelled') return [];
  const [at, who, detail] = [cancelledAt, cancelledByName, cancelReason].map(
    each => asText(each) || undefined,
  );
  return [{ title: 'Called off', at, who, detail }];
}

/** What has happened to an examination, as far as its dates tell. */
const studyTimeline = (request: ImagingRequest): TimelineEvent[] => [
  ...MOMENTS.flatMap(([field, title]): TimelineEvent[] => {
    const at = asText(request[field]);
    if (!at) return [];
    // Of an appointment its own time is known, and not when somebody made it.
    if (field === 'scheduledAt') return [{ title, detail: `for ${formatDateTime(at)}` }];
    const detail = field === 'performedAt' ? pregnancyAnswerOf(request.pregnancyAnswer) : undefined;
    return [{ title, at, detail }];
  }),
  ...calledOff(request),
];

function orderedBesides({ bodyPart, studyDescription = '', ...request }: ImagingRequest): string[] {
  const suspected = asText(request.suspectedDiagnosis);
  return [
    bodyPart && studyDescription !== bodyPart ? studyDescription : '',
    suspected && `suspected: ${suspected}`,
    request.patientTransportRequired === true ? 'the patient has to be brought' : '',
  ].filter(Boolean);
}

const suicideWarningsOf = texts('patient.suicideWarnings');

export function toWorklistRow(request: ImagingRequest): WorklistRow {
  const { patient, studyDescription, bodyPart, clinicalIndication, specialInstructions } = request;
  const embedded = isRecord(patient) ? patient : undefined;
  const patientName =
    (embedded && getUserDisplayName(embedded)) || asText(request.patientName) || 'Unknown Patient';
  const status = asText(request.status) || 'requested';
  return {
    id: idOf(request),
    origin: 'in-house',
    patient: { _id: asText(request.patientId), ...embedded, name: patientName },
    patientName,
    suicideWarnings: suicideWarningsOf(request),
    isolation: asText(embedded?.isolation),
    place: asText(embedded?.place),
    // Of what was written down here without a connection no server has told yet.
    isPregnancyOpen: embedded ? embedded.mayBePregnant === true : reachesWomb(request),
    sourceLabel: clinicianOf(request),
    refId: request.requestNumber || '—',
    modality: request.modality || 'x_ray',
    bodyPart: withSide(bodyPart || studyDescription, request.laterality) || '--',
    ordered: orderedBesides(request),
    priority: (request.priority || 'routine').toLowerCase(),
    status,
    requestedAt: firstOf(request.requestedAt, request.createdAt),
    scheduledAt: request.scheduledAt || undefined,
    performedAt: request.performedAt || undefined,
    hasPictures: Boolean(request.orthancStudyId || request.studyInstanceUid),
    clinicalNotes: clinicalIndication || specialInstructions || '',
    room: request.schedulingLocation || '',
    technologistName: '',
    patientInstructions: specialInstructions || '',
    requiresContrast: request.requiresContrast === true,
    timeline: studyTimeline(request),
    verifiedBy: request.reportedByName,
    resultedAt: firstOf(request.reportedAt, request.performedAt),
    result: request.resultStatus || undefined,
    isAcknowledged: Boolean(request.criticalAcknowledgedAt),
    isDispatched: status === 'dispatched',
    isUnsent: isWaiting(request),
  };
}

const FLAGS: Record<string, string> = { CRITICAL: 'critical', A: 'abnormal' };

/** What other facilities are told in a letter, in this department's words. */
export function referredResult({
  isCritical,
  resultFlag,
  findings,
}: RadiologyPortalItem): string | undefined {
  if (isCritical === true) return 'critical';
  return FLAGS[asText(resultFlag)] ?? (resultFlag || findings ? 'normal' : undefined);
}

export function toReferredWorklistRow(item: RadiologyPortalItem, usual = 'new'): WorklistRow {
  const patientName = item.patientName || 'Unknown Patient';
  return {
    id: item.itemId || idOf(item),
    origin: 'referred',
    patient: { name: patientName, mrn: item.patientId },
    patientName,
    suicideWarnings: [],
    isolation: '',
    place: '',
    // Of these people nothing else is known, not even their sex.
    isPregnancyOpen: reachesWomb({
      modality: item.modality,
      bodyPart: item.bodyPart,
      studyDescription: firstOf(item.studyDescription, item.notes),
    }),
    sourceLabel: withDoctorTitle(item.referringDoctorName) || 'External referral',
    refId: item.requestNumber || '—',
    modality: item.modality || '--',
    // Not every facility names the part apart from its notes.
    bodyPart: withSide(firstOf(item.bodyPart, item.studyDescription), item.laterality) || '—',
    ordered: [],
    priority: (item.priority || 'routine').toLowerCase(),
    status: item.status || usual,
    requestedAt: asText(item.createdAt) || undefined,
    scheduledAt: item.scheduledAt || undefined,
    hasPictures: Boolean(item.studyInstanceUid),
    clinicalNotes: item.notes || '',
    room: item.roomLabel || '',
    technologistName: item.assignedTechnologistName || '',
    patientInstructions: item.patientInstructions || '',
    requiresContrast: false,
    timeline: (item.timeline ?? []).map(({ status, at, note }) => ({
      title: IMAGING_REQUEST_STATUSES.label(status),
      at,
      detail: note,
    })),
    verifiedBy: item.verifiedBy,
    resultedAt: item.resultedAt,
    result: referredResult(item),
    isAcknowledged: item.criticalAcknowledged === true,
    isDispatched: item.dispatched === true,
    isUnsent: isWaiting(item),
  };
}

/** What the list is asked for: each status belongs to one of them. */
const STAGES = {
  waiting: ['requested', 'new', 'accepted', 'no_show'],
  scheduled: ['scheduled'],
  reporting: ['in_progress', 'completed'],
  done: ['reported', 'resulted', 'dispatched'],
  closed: ['cancelled', 'rejected'],
} as const;
export type Stage = keyof typeof STAGES;

const STAGE_OF = new Map<string, Stage>(
  Object.entries(STAGES).flatMap(([stage, states]) => states.map(state => [state, stage as Stage] as const)),
);

/** What nobody knows yet is work until somebody says otherwise. */
export const stageOf = ({ status }: Pick<WorklistRow, 'status'>): Stage => STAGE_OF.get(status) ?? 'waiting';

export const isOpen = (row: WorklistRow): boolean => !['done', 'closed'].includes(stageOf(row));

const URGENCY = ['stat', 'urgent'];
const urgency = ({ priority }: WorklistRow) => {
  const place = URGENCY.indexOf(priority);
  return place < 0 ? URGENCY.length : place;
};

/** Work first, the most urgent and then the oldest of it; below it what is done, the newest first. */
export function ordered(rows: readonly WorklistRow[]): WorklistRow[] {
  const askedAt = (row: WorklistRow) => row.requestedAt ?? '';
  const doneAt = (row: WorklistRow) => row.resultedAt ?? askedAt(row);
  return rows.toSorted((a, b) => {
    const [aOpen, bOpen] = [isOpen(a), isOpen(b)];
    if (aOpen !== bOpen) return aOpen ? -1 : 1;
    return aOpen
      ? urgency(a) - urgency(b) || askedAt(a).localeCompare(askedAt(b))
      : doneAt(b).localeCompare(doneAt(a));
  });
}

/** "040" for the last of two pages of twenty. */
export const numbered = (rows: readonly WorklistRow[]): WorklistRow[] =>
  rows.map((row, index) => ({ ...row, number: String(index + 1).padStart(3, '0') }));

export const searchedText = ({ patient, patientName, refId, bodyPart, sourceLabel }: WorklistRow): string =>
  [patientName, patient.mrn, patient.veltoId, refId, bodyPart, sourceLabel].join(' ');

/** Something that happened in the department, to whichever kind of examination. */
export interface AuditEntry {
  id: string;
  at?: string;
  type: string;
  actor?: string;
  note?: string;
  requestNumber?: string;
  patientName?: string;
  origin: WorklistRow['origin'];
}

const TONES: Record<string, string> = {
  ...Object.fromEntries(['scheduled', 'accepted', 'dispatched', 'reported'].map(type => [type, 'good'])),
  ...Object.fromEntries(['rejected', 'cancelled', 'no_show', 'critical'].map(type => [type, 'critical'])),
  ...Object.fromEntries(['acknowledged', 'critical_ack', 'rescheduled'].map(type => [type, 'violet'])),
};
export const auditTone = (type: string): string => (Object.hasOwn(TONES, type) && TONES[type]) || 'info';

const inWords = (type: string) => type.replaceAll('_', ' ');
export const auditTitle = (type: string): string =>
  inWords(type).replace(/(^|\s)\S/g, letter => letter.toUpperCase());

/** Both kinds together, the newest first. */
export function auditEntries(
  own: readonly ImagingAuditEvent[],
  referred: readonly PortalAuditEvent[],
): AuditEntry[] {
  const told = ({ at, note, requestNumber, patientName }: ImagingAuditEvent | PortalAuditEvent) => ({
    at,
    note,
    requestNumber,
    patientName,
  });
  return [
    ...own.map(event => ({
      ...told(event),
      id: `ih-${idOf(event)}`,
      type: event.action ?? '',
      actor: event.performedByName,
      origin: 'in-house' as const,
    })),
    ...referred.map(event => ({
      ...told(event),
      id: `ref-${idOf(event)}`,
      type: event.status ?? '',
      origin: 'referred' as const,
    })),
  ].toSorted((a, b) => (b.at ?? '').localeCompare(a.at ?? ''));
}

/** "Samuel Tau — reported" */
export function describeAuditEntry({ origin, actor, note, type, patientName }: AuditEntry): string {
  if (origin === 'in-house' && actor) return `${actor} — ${note || inWords(type)}`;
  return note || `${patientName || 'Patient'} — ${inWords(type)}`;
}
