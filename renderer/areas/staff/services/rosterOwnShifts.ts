import { emitDataChanged } from '#core/events/dataChanged';
import {
  asNumber,
  expectRecord,
  type Fields,
  inside,
  listOf,
  recordOrNone,
  writtenRecord,
} from '#core/kit/answers';
import { ROSTERS, rosters } from './rosterCalls';
import {
  attendanceRowOf,
  leaveBalanceOf,
  leaveCheckOf,
  leaveTypeOf,
  onCallEntryOf,
  openShiftOf,
  rosterShiftOf,
  shiftSwapOf,
  slotAttendanceOf,
} from './rosterRecords';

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
    rosterShiftOf.list(await rosters.read('mine', [], { from, to }, signal)),
  /** What became of them: the own history, newest first. */
  getMyAttendance: async ({ from, to }: DayRange, signal?: AbortSignal) =>
    attendanceRowOf.list(await rosters.read('myAttendance', [], { from, to }, signal)),
  getAttendanceForSlot: async (slotId: string, signal?: AbortSignal) => {
    const found = recordOrNone<Fields>(await rosters.read('slotAttendance', [slotId], {}, signal));
    return found && slotAttendanceOf(found);
  },
  clockIn: (slotId: string) => rosters.online('clockIn', [slotId]),
  /** Refused with HANDOVER_REQUIRED after a ward shift without a handover: then again with a reason. */
  clockOut: (slotId: string, body: { override?: boolean; reason?: string } = {}) =>
    rosters.online('clockOut', [slotId], body),
  /** The days on which the person may be rung, from one to another. */
  getMyOnCall: async ({ from, to }: DayRange, signal?: AbortSignal) =>
    onCallEntryOf.list(await rosters.read('myOnCall', [], { from, to }, signal)),
  getMyFairnessShare: async ({ from, to }: DayRange, signal?: AbortSignal) => {
    const { mine, peers, average } = expectRecord(await rosters.read('myFairness', [], { from, to }, signal));
    return { mine: share(mine), peers: asNumber(peers), average: share(average) };
  },
  getMyOpenShifts: async (signal?: AbortSignal) =>
    openShiftOf.list(await rosters.read('myOffers', [], {}, signal)),
  /** Refused with 409 when somebody else was first. */
  acceptOpenShift: (offerId: string) => rosters.online('acceptOffer', [offerId]),

  getMySwaps: async (signal?: AbortSignal) => shiftSwapOf.list(await rosters.read('mySwaps', [], {}, signal)),
  proposeSwap: (body: {
    requesterSlotId: string;
    counterpartyId: string;
    counterpartySlotId?: string;
    reason?: string;
  }) => rosters.online('proposeSwap', [], body),
  /** Of whoever was asked. After a yes a manager decides. */
  answerSwap: (swapId: string, body: { agree: boolean; reason?: string }) =>
    rosters.online('answerSwap', [swapId], body),
  withdrawSwap: (swapId: string) => rosters.online('withdrawSwap', [swapId]),

  /**
   * Sick at night, with the line down: this is the only change of a roster that waits on the device. Who wants a day off
   * must know at once whether it is theirs. `slotsVacated` is missing until the server has answered.
   */
  reportOwnUnavailability: async (body: UnavailabilityReport): Promise<{ slotsVacated?: number }> => {
    const answer = await rosters.write('reportAbsence', [], body, {
      collection: 'absences',
      noOffline: body.type !== 'sick',
    });
    emitDataChanged(ROSTERS, 'update');
    if (inside(answer)._isLocal === true) return {};
    return { slotsVacated: asNumber(inside(writtenRecord(answer).resolution).slotsVacated) ?? 0 };
  },
  getLeaveTypes: async (signal?: AbortSignal) =>
    leaveTypeOf.list(await rosters.read('leaveTypes', [], {}, signal)),
  getMyLeaveBalances: async (signal?: AbortSignal) =>
    leaveBalanceOf.list(await rosters.read('myLeaveBalances', [], {}, signal)),
  checkLeave: async (asked: { code: string; startDate: string; endDate: string }, signal?: AbortSignal) =>
    leaveCheckOf(expectRecord(await rosters.readNow('leaveCheck', [], asked, signal))),

  /** The wards that the person is charge nurse of; none where `source` is "pick". */
  getMyLeadWards: async (signal?: AbortSignal) => {
    const { source, wards } = expectRecord(await rosters.read('myWards', [], {}, signal));
    const named = source === 'pick' ? [] : listOf(wards);
    return {
      source: String(source ?? ''),
      wards: named.map(({ _id, id, name }) => ({ id: String(_id ?? id), name: String(name ?? '') })),
    };
  },
  getMyTheatreCases: async (query: { fromDate: string; toDate: string }, signal?: AbortSignal) =>
    listOf(await rosters.read('myTheatreCases', [], query, signal)).map(({ bookingId }) => ({
      bookingId: String(bookingId ?? ''),
    })),
};
