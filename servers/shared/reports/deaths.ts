import { primaryCauseOfDeath } from '#core/clinical/causeOfDeath';
import type { Call } from '../../kit/routes';
import type { Fields } from '../../kit/table';
import type { Encounter } from '../../sample/encounters';
import type { Patient } from '../../sample/patients';
import type { Ward } from '../../sample/places';
import { deathsOf, deceasedOf, unregisteredDeaths } from '../deaths';
import { wardsOfStay } from '../wardsOfStay';
import type { ReportDays } from './days';

export interface CountedDeath {
  id: string;
  person: Fields;
  diedAt: string;
  ward: string;
  cause: string;
  icdCode?: string;
  /** In the register, with all causes; nothing of either before somebody has registered it. */
  number?: string;
  causes?: string;
}

/** As the returns call it. */
export const NO_WARD = 'Unassigned';

function lastWard(call: Call, { _id: patientId, diedIn }: Patient): string {
  const last = call
    .table<Encounter>('ehr:encounters')
    .by('patientId', patientId)
    .sort((a, b) => a.startedAt.localeCompare(b.startedAt))
    .at(-1);
  return last?.ward ?? (last?.type === 'ED' ? 'Emergency' : String(diedIn ?? NO_WARD));
}

/** Everybody who died here in these days: those of the register, and those whom nobody has registered yet. */
export const deathsIn = (call: Call, { isIn }: ReportDays): CountedDeath[] => [
  ...deathsOf(call)
    .by('facilityId', call.facilityId)
    .filter(each => each.isRegistered !== false && isIn(each.dateOfDeath))
    .map(death => ({
      id: death._id,
      person: deceasedOf(call, death),
      diedAt: death.dateOfDeath,
      ward: death.placeOfDeath || NO_WARD,
      cause: primaryCauseOfDeath(death.causeOfDeath),
      icdCode: death.causeOfDeathIcdCode,
      number: death.registrationNumber,
      causes: death.causeOfDeath,
    })),
  ...unregisteredDeaths(call)
    .filter(({ deceasedDate }) => isIn(deceasedDate))
    .map(patient => ({
      id: patient._id,
      person: { ...patient },
      diedAt: String(patient.deceasedDate),
      ward: lastWard(call, patient),
      cause: 'Not registered yet',
    })),
];

/** Deaths that ended a stay in a ward: whoever dies in the emergency department was never admitted. */
export function wardDeathsIn(call: Call, days: ReportDays): CountedDeath[] {
  const wards = call.table<Ward>('ehr:wards').by('facilityId', call.facilityId);
  return deathsIn(call, days).flatMap(death => {
    const day = days.dayOf(death.diedAt);
    const last = call
      .table<Encounter>('ehr:encounters')
      .by('patientId', String(death.person._id))
      .filter(
        ({ facilityId, startedAt, endedAt }) =>
          facilityId === call.facilityId &&
          days.dayOf(startedAt) <= day &&
          (!endedAt || days.dayOf(endedAt) >= day),
      )
      .sort((a, b) => a.startedAt.localeCompare(b.startedAt))
      .at(-1);
    if (last?.type === 'IPD')
      return Object.assign({}, death, { ward: wardsOfStay(last).at(-1)!.ward || NO_WARD });
    // Of whom no visit is known, the register names the ward.
    const isWard = wards.some(({ name, type }) => name === death.ward && type !== 'emergency');
    return last || !isWard ? [] : death;
  });
}
