import { getUserDisplayName } from '#core/display/names';
import { asNumber, asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import type { BedCounter } from '../vocabulary';
import type { Bed } from './bed';

/** A ward with its beds by state. Where the server does not count a state, its number is missing, not zero. */
export interface Ward extends Fields, Partial<Record<BedCounter, number>> {
  id: string;
  name: string;
  /** "icu", "nicu", "general" … */
  type: string;
  floor?: string;
  building?: string;
  genderPolicy?: string;
  totalBeds: number;
  capacity?: number;
  admissionsInPeriod?: number;
}

/** One patient's hold on one bed. */
export interface BedAllocation extends Fields {
  id: string;
  /** "active" while the patient holds the bed. */
  status?: string;
  bedId: string;
  wardId: string;
  patientId: string;
  patientName: string;
  patientCondition?: string;
  admissionId?: string;
  admissionType?: string;
  admittedAt?: string;
  allocatedAt?: string;
  allocationDate?: string;
  releasedAt?: string;
  releaseDate?: string;
  transferredToBedId?: string;
  ward?: string | { name?: string };
  wardName?: string;
  bed?: string | { bedNumber?: string; ward?: { name?: string } };
  bedNumber?: string;
  notes?: string;
}

/** One move between beds, or a doctor's request for one. */
export interface InpatientTransfer extends Fields {
  id: string;
  /** In small letters: pending, requested, approved, completed, rejected. */
  status: string;
  /** False where an administrator moved the patient without being asked. */
  isRequest?: boolean;
  /** "admission" where a bed is wanted for somebody who has none yet. */
  requestType?: string;
  admissionId?: string;
  patientId: string;
  fromWard?: Fields | string;
  toWard?: Fields | string;
  fromBed?: Fields | string;
  toBed?: Fields | string;
  reason?: string;
  notes?: string;
  requestedAt?: string;
}

/** Free beds, the best fit first. */
export interface BedSearchAnswer {
  exactMatches: Bed[];
  partialMatches: Bed[];
  alternatives: Bed[];
  totalAvailable: number;
}

const COUNTERS = [
  'availableBeds',
  'occupiedBeds',
  'cleaningBeds',
  'maintenanceBeds',
  'reservedBeds',
  'blockedBeds',
  'pendingDischargeBeds',
] as const satisfies BedCounter[];

const text = (...values: unknown[]) => asText(firstOf(...values));
const nameOf = (value: unknown) => (isRecord(value) ? getUserDisplayName(value) : '');
/** The identifier in a field that holds a record, an identifier or, in some answers, a mere name. */
const partOf = (whole: Fields, part: string) => text(whole[`${part}Id`], idOf(whole[part]));

export function wardOf(record: Fields): Ward {
  const { beds, capacity } = record;
  const made = Array.isArray(beds) ? beds.length : undefined;
  const counted = COUNTERS.map(name => [name, asNumber(record[name])]);
  return {
    ...record,
    ...Object.fromEntries(counted.filter(([, count]) => count !== undefined)),
    id: idOf(record),
    name: text(record.name, record.wardName) || 'Ward',
    type: text(record.type, record.wardType),
    totalBeds: asNumber(firstOf(record.totalBeds, record.total, made, record.numberOfBeds, capacity)) ?? 0,
  };
}

/** Servers have named a ward's departments in four ways. */
export function normalizeWardDepartmentIds(ward?: Fields): string[] {
  const { departmentIds, departments, departmentId, department } = ward ?? {};
  const lists = [departmentIds, departments].filter(Array.isArray).find(list => list.length > 0);
  return (lists ?? [firstOf(departmentId, department)])
    .map((each: unknown) => asText(isRecord(each) ? firstOf(each._id, each.id, each.value) : each))
    .filter(Boolean);
}

export function allocationOf(record: Fields): BedAllocation {
  return {
    ...record,
    id: idOf(record),
    bedId: partOf(record, 'bed'),
    wardId: partOf(record, 'ward'),
    patientId: partOf(record, 'patient'),
    patientName: text(record.patientName, nameOf(record.patient)),
  };
}

export function transferOf(record: Fields): InpatientTransfer {
  return {
    ...record,
    id: idOf(record),
    status: text(record.status).toLowerCase() || 'pending',
    patientId: partOf(record, 'patient'),
  };
}
