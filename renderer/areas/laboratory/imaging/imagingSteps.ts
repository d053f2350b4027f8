import { createElement } from 'react';
import { type PregnancyNow, pregnancyText } from '#core/clinical/pregnancy';
import { nameWithMark } from '#core/display/babies';
import { asText, firstOf, idOf, isRecord } from '#core/kit/answers';
import { formatDateTime, isToday } from '#core/kit/dates';
import { type StatusAction, statusActionOf } from '#ui/dialogs/statusActions';
import { askPerson } from '#ui/dialogs/usePrompt';
import { patientAge, patientNumber } from '#ui/people/patientFacts';
import { imagingRequestsService } from '../services/imagingRequestsService';
import { PREGNANCY_ANSWERS } from '../services/radiation';
import { radiologyPortalService } from '../services/radiologyPortalService';
import { RADIOLOGY_MODALITIES } from '../shared/imaging/imagingWords';
import { doubtAboutTime } from './appointments/appointmentRules';
import { AloneQuestion, ContrastQuestion, MagnetQuestion, RadiationQuestion } from './ContrastQuestion';
import {
  isReferred,
  known,
  magnetDoubtOf,
  raysDoubtOf,
  toReferredWorklistRow,
  toWorklistRow,
  type WorklistRow,
} from './worklistRules';

const step = statusActionOf<WorklistRow>();

const when = {
  kind: 'dateTime',
  label: 'Date and time',
  max: '',
  missing: 'Please choose a date and time.',
} as const;
const room = { kind: 'text', label: 'Room', required: false } as const;
const NOT_SCHEDULED = 'Failed to schedule this request. Please try again.';
const NOT_MOVED = 'Failed to reschedule this appointment. Please try again.';
const NOT_UPDATED = 'Failed to update this appointment. Please try again.';
const NOT_CHANGED = 'Failed to update this request. Please try again.';

const scheduled = ({ patientName }: WorklistRow) => `Appointment made for ${patientName}`;

/** Who is booked: the facility's own patients and those of others lie on the same table. */
async function booked(): Promise<WorklistRow[]> {
  const none = () => ({ rows: [] });
  const [own, referred] = await Promise.all([
    imagingRequestsService.getRequests({ status: 'scheduled', limit: 200 }).catch(none),
    radiologyPortalService.listPortalAppointments({ limit: 200 }).catch(none),
  ]);
  const others = referred.rows.map(item => toReferredWorklistRow(item, 'scheduled'));
  return [...own.rows.map(toWorklistRow), ...others.filter(({ status }) => status === 'scheduled')];
}

/** Asks about a time that can hardly be meant; what took place without a line is entered afterwards. */
async function checkTime(row: WorklistRow, scheduledAt: string, place: string): Promise<void> {
  const doubt = doubtAboutTime({ id: row.id, scheduledAt, place }, await booked());
  if (!doubt) return;
  const isMeant = await askPerson({
    title: `${formatDateTime(scheduledAt)} for ${row.patientName}?`,
    message: doubt,
    confirmLabel: 'Book it anyway',
    cancelLabel: 'Choose another time',
  });
  if (!isMeant) throw new Error(`Nothing was booked. ${doubt}`);
}

const scheduleOwn = step({
  label: 'Schedule',
  tone: 'main',
  warn: false,
  ask: { scheduledAt: when, place: room },
  async send(row, { scheduledAt, place }) {
    await checkTime(row, scheduledAt, place);
    const body = { scheduledAt, ...(place && { schedulingLocation: place }) };
    return imagingRequestsService.scheduleRequest(row.id, body, row);
  },
  done: scheduled,
  failed: NOT_SCHEDULED,
});

const scheduleReferred = step({
  label: 'Schedule',
  tone: 'main',
  warn: false,
  ask: {
    scheduledAt: when,
    technologist: { kind: 'person', label: 'Technologist', staffRole: 'Radiographer', required: false },
    place: room,
    instructions: { kind: 'note', label: 'Instructions for the patient' },
  },
  async send(row, { scheduledAt, technologist, place, instructions }) {
    await checkTime(row, scheduledAt, place);
    const assignedTechnologistId = technologist
      ? asText(firstOf(idOf(technologist.userId), idOf(technologist)))
      : '';
    const booking = {
      itemId: row.id,
      scheduledAt,
      ...(assignedTechnologistId && { assignedTechnologistId }),
      ...(place && { roomLabel: place }),
      ...(instructions && { patientInstructions: instructions }),
    };
    return radiologyPortalService.schedulePortalRequest(booking, row);
  },
  done: scheduled,
  failed: NOT_SCHEDULED,
});

const move = {
  ask: { scheduledAt: when },
  async send(row: WorklistRow, { scheduledAt }: { scheduledAt: string }) {
    await checkTime(row, scheduledAt, row.room);
    return isReferred(row)
      ? radiologyPortalService.reschedulePortalAppointment(row.id, scheduledAt, row)
      : imagingRequestsService.scheduleRequest(row.id, { scheduledAt }, row);
  },
  done: ({ patientName }: WorklistRow) => `Appointment rescheduled for ${patientName}.`,
  failed: NOT_MOVED,
};
const reschedule = step({ ...move, label: 'Reschedule', warn: false });
/** Begun in the wrong row, or broken off: the patient would wait for pictures that nobody takes any more. */
const notTaken = step({
  ...move,
  // Where it was a slip, the appointment of today holds.
  ask: ({ scheduledAt }) => ({
    scheduledAt: { ...when, first: isToday(scheduledAt) ? scheduledAt : undefined },
  }),
  label: 'Not taken',
  tone: 'critical',
  title: 'The pictures were not taken',
  warn: ({ patientName }) => `${patientName} still has to be examined, and gets another time.`,
  submit: 'Give another time',
});

const begin = {
  label: 'Start',
  tone: 'main',
  warn: false,
  send: (row: WorklistRow, { pregnancy }: { pregnancy?: string } = {}) =>
    isReferred(row)
      ? radiologyPortalService.completePortalAppointment(row.id, pregnancy)
      : imagingRequestsService.markPerformed(row.id, pregnancy),
  done: ({ patientName }: WorklistRow) => `Procedure started for ${patientName}.`,
  failed: NOT_UPDATED,
} as const;
const needsContrast = (row: WorklistRow) => !isReferred(row) && row.requiresContrast;
const isAskedAbout = (row: WorklistRow) =>
  needsContrast(row) ||
  row.suicideWarnings.length > 0 ||
  raysDoubtOf(row) !== '' ||
  magnetDoubtOf(row) !== '';
const questioned = {
  ...begin,
  show: (row: WorklistRow) => [
    createElement(AloneQuestion, { key: 'alone', row }),
    createElement(RadiationQuestion, { key: 'rays', row }),
    createElement(MagnetQuestion, { key: 'magnet', row }),
    needsContrast(row) && createElement(ContrastQuestion, { key: 'contrast', patient: { ...row.patient } }),
  ],
  submit: 'Start the examination',
} as const;
/** Of these a row offers one: most examinations begin with one press. */
const start = [
  step({ ...begin, when: row => !isAskedAbout(row) && !row.isPregnancyOpen }),
  step({ ...questioned, when: row => isAskedAbout(row) && !row.isPregnancyOpen }),
  step({
    ...questioned,
    when: row => row.isPregnancyOpen,
    ask: {
      pregnancy: {
        kind: 'choice',
        label: 'Pregnancy not ruled out. Ask her before the examination.',
        options: PREGNANCY_ANSWERS,
      },
    },
  }),
];

const noShow = step({
  label: 'No show',
  title: 'Mark this patient as No Show?',
  warn: ({ patientName }) => `${patientName} did not come. A new time can be given afterwards.`,
  submit: 'Mark as No Show',
  send: row =>
    isReferred(row)
      ? radiologyPortalService.markPortalNoShow(row.id, row)
      : imagingRequestsService.markNoShow(row.id, row),
  done: ({ patientName }) => `${patientName} marked as No Show.`,
  failed: NOT_UPDATED,
});

const accept = step({
  label: 'Accept',
  tone: 'main',
  warn: false,
  send: ({ id }) => radiologyPortalService.acceptPortalRequest(id),
  done: ({ refId }) => `${refId} accepted`,
  failed: NOT_CHANGED,
});

const reject = step({
  label: 'Reject',
  tone: 'critical',
  title: 'Reject this request?',
  warn: ({ patientName }) => `${patientName} is not examined here, and whoever asked for it is told.`,
  keep: 'Keep request',
  submit: 'Reject request',
  send: ({ id }) => radiologyPortalService.rejectPortalRequest(id),
  done: ({ refId }) => `${refId} rejected`,
  failed: NOT_CHANGED,
});

const cancelRequest = step({
  label: 'Cancel request',
  tone: 'critical',
  title: 'Cancel this request?',
  warn: ({ patientName }) =>
    `${patientName} is not examined. It has to be ordered again to be done after all.`,
  keep: 'Keep request',
  send: row => imagingRequestsService.cancelRequest(row.id, {}, row),
  done: ({ refId }) => `${refId} cancelled`,
  failed: NOT_CHANGED,
});

const cancelAppointment = step({
  label: 'Cancel appointment',
  tone: 'critical',
  title: 'Cancel this appointment?',
  warn: row =>
    isReferred(row)
      ? `${row.patientName} is not examined here.`
      : `${row.patientName} is not examined, and the request ends with it.`,
  keep: 'Keep appointment',
  send: row =>
    isReferred(row)
      ? radiologyPortalService.cancelPortalAppointment(row.id, undefined, row)
      : imagingRequestsService.cancelRequest(row.id, {}, row),
  done: ({ patientName }) => `Appointment for ${patientName} has been cancelled.`,
  failed: 'Failed to cancel this appointment. Please try again.',
});

/** Another facility hears of a critical result only from whoever calls it. */
export const tellDoctor = step({
  label: 'Tell the doctor',
  tone: 'main',
  title: 'Critical result',
  warn: ({ sourceLabel, patientName }) =>
    `Call ${sourceLabel} about ${patientName} first. Then write down whom you told.`,
  ask: { note: { kind: 'text', label: 'Whom you told, and what they read back' } },
  needsConnection: true,
  submit: 'They know of it',
  send: ({ id }, { note }) => radiologyPortalService.notifyPortalCritical(id, { note }),
  done: 'Critical result passed on',
});

type Steps = Readonly<Record<string, readonly StatusAction<WorklistRow>[]>>;

const OWN: Steps = {
  // Most X-rays are taken at once, without an appointment.
  requested: [scheduleOwn, ...start.map(each => ({ ...each, tone: undefined })), cancelRequest],
  scheduled: [...start, reschedule, noShow, cancelAppointment],
  no_show: [scheduleOwn, cancelRequest],
  in_progress: [notTaken],
};
const REFERRED: Steps = {
  new: [accept, reject],
  accepted: [scheduleReferred, reject],
  scheduled: [...start, reschedule, noShow, cancelAppointment],
  no_show: [{ ...reschedule, tone: 'main' }, cancelAppointment],
  in_progress: [notTaken],
};

/** What can be done next with an examination, before its pictures are read. */
export function imagingSteps(row: WorklistRow): readonly StatusAction<WorklistRow>[] {
  const table = isReferred(row) ? REFERRED : OWN;
  // Nobody has to come again for pictures that are there.
  if (row.status === 'in_progress' && row.hasPictures) return [];
  return (Object.hasOwn(table, row.status) && table[row.status]) || [];
}

/** "CT Scan · Head" */
export const examinationOf = ({ modality, bodyPart }: WorklistRow): string =>
  [RADIOLOGY_MODALITIES.label(modality), known(bodyPart)].filter(Boolean).join(' · ');

/** Whom and what a step is about: two patients of one name are told apart by their number and age. */
export const aboutExamination = (row: WorklistRow): string =>
  [
    nameWithMark(row.patientName, row.patient),
    patientNumber(row.patient),
    patientAge(row.patient),
    known(row.refId),
    examinationOf(row),
    isRecord(row.patient.pregnancy) && pregnancyText(row.patient.pregnancy as PregnancyNow),
  ]
    .filter(Boolean)
    .join(' · ');
