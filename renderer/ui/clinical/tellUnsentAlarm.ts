import { listen } from '#core/events/windowEvents';
import { getRefusedWrites } from '#core/offline/refusedWrites';
import { Toast } from '../feedback/Toast';

/** Stays until somebody has read it, or until the servers know it: then it would say what is no longer true. */
const NO_END = 0;

/** The alarm of doctor and nurses begins at the server: a critical value that waits on this device reaches nobody. */
export function tellUnsentAlarm(name: string, critical: string): void {
  if (!critical) return;
  const toldAt = Date.now();
  const toast = Toast.warning(
    `${critical} of ${name} is critical, and nobody else hears of it before there is a connection. Tell the doctor yourself.`,
    NO_END,
  );
  const refusedBefore = new Set(getRefusedWrites().map(({ id }) => id));
  // A pass that runs by now has not seen the value.
  let isNext = false;
  const stops = [
    listen('velto:sync-start', () => {
      isNext = true;
    }),
    listen('velto:sync-end', ({ lastSyncedAt }) => {
      // What was refused leaves nothing behind that waits, and has reached nobody.
      const isRefused = getRefusedWrites().some(({ id }) => !refusedBefore.has(id));
      if (!isNext || isRefused || (lastSyncedAt ?? 0) < toldAt) return;
      toast.remove();
      for (const stop of stops) stop();
    }),
  ];
}
