import { getBrowserTz } from '#core/http/apiClient';
import { useLoaded } from '#ui/data/useLoaded';
import { appointmentsService } from './appointmentsService';

/** A doctor's working hours and leave on one day; nothing while nobody knows them. */
export function useDoctorDay(providerId: string, date: string) {
  const days = useLoaded({
    choice: [date],
    when: providerId !== '' && date !== '',
    load: signal => appointmentsService.getDoctorAvailability({ date, tz: getBrowserTz() }, signal),
    changes: ['staff', 'doctors', 'availability'],
  });
  const day = days.data?.find(each => [each.doctorId, each._id].includes(providerId));
  return { day, loading: days.loading };
}
