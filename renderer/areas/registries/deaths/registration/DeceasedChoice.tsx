import { namedVisitOf } from '#areas/patients/services/patient';
import type { Fields } from '#core/kit/answers';
import { IdentityLine } from '#ui/people/IdentityLine';
import { PersonCell } from '#ui/people/PersonCell';
import { patientName } from '#ui/people/patientFacts';
import { patientDeath } from '#ui/people/patientIdentity';

/** A patient in the search of a registration: two of one name must be told apart before one is declared dead. */
export function DeceasedChoice({ patient }: { patient: Fields }) {
  const { ward, bed } = namedVisitOf(patient);
  const now = [[ward, bed].filter(Boolean).join(', '), patientDeath(patient)].filter(Boolean).join(' · ');
  return (
    <PersonCell
      name={patientName(patient)}
      detail={<IdentityLine of={patient} after={now} />}
      isDetailWhole
    />
  );
}
