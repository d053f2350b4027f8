/*
 * Gathers the nurses who can receive a nurse's patients when her shift ends, and checks the one
 * she picks. Two sources are read side by side: the ward's roster for the next shift, and the
 * staff directory, whose entries carry an availability badge. loadIncomingNurses merges them by
 * id, leaves out the nurse herself, and sorts by group and then by availability. problemOfIncoming
 * judges the choice afterwards and answers undefined when nothing stands against it.
 */
import { accountOf, type StaffMember } from '#areas/staff/services/staffMember';
import { staffService, userIdOfStaff } from '#areas/staff/services/staffService';
import { getUserDisplayName } from '#core/display/names';
import { asText, idOf } from '#core/kit/answers';
import { normalizeRoleName } from '#core/kit/roles';
import type { ActiveShift } from '../services/activeShift';
import { nurseWardAssignmentService } from '../services/nurseWardAssignmentService';
import { getCurrentShift } from '../services/shifts';
import {
  type AvailabilityBadge,
  availabilityRank,
  loadStaffAvailability,
  type StaffAvailability,
  staffAvailabilityBadge,
} from '../services/staffAvailability';
import { nextShift } from './handoverRules';

/** Somebody who may take the patients over. */
export interface IncomingNurseCandidate {
  id: string;
  userId: string;
  name: string;
  role: string;
  /** On the roster of the next shift, on this ward. */
  _rostered: boolean;
  _group: 'rostered' | 'head' | 'other';
  /** Only of those whom no roster names. */
  _avail?: AvailabilityBadge;
}

export const CANDIDATE_GROUPS: Record<IncomingNurseCandidate['_group'], string> = {
  rostered: 'On this ward next shift',
  head: 'Head nurses',
  other: 'Other nurses',
};

const NURSE_ROLES = ['Nurse', 'Registered Nurse', 'Head Nurse'];
/**
 * An empty normalized role passes too: only a role that names something else keeps a person off
 * the list.
 */
const isNurse = (role: unknown) => ['', 'nurse', 'head nurse'].includes(normalizeRoleName(role));

async function rosteredNurses(shift: ActiveShift): Promise<IncomingNurseCandidate[]> {
  const next = nextShift(shift);
  if (!next || !shift.wardId) return [];
  const { wardId } = shift;
  // The two reads stand or fall together: if either fails, both lists are empty, and the caller
  // sees nobody rostered instead of an error.
  const [coverage, onWard] = await Promise.all([
    nurseWardAssignmentService.getWardCoverage(wardId, next),
    nurseWardAssignmentService.getWardOnShift(wardId, next),
  ]).catch(() => [[], []]);
  const people = [
    ...coverage.flatMap(bed => bed.assignments.map(each => each.staff)),
    ...onWard.map(each => each.staff),
  ];
  // Somebody may come both from a bed and from the ward list. Such duplicates stay in here;
  // loadIncomingNurses drops them by id.
  return people.flatMap(person => {
    const id = idOf(person);
    if (!person || !id || !isNurse(person.role)) return [];
    return [
      {
        id,
        userId: userIdOfStaff(person) || id,
        name: getUserDisplayName(person, 'Nurse'),
        role: asText(person.role) || 'Nurse',
        _rostered: true,
        _group: 'rostered' as const,
      },
    ];
  });
}

/** Fails when none of it could be read, or an unread directory would pass for an empty one. */
async function directoryNurses(): Promise<StaffMember[]> {
  // One role may fail without costing the others: if 'Head Nurse' is rejected, the nurses found
  // for the other two roles are still returned.
  const read = await Promise.allSettled(
    NURSE_ROLES.map(role => staffService.getAllPaginatedForNurseDashboard({ role, status: 'active' })),
  );
  const [first] = read;
  if (first?.status === 'rejected' && read.every(each => each.status === 'rejected')) throw first.reason;
  return read.flatMap(each => (each.status === 'fulfilled' ? each.value : []));
}

const fromDirectory =
  ({ availability, nextShifts }: StaffAvailability) =>
  (person: StaffMember): IncomingNurseCandidate => {
    const { _id: id } = person;
    const userId = accountOf(person);
    // Rosters name people by either of their identifiers.
    const known = availability?.has(id) || nextShifts.has(id) ? id : userId;
    return {
      id,
      userId,
      name: person.name || 'Nurse',
      role: person.role || person.title || 'Nurse',
      _rostered: false,
      _group: normalizeRoleName(person.role).includes('head') ? 'head' : 'other',
      _avail: staffAvailabilityBadge(known, availability, nextShifts),
    };
  };

/**
 * The position here is the sort order. A group missing from this list would get -1 and land before
 * the rostered ones.
 */
const GROUPS = ['rostered', 'head', 'other'];
/**
 * Rostered nurses carry no badge, so they tie at -1 and keep the order in which they were found.
 */
const rankOf = ({ _avail }: IncomingNurseCandidate) => (_avail ? availabilityRank(_avail) : -1);

/** Whom a nurse can hand over to, those who come on next first. `own` are her own identifiers. */
export async function loadIncomingNurses(
  shift: ActiveShift,
  own: ReadonlySet<string>,
): Promise<IncomingNurseCandidate[]> {
  // Started once and awaited twice, below and in the directory's fallback, so the roster is not
  // read again.
  const onRoster = rosteredNurses(shift);
  const [rostered, directory, availability] = await Promise.all([
    onRoster,
    directoryNurses().catch(async error => {
      // A directory that fails is an error only if the roster names nobody either; otherwise the
      // rostered nurses are offered alone.
      if ((await onRoster).length === 0) throw error;
      return [];
    }),
    loadStaffAvailability(staffService.getStaffAvailability, getCurrentShift()),
  ]);
  const found = new Map<string, IncomingNurseCandidate>();
  // Roster entries go first, so for an id in both sources the rostered one wins. It has no badge,
  // and canTakeOver therefore lets it pass.
  for (const each of [...rostered, ...directory.map(fromDirectory(availability))]) {
    if (!each.id || own.has(each.id) || own.has(each.userId) || found.has(each.id)) continue;
    found.set(each.id, each);
  }
  // Head against other gives 1 - 2 = -1, so head nurses come first. Within one group the
  // difference is 0, and the availability rank decides.
  return [...found.values()].sort(
    (a, b) => GROUPS.indexOf(a._group) - GROUPS.indexOf(b._group) || rankOf(a) - rankOf(b),
  );
}

/** Nobody hands over to somebody who is on leave. */
export const canTakeOver = ({ _avail }: IncomingNurseCandidate): boolean => _avail?.selectable !== false;

export function problemOfIncoming(
  chosen: IncomingNurseCandidate | undefined,
  own: ReadonlySet<string>,
): string | undefined {
  if (!chosen) return 'Please select an incoming nurse from the dropdown.';
  if (own.has(chosen.id.trim()) || own.has(chosen.userId.trim()))
    return 'You cannot hand over to yourself — pick the incoming nurse.';
  if (canTakeOver(chosen)) return undefined;
  return `That nurse is not available (${chosen._avail?.label}). Pick another nurse.`;
}
