import { emitDataChanged } from '#core/events/dataChanged';
import { apiClient } from '#core/http/apiClient';
import {
  asNumber,
  expectRecord,
  type Fields,
  inside,
  listOf,
  recordOrNone,
  writtenRecord,
} from '#core/kit/answers';
import { act, ask, askNow, askOne, ROSTERS } from './rosterCalls';
import {
  attendanceRowOf,
  leaveBalanceOf,
  leaveCheckOf,
  leaveTypeOf,
  openShiftOf,
  rosterShiftOf,
  shiftSwapOf,
  slotAttendanceOf,
} from './rosterRecords';
import { rosterRoutes as at } from './rosterRoutes';

export interface DayRange {
  /** "YYYY-MM-DD", both included. */
  from: string;
  to: string;
}
export interface UnavailabilityReport {
  type: string;
  startDate: string;
  endDate: string;
  wholeDay: boolean;
  /** Only when single shifts are called off. */
  shiftDefinitionIds?: string[];
  reason?: string;
}

const share = (value: unknown) => {
  const { nights, weekends, shifts } = inside(value);
  return { nights: asNumber(nights), weekends: asNumber(weekends), shifts: asNumber(shifts) };
};

/** What everybody does with their own shifts. */
export const rosterOwnShifts = {
  /** The signed-in person's shifts from one day to another, both included. */
  getMyRoster: async ({ from, to }: DayRange, signal?: AbortSignal) =>
    rosterShiftOf.list(await ask(at.mine, [], { from, to }, signal)),
  /** What became of them: the own history, newest first. */
  getMyAttendance: async ({ from, to }: DayRange, signal?: AbortSignal) =>
    attendanceRowOf.list(await ask(at.myAttendance, [], { from, to }, signal)),
  getAttendanceForSlot: async (slotId: string, signal?: AbortSignal) => {
    const found = recordOrNone<Fields>(await ask(at.slotAttendance, [slotId], {}, signal));
    return found && slotAttendanceOf(found);
  },
  clockIn: (slotId: string) => act(at.clockIn, [slotId]),
  /** Refused with HANDOVER_REQUIRED after a ward shift without a handover: then again with a reason. */
  clockOut: (slotId: string, body: { override?: boolean; reason?: string } = {}) =>
    act(at.clockOut, [slotId], body),
  getMyFairnessShare: async ({ from, to }: DayRange, signal?: AbortSignal) => {
    const { mine, peers, average } = await askOne(at.myFairness, [], { from, to }, signal);
    return { mine: share(mine), peers: asNumber(peers), average: share(average) };
  },
  getMyOpenShifts: async (signal?: AbortSignal) => openShiftOf.list(await ask(at.myOffers, [], {}, signal)),
  /** Refused with 409 when somebody else was first. */
  acceptOpenShift: (offerId: string) => act(at.acceptOffer, [offerId]),

  getMySwaps: async (signal?: AbortSignal) => shiftSwapOf.list(await ask(at.mySwaps, [], {}, signal)),
  proposeSwap: (body: {
    requesterSlotId: string;
    counterpartyId: string;
    counterpartySlotId?: string;
    reason?: string;
  }) => act(at.swaps, [], body),
  /** Of whoever was asked. After a yes a manager decides. */
  answerSwap: (swapId: string, body: { agree: boolean; reason?: string }) =>
    act(at.swapAnswer, [swapId], body),
  withdrawSwap: (swapId: string) => act(at.swapWithdrawal, [swapId]),

  /**
   * Sick at night, with the line down: this is the only change of a roster that waits on the device. Who wants a day off
   * must know at once whether it is theirs. `slotsVacated` is missing until the server has answered.
   */
  reportOwnUnavailability: async (body: UnavailabilityReport): Promise<{ slotsVacated?: number }> => {
    const answer = await apiClient.post(at.myAbsences, body, {
      collection: 'absences',
      operation: 'create',
      noOffline: body.type !== 'sick',
    });
    emitDataChanged(ROSTERS, 'update');
    if (inside(answer)._isLocal === true) return {};
    return { slotsVacated: asNumber(inside(writtenRecord(answer).resolution).slotsVacated) ?? 0 };
  },
  getLeaveTypes: async (signal?: AbortSignal) => leaveTypeOf.list(await ask(at.leaveTypes, [], {}, signal)),
  getMyLeaveBalances: async (signal?: AbortSignal) =>
    leaveBalanceOf.list(await ask(at.myLeaveBalances, [], {}, signal)),
  checkLeave: async (asked: { code: string; startDate: string; endDate: string }, signal?: AbortSignal) =>
    leaveCheckOf(expectRecord(await askNow(at.leaveCheck, [], asked, signal))),

  /** The wards that the person is charge nurse of; none where `source` is "pick". */
  getMyLeadWards: async (signal?: AbortSignal) => {
    const { source, wards } = await askOne(at.myWards, [], {}, signal);
    const named = source === 'pick' ? [] : listOf(wards);
    return {
      source: String(source ?? ''),
      wards: named.map(({ _id, id, name }) => ({ id: String(_id ?? id), name: String(name ?? '') })),
    };
  },
  getMyTheatreCases: async (query: { fromDate: string; toDate: string }, signal?: AbortSignal) =>
    listOf(await ask(at.myTheatreCases, [], query, signal)).map(({ bookingId }) => ({
      bookingId: String(bookingId ?? ''),
    })),
};
