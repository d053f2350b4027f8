import type { NicuAdmission } from '#areas/inpatient/services/nicuAdmission';
import { usePermissions } from '#core/access/accessHooks';
import { type Fields, idOf } from '#core/kit/answers';
import { holdsRole } from '#core/kit/roles';
import { getCurrentUser } from '#core/session/sessionStore';
import { useLoaded } from '#ui/data/useLoaded';
import type { Birth } from './birth';
import { registryService } from './registryService';

/** Whose work the page of births serves: what each may do there, and what is asked for, differs. */
export type BirthDesk = 'doctor' | 'nurse' | 'frontdesk';

/** Nurses work with their own patients first. */
export type BirthScope = 'mine' | 'facility';

const namesIn = (value: unknown): string[] =>
  Array.isArray(value) ? value.map(each => idOf(each)).filter(Boolean) : [];

interface Concerned {
  birthId?: string;
  childId?: string;
  nurseId?: string;
}

/** Whether a nurse's coverage holds a baby; without one nobody knows, and the answer is no. */
export function canActOnBirthRecord(
  coverage: Fields | undefined,
  userId: string,
  { birthId, childId, nurseId }: Concerned,
): boolean {
  if (!coverage) return false;
  const lists = [coverage.birthIds, coverage.births, coverage.patientIds, coverage.patients].flatMap(namesIn);
  return (
    coverage.all === true ||
    coverage.canEditAll === true ||
    (userId !== '' && nurseId === userId) ||
    [birthId, childId].some(id => Boolean(id) && lists.includes(id!))
  );
}

const concernedBy = (birth: Birth): Concerned => ({
  birthId: birth._id,
  childId: birth.childPatientId,
  nurseId: birth.nurseId,
});

/** Who works at the cots. */
const CARING = [
  ...['doctor', 'nurse', 'registered nurse', 'head nurse'],
  ...['admin', 'super admin', 'superadmin'],
];

/** What somebody may do at a desk; the server refuses by itself. */
export function useBirthRights(desk: BirthDesk, scope: BirthScope = 'facility') {
  const { has } = usePermissions();
  const user = getCurrentUser() ?? {};
  const userId = idOf(user);
  const coverage = useLoaded({
    when: desk === 'nurse',
    load: signal => registryService.getBirthCoverage(undefined, signal),
    changes: ['births', 'nurse-ward-assignments'],
  });
  const covers = (concerned: Concerned) =>
    desk !== 'nurse' || scope === 'mine' || canActOnBirthRecord(coverage.data, userId, concerned);
  const isRegistering = desk !== 'nurse';
  return {
    mayRegister: isRegistering && has('birth', 'create'),
    mayDelete: isRegistering && has('birth', 'update'),
    mayAssign: desk === 'frontdesk' && has('birth', 'update'),
    /** All of a registration: nurses alone; doctors and the front desk correct the baby's own details. */
    mayEdit: (birth: Birth) => desk === 'nurse' && has('birth', 'update') && covers(concernedBy(birth)),
    mayCorrect: (birth: Birth) => has('birth', 'update') && covers(concernedBy(birth)),
    /** Of a stay in the newborn unit. */
    mayDischarge: (stay?: NicuAdmission) =>
      holdsRole(user, CARING) &&
      covers({
        birthId: stay?.birthRegistryId,
        childId: stay?.patientId,
        nurseId: stay?.primaryNurseId,
      }),
    /** Who cares for a baby in the unit: among the nurses its own one and the head nurse say so. */
    mayAssignTeam: (stay: NicuAdmission) =>
      holdsRole(user, ['doctor', 'head nurse', 'admin', 'super admin', 'superadmin']) ||
      (userId !== '' && stay.primaryNurseId === userId),
    mayMeasure: holdsRole(user, CARING),
    /** Who sets up the schedule. */
    isFacilityAdmin: holdsRole(user, ['admin', 'super admin', 'superadmin']),
  };
}
export type BirthRights = ReturnType<typeof useBirthRights>;
