import type { BedAllocation } from '#areas/inpatient/services/bedManagementService';
import type { Admission } from '#areas/inpatient/services/inpatientAdmissionsService';
import { asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import { formatDay, formatTime, parseMoment } from '#core/kit/dates';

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

const ENDED = ['released', 'discharged'];
const CURRENT = ['active', 'admitted', 'occupied'];

/** "2d 5h", "3h 20m" or "12m"; at least a minute. */
export function stayDuration(from: Date, to: Date): string {
  const minutes = Math.floor((to.getTime() - from.getTime()) / 60_000);
  const hours = Math.floor(minutes / 60);
  const days = Math.floor(hours / 24);
  if (days > 0) return `${days}d ${hours % 24}h`;
  return hours > 0 ? `${hours}h ${minutes % 60}m` : `${Math.max(1, minutes)}m`;
}

const nameOf = (value: unknown) => asText(isRecord(value) ? value.name : value);
const when = (value: unknown) => {
  const moment = parseMoment(asText(value));
  return moment ? `${formatDay(moment, 'short')}, ${formatTime(moment)}` : '--';
};

function wardOf(entry: Fields): string {
  const bed = isRecord(entry.bed) ? entry.bed : {};
  return asText(firstOf(nameOf(entry.ward), entry.wardName, nameOf(bed.ward))) || 'Ward';
}

const bedOf = ({ bed, bedNumber }: Fields) =>
  asText(firstOf(isRecord(bed) ? bed.bedNumber : undefined, bedNumber, isRecord(bed) ? undefined : bed)) ||
  'N/A';

/** One stay as the history shows it; `isBed` for the hold on a bed, else a whole admission. */
export function stayEntry(
  entry: BedAllocation | Admission,
  { admissions, isBed, now = new Date() }: { admissions: readonly Admission[]; isBed: boolean; now?: Date },
): StayEntry {
  const fields: Fields = entry;
  const status = asText(fields.status).toLowerCase();
  const isCurrent = CURRENT.includes(status);
  const admission = admissions.find(each => fields.admissionId && idOf(each) === fields.admissionId) ?? entry;
  const start = firstOf(fields.allocatedAt, fields.allocationDate, fields.admissionDate, fields.createdAt);
  const end = firstOf(fields.releasedAt, fields.releaseDate, fields.dischargeDate);
  const from = parseMoment(asText(start));
  const to = end ? parseMoment(asText(end)) : isCurrent ? now : undefined;
  const over = !isBed ? 'Discharged' : fields.transferredToBedId ? 'Transferred' : 'Released';
  const { attendingDoctor, admittingDoctor, dischargingDoctor } = admission as Admission;
  const span = when(start) + (end ? ` → ${when(end)}` : '');
  return {
    key: idOf(entry) || `${asText(start)} ${bedOf(fields)}`,
    isCurrent,
    place: wardOf(fields),
    bed: bedOf(fields),
    duration: from && to && to >= from ? stayDuration(from, to) : '',
    state: isCurrent ? 'Active' : ENDED.includes(status) ? over : asText(fields.status) || 'Unknown',
    times: [span, asText(fields.admissionType)].filter(Boolean).join(' · '),
    finalDiagnosis: asText(admission.finalDiagnosis),
    provisionalDiagnosis: asText(admission.provisionalDiagnosis),
    doctor: nameOf(firstOf(attendingDoctor, admittingDoctor, dischargingDoctor)),
    notes: asText(fields.notes),
  };
}

/** The beds somebody lay in, where the ward has kept them, else their admissions. */
export function stayHistory(
  allocations: readonly BedAllocation[],
  admissions: readonly Admission[],
): { heading: string; entries: StayEntry[] } {
  const isBed = allocations.length > 0;
  const entries = isBed ? allocations : admissions;
  return {
    heading: isBed ? 'Bed History' : 'Admission History',
    entries: entries.map(entry => stayEntry(entry, { admissions, isBed })),
  };
}
