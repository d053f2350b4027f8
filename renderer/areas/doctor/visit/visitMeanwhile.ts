import { openVisitService } from '#areas/doctor/services/outpatientVisitsService';
import { idOf } from '#core/kit/answers';
import { settleMeanwhile } from '#ui/dialogs/meanwhile';
import type { RecordPart } from '#ui/dialogs/meanwhileRules';
import { readVisitDraft } from './visitDraft';
import type { VisitNotes } from './visitRecord';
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

/** The visit that is open by now, for a form that began before there was one. */
export async function openedMeanwhile(patientId: string): Promise<string | undefined> {
  const open = await openVisitService.getOpen(patientId).catch(() => undefined);
  return (open && idOf(open)) || undefined;
}

const same = (one: VisitNotes, other: VisitNotes) => JSON.stringify(one) === JSON.stringify(other);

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
