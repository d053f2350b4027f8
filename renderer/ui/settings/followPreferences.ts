import { listen } from '#core/events/windowEvents';
import { getSessionScope } from '#core/session/sessionKeys';
import { applyLastChoice, getClinicalPreferences } from './clinicalPreferences';

/** Pages whose session belongs to another server: the health-record server knows nobody there. */
const ELSEWHERE = ['laboratory', 'surveillance'];
const AGAIN = 60_000;

let askedAt = Number.NEGATIVE_INFINITY;
let known = false;

listen('velto:logout', () => {
  askedAt = Number.NEGATIVE_INFINITY;
  known = false;
});

/** Learns once a session how the person wants values written; a lost answer is asked for again. */
export function followPreferences(): void {
  if (known || performance.now() - askedAt < AGAIN || ELSEWHERE.includes(getSessionScope())) return;
  askedAt = performance.now();
  applyLastChoice();
  getClinicalPreferences().then(
    () => {
      known = true;
    },
    () => {},
  );
}
