import { listen } from '#core/events/windowEvents';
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
  const stop = listen('velto:sync-end', ({ lastSyncedAt }) => {
    // Nothing was left behind since.
    if ((lastSyncedAt ?? 0) < toldAt) return;
    toast.remove();
    stop();
  });
}
