import type { Call } from '../kit/routes';
import { todayOf } from '../kit/wallClock';
import type { Unit } from '../sample/bloodBank';
import { LABORATORY_ID } from '../sample/facilities';
import type { Patient } from '../sample/patients';
import { notify, peopleWith } from './notifications';

/** A unit keeps until its last day is over, by the clock on the hospital's wall. */
export const hasExpired = (call: Call, { expiryDate }: Pick<Unit, 'expiryDate'>): boolean =>
  expiryDate.slice(0, 10) < todayOf(call);

/** What a unit is by now: nobody records that its time has run out. */
export const unitState = (call: Call, unit: Unit): string =>
  ['available', 'reserved', 'quarantined'].includes(unit.status) && hasExpired(call, unit)
    ? 'expired'
    : unit.status;

const BLOOD_BANK = ['lab admin', 'lab scientist', 'lab technician'];

/** Somebody may need their blood after all: whoever keeps it asks, and frees the bags. */
export function tellBloodBank(call: Call, patientId: string, why: string): void {
  const open = call
    .table('ehr:blood-bank/transfusion-requests')
    .by('patientId' as '_id', patientId)
    .filter(
      ({ status, facilityId }) =>
        ['pending', 'ready'].includes(String(status)) && facilityId === call.facilityId,
    );
  if (open.length === 0) return;
  const kept = open
    .flatMap(({ _id }) => call.table<Unit>('ehr:blood-bank/units').by('requestId', _id))
    .filter(({ status }) => status === 'reserved');
  const hospital = call.table<{ defaultLaboratoryId?: string }>('ehr:facilities').get(call.facilityId);
  const laboratory = hospital?.defaultLaboratoryId ?? LABORATORY_ID;
  const name = call.table<Patient>('ehr:patients').get(patientId)?.fullName;
  const bags = kept.length > 0 ? `kept: ${kept.map(({ unitNumber }) => unitNumber).join(', ')}` : 'none kept';
  for (const person of new Set(BLOOD_BANK.flatMap(role => peopleWith(call, role, laboratory))))
    notify(call, person, {
      title: 'Is this blood still needed?',
      message: `${name}: ${why}. Open requests: ${open.length}, ${bags}.`,
      type: 'transfusion',
      patientId,
    });
}
