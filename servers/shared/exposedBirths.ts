import { addDays, formatDay } from '#core/kit/dates';
import type { Call } from '../kit/routes';
import { dayThere, todayOf } from '../kit/wallClock';
import type { BirthEntry } from '../sample/births';
import type { ExposedInfantRow } from '../sample/clinicsHiv';
import type { Patient } from '../sample/patients';
import type { Department } from '../sample/places';
import { keptOf } from './clinics';
import { accessOfMember, isExpired, membersOf } from './departmentAccess';
import { type Enrolment, enrolmentsOf } from './enrolments';
import { isFoundPositive } from './hct';
import { OWN_ANTIBODIES_DAYS, recordOfInfant } from './hivCare';
import type { Pregnancy } from './maternity';
import { notify } from './notifications';
import { birthOf } from './pregnancyNow';
import { isOnLeave } from './staffPerson';

const dayOf = ({ dateOfBirth }: Patient) => String(dateOfBirth ?? '').slice(0, 10);

/** As the register of births has them, or their own records. */
function bornTo(call: Call, motherId: string): Patient[] {
  const patients = call.table<Patient>('ehr:patients');
  const registered = call
    .table<BirthEntry>('ehr:births')
    .by('motherId', motherId)
    .flatMap(({ childPatientId = '' }) => patients.get(childPatientId) ?? []);
  const all = [...patients.by('linkedMotherId', motherId), ...registered];
  return [...new Map(all.map(child => [child._id, child])).values()];
}

const childrenOf = (call: Call, motherId: string) =>
  bornTo(call, motherId).filter(child => child.isActive !== false && !child.isDeceased);

export interface BirthToFollow {
  day: string;
  /** Her clinic has only closed the pregnancy: the child may have been born days before. */
  isOnOrBefore: boolean;
}

/** Two births of one woman lie further apart. */
const ONE_BIRTH_DAYS = 180;
const isOneBirth = (day: string, other: string) =>
  addDays(day, -ONE_BIRTH_DAYS) < other && other < addDays(day, ONE_BIRTH_DAYS);

/** Of a child that was born elsewhere there is no record: only the pregnancies of its mother tell of it. */
function bornElsewhere(call: Call, motherId: string, infants: readonly ExposedInfantRow[]): BirthToFollow[] {
  const recorded = bornTo(call, motherId).map(dayOf);
  return call
    .table<Pregnancy>('ehr:pregnancies')
    .by('patientId', motherId)
    .flatMap(pregnancy => {
      const { birthIds = [], stillbirths = 0, babies = stillbirths > 0 ? 0 : 1 } = pregnancy;
      const birth = birthOf(pregnancy);
      if (!birth || birthIds.length > 0) return [];
      const day = dayThere(call, birth.at);
      const followed = infants.filter(({ dob }) => isOneBirth(day, dob.slice(0, 10))).length;
      if (followed >= babies || recorded.some(each => isOneBirth(day, each))) return [];
      return [{ day, isOnOrBefore: birth.isOnOrBefore }];
    });
}

/** The births of a client whose child the clinic does not follow yet. */
export function birthsToFollow(call: Call, enrolment: Enrolment): BirthToFollow[] {
  const youngest = addDays(todayOf(call), -OWN_ANTIBODIES_DAYS);
  const infants = keptOf<ExposedInfantRow>(call, 'ehr:hiv-infants', enrolment).filter(
    ({ voided }) => !voided,
  );
  const born = childrenOf(call, enrolment.patientId).map(dayOf);
  const followed = infants
    .filter(infant => !recordOfInfant(call, infant)?.isDeceased)
    .map(({ dob }) => dob.slice(0, 10));
  const count = (days: readonly string[], day: string) => days.filter(each => each === day).length;
  return [
    ...[...new Set(born)]
      .filter(day => count(born, day) > count(followed, day))
      .map(day => ({ day, isOnOrBefore: false })),
    ...bornElsewhere(call, enrolment.patientId, infants),
  ]
    .filter(({ day }) => day >= youngest)
    .sort((a, b) => a.day.localeCompare(b.day));
}

/** The case officer, else the head, else all who treat there: an officer who has left the clinic hears nothing of its clients. */
function responsibleFor(
  call: Call,
  { assignedOfficerId }: Partial<Enrolment>,
  department: Department,
): string[] {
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
  // Devices show it to whoever stands beside: nothing ties a name to the clinic.
  const tell = (department: Department, enrolment: Partial<Enrolment>, what: string) => {
    for (const userId of responsibleFor(call, enrolment, department))
      notify(call, userId, {
        title: 'Gave birth',
        message: `${mother.fullName}, ${formatDay(day, 'short')}. ${what}`,
        type: 'department',
        priority: 'urgent',
        facilityId: department.facilityId,
        patientId: motherId,
      });
  };
  const clinics = call
    .table<Department>('ehr:departments')
    .all()
    .filter(({ specialtyModule }) => specialtyModule === 'hiv_care');
  const followed = enrolmentsOf(call)
    .by('patientId', motherId)
    .filter(({ status }) => status === 'active')
    .flatMap(enrolment => {
      const department = clinics.find(({ _id }) => _id === enrolment.departmentId);
      return department ? [{ department, enrolment }] : [];
    });
  for (const { department, enrolment } of followed)
    if (birthsToFollow(call, enrolment).some(birth => birth.day === day))
      tell(department, enrolment, 'Open her record in your department.');
  // Of a test in the pregnancy that nobody has acted on, her child would get nothing.
  const here = clinics.find(({ facilityId }) => facilityId === call.facilityId);
  if (followed.length === 0 && here && isFoundPositive(call, motherId))
    tell(here, {}, 'She is not in your care yet: see her and the child today.');
}
