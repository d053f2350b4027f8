/*
 * Works out how a facility's theatres were used between two days, theatre by theatre and together.
 * Each theatre's bookings are filtered to the period and put in order of scheduled start, which
 * the turnover step relies on to find the case before. Delays, gaps and variances are gathered
 * across theatres in shared lists, while minutes and counts stay in each theatre's row and are
 * summed at the end.
 */
import { dateTest } from '../kit/query';
import type { Call } from '../kit/routes';
import { todayOf } from '../kit/wallClock';
import { type BookingRow, bookingsOf, HOLDS_THEATRE, startOf, theatresHere } from './theatre';

const MINUTE = 60_000;

/**
 * One decimal is kept: 1 of 3 gives 333 / 10 = 33.3. Without a whole there is no percentage, not
 * zero.
 */
const percent = (part: number, whole: number) =>
  whole > 0 ? Math.round((part / whole) * 1000) / 10 : undefined;
const average = (numbers: readonly number[]) =>
  numbers.length > 0 ? Math.round(numbers.reduce((sum, each) => sum + each, 0) / numbers.length) : undefined;

/** How the theatres were used in a period; days without lists count only for those that work around the clock. */
export function theatreUse(call: Call, { fromDate, toDate }: Call['query'] = call.query) {
  const { tz } = call.query;
  const inPeriod = dateTest({ tz, from: fromDate, to: toDate } as typeof call.query) ?? (() => true);
  // A bound that is not given becomes today; both are read as midnight UTC.
  const [from, to] = [fromDate, toDate].map(day => Date.parse(String(day ?? todayOf(call)).slice(0, 10)));
  // Both ends count: the 1st to the 7th is 6 days apart and gives 7.
  const days = Math.max(1, Math.round((Number(to) - Number(from)) / 86_400_000) + 1);
  const weekdays = Array.from({ length: days }, (_, index) =>
    new Date(Number(from) + index * 86_400_000).getUTCDay(),
  );
  const workdays = weekdays.filter(day => day !== 0 && day !== 6).length;
  const delays: number[] = [];
  const gaps: number[] = [];
  const variances: number[] = [];
  const perTheatre = theatresHere(call).map(theatre => {
    const cases = (bookingsOf(call).by('theatreId', theatre._id) as BookingRow[])
      .filter(each => inPeriod(each.scheduledStart))
      .sort((a, b) => startOf(a) - startOf(b));
    const done = cases.filter(each => each.status === 'completed');
    const booked = cases.filter(each => [...HOLDS_THEATRE, 'completed'].includes(each.status));
    for (const [index, each] of done.entries()) {
      const [begun, ended] = [each.actualStartTime, each.actualEndTime].map(time => Date.parse(String(time)));
      // A missing time parses to NaN and drops the case from the timings, though it still counts
      // as completed.
      if (!begun || !ended) continue;
      delays.push((begun - startOf(each)) / MINUTE);
      variances.push((ended - begun) / MINUTE - each.durationMinutes);
      // The first case has none before it, so this is NaN and the comparison below fails. Overlaps
      // and pauses of three hours or more are no turnover.
      const before = Date.parse(String(done[index - 1]?.actualEndTime));
      if (begun > before && begun - before < 3 * 60 * MINUTE) gaps.push((begun - before) / MINUTE);
    }
    const bookedMinutes = booked.reduce((sum, each) => sum + each.durationMinutes, 0);
    // With 480 minutes a day, Monday to Sunday gives 5 × 480 = 2400, or 3360 for an emergency
    // theatre.
    const availableMinutes =
      theatre.dailyAvailableMinutes * (theatre.category === 'emergency' ? days : workdays);
    return {
      theatreId: theatre._id,
      theatreName: theatre.name,
      bookedMinutes,
      availableMinutes,
      completedCount: done.length,
      cancelledCount: cases.filter(each => each.status === 'cancelled').length,
      utilizationPercent: percent(bookedMinutes, availableMinutes),
    };
  });
  const sum = (name: 'bookedMinutes' | 'availableMinutes' | 'completedCount' | 'cancelledCount') =>
    perTheatre.reduce((total, each) => total + each[name], 0);
  const [totalCompleted, totalCancelled] = [sum('completedCount'), sum('cancelledCount')];
  return {
    perTheatre,
    totalCompleted,
    totalCancelled,
    aggregateUtilizationPercent: percent(sum('bookedMinutes'), sum('availableMinutes')),
    onTimeStartPercent: percent(delays.filter(delay => delay <= 15).length, delays.length),
    cancellationRate: percent(totalCancelled, totalCompleted + totalCancelled),
    avgTurnoverMinutes: average(gaps),
    avgCaseDurationVariance: average(variances),
  };
}
