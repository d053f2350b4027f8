/*
 * Loads the availability of the doctors for one date and picks out a single doctor's row.
 */
import { getBrowserTz } from '#core/http/apiClient';
import { idOf } from '#core/kit/answers';
import { useLoaded } from '#ui/data/useLoaded';
import { appointmentsService } from '../services/appointmentsService';

/** A doctor's working hours and leave on one day; nothing while nobody knows them. */
export function useDoctorDay(providerId: string, date: string) {
  // Without both a doctor and a date nothing is asked for.
  const days = useLoaded({
    choice: [date],
    when: providerId !== '' && date !== '',
    // The query names the date and time zone but no doctor; the choice is made among the rows
    // afterwards.
    load: async signal => {
      const query = { date, tz: getBrowserTz() };
      return (await appointmentsService.getDoctorAvailability(query, signal)).rows;
    },
    changes: ['staff', 'doctors', 'availability'],
  });
  // The given id may be the doctor's, the user's or the row's own, so all three are compared.
  const day = days.data?.find(each => [each.doctorId, each.userId, idOf(each)].some(id => id === providerId));
  return { day, loading: days.loading };
}
