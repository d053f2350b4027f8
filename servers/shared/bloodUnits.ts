import type { Call } from '../kit/routes';
import type { Fields } from '../kit/table';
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

/** Everybody who keeps the blood, here or in the laboratory that was asked. */
function tellKeepers(call: Call, notice: Fields, asked?: unknown): void {
  const hospital = call.table<{ defaultLaboratoryId?: string }>('ehr:facilities').get(call.facilityId);
  const laboratory = String(asked || (hospital?.defaultLaboratoryId ?? LABORATORY_ID));
  for (const person of new Set(BLOOD_BANK.flatMap(role => peopleWith(call, role, laboratory))))
    notify(call, person, { ...notice, type: 'transfusion' });
}

const plain = (code: unknown) => String(code).replace('_POS', '+').replace('_NEG', '-').replaceAll('_', ' ');

/** Somebody may be bleeding: in the list alone their request would wait until somebody looks. */
export function tellOfNeed(call: Call, request: Fields): void {
  const { urgency, patientId, unitsRequested = 1, indication } = request;
  if (urgency !== 'stat' && urgency !== 'urgent') return;
  const name = call.table<Patient>('ehr:patients').get(patientId)?.fullName ?? request.patientNameSnapshot;
  const blood = [request.componentRequired, request.bloodGroupRequired].map(plain).join(', ');
  const notice = {
    title: urgency === 'stat' ? 'Blood is needed at once' : 'Blood is needed urgently',
    message: `${name}: ${unitsRequested} × ${blood}${indication ? `. ${indication}` : ''}`,
    priority: 'urgent',
    patientId,
  };
  tellKeepers(call, notice, request.laboratoryId);
}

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
  const name = call.table<Patient>('ehr:patients').get(patientId)?.fullName;
  const bags = kept.length > 0 ? `kept: ${kept.map(({ unitNumber }) => unitNumber).join(', ')}` : 'none kept';
  tellKeepers(call, {
    title: 'Is this blood still needed?',
    message: `${name}: ${why}. Open requests: ${open.length}, ${bags}.`,
    patientId,
    asks: true,
  });
}
