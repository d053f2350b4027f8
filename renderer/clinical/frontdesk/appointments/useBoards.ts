import { departmentsService } from '#clinical/departments/services/departmentsService';
import { expectList } from '#core/kit/answers';
import { filterByFacility } from '#core/session/requestScope';
import { getFacilityId } from '#core/session/sessionStore';
import { useLoaded } from '#ui/data/useLoaded';
import { type Appointment, appointmentsService } from '../services/appointmentsService';
import type { DayRange } from './appointmentRange';
import { type DepartmentBookings, isWalkIn, type Room } from './boards/boardRules';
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

const ofFacility = (answer: unknown, ...keys: string[]): Appointment[] =>
  filterByFacility<Appointment>(expectList(answer, ...keys), getFacilityId());

/** What stands beside the list: figures, walk-ins, rooms and departments. */
export function useBoards({ range, label, providerId, loaded }: BoardsRequest) {
  const { start: startDate, end: endDate } = range;
  const choice = [startDate, endDate, providerId];
  const query = { startDate, endDate, ...(providerId && { providerId }) };
  const figures = useLoaded({
    choice,
    load: async signal => statisticsOf(await appointmentsService.getFacilityStatistics(query, signal), label),
    every: REFRESH_MS,
  });
  const departments = useLoaded({
    choice,
    load: async signal =>
      expectList<DepartmentBookings>(await departmentsService.getBookedAppointments(query, signal)),
    every: REFRESH_MS * 2,
  });
  const walkIns = useLoaded({
    load: async signal => {
      try {
        return ofFacility(await appointmentsService.getWalkInQueue({}, signal), 'appointments', 'queue');
      } catch (error) {
        const known = loaded().filter(isWalkIn);
        if (known.length === 0) throw error;
        return known;
      }
    },
    every: REFRESH_MS,
  });
  const rooms = useLoaded({
    load: async signal => expectList<Room>(await getRoomsStatus({}, signal), 'rooms'),
    every: REFRESH_MS * 2,
  });
  return { figures, departments, walkIns, rooms };
}

export type Boards = ReturnType<typeof useBoards>;
