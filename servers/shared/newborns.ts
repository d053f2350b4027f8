import type { Call } from '#servers/kit/routes';
import type { Fields, Row } from '#servers/kit/table';
import type { BirthEntry } from '#servers/sample/births';
import type { NicuStay } from '#servers/sample/nicu';
import type { Patient } from '#servers/sample/patients';
import type { Department, Ward } from '#servers/sample/places';
import { leaveUnit, type Stay, takeBed } from './beds';
import { headsOf } from './departmentAccess';
import { notify } from './notifications';
import { nursesOfWard, nursesOrCarers, presentEncounter } from './patientNow';
import { admit } from './stays';
import { newbornWards, presentNicuStay } from './units';

const DAY = 86_400_000;

/** A healthy newborn stays with its mother: its own stay begins with its first day, or only when it needs care. */
export function admitNewborn(
  call: Call,
  { childPatientId, dateOfBirth, attendingClinicianId }: BirthEntry,
): Stay {
  const isOfToday = Date.now() - Date.parse(String(dateOfBirth)) < DAY;
  return admit(call, {
    patientId: childPatientId,
    admittingDoctorId: attendingClinicianId,
    department: 'Paediatrics',
    chiefComplaint: 'Care of a newborn',
    ...(isOfToday && { admissionDate: dateOfBirth }),
  });
}

/** The cot, the warmth and the oxygen have to be ready before the baby is there. */
function tellUnit(call: Call, stay: Stay, { admissionReason = 'other' }: NicuStay): void {
  const { patientId, wardId, ward, bedNumber } = stay;
  const name = call.table<Patient>('patients').get(patientId)?.fullName;
  const why = admissionReason !== 'other' && admissionReason.replaceAll('_', ' ');
  const wards = newbornWards(call);
  const units = wards.map(({ _id }) => _id);
  // Until it has a cot, it may lie in another ward, with nurses of its own.
  const isElsewhere = Boolean(bedNumber) && !units.includes(String(wardId));
  const cot = bedNumber && !isElsewhere ? `cot ${bedNumber}` : 'no cot yet';
  const place = isElsewhere && `now in ${ward}, Bed ${bedNumber}`;
  const others = (people: readonly string[]) => [...new Set(people)].filter(each => each !== call.user._id);
  const ofUnits = units.flatMap(unit => nursesOfWard(call, unit));
  const told = others(isElsewhere && ofUnits.length > 0 ? ofUnits : nursesOrCarers(call, patientId));
  // The doctor who sends the baby may be the only one who has it.
  const heads = wards
    .filter(({ _id }) => isElsewhere || _id === wardId)
    .flatMap(({ departmentId }) => headsOf(call, call.table<Department>('departments').get(departmentId)));
  for (const hearer of told.length > 0 ? told : others([...ofUnits, ...heads]))
    notify(call, hearer, {
      title: 'A baby comes into the newborn unit',
      message: [name, why, cot, place].filter(Boolean).join(', '),
      type: 'transfer',
      priority: 'urgent',
      patientId,
    });
}

/** Of several units: that of its twin, else that of its mother's department. */
function unitFor(call: Call, patientId: string): string | undefined {
  const units = newbornWards(call);
  const births = call.table<BirthEntry>('births');
  const wardOf = (id: unknown) => presentEncounter(call, id)?.wardId;
  const { motherId, multipleDeliveryGroupId: group } = births.first('childPatientId', patientId) ?? {};
  const twins = group ? births.by('multipleDeliveryGroupId', group) : [];
  const ofTwins = twins.map(({ childPatientId }) => wardOf(childPatientId));
  const hers = call.table<Ward>('wards').get(wardOf(motherId))?.departmentId;
  const unit =
    units.find(({ _id }) => ofTwins.includes(_id)) ??
    units.find(({ departmentId }) => hers && departmentId === hers) ??
    units[0];
  return unit?._id;
}

/** Into the newborn unit, from the labour ward, theatre or the mother's bed; without a cot its nurses have the baby as well. */
export function takeIntoUnit(call: Call, stay: Stay, { bedId, ...details }: Fields): NicuStay & Row {
  const { patientId, facilityId } = stay;
  const wasThere = presentNicuStay(call, patientId) !== undefined;
  const units = newbornWards(call).map(({ _id }) => _id);
  const isNowhere = !stay.bedId && units.length > 0 && !units.includes(String(stay.wardId));
  const unit = isNowhere && unitFor(call, patientId);
  const placed = bedId ? takeBed(call, stay, bedId) : unit ? leaveUnit(call, stay, unit) : stay;
  // Whoever was given a cot is there already: this adds what is known of them.
  const present = presentNicuStay(call, patientId);
  const stays = call.table<NicuStay>('nicu-admissions');
  const kept = present
    ? stays.update(present._id, details)
    : stays.add({
        admissionReason: 'other',
        admissionDate: new Date().toISOString(),
        ...details,
        patientId,
        encounterId: stay._id,
        status: 'active',
        facilityId,
      } as NicuStay);
  if (!wasThere) tellUnit(call, placed, kept);
  return kept;
}
