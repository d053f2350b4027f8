import { narrowLength } from '#core/display/lengths';
import { getUserDisplayName } from '#core/display/names';
import { asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import { parseMoment, timeNow } from '#core/kit/dates';
import { inSentence } from '#core/kit/words';
import type { Bed, InpatientTransfer, Ward } from '../services/bedManagementService';

const REQUIREMENTS = /(?:\r?\n|^)[ \t]*bed requirements:[ \t]*(.*)$/i;

/** Doctors' wishes travel as the last line of the notes. */
export function readNotes(notes: unknown): { requirements: string[]; text: string } {
  const all = asText(notes);
  const found = REQUIREMENTS.exec(all);
  const requirements = (found?.[1] ?? '')
    .split(',')
    .map(each => each.trim())
    .filter(Boolean);
  return { requirements, text: (found ? all.slice(0, found.index) : all).trim() };
}

/** The notes as they are sent, with what the bed needs as their last line; nothing where there is neither. */
export function writeNotes(notes: string, requirements: readonly string[]): string | undefined {
  const line = requirements.length > 0 ? `Bed requirements: ${requirements.join(', ')}` : '';
  return [notes.trim(), line].filter(Boolean).join('\n') || undefined;
}

export const isPending = ({ status }: InpatientTransfer): boolean =>
  status === 'pending' || status === 'requested';
export const isDirect = ({ isRequest }: InpatientTransfer): boolean => isRequest === false;
export const isAdmissionRequest = ({ requestType }: InpatientTransfer): boolean =>
  requestType === 'admission';

export type Priority = 'high' | 'medium' | 'low';

const HOUR = 3_600_000;

export function transferPriority(
  {
    reason,
    notes,
    at,
    chosen = '',
    to = '',
  }: { reason?: string; notes?: string; at?: string; chosen?: string; to?: string },
  now = timeNow().getTime(),
): Priority {
  // Nobody waits for intensive care who could wait.
  if (/\b(icu|hdu|ccu|picu|nicu)\b|intensive|high.dependency/i.test(to)) return 'high';
  // What the doctor chose counts as much as what they wrote.
  if (/urgent|critical|emergency|deteriorat/i.test(`${chosen} ${reason || notes || ''}`)) return 'high';
  const asked = parseMoment(at)?.getTime();
  if (asked === undefined) return 'low';
  if (now - asked > 4 * HOUR) return 'high';
  return now - asked > HOUR ? 'medium' : 'low';
}

/** "just now", "25m ago", "1h 40m ago", "3d ago". */
export function agoText(at: unknown, now = timeNow().getTime()): string {
  const moment = parseMoment(asText(at))?.getTime();
  if (moment === undefined) return '';
  const minutes = Math.round((now - moment) / 60_000);
  if (now - moment < 60_000) return 'just now';
  const days = Math.floor(minutes / (24 * 60));
  return days > 0 ? `${days}d ago` : `${narrowLength(minutes)} ago`;
}

export interface TransferEnd {
  wardId: string;
  ward: string;
  bed: string;
}

function endOf(ward: unknown, bed: unknown, wards: readonly Ward[]): TransferEnd {
  const wardId = idOf(ward);
  const name = isRecord(ward)
    ? asText(ward.name)
    : (wards.find(each => each.id === wardId)?.name ?? asText(ward));
  const number = isRecord(bed) ? asText(firstOf(bed.bedNumber, bed.number)) : '';
  return { wardId, ward: name || '—', bed: number };
}

/** Whether a move leads into one of these wards or out of it; one that names no ward could concern any. */
export function concernsWards(transfer: InpatientTransfer, wards: readonly Ward[]): boolean {
  const { from, to } = viewTransfer(transfer, wards);
  const named = [from, to].filter(({ ward }) => ward !== '—');
  return (
    named.length === 0 ||
    wards.some(({ id, name }) => named.some(end => (end.wardId ? end.wardId === id : end.ward === name)))
  );
}

/** A transfer as its card shows it. */
export interface TransferView {
  from: TransferEnd;
  to: TransferEnd;
  patientName: string;
  reason: string;
  /** What the notes say besides the reason. */
  notes: string;
  requirements: string[];
  doctor: string;
  at: string;
  priority: Priority;
}

export function viewTransfer(
  transfer: InpatientTransfer,
  wards: readonly Ward[],
  now?: number,
): TransferView {
  const { requirements, text } = readNotes(transfer.notes);
  const isolation = asText(transfer.isolation);
  // Whoever asked for the bed may not have thought of it.
  if (isolation && !requirements.some(wish => /isolation/i.test(wish)))
    requirements.push(
      isolation === 'Isolation' ? 'Isolation room' : `Isolation room: ${inSentence(isolation)}`,
    );
  const doctor = firstOf(transfer.requestedBy, transfer.doctor, transfer.requestingDoctor);
  const at = asText(firstOf(transfer.requestedAt, transfer.transferDate, transfer.createdAt));
  const reason = transfer.reason || text;
  const person: Fields = isRecord(doctor) ? doctor : {};
  const meta = isRecord(transfer.requestMeta) ? transfer.requestMeta : {};
  const chosen = [meta.priority, meta.condition].map(asText).join(' ');
  const target: Fields = isRecord(transfer.toWard) ? transfer.toWard : {};
  const to = [target.type, target.name, meta.wardName].map(asText).join(' ');
  return {
    from: endOf(firstOf(transfer.fromWard, transfer.fromWardId), transfer.fromBed, wards),
    to: endOf(firstOf(transfer.toWard, transfer.toWardId), transfer.toBed, wards),
    patientName:
      asText(transfer.patientName) ||
      getUserDisplayName(isRecord(transfer.patient) ? transfer.patient : {}) ||
      'Unknown patient',
    reason,
    notes: text === reason ? '' : text,
    requirements,
    doctor: getUserDisplayName({ ...person, name: firstOf(person.name, person.fullName) }),
    at,
    priority: transferPriority({ reason: transfer.reason, notes: transfer.notes, at, chosen, to }, now),
  };
}

/** Where somebody comes from: without a stay, the visit that they are in now. */
export const originText = (transfer: InpatientTransfer, { from }: TransferView): string => {
  const known = from.ward !== '—' || from.bed;
  if (isAdmissionRequest(transfer) && !known) return 'New Admission (OPD)';
  return [from.ward, from.bed && `Bed ${from.bed}`].filter(Boolean).join(' · ');
};

export type TransferFilter = 'all' | 'pending' | 'approved' | 'completed' | 'rejected';

export function fitsFilter(transfer: InpatientTransfer, filter: TransferFilter): boolean {
  if (filter === 'all') return true;
  if (filter === 'pending') return isPending(transfer) && !isDirect(transfer);
  if (filter === 'completed') return ['completed', 'approved'].includes(transfer.status);
  return transfer.status === filter;
}

const URGENCY: readonly Priority[] = ['high', 'medium', 'low'];

/** What waits for a decision: the most urgent first, of the same urgency who has waited longest. */
export function pendingFirst(transfers: readonly InpatientTransfer[], now?: number): InpatientTransfer[] {
  const rated = transfers
    .filter(each => fitsFilter(each, 'pending'))
    .map(transfer => ({ transfer, ...viewTransfer(transfer, [], now) }));
  rated.sort((a, b) => URGENCY.indexOf(a.priority) - URGENCY.indexOf(b.priority) || a.at.localeCompare(b.at));
  return rated.map(({ transfer }) => transfer);
}

const NEEDS: readonly [words: RegExp, isMet: (bed: Bed) => boolean][] = [
  [/oxygen/, bed => bed.hasOxygen === true],
  [/suction/, bed => bed.hasSuction === true],
  [/monitor|cardiac/, bed => bed.hasMonitor === true],
  [/ventilator/, bed => bed.hasVentilator === true],
  [/isolation/, bed => bed.bedType === 'isolation' || bed.roomType === 'isolation'],
  [/private/, bed => bed.bedType === 'private' || bed.roomType === 'private'],
  [/icu/, bed => bed.bedType === 'icu'],
];

const isMetBy = (bed: Bed) => (wish: string) =>
  NEEDS.some(([words, isMet]) => words.test(wish.toLowerCase()) && isMet(bed));

/** How many of the wishes a bed meets; what no bed can tell, such as a pump, is met by none. */
export const bedRequirementMatch = (bed: Bed, requirements: readonly string[]): number =>
  requirements.filter(isMetBy(bed)).length;

/** The wishes that a bed is known not to meet. */
export const missingAt = (bed: Bed, requirements: readonly string[]): string[] =>
  requirements.filter(wish => NEEDS.some(([words]) => words.test(wish.toLowerCase())) && !isMetBy(bed)(wish));
