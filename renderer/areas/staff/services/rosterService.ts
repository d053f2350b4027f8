import { apiClient } from '#core/http/apiClient';
import { asText, expectList, expectRecord, type Fields } from '#core/kit/answers';
import { liveChannel } from '#core/live/liveChannel';
import { rosterRoutes } from './rosterRoutes';

/** One of the facility's shift times, shared by all units. */
export interface ShiftDefinition {
  code?: string;
  label?: string;
  /** "HH:MM"; an end that is not later runs into the next day. */
  startTime?: string;
  endTime?: string;
  colour?: string;
}

/** Somebody's turn in one unit. No field is certain. */
export interface RosterShift extends Fields {
  id?: string;
  unitName?: string;
  unitType?: string;
  /** The day that the shift belongs to. */
  shiftDate?: string;
  shiftStart?: string;
  shiftEnd?: string;
  shiftDefinition?: ShiftDefinition;
  /** On one's own roster only. */
  attendance?: { clockInAt?: string; clockOutAt?: string };
}

/** What speaks against somebody's turn; only a "warning" is no more than a note. */
export interface RosterViolation {
  code: string;
  severity: string;
  message: string;
}

/** Who works when. */
export const rosterService = {
  /** The signed-in person's shifts from one day to another, both included. */
  getMyRoster: async (
    { from, to }: { from: string; to: string },
    signal?: AbortSignal,
  ): Promise<RosterShift[]> =>
    expectList<RosterShift>(
      await apiClient.get(rosterRoutes.mine, { from, to }, { _noMerge: true, signal }),
      'shifts',
    ),
  /** Whether somebody may work a shift. */
  checkStaffAvailability: async (
    asked: { staffId: string; date: string; shiftType: string },
    signal?: AbortSignal,
  ): Promise<RosterViolation[]> => {
    const answer = expectRecord(
      await apiClient.get(rosterRoutes.availabilityCheck, asked, { noOffline: true, signal }),
    );
    return expectList(answer.violations).map(({ code, severity, message }) => ({
      code: asText(code),
      severity: asText(severity).toLowerCase(),
      message: asText(message) || asText(code),
    }));
  },
};

/** The roster was changed, or somebody has clocked in or out. */
export const staffingLiveUpdates = liveChannel('/staffing', ['staffing:changed']);
