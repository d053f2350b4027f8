/** "45 min", "2 h", "26 h 5 min": work and the use of rooms are counted in hours, however many there are. */
export function hoursAndMinutes(minutes: number): string {
  const whole = Math.max(0, Math.round(minutes));
  const [hours, rest] = [Math.floor(whole / 60), whole % 60];
  return [hours > 0 && `${hours} h`, (rest > 0 || hours === 0) && `${rest} min`].filter(Boolean).join(' ');
}

/** "45m", "2h 5m": the same on boards and cards, where there is little room. */
export function narrowLength(minutes: number): string {
  const whole = Math.max(0, Math.round(minutes));
  return whole < 60 ? `${whole}m` : `${Math.floor(whole / 60)}h ${whole % 60}m`;
}

/** How long somebody waits, or something is late: "45 min", "2 h 5 min", from a day on "3 d 4 h". */
export function lengthText(minutes: number): string {
  const hours = Math.floor(Math.round(minutes) / 60);
  if (hours < 24) return hoursAndMinutes(minutes);
  return hours % 24 > 0 ? `${Math.floor(hours / 24)} d ${hours % 24} h` : `${hours / 24} d`;
}

/** The same in one unit, where there is little room: "45 min", "14 h", "3 d". */
export const shortLength = (minutes: number): string => lengthText(minutes).replace(/(?<=[dh]) .*/, '');
