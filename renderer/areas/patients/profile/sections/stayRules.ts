/*
 * Turns bed allocations and admissions into one kind of row for the stay history, ready to be
 * displayed. Either kind is first reduced to a Span of plain strings, and entryOf then works out
 * state, times and duration by the same rules for both. stayHistory takes its rows from one source
 * only and keeps the order in which they came.
 */
import type { BedAllocation } from '#areas/inpatient/services/bedManagementService';
import type { Stay } from '#areas/inpatient/services/stay';
import { narrowLength } from '#core/display/lengths';
import { asText, firstOf, idOf, isRecord, nameIn } from '#core/kit/answers';
import { formatDay, formatTime, parseMoment, timeNow } from '#core/kit/dates';

export interface StayEntry {
  key: string;
  isCurrent: boolean;
  place: string;
  bed: string;
  duration: string;
  state: string;
  times: string;
  finalDiagnosis: string;
  provisionalDiagnosis: string;
  doctor: string;
  notes: string;
}

/**
 * Compared with the status exactly, in lower case. bedEntry lowers the status of a hold first,
 * while stayEntry passes that of a stay as it is.
 */
const ENDED = ['released', 'discharged'];
const CURRENT = ['active', 'admitted', 'occupied'];

/** "2d 5h", "3h 20m" or "12m"; at least a minute. */
function stayDuration(from: Date, to: Date): string {
  // From 24 hours on the odd minutes are dropped: 3200 minutes are 53 hours, which gives "2d 5h".
  // Less than one minute is raised to 1.
  const minutes = Math.floor((to.getTime() - from.getTime()) / 60_000);
  const hours = Math.floor(minutes / 60);
  return hours < 24 ? narrowLength(Math.max(1, minutes)) : `${Math.floor(hours / 24)}d ${hours % 24}h`;
}

const when = (value: string) => {
  const moment = parseMoment(value);
  return moment ? `${formatDay(moment, 'short')}, ${formatTime(moment)}` : '--';
};

interface Span {
  id: string;
  status: string;
  place: string;
  bed: string;
  start: string;
  end: string;
  /** What "over" is called here. */
  over: string;
  admissionType?: string;
  notes?: string;
}

function entryOf(span: Span, stay: Stay | undefined, now: Date): StayEntry {
  const { start, end, status } = span;
  const isCurrent = CURRENT.includes(status);
  const from = parseMoment(start);
  // A recorded end comes first; without one, only a current stay runs on until now. A stay that is
  // over but has no end gets no duration, and neither does one whose end lies before its start.
  const to = end ? parseMoment(end) : isCurrent ? now : undefined;
  const times = when(start) + (end ? ` → ${when(end)}` : '');
  // Without an id the start and the bed make up the key. A status in neither list is shown as it
  // stands, and an empty one as "Unknown".
  return {
    key: span.id || `${start} ${span.bed}`,
    isCurrent,
    place: span.place || 'Ward',
    bed: span.bed || 'N/A',
    duration: from && to && to >= from ? stayDuration(from, to) : '',
    state: isCurrent ? 'Active' : ENDED.includes(status) ? span.over : status || 'Unknown',
    times: [times, span.admissionType].filter(Boolean).join(' · '),
    finalDiagnosis: stay?.finalDiagnosis ?? '',
    provisionalDiagnosis: stay?.provisionalDiagnosis ?? '',
    doctor: stay?.attendingDoctor || stay?.admittingDoctor || stay?.dischargingDoctor || '',
    notes: span.notes ?? '',
  };
}

/** The hold on one bed as the history shows it, with what is known of its stay. */
export function bedEntry(hold: BedAllocation, stays: readonly Stay[], now = timeNow()): StayEntry {
  // The bed may be a whole record or a bare value; the latter is wrapped as a bed number, so that
  // the lines below can read both alike.
  const bed = isRecord(hold.bed) ? hold.bed : { bedNumber: asText(hold.bed) };
  // The hold's own ward and bed number are listed before those of the bed record. A stay with an
  // empty id is never matched, or a hold with an empty admissionId would be given its diagnosis
  // and doctor.
  return entryOf(
    {
      id: idOf(hold),
      status: asText(hold.status).toLowerCase(),
      place: asText(firstOf(nameIn(hold.ward), hold.wardName, nameIn(bed.ward))),
      bed: asText(firstOf(hold.bedNumber, bed.bedNumber)),
      start: asText(firstOf(hold.allocatedAt, hold.allocationDate, hold.admittedAt)),
      end: asText(firstOf(hold.releasedAt, hold.releaseDate)),
      over: hold.transferredToBedId ? 'Transferred' : 'Released',
      admissionType: hold.admissionType,
      notes: hold.notes,
    },
    stays.find(stay => stay._id !== '' && stay._id === hold.admissionId),
    now,
  );
}

/**
 * The stay is passed twice: as the span to format and as the source of diagnosis and doctor.
 */
const stayEntry = (stay: Stay, now: Date): StayEntry =>
  entryOf(
    {
      id: stay._id,
      status: stay.status,
      place: stay.ward,
      bed: stay.bedNumber,
      start: stay.admissionDate,
      end: stay.dischargeDate,
      over: 'Discharged',
      admissionType: stay.admissionType,
      notes: stay.notes,
    },
    stay,
    now,
  );

/** The beds somebody lay in, where the ward has kept them, else their admissions. */
export function stayHistory(
  holds: readonly BedAllocation[],
  stays: readonly Stay[],
): { heading: string; entries: StayEntry[] } {
  // Read once for all rows, so that every running stay is measured to the same moment.
  const now = timeNow();
  return holds.length > 0
    ? { heading: 'Bed History', entries: holds.map(hold => bedEntry(hold, stays, now)) }
    : { heading: 'Admission History', entries: stays.map(stay => stayEntry(stay, now)) };
}
