import { patientOf } from '#areas/patients/services/patient';
import type { EarlyWarningScore } from '#core/clinical/earlyWarning';
import {
  asNumber,
  asText,
  type Fields,
  firstOf,
  idOf,
  inside,
  isRecord,
  listOf,
  nameIn,
} from '#core/kit/answers';
import { isForbidden } from '#core/kit/errors';
import { nurseWardAssignmentService } from './nurseWardAssignmentService';
import type { NurseShiftContext } from './shiftContext';
import { getCurrentShift, type Shift, type ShiftType } from './shifts';

/** What waits for no round. */
export interface DosesAtOnce {
  names: readonly string[];
  dueAt: string;
  /** Of the doses beside them. */
  othersDueAt?: string;
}

/** A bed that a nurse covers, with who lies in it and what waits there. */
export interface ShiftBed extends Fields {
  id: string;
  bedId: string;
  bedNumber: string;
  status: string;
  wardName: string;
  /** Empty for a free bed. */
  patientId: string;
  patientName: string;
  /** As somebody has judged it; empty where nobody has. */
  condition: string;
  /** Critical results and readings that nobody has answered: "Glucose 2.1 mmol/L". */
  criticalFindings?: readonly string[];
  /** What the board says of the patient: number, birth date, condition, allergies. */
  patient?: Fields;
  admissionId?: string;
  openTasks: number;
  dosesDue: number;
  nextDoseAt?: string;
  /** The first one that is not due yet. */
  laterDoseAt?: string;
  /** They count among those that are due. */
  atOnce?: DosesAtOnce;
  vitals?: Fields;
  news2?: EarlyWarningScore;
  requiresTerminalCleaning: boolean;
  /** When its last patient left, where the board tells. */
  departedAt: string;
}

/** Whoever waits for a bed stands among those of their ward's nurses. */
export const isPlace = ({ status }: Pick<ShiftBed, 'status'>): boolean => status !== 'no_bed';

/** "Bed MW-07", "No bed yet". */
export const bedInWords = (bed: Pick<ShiftBed, 'status' | 'bedNumber'>): string =>
  isPlace(bed) ? `Bed ${bed.bedNumber || '—'}` : bed.bedNumber;

/** The shift of a nurse as all her screens show it. */
export interface ActiveShift {
  context: NurseShiftContext;
  isActive: boolean;
  shiftDate?: string;
  shiftType: ShiftType | null;
  wardId?: string;
  wardName: string;
  beds: ShiftBed[];
  startsAt?: string;
  endsAt?: string;
  chargeNurse: string;
  colleagues: string[];
  breaks: { start: string; end: string }[];
  /** Why the beds are not known: "none" must not be believed then. */
  failed?: unknown;
  /** She may not ask whose beds she covers. */
  forbidden: boolean;
}

function warningIn(vitals: Fields | undefined): EarlyWarningScore | undefined {
  const score = asNumber(vitals?.news2Score);
  if (score === undefined) return undefined;
  const measuredAt = asText(vitals?.news2MeasuredAt) || undefined;
  return { score, isLeast: vitals?.news2IsLeast === true, measuredAt };
}

function atOnceOf(told: unknown): DosesAtOnce | undefined {
  const { names, dueAt, othersDueAt } = inside(told);
  if (!asText(dueAt)) return undefined;
  return {
    names: listOf(names).map(asText),
    dueAt: asText(dueAt),
    othersDueAt: asText(othersDueAt) || undefined,
  };
}

function bedOnBoard(bed: Fields): ShiftBed {
  const patient = isRecord(bed.patient) ? bed.patient : undefined;
  const vitals = isRecord(bed.latestVitals) ? bed.latestVitals : undefined;
  const id = asText(firstOf(bed.bedId, idOf(bed)));
  return {
    ...bed,
    id,
    bedId: id,
    bedNumber: asText(firstOf(bed.bedNumber, bed.name)),
    status: asText(firstOf(bed.bedStatus, bed.status)) || 'available',
    wardName: asText(bed.wardName),
    patientId: patient ? patientOf(patient)._id : asText(bed.patientId),
    patientName: (patient && patientOf(patient).name) || asText(bed.patientName),
    condition: asText(bed.patientCondition) || patientOf(patient ?? {}).condition,
    criticalFindings: [bed.criticalFindings].flat().map(asText).filter(Boolean),
    patient,
    admissionId: asText(bed.admissionId) || undefined,
    openTasks: asNumber(bed.openTaskCount) ?? 0,
    dosesDue: asNumber(bed.medicationDueCount) ?? 0,
    nextDoseAt: asText(bed.nextMedicationDueAt) || undefined,
    laterDoseAt: asText(bed.laterMedicationDueAt) || undefined,
    atOnce: atOnceOf(bed.medicationAtOnce),
    vitals,
    news2: warningIn(vitals),
    requiresTerminalCleaning: bed.requiresTerminalCleaning === true,
    departedAt: asText(bed.departedAt),
  };
}

/** Two assignments of one shift may name the same bed. */
const onceEach = (beds: readonly ShiftBed[]): ShiftBed[] =>
  [...new Map(beds.toReversed().map(bed => [bed.id || bed.bedNumber || bed, bed])).values()].toReversed();

/** Where the board does not answer, the beds themselves still say who lies in them. */
const bedsOf = (context: NurseShiftContext): ShiftBed[] =>
  context.beds.map(({ raw, ...bed }) => bedOnBoard({ ...(isRecord(raw) ? raw : {}), ...bed }));

/**
 * The one place that knows on which ward somebody works, which beds they cover and who lies in them. It never fails: see
 * `failed`.
 */
export async function loadActiveShift(
  nurseId: string,
  asked: Partial<Shift> = {},
  signal?: AbortSignal,
): Promise<ActiveShift> {
  const current = getCurrentShift();
  const type = asked.shiftType ?? current.shiftType;
  const date = asked.shiftDate ?? current.shiftDate;
  // Side by side: the board is what her screens wait for.
  const [context, answer] = await Promise.all([
    nurseWardAssignmentService.getMyShift(nurseId, asked.shiftDate, asked.shiftType, signal),
    nurseWardAssignmentService.getShiftBoard(nurseId, date, type, signal).then(
      found => ({ board: found ?? {}, error: undefined }),
      error => ({ board: {} as Fields, error: error as unknown }),
    ),
  ]);
  const { shiftDate, shiftType } = context;
  const { board } = answer;
  // Whoever has no bed has no board; but where nobody knows whether she has one, the board may.
  const hasBeds = context.hasActiveShift && !context.awaitingBeds;
  const failed = answer.error && (hasBeds || context.failed) ? (context.failed ?? answer.error) : undefined;
  const onBoard = onceEach(listOf(board.beds).map(bedOnBoard));
  const beds = onBoard.length > 0 ? onBoard : bedsOf(context);
  const first = context.beds[0]?.raw;
  const isActive = context.hasActiveShift || beds.length > 0;
  const wardNames = context.wardNames.length > 0 ? context.wardName : asText(board.wardName);
  return {
    context,
    isActive,
    shiftDate,
    shiftType,
    wardId: asText(firstOf(board.wardId, context.wardId, isRecord(first) ? first.wardId : '')) || undefined,
    wardName: isActive ? wardNames || 'Assigned Ward' : '',
    beds,
    startsAt: context.shiftStart ?? (asText(board.shiftStart) || undefined),
    endsAt: context.shiftEnd ?? (asText(board.shiftEnd) || undefined),
    chargeNurse: nameIn(context.chargeNurse),
    colleagues: context.colleagues.map(nameIn).filter(Boolean),
    breaks: context.breakWindows.filter(isRecord).map(({ start, end }) => ({
      start: asText(start),
      end: asText(end),
    })),
    failed,
    forbidden: isForbidden(failed),
  };
}
