import { asText, type Fields, firstOf, isRecord, listOf, recordOf } from '#core/kit/answers';
import { SHIFT_TYPES, type Shift, type ShiftType } from './shifts';

/** A bed that a nurse covers in a shift. */
export interface ShiftContextBed {
  /** The server's entry as it came. */
  raw: unknown;
  _id: string;
  id: string;
  bedId: string;
  bedNumber: string;
  name: string;
  wardName: string;
  status: string;
  patientId: string | null;
  patientName: string | null;
}

/** Which beds and wards somebody covers in a shift, or that there are none. */
export interface NurseShiftContext {
  hasActiveShift: boolean;
  /** On a ward, and nobody has given her a bed yet. */
  awaitingBeds?: true;
  wardId?: string | null;
  shiftDate?: string;
  shiftType: ShiftType | null;
  uniqueBedCount: number;
  bedIds: string[];
  beds: ShiftContextBed[];
  wardNames: string[];
  wardName: string;
  displayText: string;
  chargeNurse: unknown;
  breakWindows: unknown[];
  colleagues: unknown[];
  /** When the shift begins and ends, where the server says it. */
  shiftStart?: string;
  shiftEnd?: string;
  /** The server could not be asked, or refused: "no shift" is then no more than a guess. */
  failed?: unknown;
}

const NO_SHIFT = 'No active shift assignment.';

/** "Morning Shift" and "morning" are one. */
const shiftTypeOf = (value: unknown): ShiftType | null =>
  SHIFT_TYPES.find(type => asText(value).toLowerCase().includes(type)) ?? null;

const empty = (shift: Partial<Shift>): NurseShiftContext => ({
  hasActiveShift: false,
  shiftDate: shift.shiftDate,
  shiftType: shift.shiftType ?? null,
  uniqueBedCount: 0,
  bedIds: [],
  beds: [],
  wardNames: [],
  wardName: NO_SHIFT,
  displayText: NO_SHIFT,
  chargeNurse: null,
  breakWindows: [],
  colleagues: [],
});

export const noShift = (shift: Partial<Shift> = {}): NurseShiftContext => empty(shift);

const wardOf = (holder: unknown): string => {
  if (!isRecord(holder)) return '';
  const { ward, wardName } = holder;
  return asText(firstOf(isRecord(ward) ? ward.name : undefined, wardName, isRecord(ward) ? undefined : ward));
};

function bedOf(entry: unknown, rowWard: string): ShiftContextBed | undefined {
  const fields = isRecord(entry) ? entry : {};
  const nested = isRecord(fields.bed) ? fields.bed : {};
  const patient = isRecord(fields.patient) ? fields.patient : {};
  const key = isRecord(entry)
    ? asText(firstOf(fields.bedId, fields._id, fields.id, fields.bedNumber)).trim()
    : asText(entry).trim();
  if (!key) return undefined;
  const label = asText(firstOf(fields.bedNumber, fields.name, nested.bedNumber)) || key;
  return {
    raw: entry,
    _id: asText(firstOf(fields._id, fields.id)) || key,
    id: key,
    bedId: key,
    bedNumber: label,
    name: label,
    wardName: wardOf(fields) || wardOf(nested) || rowWard || 'Assigned Ward',
    status: asText(firstOf(nested.status, fields.status)) || 'available',
    patientId: asText(firstOf(fields.patientId, patient._id)) || null,
    patientName: asText(firstOf(fields.patientName, patient.name)) || null,
  };
}

const facts = (context: Fields | undefined) => ({
  chargeNurse: context?.chargeNurse ?? null,
  breakWindows: Array.isArray(context?.breakWindows) ? context.breakWindows : [],
  colleagues: Array.isArray(context?.colleagues) ? context.colleagues : [],
  shiftStart: asText(context?.shiftStart) || undefined,
  shiftEnd: asText(context?.shiftEnd) || undefined,
});

/** What the server says of a shift, when it names no beds: on a ward all the same, or not working. */
function withoutBeds(shift: Shift, context: Fields | undefined): NurseShiftContext {
  const wardNames = asText(context?.wardName)
    .split(',')
    .map(name => name.trim())
    .filter(Boolean);
  if (!context?.wardId && wardNames.length === 0) return empty(shift);
  return {
    ...empty(shift),
    ...facts(context),
    hasActiveShift: true,
    awaitingBeds: true,
    wardId: asText(context?.wardId) || null,
    shiftType: shiftTypeOf(context?.shiftType) ?? shift.shiftType,
    wardNames,
    wardName: wardNames.join(', '),
    displayText: `${wardNames.join(' • ')} — no beds assigned yet`,
  };
}

/** One shift's context from the two answers that the server gives of it, in whatever shape. */
export function shiftContextOf(shift: Shift, bedsAnswer: unknown, contextAnswer: unknown): NurseShiftContext {
  const context = recordOf(contextAnswer);
  const rows = listOf<unknown>(bedsAnswer, 'beds', 'assignments').filter(Boolean);
  if (rows.length === 0) return withoutBeds(shift, context);

  const beds = new Map<string, ShiftContextBed>();
  const wards = new Set<string>();
  let label: ShiftType | null = null;
  for (const row of rows) {
    const fields = isRecord(row) ? row : {};
    label = shiftTypeOf(firstOf(fields.shiftType, fields.shiftName)) ?? label;
    const rowWard = wardOf(fields);
    if (rowWard) wards.add(rowWard);
    const entries = [fields.beds, fields.assignedBeds].find(Array.isArray) ?? [row];
    for (const entry of entries) {
      const bed = bedOf(entry, rowWard);
      if (!bed) continue;
      if (bed.wardName !== 'Assigned Ward') wards.add(bed.wardName);
      if (!beds.has(bed.id)) beds.set(bed.id, bed);
    }
  }
  if (beds.size === 0 && wards.size === 0) return { ...empty(shift), shiftType: null };
  const wardNames = [...wards];
  return {
    ...facts(context),
    hasActiveShift: true,
    shiftDate: shift.shiftDate,
    shiftType: label ?? shift.shiftType,
    uniqueBedCount: beds.size,
    bedIds: [...beds.keys()],
    beds: [...beds.values()],
    wardNames,
    wardName: wardNames.join(', '),
    displayText: wardNames.join(' • '),
  };
}
