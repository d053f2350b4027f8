/**
 * How far the servers' clock is ahead of this device's, as their answers tell. A workstation whose clock is wrong
 * by a day would else take everybody's appointments for missed.
 */
let ahead: number | undefined;

/** The header counts whole seconds, and an answer takes its time; closer than that nobody can know. */
const PRECISION_MS = 2_000;

export function noteServerTime(headers: Headers): void {
  const told = Date.parse(headers.get('Date') ?? '');
  if (Number.isNaN(told)) return;
  const difference = told - Date.now();
  if (ahead === undefined || Math.abs(difference - ahead) > PRECISION_MS) ahead = difference;
}

/** In milliseconds; 0 for a clock that is right, and until a server has told. */
export const serverAhead = (): number => (ahead === undefined || Math.abs(ahead) <= PRECISION_MS ? 0 : ahead);

/** Now by the servers' clock: for deciding about other people, such as who did not come. */
export const serverNow = (): Date => new Date(Date.now() + serverAhead());
