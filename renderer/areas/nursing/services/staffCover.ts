/*
 * Turns flat rows of cover into one summary per person, with that person's beds grouped by ward.
 * Rows are folded into maps and lists as they come, so several assignments of one person on one
 * ward end up in a single group. The bed totals and the order by name are made last, when all rows
 * are in. `staffName` gives the name used for that order, and other screens can show the same one.
 */
import { asText, type Fields, firstOf, isRecord, listOf } from '#core/kit/answers';
import type { CoverageAssignment } from './nurseWardAssignmentService';

export interface CoveredBedEntry {
  bedId: string;
  bedNumber: string;
  roomNumber: string;
}

/** What one member of staff covers on one ward in a shift. */
export interface WardCoverageGroup {
  wardId: string;
  wardName: string;
  wardType: string;
  /**
   * More than one when several rows were merged, each id once.
   */
  assignmentIds: string[];
  entries: CoveredBedEntry[];
  /**
   * True as soon as one of the merged rows comes from a published roster.
   */
  fromRoster: boolean;
}

export interface StaffLoadSummary {
  staff: NonNullable<CoverageAssignment['staff']> & { id: string };
  /**
   * The sum over the wards, filled in after the last row.
   */
  totalBeds: number;
  assignments: WardCoverageGroup[];
}

interface NamedStaff {
  firstName?: unknown;
  lastName?: unknown;
  email?: unknown;
}

/**
 * Missing parts are dropped before joining, so a last name alone has no space before it. The email
 * and then 'Unknown' step in when both are empty.
 */
export const staffName = ({ firstName, lastName, email }: NamedStaff): string =>
  [firstName, lastName].map(asText).filter(Boolean).join(' ') || asText(email) || 'Unknown';

const entryOf = (bed: Fields): CoveredBedEntry => ({
  bedId: asText(firstOf(bed.bedId, bed._id, bed.id)),
  bedNumber: asText(bed.bedNumber),
  roomNumber: asText(bed.roomNumber),
});

/** The facility's cover by person and ward, each bed once. */
export function staffLoads(rows: readonly Fields[]): StaffLoadSummary[] {
  const people = new Map<string, StaffLoadSummary>();
  for (const row of rows) {
    const staff = isRecord(row.staff) ? row.staff : {};
    const id = asText(firstOf(staff.id, staff._id));
    // A row without a person cannot be counted for anybody and is left out.
    if (!id) continue;
    // The staff details of the first row stay. Later rows with the same id add only wards and
    // beds.
    const person = people.get(id) ?? { staff: { ...staff, id }, totalBeds: 0, assignments: [] };
    people.set(id, person);
    const wardId = asText(row.wardId);
    // Rows without a ward share the group with the empty id.
    let group = person.assignments.find(each => each.wardId === wardId);
    if (!group) {
      const place = { wardId, wardName: asText(row.wardName), wardType: asText(row.wardType) };
      group = { ...place, assignmentIds: [], entries: [], fromRoster: false };
      person.assignments.push(group);
    }
    const assignmentId = asText(firstOf(row.assignmentId, row._id));
    if (assignmentId && !group.assignmentIds.includes(assignmentId)) group.assignmentIds.push(assignmentId);
    group.fromRoster ||= row.publishedRoster === true;
    // Beds without an id are dropped, and a repeated one counts once in its ward: rows with beds
    // A, B and B, C give three entries.
    for (const bed of listOf(row.beds).map(entryOf))
      if (bed.bedId && !group.entries.some(each => each.bedId === bed.bedId)) group.entries.push(bed);
  }
  for (const person of people.values())
    person.totalBeds = person.assignments.reduce((sum, group) => sum + group.entries.length, 0);
  // Sorted by the name as shown, so people without a name stand under their email or 'Unknown'.
  return [...people.values()].sort((a, b) => staffName(a.staff).localeCompare(staffName(b.staff)));
}
