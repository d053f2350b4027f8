import { counted } from '#core/display/counts';
import { asNumber, asText, type Fields, firstOf, idOf } from '#core/kit/answers';
import { typedNumber } from '#core/kit/typedNumber';
import { twoDigits } from '#core/kit/words';
import type { Bed, Ward } from '../services/bedManagementService';
import { normalizeWardDepartmentIds } from '../services/bedRecords';
import { WARD_BED_TYPES } from '../shared/wardOptions';
import type { BedEquipment } from '../vocabulary';

/** What is entered of a ward; texts as typed. */
export interface WardDraft {
  name: string;
  type: string;
  capacity: string;
  status: string;
  description: string;
  floor: string;
  building: string;
  genderPolicy: string;
  departmentIds: string[];
}

/** Where nobody chooses a department: the ward's own, else the first that is offered. */
export function usualDepartmentOf(departments: readonly Fields[], ward?: Fields): string {
  const ofWard = normalizeWardDepartmentIds(ward);
  const named = departments.filter(({ name }) => name);
  return asText((named.find(each => ofWard.includes(idOf(each))) ?? named[0])?.name);
}

export const isActiveWard = (ward: Fields): boolean =>
  ward.isActive !== false && ward.status !== false && ward.status !== 'inactive';

const capacityOf = (ward: Fields): number | undefined => asNumber(firstOf(ward.capacity, ward.numberOfBeds));

export const wardDraftOf = (ward?: Ward): WardDraft => ({
  name: ward?.name ?? '',
  type: ward?.type ?? '',
  capacity: String((ward && capacityOf(ward)) ?? ''),
  status: ward && !isActiveWard(ward) ? 'inactive' : 'active',
  description: asText(ward?.description),
  floor: asText(ward?.floor),
  building: asText(ward?.building),
  genderPolicy: asText(ward?.genderPolicy) || 'mixed',
  departmentIds: normalizeWardDepartmentIds(ward),
});

const whole = (text: string) => Number.parseInt(text, 10) || 0;

/** What is wrong, by field; `beds` is how many the ward has. */
export function checkWard(draft: WardDraft, beds: number): Partial<Record<keyof WardDraft, string>> {
  return {
    ...(!draft.name.trim() && { name: 'Please enter a ward name.' }),
    ...(!draft.type && { type: 'Please select a ward type.' }),
    ...(draft.departmentIds.length === 0 && { departmentIds: 'Please select at least one department.' }),
    ...(draft.capacity.trim() !== '' &&
      !/^\d{1,4}$/.test(draft.capacity.trim()) && { capacity: 'Please enter a whole number.' }),
    ...(beds > 0 &&
      whole(draft.capacity) < beds && {
        capacity: `Capacity cannot be less than ${beds} (existing beds). Remove beds first to reduce capacity.`,
      }),
  };
}

/** The ward as it is sent; of one that exists, what was emptied is cleared. */
export function wardBody(draft: WardDraft, isNew: boolean): Fields {
  const { name, type, capacity, status, departmentIds, ...texts } = draft;
  const trimmed = Object.entries(texts).map(([key, text]) => [key, text.trim() || undefined] as const);
  const entered: Fields = {
    capacity: capacity.trim() ? whole(capacity) : undefined,
    ...Object.fromEntries(trimmed),
  };
  const optional = Object.entries(entered)
    .filter(([, value]) => value !== undefined || !isNew)
    .map(([key, value]) => [key, value ?? null]);
  return {
    name: name.trim(),
    type,
    status,
    isActive: status === 'active',
    ...Object.fromEntries(optional),
    departmentIds,
  };
}

/** "12 of 20 Beds" where beds are missing or too many, else "12 Beds". */
export function bedCountText(ward: Ward): { text: string; hint?: string } {
  const beds = ward.totalBeds;
  const capacity = capacityOf(ward);
  if (capacity === undefined || capacity === beds) return { text: counted(beds, 'Bed') };
  return {
    text: `${beds} of ${capacity} Beds`,
    hint: `${counted(beds, 'bed')} created; capacity is set to ${capacity}`,
  };
}

/** Beds that are made together right after their ward. */
export interface BedBatch extends Record<BedEquipment, boolean> {
  prefix: string;
  bedType: string;
  count: string;
  first: string;
  dailyRate: string;
}

const lastNumber = ({ bedNumber }: Bed) => Number(/(\d+)\D*$/.exec(bedNumber)?.[1] ?? 0);

/** The beds that a ward still lacks: numbered after the highest there is, so that none is given twice. */
export function missingBeds(
  ward: Pick<Ward, 'name' | 'type'>,
  capacity: string,
  beds: readonly Bed[],
): BedBatch {
  const isBedType = (WARD_BED_TYPES as readonly string[]).includes(ward.type);
  return {
    prefix:
      ward.name
        .replace(/[^a-z0-9]/gi, '')
        .slice(0, 6)
        .toUpperCase() || 'BED',
    bedType: isBedType ? ward.type : 'standard',
    count: String(Math.max(0, whole(capacity) - beds.length)),
    first: String(Math.max(0, ...beds.map(lastNumber)) + 1),
    dailyRate: '',
    hasOxygen: false,
    hasSuction: false,
    hasMonitor: false,
    hasVentilator: false,
  };
}

/** The single beds of a batch as they are sent. */
export function bedsOfBatch(
  { prefix, count, first, dailyRate, ...kind }: BedBatch,
  wardId: string,
): Fields[] {
  return Array.from({ length: whole(count) }, (_, index) => ({
    ...kind,
    bedNumber: `${prefix.trim()}-${twoDigits(whole(first) + index)}`,
    status: 'available',
    wardId,
    dailyRate: typedNumber(dailyRate) ?? 0,
  }));
}
