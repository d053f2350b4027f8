import type { NicuCapacity } from '#areas/registries/services/nicuCalls';
import { waitingWrites } from '#core/http/waitingWrites';
import { inside } from '#core/kit/answers';
import { inCapitals } from '#core/kit/words';
import type { Bed, Ward } from '../services/bedManagementService';
import type { NicuAdmission } from '../services/nicuAdmission';

/** Babies go back to ordinary wards: a newborn unit is none, whatever its type says. */
export const isNicuLike = ({ type, name }: Pick<Ward, 'type' | 'name'>): boolean =>
  type?.toLowerCase() === 'nicu' ||
  /nicu|neonat|special care nursery|special care baby|\bscbu\b/i.test(name ?? '');

export const isWardInUse = ({ status, isActive }: Ward): boolean =>
  (!status || status === 'active') && isActive !== false;

/** The baby's own cot. Two missing identifiers are not the same baby. */
export const isCotOf = (cot: Bed, { bedId, patientId }: NicuAdmission): boolean =>
  (bedId !== '' && cot.id === bedId) || (patientId !== '' && cot.patientId === patientId);

/**
 * Without the cots that babies entered on this computer get once they are sent: the second twin must not be offered the
 * first one's, or its whole registration is refused.
 */
export async function withoutPromisedCots(capacity: NicuCapacity): Promise<NicuCapacity> {
  const { changes } = await waitingWrites();
  const promised = new Set(
    changes
      .filter(({ kind, refused }) => kind === 'new' && !refused)
      .map(({ collection, fields }) =>
        collection === 'births'
          ? inside(fields.nicuAdmission).bedId
          : collection === 'nicu-admissions' && fields.bedId,
      ),
  );
  const { wards, availableBeds } = capacity;
  if (!Array.isArray(wards)) return capacity;
  const left = wards.map(ward => ({
    ...ward,
    freeBeds: ward.freeBeds?.filter(({ id }) => !promised.has(id)),
  }));
  const count = (some: typeof wards) => some.reduce((sum, { freeBeds = [] }) => sum + freeBeds.length, 0);
  const gone = count(wards) - count(left);
  return { ...capacity, wards: left, availableBeds: availableBeds && Math.max(0, availableBeds - gone) };
}

export function cotText({ status, patientId, patientName }: Bed): string {
  if (patientId || patientName) return patientName || 'Occupied';
  return status === 'available' ? 'Free' : inCapitals(status);
}

/** "Cot NIC-04 · Special Care Nursery · Paediatrics" */
export function cotTitle(admission: NicuAdmission, capacity: NicuCapacity | undefined): string {
  if (!admission.bedId) return 'No NICU cot assigned yet';
  const ward = capacity?.wards?.find(({ id }) => id === admission.wardId)?.name;
  return [`Cot ${admission.bedNumber}`.trim(), admission.wardName || ward || 'NICU', admission.departmentName]
    .filter(Boolean)
    .join(' · ');
}
