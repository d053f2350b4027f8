/*
 * Turns a server answer of loosely known shape into one flat set of figures for display. The
 * figures are taken from the answer or its data field, and the status counts from a nested range
 * when there is one. Counts that cannot be read become 0, and missing texts become a dash.
 */
import { asNumber, asText, type Fields, firstOf, isRecord } from '#core/kit/answers';

export interface AppointmentStatistics {
  totalAppointments: number;
  todayAppointments: number;
  scheduled: number;
  confirmed: number;
  checkedIn: number;
  inProgress: number;
  pendingConfirmation: number;
  cancelledOrNoShow: number;
  teleconsultsToday: number;
  /** Only where the server counted the range that was asked for. */
  rangeAppointments?: number;
  /**
   * Set together with the other two range fields or not at all, so their absence tells that the
   * server counted no range.
   */
  rangeTeleconsults?: number;
  rangeLabel?: string;
  avgWaitTime: string;
  avgWaitTimeAll: string;
  peakHours: string;
  peakHoursAll: string;
  /** The device's copy of an earlier answer. */
  saved: boolean;
}

const wordOf = (...values: unknown[]) => asText(firstOf(...values)) || '—';

/** Reads the figures of a facility; an answer without any fails, since zeros would be a claim. */
export function statisticsOf(answer: unknown, label: string): AppointmentStatistics {
  const found = isRecord(answer) && answer.data !== undefined ? answer.data : answer;
  if (!isRecord(found)) throw new Error('The figures could not be read.');
  const range = isRecord(found.range) ? found.range : undefined;
  // Takes several names because one figure may come under different ones, such as total or count.
  const numberOf = (holder: Fields, ...names: string[]) =>
    asNumber(firstOf(...names.map(name => holder[name]))) ?? 0;
  // The status counts follow the range where it exists and the whole answer otherwise. Inside a
  // range, a missing count is 0 and is not taken from the outer figures.
  const inRange = (name: string) => numberOf(range ?? found, name);
  return {
    totalAppointments: numberOf(found, 'totalAppointments', 'total', 'totalCount', 'count'),
    todayAppointments: numberOf(found, 'todayAppointments'),
    scheduled: inRange('scheduled'),
    confirmed: inRange('confirmed'),
    checkedIn: inRange('checkedIn'),
    inProgress: inRange('inProgress'),
    pendingConfirmation: inRange('pendingConfirmation'),
    cancelledOrNoShow: inRange('cancelledOrNoShow'),
    teleconsultsToday: numberOf(found, 'teleconsultsToday'),
    ...(range && {
      rangeAppointments: numberOf(range, 'appointments'),
      rangeTeleconsults: numberOf(range, 'teleconsults'),
      rangeLabel: label,
    }),
    avgWaitTime: wordOf(found.avgWaitTime, found.averageWaitTime, found.avg_wait_time),
    avgWaitTimeAll: wordOf(found.avgWaitTimeAll),
    peakHours: wordOf(found.peakHours, found.peak_hours, found.busyHours),
    peakHoursAll: wordOf(found.peakHoursAll),
    saved: isRecord(answer) && answer._offlineCache === true,
  };
}
