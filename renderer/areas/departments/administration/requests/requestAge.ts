import { serverNow } from '#core/http/serverTime';

const MINUTE = 60_000;

/** "12 min ago", "3h ago", "2d ago": how long somebody waits for an answer. */
export function requestAge(at: string | undefined, now = Number(serverNow())): string {
  const asked = Date.parse(at ?? '');
  if (Number.isNaN(asked)) return '—';
  const minutes = Math.floor((now - asked) / MINUTE);
  if (minutes < 1) return 'Just now';
  if (minutes < 60) return `${minutes} min ago`;
  const hours = Math.floor(minutes / 60);
  return hours < 24 ? `${hours}h ago` : `${Math.floor(hours / 24)}d ago`;
}
