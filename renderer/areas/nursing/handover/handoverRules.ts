import { type ClinicalTask, patientIdOf, taskStatusOf } from '#areas/tasks/services/clinicalTask';
import { isClosedTask } from '#areas/tasks/services/taskStatuses';
import { asText, type Fields, firstOf } from '#core/kit/answers';
import { addDays, formatDateTime, parseMoment } from '#core/kit/dates';
import { type ActiveShift, bedInWords, isPlace, type ShiftBed } from '../services/activeShift';
import type { HandoverAutoSummary, HandoverNote } from '../services/handoverService';
import type { CoveredBed } from '../services/nurseWardAssignmentService';
import { SHIFT_TYPES, type Shift } from '../services/shifts';
import { normalizeTaskType } from '../tasks/nurseTasks';

/** For the whole shift, where she has written nothing. */
export const NO_SHIFT_NOTE = 'Shift handover completed.';

/** The shift that comes after one. */
export function nextShift({
  shiftDate,
  shiftType,
}: Pick<ActiveShift, 'shiftDate' | 'shiftType'>): Shift | undefined {
  if (!shiftDate || !shiftType) return undefined;
  const at = SHIFT_TYPES.indexOf(shiftType);
  const isLast = at === SHIFT_TYPES.length - 1;
  return { shiftDate: isLast ? addDays(shiftDate, 1) : shiftDate, shiftType: SHIFT_TYPES[(at + 1) % 3]! };
}

/** When the next shift begins, as long as it has not: until then nobody has her patients. */
export function gapBeforeNext({ endsAt }: Pick<ActiveShift, 'endsAt'>, now: Date): Date | undefined {
  const end = parseMoment(endsAt);
  return end && end > now ? end : undefined;
}

/** What is still open when a nurse wants to go. */
export interface HandoverValidation {
  pendingTasks: ClinicalTask[];
  missedTasks: ClinicalTask[];
  medicationDue: ClinicalTask[];
  /** Doses that nobody has recorded yet. */
  dosesDue: number;
  criticalBeds: ShiftBed[];
  /** With a patient, and nobody covers them in the next shift. */
  unrosteredBeds: ShiftBed[];
  coverageCheckFailed: boolean;
  nextShiftLabel: string | null;
}

export function validateHandover(
  shift: ActiveShift,
  tasks: readonly ClinicalTask[] = [],
  coverage?: readonly CoveredBed[] | null,
): HandoverValidation {
  const open = tasks.filter(task => !isClosedTask(task));
  const next = nextShift(shift);
  const covered = new Set(coverage?.filter(bed => bed.assignments.length > 0).map(bed => bed.bedId));
  const held = shift.beds.filter(bed => bed.patientId);
  return {
    pendingTasks: open.filter(task => taskStatusOf(task) !== 'missed'),
    missedTasks: open.filter(task => taskStatusOf(task) === 'missed'),
    medicationDue: open.filter(task => normalizeTaskType(task.type) === 'medication'),
    dosesDue: held.reduce((sum, bed) => sum + bed.dosesDue, 0),
    criticalBeds: held.filter(
      bed => /crit|stat\b/i.test(`${bed.condition} ${bed.status}`) || bed.criticalFindings?.length,
    ),
    unrosteredBeds: coverage ? held.filter(bed => isPlace(bed) && !covered.has(bed.bedId)) : [],
    coverageCheckFailed: coverage === null,
    nextShiftLabel: next ? `${next.shiftType} shift` : null,
  };
}

const RECORD_ID = /^([0-9a-f]{8}-([0-9a-f]{4}-){3}[0-9a-f]{12}|[0-9a-f]{24})$/i;

/** Whose care can be written down, and who lies in a bed without a record: those must be told of in person. */
export function patientsToHandOver(beds: readonly ShiftBed[]): { known: ShiftBed[]; unknown: ShiftBed[] } {
  // A bed may be taken though nothing says by whom.
  const held = beds.filter(bed => bed.patientId || bed.patientName || /occup/i.test(bed.status));
  const isKnown = (bed: ShiftBed) => RECORD_ID.test(bed.patientId.trim());
  return { known: held.filter(isKnown), unknown: held.filter(bed => !isKnown(bed)) };
}

export type AutoSummary = HandoverAutoSummary | string | null;

export interface HandoverDraft {
  shift: ActiveShift;
  /** Undefined where they could not be read. */
  tasks: readonly ClinicalTask[] | undefined;
  /** By the patient's identifier. */
  summaries: Readonly<Record<string, AutoSummary>>;
  notes: Readonly<Record<string, string>>;
  shiftNote: string;
  handoverFrom: string;
  handoverTo: string;
  /** The patients whom an earlier try gave on, before it failed for others. */
  given?: readonly string[];
  /** When she pressed the button. */
  at: string;
}

const summaryOf = ({ summaries }: HandoverDraft, bed: ShiftBed): HandoverAutoSummary => {
  const found = summaries[bed.patientId];
  return typeof found === 'string' ? { summary: found } : (found ?? {});
};
const noteOf = ({ notes }: HandoverDraft, bed: ShiftBed) => notes[bed.patientId]?.trim() ?? '';
const joined = (...parts: (string | false | undefined)[]) => parts.filter(Boolean).join(' | ');
const nameOf = (bed: ShiftBed) => bed.patientName || 'Patient';

/** A summary that names no condition means that nobody has judged what was found since: the word of before is told as one. */
export function conditionOf(
  summary: AutoSummary | undefined,
  { condition, patient }: Pick<ShiftBed, 'condition' | 'patient'>,
): string {
  const isRead = typeof summary === 'object' && summary !== null;
  const said = isRead ? asText(summary.condition) : condition;
  if (said || !condition) return said || 'Not recorded';
  const at = asText(patient?.conditionAt);
  return `earlier ${condition}${at && ` (${formatDateTime(at)})`}`;
}

/** What was found since, or still holds, is handed over with it. */
function conditionIn(draft: HandoverDraft, bed: ShiftBed): string {
  const said = conditionOf(draft.summaries[bed.patientId], bed);
  const open = bed.criticalFindings?.join(', ');
  return open ? `${said}, critical: ${open}` : said;
}
const wardIn = ({ shift }: HandoverDraft, bed: ShiftBed) => bed.wardName || shift.wardName || 'Not recorded';

/** What is outstanding, in words. */
function actionItemsOf({ tasks }: HandoverDraft, bed: ShiftBed): string {
  if (!tasks) return `${nameOf(bed)}: The tasks could not be read at handover.`;
  const open = tasks.filter(task => patientIdOf(task) === bed.patientId && !isClosedTask(task));
  const titles = open.map(task => asText(firstOf(task.title, task.description)) || 'Task');
  return `${nameOf(bed)}: ${titles.join(', ') || 'No outstanding tasks at handover.'}`;
}

function entryOf(draft: HandoverDraft, bed: ShiftBed): Fields {
  const summary = summaryOf(draft, bed);
  const note = noteOf(draft, bed);
  const assessment = joined(summary.aiNarrative, summary.summary, note && `Nurse notes: ${note}`);
  const where = `${bedInWords(bed)} — ${nameOf(bed)}`;
  return {
    patientId: bed.patientId,
    bedNumber: bed.bedNumber || 'Bed',
    situation: `${where}. Condition: ${conditionIn(draft, bed)}. Location: ${wardIn(draft, bed)}.`,
    ...(summary.diagnosis && { background: `Diagnosis: ${summary.diagnosis}` }),
    ...(assessment && { assessment }),
    ...(summary.recommendations && { recommendations: summary.recommendations }),
    actionItems: actionItemsOf(draft, bed),
  };
}

/** The whole shift as one handover; none where the server would not take it as one. */
export function shiftHandoverOf(draft: HandoverDraft, beds: readonly ShiftBed[]): Fields | undefined {
  const { wardId, shiftType } = draft.shift;
  if (!wardId || !shiftType) return undefined;
  const note = draft.shiftNote.trim();
  return {
    wardId,
    shiftType,
    handoverFrom: draft.handoverFrom,
    handoverTo: draft.handoverTo,
    handoverDate: draft.at,
    overallSummary: note ? `Shift Note: ${note}` : NO_SHIFT_NOTE,
    patientHandovers: beds.map(bed => entryOf(draft, bed)),
  };
}

/** One patient's handover, where the shift cannot be given on as a whole. */
export function singleHandoverOf(draft: HandoverDraft, bed: ShiftBed): HandoverNote {
  const { aiNarrative, diagnosis, condition, recommendations, summary } = summaryOf(draft, bed);
  const note = noteOf(draft, bed);
  const shiftNote = draft.shiftNote.trim();
  return {
    patientId: bed.patientId,
    handoverTo: draft.handoverTo,
    type: 'shift_change',
    summary: joined(
      `[${bedInWords(bed)} — ${nameOf(bed)}]`,
      aiNarrative,
      diagnosis && `Diagnosis: ${diagnosis}`,
      condition && `Condition: ${condition}`,
      recommendations && `Recommendations: ${recommendations}`,
      summary,
      note && `Nurse Notes: ${note}`,
      shiftNote && `Shift Note: ${shiftNote}`,
    ),
    actionItems: actionItemsOf(draft, bed),
    handoverDate: draft.at,
    currentLocation: wardIn(draft, bed),
    currentCondition: conditionIn(draft, bed),
  };
}
