import { Toast } from '../feedback/Toast';

/** Stays until somebody has read it. */
const NO_END = 0;

/** The alarm of doctor and nurses begins at the server: a critical value that waits on this device reaches nobody. */
export function tellUnsentAlarm(name: string, critical: string): void {
  if (critical)
    Toast.warning(
      `${critical} of ${name} is critical, and nobody else hears of it before there is a connection. Tell the doctor yourself.`,
      NO_END,
    );
}
