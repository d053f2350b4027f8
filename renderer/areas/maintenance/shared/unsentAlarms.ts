/*
 * Keeps an error toast on screen for each new emergency request that still waits on this device. A
 * pass compares the waiting writes with the toasts already up, at the start, after a matching data
 * change and when a sync ends.
 */
import { listen } from '#core/events/windowEvents';
import { asText } from '#core/kit/answers';
import { Toast } from '#ui/feedback/Toast';
import { waitingIn } from '../services/savedHere';

/**
 * Toasts by the key of their waiting write, so that a later pass finds them again.
 */
const shown = new Map<string, HTMLElement>();

/** An emergency that waits on this device alerts nobody: its author has to phone, wherever in Velto they are by now. */
async function look(): Promise<void> {
  const alarms = (await waitingIn('maintenance-requests')).filter(
    ({ kind, fields }) => kind === 'new' && fields.priority === 'emergency',
  );
  // Nothing is awaited from here on, so two passes that overlap cannot both raise a toast for the
  // same key.
  for (const [key, toast] of shown) {
    if (alarms.some(alarm => alarm.key === key)) continue;
    toast.remove();
    shown.delete(key);
  }
  for (const { key, fields } of alarms) {
    if (shown.has(key)) continue;
    const message = `NOT SENT, phone Maintenance now: ${asText(fields.description)}, ${asText(fields.location)}`;
    shown.set(key, Toast.show({ type: 'error', message, duration: 0 }));
  }
}

let isWatching = false;

export function watchUnsentAlarms(): void {
  if (isWatching) return;
  isWatching = true;
  const run = () => void look().catch(() => {});
  listen('velto:data-changed', ({ collection, collections = [] }) => {
    if ([collection, ...collections].some(each => each === 'maintenance-requests' || each === '*')) run();
  });
  listen('velto:sync-end', run);
  run();
}
