import type { Availability, ConsultingDay } from '#areas/auth/services/userSettingsService';
import { WEEK, type Weekday } from '../../services/weeklyHours';

export type ConsultingHours = Record<Weekday, Required<ConsultingDay>>;

const CLOSED = { enabled: false, start: '09:00', end: '17:00' };
/** Where most facilities are; the server usually names the person's own. */
export const USUAL_ZONE = 'Pacific/Apia';

const given = ({ enabled, start, end }: ConsultingDay, usual: Required<ConsultingDay>) => ({
  enabled: enabled ?? usual.enabled,
  start: start || usual.start,
  end: end || usual.end,
});

/** All seven days: as the server has them, else as they were sent, else closed. */
export const hoursOf = ({ days }: Availability, sent?: ConsultingHours): ConsultingHours =>
  Object.fromEntries(
    WEEK.map(day => [day, given(days?.[day] ?? sent?.[day] ?? {}, CLOSED)]),
  ) as ConsultingHours;
