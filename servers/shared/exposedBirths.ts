import { formatDay } from '#core/kit/dates';
import type { Call } from '../kit/routes';
import { todayOf } from '../kit/wallClock';
import type { BirthEntry } from '../sample/births';
import type { ExposedInfantRow } from '../sample/clinicsHiv';
import type { Patient } from '../sample/patients';
import type { Department } from '../sample/places';
import { keptOf } from './clinics';
import { accessOfMember, isExpired, membersOf } from './departmentAccess';
import { type Enrolment, enrolmentsOf } from './enrolments';
import { dayAfter, OWN_ANTIBODIES_DAYS, recordOfInfant } from './hivCare';
import { notify } from './notifications';
import { isOnLeave } from './staffPerson';

const dayOf = ({ dateOfBirth }: Patient) => String(dateOfBirth ?? '').slice(0, 10);

const childrenOf = (call: Call, motherId: string) =>
  call
    .table<Patient>('ehr:patients')
    .by('linkedMotherId', motherId)
    .filter(child => child.isActive !== false && !child.isDeceased);

/** The days on which a client gave birth to a child that the clinic does not follow yet. */
export function birthsToFollow(call: Call, enrolment: Enrolment): string[] {
  const youngest = dayAfter(todayOf(call), -OWN_ANTIBODIES_DAYS);
  const born = childrenOf(call, enrolment.patientId).map(dayOf);
  const followed = keptOf<ExposedInfantRow>(call, 'ehr:hiv-infants', enrolment)
    .filter(infant => !infant.voided && !recordOfInfant(call, infant)?.isDeceased)
    .map(({ dob }) => dob.slice(0, 10));
  const count = (days: readonly string[], day: string) => days.filter(each => each === day).length;
  return [...new Set(born)].filter(day => day >= youngest && count(born, day) > count(followed, day)).sort();
}

/** The case officer, else the head, else all who treat there: an officer who has left the clinic hears nothing of its clients. */
function responsibleFor(call: Call, { assignedOfficerId }: Enrolment, department: Department): string[] {
  const treating = membersOf(call, department._id)
    .filter(
      each => each.status === 'active' && !isExpired(each) && accessOfMember(each).tabs.specialty === 'edit',
    )
    .map(({ userId }) => userId);
  const { headOfDepartmentId: head } = department;
  if (
    assignedOfficerId &&
    !isOnLeave(call, assignedOfficerId) &&
    (assignedOfficerId === head || treating.includes(assignedOfficerId))
  )
    return [assignedOfficerId];
  return head && (treating.length === 0 || !isOnLeave(call, head)) ? [String(head)] : treating;
}

/** A newborn's medicines against HIV begin within hours: the mother's clinic hears of the birth, once for twins. */
export function tellOfExposed(call: Call, { motherId = '', childPatientId = '' }: BirthEntry): void {
  const mother = call.table<Patient>('ehr:patients').get(motherId);
  const child = call.table<Patient>('ehr:patients').get(childPatientId);
  if (!mother || !child) return;
  const day = dayOf(child);
  if (childrenOf(call, motherId).filter(each => dayOf(each) === day).length > 1) return;
  for (const enrolment of enrolmentsOf(call).by('patientId', motherId)) {
    const department = call.table<Department>('ehr:departments').get(enrolment.departmentId);
    if (enrolment.status !== 'active' || department?.specialtyModule !== 'hiv_care') continue;
    if (!birthsToFollow(call, enrolment).includes(day)) continue;
    // Devices show it to whoever stands beside: nothing ties a name to the clinic.
    for (const userId of responsibleFor(call, enrolment, department))
      notify(call, userId, {
        title: 'Gave birth',
        message: `${mother.fullName}, ${formatDay(day, 'short')}. Open her record in your department.`,
        type: 'department',
        priority: 'urgent',
        facilityId: enrolment.facilityId,
        patientId: motherId,
      });
  }
}
