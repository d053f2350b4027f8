/*
 * Turns ward assignments and staff search results into one shape, CareTeamChoice, and holds the
 * starter tasks that such people can be given. Assignments pass through choiceOf into rosteredFor,
 * which removes doubles, sorts, and splits them into nurses and doctors by role. A person found by
 * search goes through choiceOfStaff instead, which checks no role and leaves the roster fields
 * unset.
 */
import type { CoverageAssignment } from '#areas/nursing/services/nurseWardAssignmentService';
import { getUserDisplayName } from '#core/display/names';
import { asText, firstOf, idOf } from '#core/kit/answers';
import { normalizeRoleName } from '#core/kit/roles';
import type { FoundStaff } from '#ui/inputs/StaffSearch';

/** Somebody who is offered or chosen for a patient's care. */
export interface CareTeamChoice {
  /** The staff record, which ward assignments name. */
  id: string;
  /** The account, which care teams and tasks name. */
  userId: string;
  name: string;
  role: string;
  /** On the bed in this shift. */
  fromRoster?: boolean;
  publishedRoster?: boolean;
  assignedAt?: string;
}

/**
 * Compared by exact match with what normalizeRoleName returns, so an entry must be spelled that
 * way. Somebody whose role is in neither list appears in neither answer of rosteredFor.
 */
export const CARE_TEAM_NURSE_ROLES: readonly string[] = [
  'nurse',
  'registered nurse',
  'head nurse',
  'charge nurse',
  'midwife',
];
export const CARE_TEAM_DOCTOR_ROLES: readonly string[] = [
  'doctor',
  'physician',
  'surgeon',
  'consultant',
  'registrar',
  'resident',
];

/**
 * Without a staff id there is nobody to choose, and the answer is undefined. Where the account id
 * is missing the staff id takes its place, so userId is filled either way.
 */
const choiceOf = ({ staff, publishedRoster, assignedAt }: CoverageAssignment): CareTeamChoice | undefined =>
  staff?.id
    ? {
        id: staff.id,
        userId: staff.userId || staff.id,
        name: getUserDisplayName(staff),
        role: asText(staff.role),
        fromRoster: true,
        publishedRoster: publishedRoster === true,
        assignedAt: asText(assignedAt),
      }
    : undefined;

/** Who covers a bed, each once: those of a published roster first, then whoever came last. */
export function rosteredFor(assignments: readonly CoverageAssignment[]) {
  const all = assignments.flatMap(each => choiceOf(each) ?? []);
  // Keeps the first entry of each staff id. This runs before the sort, so for somebody listed
  // twice the order of the input decides which roster flag and time count.
  const once = all.filter((each, at) => all.findIndex(({ id }) => id === each.id) === at);
  // Unpublished a against published b gives 1 - 0 = 1, which puts b first. Equal flags give 0, and
  // the later assignedAt text goes first; a missing time counts as '' and ends its group.
  once.sort(
    (a, b) =>
      Number(b.publishedRoster) - Number(a.publishedRoster) ||
      (b.assignedAt ?? '').localeCompare(a.assignedAt ?? ''),
  );
  const having = (roles: readonly string[]) =>
    once.filter(({ role }) => roles.includes(normalizeRoleName(role)));
  return { nurses: having(CARE_TEAM_NURSE_ROLES), doctors: having(CARE_TEAM_DOCTOR_ROLES) };
}

export const choiceOfStaff = (person: FoundStaff): CareTeamChoice => ({
  id: idOf(person),
  userId: idOf(person.userId) || idOf(person),
  name: getUserDisplayName(person),
  role: asText(firstOf(person.role)),
});

/** A first task that most admissions need. */
export interface StarterTaskTemplate {
  id: string;
  label: string;
  desc: string;
  /** Whose task it becomes. */
  role: 'doctor' | 'nurse';
  type: string;
  priority: string;
  title: (patient: string) => string;
  /** Minutes from now. */
  due: number;
}

export const STARTER_TASK_TEMPLATES: readonly StarterTaskTemplate[] = [
  {
    id: 'admission-vitals',
    label: 'Admission vital signs',
    desc: 'The first full set, within 30 minutes',
    role: 'nurse',
    type: 'vitals',
    priority: 'high',
    title: patient => `Admission vital signs for ${patient}`,
    due: 30,
  },
  {
    id: 'nursing-assessment',
    label: 'Nursing admission assessment',
    desc: 'Risks, belongings and needs, within 4 hours',
    role: 'nurse',
    type: 'assessment',
    priority: 'medium',
    title: patient => `Nursing admission assessment of ${patient}`,
    due: 240,
  },
  {
    id: 'admission-review',
    label: 'Admission review',
    desc: 'History, examination and plan, within 2 hours',
    role: 'doctor',
    type: 'assessment',
    priority: 'high',
    title: patient => `Admission review of ${patient}`,
    due: 120,
  },
  {
    id: 'medicines-check',
    label: 'Check the medicines from home',
    desc: 'What goes on and what stops, today',
    role: 'doctor',
    type: 'medication',
    priority: 'medium',
    title: patient => `Check the medicines from home of ${patient}`,
    due: 360,
  },
];
