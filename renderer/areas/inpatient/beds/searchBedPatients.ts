import { getUserDisplayName } from '#core/display/names';
import { asText, inside } from '#core/kit/answers';
import { holdsTyped } from '#core/kit/searchText';
import { namesakeFacts } from '#ui/people/namesakeFacts';
import {
  type Bed,
  type BedAllocation,
  bedManagementService,
  type Ward,
} from '../services/bedManagementService';
import type { Stay } from '../services/stay';
import { isHeld } from '../shared/bedFacts';

export interface FoundInpatient {
  key: string;
  patientName: string;
  /** "MRN004512 · 4 y": two may share a name. */
  who: string;
  /** "Bed MW-01, Medical Ward" */
  place: string;
  wardId: string;
  bedId: string;
  /** Admitted, and no ward has given them a bed yet. */
  unplaced?: Stay;
}

const matches = (wanted: string, patient: object, ...texts: string[]) => {
  const { veltoId, mrn } = patient as { veltoId?: unknown; mrn?: unknown };
  return [...texts, asText(veltoId), asText(mrn)].some(text => holdsTyped(text, wanted));
};

const fromBed = (bed: Bed, ward: Ward): FoundInpatient => ({
  key: `${bed.patientId || 'bed'} ${bed.id}`,
  patientName: bed.patientName || 'Unknown',
  who: namesakeFacts({ patientId: bed.patientId, patient: bed.patient }),
  place: `Bed ${bed.bedNumber || '—'}, ${ward.name}`,
  wardId: ward.id,
  bedId: bed.id,
});

const fromStay = (stay: Stay): FoundInpatient => ({
  key: `stay ${stay._id}`,
  patientName: stay.patientName || 'Unknown',
  who: namesakeFacts({ patientId: stay.patientId, patient: stay.patient }),
  place: ['Admitted, without a bed', stay.ward].filter(Boolean).join(' · '),
  wardId: stay.wardId,
  bedId: '',
  unplaced: stay,
});

const numberOf = ({ bedNumber, bed }: BedAllocation) => asText(bedNumber ?? inside(bed).bedNumber);

function fromHold(hold: BedAllocation, wards: readonly Ward[]): FoundInpatient {
  const { id, bedId, patientId, wardId } = hold;
  const ward = wards.find(each => each.id === wardId)?.name ?? hold.wardName ?? 'Unknown Ward';
  return {
    key: patientId || id,
    patientName: hold.patientName || 'Unknown',
    who: namesakeFacts(hold),
    place: `Bed ${numberOf(hold) || '—'}, ${ward}`,
    wardId,
    bedId,
  };
}

/**
 * Where somebody is: by name, bed number or patient ID, in all wards at once and among those who wait for a bed; only
 * where none of them tells are the holds on beds asked. Fails where neither could be read, since "nobody" would then be
 * a guess.
 */
export async function searchBedPatients(
  text: string,
  wards: readonly Ward[],
  unplaced: readonly Stay[],
  signal?: AbortSignal,
): Promise<FoundInpatient[]> {
  const answers = await Promise.allSettled(
    wards.map(ward => bedManagementService.getBedTiles(ward.id, {}, signal)),
  );
  const inBeds = answers.flatMap((answer, at) => {
    if (answer.status === 'rejected') return [];
    return answer.value
      .filter(bed => isHeld(bed) && matches(text, bed.patient, bed.patientName, bed.bedNumber))
      .map(bed => fromBed(bed, wards[at]!));
  });
  const waiting = unplaced.filter(stay => matches(text, stay.patient, stay.patientName)).map(fromStay);
  if (inBeds.length + waiting.length > 0) return [...waiting, ...inBeds];
  const holds = await bedManagementService
    .getAllocations({ status: 'active' }, signal)
    .catch((error: unknown) => {
      const [failed] = answers.filter(each => each.status === 'rejected');
      if (failed) throw error;
      return [];
    });
  return holds
    .filter(hold => {
      const patient = inside(hold.patient);
      return matches(text, patient, hold.patientName || getUserDisplayName(patient), numberOf(hold));
    })
    .map(hold => fromHold(hold, wards));
}
