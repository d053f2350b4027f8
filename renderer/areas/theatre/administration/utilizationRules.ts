import type { TheatreUse, TheatreUtilizationSummary } from '../services/theatreRecords';

const oneDecimal = (part: number, whole: number) => Math.round((part * 1000) / whole) / 10;

/** Booked and idle time of all theatres together, with what share of it was used. */
export function timeUsed({ perTheatre, aggregateUtilizationPercent }: TheatreUtilizationSummary) {
  const sum = (name: 'bookedMinutes' | 'availableMinutes') =>
    perTheatre.reduce((total, each) => total + each[name], 0);
  const [booked, available] = [sum('bookedMinutes'), sum('availableMinutes')];
  const idle = Math.max(0, available - booked);
  return {
    booked,
    available,
    idle,
    percent: aggregateUtilizationPercent ?? (available > 0 ? oneDecimal(booked, available) : undefined),
    bookedPercent: available > 0 ? oneDecimal(booked, available) : 0,
    idlePercent: available > 0 ? oneDecimal(idle, available) : 0,
  };
}

export const percentOf = ({ utilizationPercent, bookedMinutes, availableMinutes }: TheatreUse): number =>
  utilizationPercent ?? (availableMinutes > 0 ? Math.round((bookedMinutes / availableMinutes) * 100) : 0);

/** "12 min over", "on": how the average operation keeps to its plan. */
export function planText(variance: number): string {
  if (variance === 0) return 'Avg case runs on plan';
  return `Avg case runs ${Math.abs(variance)} min ${variance > 0 ? 'over' : 'under'} plan`;
}
