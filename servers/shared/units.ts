/*
 * Finds a facility's intensive and newborn wards by their type, and keeps the newborn unit's own
 * list of stays in step with where a patient lies. followUnit compares the ward of an encounter
 * with the active stay and opens or closes that stay.
 */
import type { Call } from '../kit/routes';
import type { Row } from '../kit/table';
import type { Encounter } from '../sample/encounters';
import type { NicuStay } from '../sample/nicu';
import type { Ward } from '../sample/places';

const INTENSIVE = ['icu', 'hdu'];
/**
 * A ward that is not found has the empty type, which is neither intensive nor newborn.
 */
const typeOf = (call: Call, wardId: unknown) => call.table<Ward>('ehr:wards').get(wardId)?.type ?? '';

/** A hospital sets up its own wards: what they are for is their type. */
export const isIntensive = (call: Call, wardId: unknown): boolean => INTENSIVE.includes(typeOf(call, wardId));

/**
 * A ward without the isActive flag counts as active; an explicit false leaves it out.
 */
export const intensiveWards = (call: Call): (Ward & Row)[] =>
  call
    .table<Ward>('ehr:wards')
    .by('facilityId', call.facilityId)
    .filter(({ type, isActive }) => INTENSIVE.includes(type) && isActive !== false);

export const newbornWards = (call: Call): (Ward & Row)[] =>
  call
    .table<Ward>('ehr:wards')
    .by('type', 'nicu')
    .filter(({ facilityId, isActive }) => facilityId === call.facilityId && isActive !== false);

const nicuStays = (call: Call) => call.table<NicuStay>('ehr:nicu-admissions');

/**
 * Stays in other facilities are passed over, so they neither block a new stay here nor get closed
 * from here.
 */
export const presentNicuStay = (call: Call, patientId: string): (NicuStay & Row) | undefined =>
  nicuStays(call)
    .by('patientId', patientId)
    .find(({ status, facilityId }) => status === 'active' && facilityId === call.facilityId);

/** The newborn unit looks after whoever lies in its cots, however they came there, and no longer after they left. */
export function followUnit(call: Call, { _id, patientId, wardId, facilityId }: Encounter & Row): void {
  const present = presentNicuStay(call, patientId);
  const isThere = typeOf(call, wardId) === 'nicu';
  const now = new Date().toISOString();
  // Where ward and stay agree, nothing is written, so a second call for the same ward adds no
  // second stay.
  if (isThere && !present)
    nicuStays(call).add({
      patientId,
      encounterId: _id,
      facilityId,
      status: 'active',
      admissionDate: now,
      admissionReason: 'other',
    } as NicuStay);
  else if (present && !isThere)
    nicuStays(call).update(present._id, { status: 'discharged', dischargeDate: now });
}
