import { careTeamService } from '#areas/patients/services/careTeamService';
import { asText, type Fields, idOf } from '#core/kit/answers';
import { isForbidden } from '#core/kit/errors';
import { type ActiveShift, loadActiveShift, type ShiftBed } from './activeShift';
import type { NurseShiftContext } from './shiftContext';
import type { Shift } from './shifts';

/** Identifiers are compared by this, wherever they come from. */
export const patientKey = (patient: unknown): string => idOf(patient).trim().toLowerCase();

export interface MyPatientsResult {
  /** Everybody in her beds or in her care; null when neither could be found out. */
  ids: ReadonlySet<string> | null;
  /** In her beds; null when that is not known. */
  roster: ReadonlySet<string> | null;
  /** Whose care team names her; null when that is not known. */
  careTeam: ReadonlySet<string> | null;
  careTeamPatients: Fields[];
  shift: NurseShiftContext | null;
  forbidden: boolean;
  rosterBeds: ShiftBed[];
  /** The shift with all that her screens show of it; none without a nurse. */
  active?: ActiveShift;
}

interface Asked extends Partial<Shift> {
  facilityId?: string;
}

export interface RosterPatients {
  ids: ReadonlySet<string> | null;
  shift: NurseShiftContext | null;
  beds: ShiftBed[];
  forbidden: boolean;
  active?: ActiveShift;
}

const keysOf = (patients: readonly unknown[]) => new Set(patients.map(patientKey).filter(Boolean));

/** The patients in the beds that a nurse covers in a shift. */
export async function fetchRosterPatients(
  nurseId: string,
  shift: Partial<Shift> = {},
  signal?: AbortSignal,
): Promise<RosterPatients> {
  const active = await loadActiveShift(nurseId, shift, signal);
  const { forbidden, beds, context } = active;
  if (active.failed) return { ids: null, shift: null, beds: [], forbidden, active };
  return { ids: keysOf(beds.map(bed => bed.patientId)), shift: context, beds, forbidden: false, active };
}

async function fetchCareTeamPatients(nurseId: string, facilityId?: string, signal?: AbortSignal) {
  try {
    const query = facilityId ? { facilityId } : {};
    const found = await careTeamService.getMyCareAssignedPatients(nurseId, query, signal);
    return { ids: keysOf(found.patientIds), patients: found.patients, forbidden: false };
  } catch (error) {
    return { ids: null, patients: [], forbidden: isForbidden(error) };
  }
}

/** Whose patients these are: those in her beds and those in her care. It never fails. */
export async function resolveMyPatients(
  nurseId: string | undefined,
  { shiftDate, shiftType, facilityId }: Asked = {},
  signal?: AbortSignal,
): Promise<MyPatientsResult> {
  if (!nurseId) {
    const nothing = { ids: null, roster: null, careTeam: null, careTeamPatients: [], rosterBeds: [] };
    return { ...nothing, shift: null, forbidden: false };
  }
  const [roster, team] = await Promise.all([
    fetchRosterPatients(nurseId, { shiftDate, shiftType }, signal),
    fetchCareTeamPatients(nurseId, facilityId, signal),
  ]);
  const isKnown = roster.ids !== null || team.ids !== null;
  return {
    ids: isKnown ? new Set([...(roster.ids ?? []), ...(team.ids ?? [])]) : null,
    roster: roster.ids,
    careTeam: team.ids,
    careTeamPatients: team.patients,
    shift: roster.shift,
    forbidden: roster.forbidden || team.forbidden,
    rosterBeds: roster.beds,
    active: roster.active,
  };
}

/**
 * What was known of a shift outlives a server that fails for a while: fails where her beds could not be read again, so
 * that the former ones stay in sight with their time. Without a former answer the new one says itself what it lacks.
 */
export function orLastKnown(found: MyPatientsResult, former: MyPatientsResult | undefined): MyPatientsResult {
  if (!former || found.forbidden) return found;
  if (found.roster === null && former.roster !== null)
    throw found.active?.failed ?? new Error('Your beds could not be looked up.');
  if (found.careTeam !== null || former.careTeam === null) return found;
  const { careTeam, careTeamPatients } = former;
  return { ...found, careTeam, careTeamPatients, ids: new Set([...(found.ids ?? []), ...careTeam]) };
}

type Known = Pick<MyPatientsResult, 'ids' | 'roster' | 'careTeam' | 'forbidden' | 'shift'>;

/** Why the list is empty, or not only hers; none where nothing has to be said. `known` is left out while it loads. */
export function myPatientsNotice(known: Known | undefined): string | null {
  if (!known) return 'Resolving the patients assigned to you…';
  const { ids, roster, careTeam, forbidden, shift } = known;
  if (forbidden)
    return 'You do not have permission to look up your assigned patients, so this list is not filtered to you.';
  if (ids === null)
    return 'Could not look up the patients assigned to you, so this list is not filtered to you.';
  // One half alone would pass for all of them.
  if (ids.size > 0 && roster === null)
    return 'Could not check your rostered beds, so patients who lie in them may be missing here.';
  if (ids.size > 0 && careTeam === null)
    return 'Could not check your care-team assignments, so some of your patients may be missing here.';
  if (ids.size > 0) return null;
  if (shift?.awaitingBeds) {
    const wards = shift.wardNames.map(asText).filter(Boolean).join(', ') || 'your ward';
    return `You are on ${wards} this shift, but no beds are assigned to you yet. Ask the charge nurse.`;
  }
  if (careTeam === null)
    return 'No beds assigned to you this shift. Could not check your care-team assignments.';
  if (roster === null) return 'No patients assigned to you. Could not check your rostered beds.';
  return 'No beds or care-team assignments for you.';
}

/** By whom a list may be narrowed; nobody where she may not know, or where nobody could find out. */
export const narrowingIds = ({
  ids,
  forbidden,
}: Pick<Known, 'ids' | 'forbidden'>): ReadonlySet<string> | null => (forbidden ? null : ids);
