/*
 * Loads the four boards beside the appointment list, each with its own loader and timer. Figures
 * and departments follow the chosen period and doctor; walk-ins and rooms take neither. Only the
 * walk-ins have something to fall back on, the rows already on screen.
 */
import { departmentsService } from '#areas/departments/services/departmentsService';
import { expectList } from '#core/kit/answers';
import { filterByFacility } from '#core/session/requestScope';
import { getFacilityId } from '#core/session/sessionStore';
import { useLoaded } from '#ui/data/useLoaded';
import { type Appointment, appointmentsService } from '../services/appointmentsService';
import type { DayRange } from './appointmentRange';
import type { DepartmentBookings, Room } from './boards/boardRules';
import { getRoomsStatus } from './boards/roomsService';
import { statisticsOf } from './statistics';
import { REFRESH_MS } from './useAppointmentList';

interface BoardsRequest {
  range: DayRange;
  label: string;
  providerId: string;
  /** The last loaded list, where the queue itself cannot be had. */
  loaded: () => readonly Appointment[];
}

type Query = Record<string, string>;

/**
 * The label is not sent; it only joins the answer in statisticsOf.
 */
const loadAppointmentStatistics = async (query: Query, label: string, signal: AbortSignal) =>
  statisticsOf(await appointmentsService.getFacilityStatistics(query, signal), label);

const loadDepartmentBookings = (query: Query, signal: AbortSignal): Promise<DepartmentBookings[]> =>
  departmentsService.getBookedAppointments(query, signal);

const loadRooms = async (signal: AbortSignal) => expectList<Room>(await getRoomsStatus({}, signal), 'rooms');

/** The queue as the server has it, or the walk-ins of the list that is on screen. */
async function loadWalkInQueue(loaded: BoardsRequest['loaded'], signal: AbortSignal): Promise<Appointment[]> {
  try {
    // Asked without period or doctor, whatever the page has chosen.
    const { rows } = await appointmentsService.getWalkInQueue({}, signal);
    return filterByFacility<Appointment>(rows, getFacilityId());
  } catch (error) {
    const known = loaded().filter(({ isWalkIn }) => isWalkIn);
    // An empty list would read as a queue with nobody in it, so without any known walk-in the
    // failure itself is passed on.
    if (known.length === 0) throw error;
    return known;
  }
}

/** What stands beside the list: figures, walk-ins, rooms and departments. */
export function useBoards({ range, label, providerId, loaded }: BoardsRequest) {
  const choice = [range.start, range.end, providerId];
  // With no doctor chosen providerId is an empty string, spreading it adds nothing, and the query
  // goes out without that key.
  const query = { startDate: range.start, endDate: range.end, ...(providerId && { providerId }) };
  const figures = useLoaded({
    choice,
    load: signal => loadAppointmentStatistics(query, label, signal),
    every: REFRESH_MS,
  });
  const departments = useLoaded({
    choice,
    // Departments and rooms are loaded half as often as the rest: every 30 seconds instead of 15.
    load: signal => loadDepartmentBookings(query, signal),
    every: REFRESH_MS * 2,
  });
  // No choice is given, so another period or doctor does not load the queue anew.
  const walkIns = useLoaded({ load: signal => loadWalkInQueue(loaded, signal), every: REFRESH_MS });
  const rooms = useLoaded({ load: loadRooms, every: REFRESH_MS * 2 });
  return { figures, departments, walkIns, rooms };
}

export type Boards = ReturnType<typeof useBoards>;
