import { apiClient } from '#core/http/apiClient';
import { expectList, expectRecord, type Fields, listOf, recordOf } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { handoverService } from './handoverService';
import { type NurseShiftContext, noShift, shiftContextOf } from './shiftContext';
import { getCurrentShift, type Shift, type ShiftType, toLocalDateString } from './shifts';

/** Somebody who covers a bed in a shift. */
export interface CoverageAssignment extends Fields {
  assignmentId?: string;
  staff?: {
    id?: string;
    /** The person's account, which care teams name. */
    userId?: string;
    firstName?: string;
    lastName?: string;
    email?: string;
    role?: string;
  };
  assignedAt?: string;
  /** Comes from a published roster, not from the ward. */
  publishedRoster?: boolean;
}

export interface CoveredBed extends Fields {
  bedId?: string;
  bedNumber?: string;
  assignments: CoverageAssignment[];
}

export interface NurseWardAssignment extends Shift {
  nurseId: string;
  wardId: string;
  bedIds: string[];
}

export interface CoverageChange {
  addBedIds: string[];
  removeBedIds: string[];
}

/** Somebody who is on a ward in a shift, by the roster or added there. */
export interface WardOnShiftEntry extends Fields {
  staff?: { id?: string; userId?: string; name?: string; role?: string };
  source?: string;
  shiftLabel?: string;
  shiftStart?: string;
  shiftEnd?: string;
  isChargeNurse?: boolean;
  bedCount?: number;
  beds?: { bedNumber?: string }[];
}

export interface ShiftBoard extends Fields {
  beds?: (Fields & { patient?: { id?: string } })[];
}

const collection = 'nurse-ward-assignments';
/** Who covers whom must be known to everybody at once: none of it waits on a device. */
const atOnce = (assignmentId: string) => ({ collection, itemId: assignmentId, noOffline: true });
const assignmentsOf = (holder: Fields) => listOf<CoverageAssignment>(holder.assignments);

const assign = (assignment: NurseWardAssignment): Promise<unknown> =>
  apiClient.post('/nurse-ward-assignments', assignment, { collection, noOffline: true });
const updateCoverage = (assignmentId: string, change: CoverageChange): Promise<unknown> =>
  apiClient.patch(path`/nurse-ward-assignments/${assignmentId}/beds`, change, atOnce(assignmentId));
const end = (assignmentId: string): Promise<unknown> =>
  apiClient.patch(path`/nurse-ward-assignments/${assignmentId}/end`, {}, atOnce(assignmentId));
const getNurseBeds = async (
  nurseId: string,
  shift: Partial<Shift> = {},
  signal?: AbortSignal,
): Promise<Fields[]> =>
  expectList(await apiClient.get(path`/nurses/${nurseId}/beds`, shift, { signal }), 'beds', 'assignments');
const getShiftContext = async (
  nurseId: string,
  shift: Shift,
  signal?: AbortSignal,
): Promise<Fields | undefined> =>
  recordOf(await apiClient.get(path`/nurses/${nurseId}/shift-context`, shift, { _noMerge: true, signal }));

/** The shift that is meant: what is asked for, and otherwise the one that runs now. */
function askedShift(shiftDate?: string, shiftType?: ShiftType): Shift {
  const current = getCurrentShift();
  const type = shiftType ?? current.shiftType;
  return {
    shiftDate: shiftDate ?? (type === current.shiftType ? current.shiftDate : toLocalDateString()),
    shiftType: type,
  };
}

/**
 * Which beds and wards somebody covers in a shift. It never fails: where the server could not be asked, the
 * answer says so in `failed`, and "no shift" must not be believed.
 */
async function getMyShift(
  nurseId: string | undefined,
  shiftDate?: string,
  shiftType?: ShiftType,
  signal?: AbortSignal,
): Promise<NurseShiftContext> {
  if (!nurseId) return noShift();
  const shift = askedShift(shiftDate, shiftType);
  const [beds, context] = await Promise.allSettled([
    apiClient.get(path`/nurses/${nurseId}/beds`, shift, { _noMerge: true, signal }).then(answer => {
      // An answer that this device never had says nothing about her beds.
      expectList(answer, 'beds', 'assignments');
      return answer;
    }),
    getShiftContext(nurseId, shift, signal),
  ]);
  const known = shiftContextOf(
    shift,
    beds.status === 'fulfilled' ? beds.value : undefined,
    context.status === 'fulfilled' ? context.value : undefined,
  );
  return beds.status === 'rejected' ? { ...known, failed: beds.reason } : known;
}

/** Who covers which beds of a ward in a shift. */
export const nurseWardAssignmentService = {
  assign,
  assignShift: assign,
  updateCoverage,
  updateBeds: updateCoverage,
  end,
  endShift: end,
  getWardOnShift: async (wardId: string, shift: Partial<Shift>, signal?: AbortSignal) =>
    wardId && shift.shiftDate && shift.shiftType
      ? expectList<WardOnShiftEntry>(
          await apiClient.get(path`/wards/${wardId}/on-shift`, shift, {
            _noMerge: true,
            noOffline: true,
            signal,
          }),
          'staff',
        )
      : [],
  getWardCoverage: async (wardId: string, shift: Shift, signal?: AbortSignal): Promise<CoveredBed[]> => {
    const answer = await apiClient.get(path`/wards/${wardId}/nurse-coverage`, shift, { signal });
    return expectList(answer, 'beds').map(bed => ({ ...bed, assignments: assignmentsOf(bed) }));
  },
  getBedCoverage: async (
    bedId: string,
    shift: Shift,
    signal?: AbortSignal,
  ): Promise<CoverageAssignment[]> => {
    const options = { noOffline: true, signal };
    return assignmentsOf(expectRecord(await apiClient.get(path`/beds/${bedId}/coverage`, shift, options)));
  },
  getFacilityStaffCoverage: async (
    {
      includeUnbedded,
      ...query
    }: Partial<Shift> & {
      facilityId?: string;
      role?: string;
      wardId?: string;
      includeUnbedded?: boolean;
    },
    signal?: AbortSignal,
  ): Promise<Fields[]> =>
    expectList(
      await apiClient.get(
        '/staff-coverage',
        { ...query, ...(includeUnbedded && { includeUnbedded: 'true' }) },
        { noOffline: true, signal },
      ),
      'staff',
    ),
  getNurseBeds,
  getNurseAssignments: getNurseBeds,
  /** Fails where the server refuses it: that is how a refusal is told from having no shift. */
  getShiftBoard: async (
    nurseId: string,
    shiftDate: string | undefined,
    shiftType: ShiftType | null | undefined,
    signal?: AbortSignal,
  ): Promise<ShiftBoard | null> =>
    nurseId && shiftDate && shiftType
      ? expectRecord<ShiftBoard>(
          await apiClient.get(
            path`/nurses/${nurseId}/shift-board`,
            { shiftDate, shiftType },
            { _noMerge: true, signal },
          ),
        )
      : null,
  getShiftContext,
  getMyShift,
  /** Ends all that the signed-in person covers in a shift. */
  endMyShift: async ({ shiftDate, shiftType }: Partial<Shift>): Promise<unknown> => {
    if (!shiftDate || !shiftType) return null;
    const query = new URLSearchParams({ shiftDate, shiftType });
    return apiClient.patch(`/nurse-ward-assignments/my-shift/end?${query}`, {}, { collection });
  },

  getAutoSummary: (patientId: string) => handoverService.getAutoSummary(patientId),
  create: handoverService.create,
  createBatch: handoverService.createBatch,
  getAll: handoverService.getAllOfFacility,
  getMyHandovers: handoverService.getMyHandovers,
  getById: handoverService.getById,
  acknowledge: (id: string) => handoverService.acknowledge(id),
};
