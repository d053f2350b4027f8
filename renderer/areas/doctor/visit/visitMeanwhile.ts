import { diagnosesInWords } from '#areas/doctor/services/consultationWords';
import { openVisitService } from '#areas/doctor/services/outpatientVisitsService';
import type { Encounter } from '#areas/frontdesk/services/encounter';
import { encountersService } from '#areas/frontdesk/services/encountersService';
import { isOfflineError, isRefusal } from '#core/http/ApiError';
import { idOf } from '#core/kit/answers';
import { formatTime } from '#core/kit/dates';
import { getIsNetworkAvailable } from '#core/offline/availability';
import { getCurrentUser } from '#core/session/sessionStore';
import { settleMeanwhile } from '#ui/dialogs/meanwhile';
import type { RecordPart } from '#ui/dialogs/meanwhileRules';
import { askPerson } from '#ui/dialogs/usePrompt';
import type { VisitProgress } from './saveVisit';
import { readVisitDraft } from './visitDraft';
import { diagnosesOf, type VisitNotes } from './visitRecord';
import type { PickerOption } from './visitWords';

const chosen = (text: string, options: readonly PickerOption[]) =>
  [text.trim(), ...options.map(({ label }) => label)].filter(Boolean).join(', ');

const PARTS: readonly RecordPart<VisitNotes>[] = [
  {
    label: 'Chief complaint',
    fields: ['complaint', 'categories'],
    text: ({ complaint, categories }) => chosen(complaint, categories),
  },
  { label: 'Symptoms', fields: ['symptoms'], text: ({ symptoms }) => chosen('', symptoms) },
  {
    label: 'Diagnosis',
    fields: ['diagnosisText', 'diagnoses', 'suspected'],
    text: ({ diagnosisText, diagnoses }) => chosen(diagnosisText, diagnoses),
  },
];

/** What the open visit holds by now, from whichever window or colleague; nothing where it has no notes yet. */
async function notesOfNow(patientId: string, visitId: string): Promise<VisitNotes | undefined> {
  const open = await openVisitService.getOpen(patientId);
  return open?.draft && idOf(open) === visitId ? readVisitDraft(open.draft).notes : undefined;
}

/** The visit that is open by now, for a form that began before there was one. Fails where that can't be read. */
export async function openedMeanwhile(patientId: string): Promise<string | undefined> {
  const open = await openVisitService.getOpen(patientId).catch(error => {
    if (isOfflineError(error) || isRefusal(error)) return undefined;
    throw error;
  });
  return (open && idOf(open)) || undefined;
}

const same = (one: VisitNotes, other: VisitNotes) => JSON.stringify(one) === JSON.stringify(other);

/** Nothing where they could not be read. */
const endedVisits = async (patientId: string, since: Date): Promise<Encounter[] | undefined> => {
  const visits = await encountersService.getPatientEncounters(patientId).catch(() => undefined);
  return visits
    ?.filter(({ type, endedAt }) => type === 'OPD' && Date.parse(endedAt) > since.getTime())
    .sort((a, b) => Date.parse(a.endedAt) - Date.parse(b.endedAt));
};

const isOwn = ({ doctorId }: Encounter) => doctorId !== '' && doctorId === idOf(getCurrentUser());

const CLOCKS_DIFFER = 5_000;

/** The visit that an earlier try to save these notes has ended, though its answer said otherwise. */
export async function arrivedVisit(
  patientId: string,
  notes: VisitNotes,
  { savedAt, sentNotes }: VisitProgress,
): Promise<string | undefined> {
  if (!savedAt || !sentNotes || !same(sentNotes, notes)) return undefined;
  const since = new Date(Date.parse(savedAt) - CLOCKS_DIFFER);
  const complaint = notes.complaint.trim();
  const diagnoses = diagnosesInWords(diagnosesOf(notes));
  // Another window may have saved another visit since: then these notes are nowhere yet.
  const isThis = (visit: Encounter) =>
    isOwn(visit) &&
    // What was ticked stands before what was written.
    (complaint
      ? visit.reasonForVisit === complaint || visit.reasonForVisit.endsWith(`: ${complaint}`)
      : diagnoses.includes(visit.diagnosis));
  const ended = (await endedVisits(patientId, since))?.findLast(isThis);
  return ended && idOf(ended);
}

export const SEEN_ALREADY = 'Not saved: the patient was seen meanwhile.';

/** Another window, or a colleague, may have ended the visit since this form began; this one is then asked about. */
export async function isAnotherVisitMeant(
  patientId: string,
  name: string,
  begun: Date,
  { sentNotes }: Pick<VisitProgress, 'sentNotes'>,
): Promise<boolean> {
  const isAway = !getIsNetworkAvailable();
  // What a device kept of the list knows nothing of a try that may have arrived since.
  const visits = isAway && sentNotes ? undefined : await endedVisits(patientId, begun);
  if (!visits && isAway && !sentNotes) return true;
  if (!visits) {
    const isMeant = await askPerson({
      title: `Save the visit of ${name}?`,
      message: `${sentNotes ? 'Your last try may have saved it already' : 'Somebody else may have seen the patient meanwhile'}: the list of visits could not be read.`,
      confirmLabel: 'Save the visit',
      cancelLabel: 'Go back',
    });
    if (!isMeant) throw new Error('Not saved: look whether the visit is in the record already.');
    return true;
  }
  // Whoever was admitted, or went home, before anybody had written anything was not seen twice.
  const ended = visits.findLast(({ reasonForVisit, diagnosis }) => reasonForVisit || diagnosis);
  if (!ended) return true;
  const { doctorName, endedAt, reasonForVisit } = ended;
  const who = isOwn(ended) ? ' that you saved' : doctorName && ` with ${doctorName}`;
  return askPerson({
    title: `Save another visit of ${name}?`,
    message: `The visit${who} ended at ${formatTime(endedAt)}, after you had begun to write: ${reasonForVisit || 'no complaint recorded'}.`,
    confirmLabel: 'Save another visit',
    cancelLabel: 'Go back',
  });
}

/** Whether somebody else has written into the open visit since this form knew it. */
export async function isOvertaken(patientId: string, visitId: string, known: VisitNotes): Promise<boolean> {
  const now = await notesOfNow(patientId, visitId);
  return now !== undefined && !same(now, known);
}

/** The notes to save, after the doctor has decided about what was written elsewhere: a visit is saved whole. */
export async function settleVisit(
  patientId: string,
  visitId: string,
  known: VisitNotes,
  notes: VisitNotes,
): Promise<VisitNotes> {
  const read = () => notesOfNow(patientId, visitId);
  const settled = await settleMeanwhile(known, notes, { read, parts: PARTS });
  return settled.chosen;
}
