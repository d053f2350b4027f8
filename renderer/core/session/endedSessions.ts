import { listen } from '#core/events/windowEvents';

let ended = 0;
const countEnd = () => {
  ended += 1;
};
listen('velto:session-expired', countEnd);
listen('velto:logout', countEnd);

/** How many sessions have ended on this page: who has begun something before one more did is gone. */
export const endedSessions = (): number => ended;
