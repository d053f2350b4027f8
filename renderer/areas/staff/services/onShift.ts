import { serverNow } from '#core/http/serverTime';
import { code, number, type RecordBy, recordReader, reference, text } from '#core/kit/records';
import type { Addressee, StaffMember } from './staffMember';
import { isSamePerson, staffService } from './staffService';
import { isWithinHours, todayDayKey, WEEK } from './weeklyHours';

/** Somebody's row of the roster of now, and under which names servers send it. */
const onShiftRowOf = recordReader('availability', {
  staffId: reference('staffId', 'staff', '_id', 'id'),
  userId: reference('userId', 'user'),
  name: row =>
    [text('firstName')(row), text('lastName')(row)].filter(Boolean).join(' ') ||
    text('name', 'fullName')(row),
  role: text('role'),
  department: text('department.name', 'department', 'departmentName'),
  startTime: text('startTime'),
  endTime: text('endTime'),
  /** on_shift, on_break, on_leave or off_shift. */
  status: code('status'),
  patientLoad: number('patientLoad'),
  patientCapacity: number('patientCapacity'),
  profilePicture: text('profilePicture', 'avatar'),
  /** Until when somebody on leave is away. */
  until: text('leaveUntil', 'leave.endDate'),
});
export type OnShiftRow = RecordBy<typeof onShiftRowOf>;

/** For a message to somebody whose staff record is not at hand. */
export const addresseeOf = ({ staffId, userId, name, profilePicture }: OnShiftRow): Addressee => ({
  _id: staffId,
  userId,
  name,
  profilePicture,
});

/** Who works now. Without the servers nobody knows who is on leave: it is then reckoned from usual hours. */
export interface Presence {
  rows: readonly OnShiftRow[];
  isByHours: boolean;
}

/** Who is at work, also on a break. A row without a status stands for somebody on shift. */
export const isAtWork = ({ status }: OnShiftRow): boolean => ['on_shift', 'on_break', ''].includes(status);

const rowByHours = (person: StaffMember): OnShiftRow =>
  onShiftRowOf({ ...person, staffId: person._id, department: person.department, status: 'on_shift' });

/** Of a night that runs over midnight, the day on which it began. */
function worksToday({ workingDays, startTime, endTime }: StaffMember, at: Date): boolean {
  const isAfterMidnight = endTime <= startTime && at.toTimeString().slice(0, 5) < endTime.slice(0, 5);
  const { index } = todayDayKey(at);
  const day = WEEK[(index + (isAfterMidnight ? 6 : 0)) % 7]!;
  return workingDays.length === 0 || workingDays.some(each => day.startsWith(each.toLowerCase().slice(0, 3)));
}

/** Whose usual hours cover this moment. */
export const presenceByHours = (staff: readonly StaffMember[], at: Date = serverNow()): Presence => ({
  isByHours: true,
  rows: staff
    .filter(person => person.isActive && isWithinHours(person.startTime, person.endTime, at))
    .filter(person => worksToday(person, at))
    .map(rowByHours),
});

/** As the servers know it; fails without them. */
export const loadPresence = async (signal?: AbortSignal): Promise<Presence> => ({
  isByHours: false,
  rows: onShiftRowOf.list(await staffService.getStaffAvailability({}, signal)),
});

/** Their row of today; whoever has two shifts is where they are at work. */
export function presenceOf(presence: Presence | undefined, person: object): OnShiftRow | undefined {
  const rows = presence?.rows.filter(row => isSamePerson(row, person)) ?? [];
  return rows.find(isAtWork) ?? rows[0];
}
