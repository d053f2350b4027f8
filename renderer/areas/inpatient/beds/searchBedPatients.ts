import { getUserDisplayName } from '#core/display/names';
import { asText, firstOf, isRecord } from '#core/kit/answers';
import { holdsTyped } from '#core/kit/searchText';
import { namesakeFacts } from '#ui/people/namesakeFacts';
import {
  type Bed,
  type BedAllocation,
  bedManagementService,
  type Ward,
} from '../services/bedManagementService';
import { isHeld } from '../shared/bedFacts';

export interface FoundInBed {
  key: string;
  /** Only where an allocation was found: a bed's own identifier must never release anybody. */
  allocationId?: string;
  patientName: string;
  /** "MRN004512 · 4 y": two may share a name. */
  who: string;
  patientId: string;
  bedId: string;
  bedNumber: string;
  wardId: string;
  wardName: string;
  admittedAt: string;
  condition: string;
}

const texts = (row: Bed | BedAllocation) => {
  const patient = isRecord(row.patient) ? row.patient : {};
  const bed = isRecord(row.bed) ? row.bed : {};
  return [
    row.patientName || getUserDisplayName(patient),
    asText(firstOf(row.bedNumber, row.number, bed.bedNumber)),
    asText(firstOf(patient.veltoId, row.veltoId)),
    asText(patient.mrn),
  ];
};
const matches = (row: Bed | BedAllocation, wanted: string) =>
  texts(row).some(text => holdsTyped(text, wanted));

const found = (row: Bed | BedAllocation, ward: Pick<Ward, 'id' | 'name'>) => ({
  patientName: row.patientName || 'Unknown',
  who: namesakeFacts(row),
  patientId: asText(row.patientId),
  bedNumber: texts(row)[1] || '—',
  wardId: ward.id,
  wardName: ward.name,
  admittedAt: asText(firstOf(row.admittedAt, row.allocatedAt, row.createdAt)),
  condition: asText(firstOf(row.patientCondition, row.condition)) || '—',
});

const once = (rows: FoundInBed[]) =>
  [...new Map(rows.toReversed().map(row => [row.key, row])).values()].reverse();

/**
 * Who lies where: by name, bed number or patient ID, in all wards at once; only where no bed tells are the
 * allocations asked. Fails where neither could be read, since "nobody" would then be a guess.
 */
export async function searchBedPatients(
  text: string,
  wards: readonly Ward[],
  signal?: AbortSignal,
): Promise<FoundInBed[]> {
  const answers = await Promise.allSettled(
    wards.map(ward => bedManagementService.getBedTiles(ward.id, {}, signal)),
  );
  const inBeds = answers.flatMap((answer, at) => {
    const ward = wards[at]!;
    if (answer.status === 'rejected') return [];
    return answer.value
      .filter(bed => isHeld(bed) && matches(bed, text))
      .map(bed => ({ key: bed.patientId || bed.id, bedId: bed.id, ...found(bed, ward) }));
  });
  if (inBeds.length > 0) return once(inBeds);
  const allocations = await bedManagementService
    .getAllocations({ status: 'active' }, signal)
    .catch((error: unknown) => {
      const [failed] = answers.filter(each => each.status === 'rejected');
      if (failed) throw error;
      return [];
    });
  return once(
    allocations
      .filter(allocation => matches(allocation, text))
      .map(allocation => {
        const { id, bedId, patientId, wardId } = allocation;
        const name = wards.find(ward => ward.id === wardId)?.name ?? allocation.wardName ?? 'Unknown Ward';
        return { key: patientId || id, allocationId: id, bedId, ...found(allocation, { id: wardId, name }) };
      }),
  );
}
